// Tells when the other threads of this process have had nothing to do for a while, on a busy machine too:
//
//   Quiet quiet;
//   DtmSite::WaitUntil([&] { return quiet.Lasts(); });
#pragma once

#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <string>

class Quiet {
  public:
    bool Lasts() {
        const auto now = std::chrono::steady_clock::now();
        if (IsAnotherThreadRunning()) since_ = now;
        return now - since_ >= std::chrono::milliseconds(250);
    }

  private:
    // Also one that waits for a processor.
    static bool IsAnotherThreadRunning() {
        const std::string self = std::to_string(gettid());
        for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
            if (thread.path().filename() == self) continue;
            std::string status;
            std::getline(std::ifstream(thread.path() / "stat"), status);
            const size_t name = status.rfind(')');  // it may hold anything
            if (name != std::string::npos && status.compare(name, 3, ") S") != 0) return true;
        }
        return false;
    }

    std::chrono::steady_clock::time_point since_ = std::chrono::steady_clock::now();
};
