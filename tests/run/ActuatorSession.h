// An actuator that is connected the way the DTM connects it, from the device model down to the wire.
#pragma once

#include <sstream>

#include "DeviceModel/parameters/BinaryBuffer.h"
#include "DeviceModel/services/PersistenceService.h"
#include "frame/ManualClock.h"
#include "frame/SimulatedActuator.h"
#include "frame/SimulatedChannel.h"
#include "run/LineMeter.h"
#include "run/Session.h"
#include "run/TextsAndSchemas.h"

class ActuatorSession : public testing::Test {
  protected:
    static void SetUpTestSuite() { LoadTextsAndSchemas(); }

    // The data set that the user sees and edits, and its bytes.
    IVirtualMemory& DataSet() { return session->GetMemory(MemoryKind::Offline); }
    std::u16string Value(int32_t id) { return DataSet().GetPrimitiveParameter(id)->GetDisplayValue(); }
    void Enter(int32_t id, std::u16string_view text) {
        std::u16string error;
        ASSERT_TRUE(DataSet().GetPrimitiveParameter(id)->SetFromEngineeringValue(text, error));
    }
    void Apply() { DataSet().GetBufferAdministration()->CommitWorkingCopy(); }
    std::u16string Bytes(bool edited) { return DataSet().GetBuffer(edited)->ToHexString(); }
    IPersistence& Persistence() { return *session->GetModel().GetPersistenceService()->GetPersistence(); }

    // What the user has read since the last time, in one line.
    std::string TakeOutput() {
        std::string text = output.str();
        output.str({});
        std::ranges::replace(text, '\n', ' ');
        return text;
    }

    std::ostringstream output;
    Console console{output, output};
    ManualClock pauses;  // cost no time
    const std::shared_ptr<SimulatedActuator> actuator = std::make_shared<SimulatedActuator>(0, pauses);
    const com_ptr<SimulatedChannel> channel = MakeObject<SimulatedChannel>(SimulatedLine{actuator});
    LineMeter meter{pauses};
    CConsoleFrame frame{console, meter.Watch(channel)};
    std::unique_ptr<Session> session = std::make_unique<Session>(frame, 0, meter);
};
