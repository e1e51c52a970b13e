#include "run/PersonAtTerminal.h"

#include "DeviceModel/methods/Operations.h"
#include "foundation/Conversions.h"
#include "foundation/StringUtilities.h"
#include "frame/SimulatedActuator.h"
#include "platform/text/Format.h"
#include "platform/text/Numbers.h"

namespace {

constexpr std::u16string_view kMoveValve = u"valve ";

void PrintLines(Console& console, std::u16string_view text) {
    while (!text.empty()) {
        const size_t length = std::min(text.find(u'\n'), text.size());
        console.Print(CStringUtilities::TrimRight(text.substr(0, length)));
        text.remove_prefix(std::min(length + 1, text.size()));
    }
}

// What Enter means.
std::u16string GetProposal(const MethodPage& page) {
    if (!page.value) return u"OK";
    for (size_t index = 0; index < page.choices.size(); ++index)
        if (page.choices[index].value == *page.value)
            return CConversions::to_string(static_cast<uint32_t>(index + 1));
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
    const bool isAskedAgain = !isNewCaption && page.text == latest_.text;
    if (isAskedAgain && page.value && page.choices.empty()) console_.Print(u"This value isn't valid.");
    PrintLines(console_, page.text);
    for (size_t index = 0; index < page.choices.size(); ++index)
        console_.Print(
            text::Format(u"%3u  %s", static_cast<uint32_t>(index + 1), page.choices[index].caption), 5);
    latest_ = page;
}

std::optional<MethodAnswer> PersonAtTerminal::WatchCountdown(const MethodPage& page) {
    const std::u16string count = CStringUtilities::AfterLastOf(page.text, u"\n");
    MethodPage message = page;
    message.text.resize(page.text.size() - count.size());
    if (message.text != latest_.text || message.caption != latest_.caption) Read(message);
    console_.ShowMoment(count + u" > ");
    const std::optional<std::u16string> line = answers_.TakeTyped();
    return line ? page.Interpret(*line) : std::nullopt;
}

std::optional<std::u16string> PersonAtTerminal::ReadAnswer(const MethodPage& page) {
    if (hasLeft_) return std::nullopt;
    console_.Prompt(text::Format(u"%.0f %% open, meter %.2f mA [%s] > ", actuator_.GetPosition(),
                                 actuator_.ReadMeter(), GetProposal(page)));
    const std::optional<std::u16string> line = answers_.Wait();
    if (!line) {
        hasLeft_ = true;
        console_.Print(u"cancel");
        operations_.CancelMethod();
    } else if (!answers_.AreTyped()) {
        console_.Print(*line);
    }
    return line;
}

bool PersonAtTerminal::MoveValve(std::u16string_view line) {
    if (!line.starts_with(kMoveValve)) return false;
    line.remove_prefix(kMoveValve.size());
    const auto position = text::ParseDouble(line);
    if (position.length == 0) return false;
    actuator_.TurnTo(position.value);
    return true;
}
