// Tells when the other threads of this process have nothing left to do, on a busy machine too:
//
//   Quiet quiet;
//   DtmSite::WaitUntil([&] { return quiet.Lasts(); });
#pragma once

#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <iomanip>
#include <optional>
#include <sstream>
#include <string>
#include <vector>

#include "platform/threads/Queue.h"

class Quiet {
  public:
    // Nothing happens any more before the calling thread does something, or one of its timers is due.
    static bool IsCertain() {
        const std::optional<std::string> before = SeeAllWait();
        return before && MsgWaitForMultipleObjects(0, nullptr, false, 0) == WAIT_TIMEOUT &&
               SeeAllWait() == before;
    }
    // Who pauses, or can't be seen, has some time to go on.
    bool Lasts() {
        if (IsCertain()) return true;
        const auto now = std::chrono::steady_clock::now();
        if (IsAnotherThreadRunning()) since_ = now;
        return now - since_ >= std::chrono::milliseconds(250);
    }

  private:
    using Path = std::filesystem::path;

    // Each other thread, and how often it has slept; nothing unless all wait for somebody else without a
    // limit of time.
    static std::optional<std::string> SeeAllWait() {
        std::string seen;
        for (const Path& thread : GetOtherThreads()) {
            if (!WaitsWithoutLimit(thread)) return std::nullopt;
            const std::string status = Read(thread / "status", '\0');
            const size_t sleeps = status.find("voluntary_ctxt_switches");
            if (sleeps == std::string::npos || status.find("\nState:\tS") == std::string::npos)
                return std::nullopt;
            seen += thread.filename().string() + status.substr(sleeps);
        }
        return seen;
    }
    static bool WaitsWithoutLimit(const Path& thread) {
        std::istringstream line(Read(thread / "syscall"));
        uint64_t call = 0;
        std::array<uint64_t, 4> arguments{};
        line >> call >> std::setbase(0);
        for (uint64_t& argument : arguments)
            line >> argument;
        if (!line) return false;  // it runs
#ifdef SYS_poll
        if (call == SYS_poll) return static_cast<int32_t>(arguments[2]) < 0;
#endif
        return (call == SYS_futex && arguments[3] == 0) || (call == SYS_ppoll && arguments[2] == 0);
    }
    // Also one that waits for a processor.
    static bool IsAnotherThreadRunning() {
        return std::ranges::any_of(GetOtherThreads(), [](const Path& thread) {
            const std::string status = Read(thread / "stat");
            const size_t name = status.rfind(')');  // it may hold anything
            return name != std::string::npos && status.compare(name, 3, ") S") != 0;
        });
    }

    static std::vector<Path> GetOtherThreads() {
        std::vector<Path> others;
        for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task"))
            if (thread.path().filename() != std::to_string(gettid())) others.push_back(thread.path());
        return others;
    }
    static std::string Read(const Path& file, char end = '\n') {
        std::string text;
        std::getline(std::ifstream(file), text, end);
        return text;
    }

    std::chrono::steady_clock::time_point since_ = std::chrono::steady_clock::now();
};
