/*
 * Writes wrapped text, progress and questions to the output, one caller at a time. The public
 * calls take lock_, then remove a progress line that still stands before they write. Replace and
 * Erase expect the lock to be held, as the mutex can't be taken twice by one thread.
 */
#include "run/Console.h"

#include <algorithm>
#include <ostream>

#include "platform/text/Format.h"
#include "platform/text/Text.h"

void Console::Write(std::ostream& stream, std::u16string_view text, size_t indent) {
    const std::lock_guard lock(lock_);
    Erase();
    size_t width = width_;
    while (text.size() > width) {
        // A blank right at width still counts, since the line before it just fits. A word longer
        // than the line isn't cut: the break moves to the next blank behind it.
        size_t end = text.rfind(u' ', width);
        if (end == text.npos || end == 0) end = text.find(u' ', width);
        if (end == text.npos) break;
        stream << text::ToUtf8(text.substr(0, end)) << '\n' << std::string(indent, ' ');
        text.remove_prefix(end + 1);
        // The first line has its indent, if any, within the text; later ones get it written
        // separately, so less room is left.
        width = width_ - indent;
    }
    stream << text::ToUtf8(text) << std::endl;
}

void Console::PrintLines(std::u16string_view text, size_t indent) {
    while (!text.empty()) {
        const size_t length = std::min(text.find(u'\n'), text.size());
        const std::u16string_view line = text.substr(0, length);
        const size_t end = line.find_last_not_of(u' ') + 1;  // 0: an empty line
        // Takes the lock anew for each line, so another thread's output can come between two of
        // them.
        Print(std::u16string(end > 0 ? indent : 0, u' ') + std::u16string(line.substr(0, end)), indent);
        text.remove_prefix(std::min(length + 1, text.size()));
    }
}

void Console::ShowProgress(std::u16string_view title, uint32_t percent) {
    const std::lock_guard lock(lock_);
    const std::u16string end = text::Format(u": %u %%", percent);
    // Of a line that the terminal broke only the last part could be erased again.
    const std::string line = text::ToUtf8(std::u16string(title.substr(0, width_ - end.size())) + end);
    if (isTerminal_) {
        Replace(line);
    } else if (percent >= nextLineAt_) {
        out_ << line << std::endl;
        // The next multiple of 25 above percent: 30 gives 50, and 100 gives 125, so a repeated 100
        // prints nothing more.
        nextLineAt_ = (percent / kLineEvery + 1) * kLineEvery;
    }
}

void Console::EndProgress() {
    const std::lock_guard lock(lock_);
    Erase();
    nextLineAt_ = kLineEvery;
}

void Console::ShowMoment(std::u16string_view line) {
    const std::lock_guard lock(lock_);
    if (isTerminal_) Replace(text::ToUtf8(line.substr(0, width_)));
}

void Console::Prompt(std::u16string_view question) {
    const std::lock_guard lock(lock_);
    Erase();
    // Isn't marked as progress, so the next output leaves the question standing.
    out_ << text::ToUtf8(question) << std::flush;
}

void Console::Replace(const std::string& line) {
    Erase();
    out_ << line << std::flush;
    isProgressShown_ = true;
}

void Console::Erase() {
    // Back to the first column, then clear to the end of the line.
    if (isProgressShown_) out_ << "\r\x1b[K";
    isProgressShown_ = false;
}
