// Text for people, on a terminal or in a pipe. Any thread may write; lines never mix.
#pragma once

#include <cstdint>
#include <iosfwd>
#include <mutex>
#include <string>
#include <string_view>

class Console {
  public:
    static constexpr size_t Width = 80;

    // On a terminal the progress is one line that changes and then goes; elsewhere it is a few lines.
    Console(std::ostream& out, bool isTerminal) : out_(out), isTerminal_(isTerminal) {}

    // Breaks what is too long for a line between words; what follows is indented like that.
    void Print(std::u16string_view text = {}, size_t indent = 0);
    void ShowProgress(std::u16string_view title, uint32_t percent);
    void EndProgress();

  private:
    void Erase();

    std::mutex lock_;  // over everything below
    std::ostream& out_;
    const bool isTerminal_;
    bool isProgressShown_ = false;
    uint32_t nextLineAt_ = 0;  // percent
};
