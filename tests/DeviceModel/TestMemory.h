// A parameter memory of its own for each test. What it logs and tells the controls is recorded.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

#include "DeviceModel/parameters/ParameterFactory.h"
#include "DeviceModel/parameters/VirtualMemory.h"
#include "foundation/LanguageSupport.h"
#include "platform/text/Text.h"

struct RecordingServices : ICommonServices, IDeviceModelLogger {
    IDeviceModelLogger* GetLogger() override { return this; }
    INameLookup* GetLookup() override { return &lookup; }
    void Log(int32_t severity, std::u16string_view message, std::u16string_view) override {
        log.push_back(std::to_string(severity) + " " + text::ToUtf8(message));
    }
    void LogInfo(std::u16string_view message, std::u16string_view detail) override {
        Log(2, message, detail);
    }

    CLookupService lookup;
    std::vector<std::string> log;
};

struct RecordingControls : IControlNotifications {
    void NotifyControl(std::u16string_view key, int32_t kind, std::u16string_view payload) override {
        events.push_back(text::ToUtf8(key) + " " + std::to_string(kind) + " " + text::ToUtf8(payload));
    }
    void NotifyAllControls(int32_t, std::u16string_view) override {}

    std::vector<std::string> Take() { return std::exchange(events, {}); }

    std::vector<std::string> events;
};

struct TestUpdater : CUpdaterBase {
    TestUpdater(IVirtualMemory& memory, std::function<void(bool valueChanged)> body)
        : CUpdaterBase(memory, nullptr, nullptr), run(std::move(body)) {}
    void OnValueChanged() override { run(true); }
    void OnRawValueSet() override { run(false); }
    std::function<void(bool valueChanged)> run;
};

class MemoryTest : public testing::Test {
  protected:
    MemoryTest() {
        memory.SetNotificationSink(&controls);
        memory.AddNotificationTarget(u"ui");
    }

    void React(
        int32_t id, std::function<void(bool valueChanged)> body = [](bool) {}) {
        memory.GetPrimitiveParameter(id)->AddAction(std::make_unique<TestUpdater>(memory, std::move(body)));
    }
    std::vector<uint8_t> Bytes(bool working = false) const {
        const auto bytes = memory.GetBuffer(working)->Bytes();
        return {bytes.begin(), bytes.end()};
    }
    CValueWrapper& Value(int32_t id) const { return *memory.GetPrimitiveParameter(id)->GetValueWrapper(); }

    RecordingServices services;
    RecordingControls controls;
    CVirtualMemory memory{nullptr, services, u"OnlineParameters", true};
    CParameterFactory factory{memory, &services};
};

using Events = std::vector<std::string>;
using ByteList = std::vector<uint8_t>;
using Ids = std::vector<int32_t>;

// The text of the standard exception that the body raises; empty when it raises none.
template <class Body>
std::string RaisedText(Body&& body) {
    try {
        body();
        return {};
    } catch (const std::exception& raised) {
        return raised.what();
    }
}

inline std::string LanguageText(std::u16string_view key) {
    return text::ToUtf8(GetLanguageText(key));
}
