// Somebody at the terminal who reads the pages of device methods and answers them there. The actuator is
// simulated, so its valve and the meter in its loop are at hand, too.
#pragma once

#include <functional>

#include "run/Answers.h"
#include "run/Console.h"
#include "run/MethodPage.h"

class SimulatedActuator;

class PersonAtTerminal {
  public:
    PersonAtTerminal(Console& console, Answers& answers, SimulatedActuator& actuator,
                     std::function<void()> cancelMethod)
        : console_(console), answers_(answers), actuator_(actuator), cancelMethod_(std::move(cancelMethod)) {}

    void Explain();  // what can be typed
    // None: the page goes on by itself, or the last answer is gone. That cancels the method.
    std::optional<MethodAnswer> Answer(const MethodPage& page);

  private:
    void Read(const MethodPage& page);
    std::optional<MethodAnswer> WatchCountdown(const MethodPage& page);
    std::optional<std::u16string> ReadAnswer(const MethodPage& page);
    bool MoveValve(std::u16string_view line);

    Console& console_;
    Answers& answers_;
    SimulatedActuator& actuator_;
    const std::function<void()> cancelMethod_;
    MethodPage latest_;
    bool hasLeft_ = false;
};
