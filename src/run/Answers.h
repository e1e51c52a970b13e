// The lines that answer questions: typed at a terminal, or piped in.
#pragma once

#include <iosfwd>
#include <optional>
#include <string>

class Answers {
  public:
    static constexpr int NoTerminal = -1;

    // `terminal`: the file descriptor behind the lines, if somebody types them there.
    explicit Answers(std::istream& lines, int terminal = NoTerminal) : lines_(lines), terminal_(terminal) {}

    bool AreTyped() const { return terminal_ != NoTerminal; }
    std::optional<std::u16string>
    Wait();  // for a line, without blanks around it; none: that was the last one
    // What has been typed unasked. Piped lines wait for their question.
    std::optional<std::u16string> TakeTyped();

  private:
    std::istream& lines_;
    const int terminal_;
};
