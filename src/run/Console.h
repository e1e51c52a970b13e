// Text for people, on a terminal or in a pipe. Any thread may write; lines never mix.
#pragma once

#include <cstdint>
#include <iosfwd>
#include <mutex>
#include <string>
#include <string_view>

class Console {
  public:
    static constexpr size_t NoTerminal = 0;

    // `columns` are those of the terminal that shows `out`. On a terminal the progress is one line that
    // changes and then goes; elsewhere it is a few lines.
    Console(std::ostream& out, std::ostream& errors, size_t columns = NoTerminal)
        : out_(out),
          errors_(errors),
          isTerminal_(columns != NoTerminal),
          width_(isTerminal_ ? columns : 80) {}

    size_t GetWidth() const { return width_; }
    // Breaks what is too long for a line between words; what follows is indented like that.
    void Print(std::u16string_view text = {}, size_t indent = 0) { Write(out_, text, indent); }
    void PrintLines(std::u16string_view text, size_t indent = 0);  // it has line breaks of its own
    void PrintError(std::u16string_view text) { Write(errors_, text, 0); }
    void ShowProgress(std::u16string_view title, uint32_t percent);
    void EndProgress();
    // On a terminal the next one takes its place; elsewhere it isn't shown.
    void ShowMoment(std::u16string_view line);
    void Prompt(std::u16string_view question);  // what is typed follows it

  private:
    void Write(std::ostream& stream, std::u16string_view text, size_t indent);
    void Replace(const std::string& line);
    void Erase();

    std::mutex lock_;  // over everything below
    std::ostream& out_;
    std::ostream& errors_;
    const bool isTerminal_;
    const size_t width_;
    bool isProgressShown_ = false;
    static constexpr uint32_t kLineEvery = 25;
    uint32_t nextLineAt_ = kLineEvery;  // percent
};
