/*
 * Shows the pages of a method on the console and turns typed lines into answers. Answer sends
 * countdowns to WatchCountdown, which doesn't ask again, and other pages through Read and then a
 * loop of ReadAnswer, MoveValve and MethodPage::Interpret until a line makes sense. The page shown
 * last is kept in latest_, which tells a repeated page from a new one.
 */
#include "run/PersonAtTerminal.h"

#include <algorithm>

#include "frame/SimulatedActuator.h"
#include "platform/text/Format.h"
#include "platform/text/Numbers.h"

namespace {

constexpr std::u16string_view kMoveValve = u"valve ";

// What Enter means.
std::u16string GetProposal(const MethodPage& page) {
    if (!page.value) return u"OK";
    // Choices are shown by the number that Interpret accepts, counted from 1. If none has the
    // proposed value, the value itself is shown.
    for (size_t index = 0; index < page.choices.size(); ++index)
        if (page.choices[index].value == *page.value)
            return text::Format(u"%u", static_cast<uint32_t>(index + 1));
    return *page.value;
}

}  // namespace

void PersonAtTerminal::Explain() {
    console_.Print(
        u"Enter takes what stands in brackets, \"cancel\" ends the procedure, and \"valve 60\" moves "
        u"the simulated valve to 60 %.");
}

std::optional<MethodAnswer> PersonAtTerminal::Answer(const MethodPage& page) {
    if (page.IsCountdown()) return WatchCountdown(page);
    Read(page);
    while (const std::optional<std::u16string> line = ReadAnswer(page)) {
        // Comes before Interpret, which would take "valve 60" for the value on a page that asks
        // for one. The loop then prompts again with the new position and meter reading.
        if (MoveValve(*line)) continue;
        if (const std::optional<MethodAnswer> answer = page.Interpret(*line)) return answer;
        std::u16string hint =
            page.choices.empty() ? u"Press Enter for OK" : u"Type the number of your choice";
        console_.Print(hint += page.Has(u"cancel") ? u", or type \"cancel\"." : u".");
    }
    return std::nullopt;
}

void PersonAtTerminal::Read(const MethodPage& page) {
    const bool isNewCaption = page.caption != latest_.caption;
    if (isNewCaption) {
        console_.Print();
        console_.Print(page.caption);
    }
    // The same caption and text twice in a row mean that the last entry wasn't accepted. This is
    // reported only where a value is typed freely.
    const bool isAskedAgain = !isNewCaption && page.text == latest_.text;
    if (isAskedAgain && page.value && page.choices.empty()) console_.Print(u"This value isn't valid.");
    console_.PrintLines(page.text);
    for (size_t index = 0; index < page.choices.size(); ++index)
        console_.Print(
            text::Format(u"%3u  %s", static_cast<uint32_t>(index + 1), page.choices[index].caption), 5);
    latest_ = page;
}

std::optional<MethodAnswer> PersonAtTerminal::WatchCountdown(const MethodPage& page) {
    // The last line is the count: "Wait\n5" splits into "Wait\n" and "5". Without a line break
    // rfind gives npos, and adding 1 wraps to 0, so the whole text is the count.
    const std::u16string count = page.text.substr(page.text.rfind(u'\n') + 1);
    MethodPage message = page;
    message.text.resize(page.text.size() - count.size());
    // Read stores the message without its count, so the following pages of the same countdown
    // renew only the count.
    if (message.text != latest_.text || message.caption != latest_.caption) Read(message);
    console_.ShowMoment(count + u" > ");
    const std::optional<std::u16string> line = answers_.TakeTyped();
    return line ? page.Interpret(*line) : std::nullopt;
}

std::optional<std::u16string> PersonAtTerminal::ReadAnswer(const MethodPage& page) {
    if (hasLeft_) return std::nullopt;
    console_.Prompt(text::Format(u"%.0f %% open, meter %.2f mA [%s]%s > ", actuator_.GetPosition(),
                                 actuator_.ReadMeter(), GetProposal(page),
                                 page.unit.empty() ? page.unit : u" " + page.unit));
    const std::optional<std::u16string> line = answers_.Wait();
    if (!line) {
        // From now on ReadAnswer returns at once, so the method is cancelled only once even if
        // more pages come.
        hasLeft_ = true;
        console_.Print(u"cancel");
        cancelMethod_();
    } else if (!answers_.AreTyped()) {
        console_.Print(*line);
    }
    return line;
}

bool PersonAtTerminal::MoveValve(std::u16string_view line) {
    if (!line.starts_with(kMoveValve)) return false;
    line.remove_prefix(kMoveValve.size());
    const auto position = text::ParseDouble(line);
    // Without a number the line isn't a valve command and goes on to Interpret.
    if (position.length == 0) return false;
    actuator_.TurnTo(position.value);
    return true;
}
