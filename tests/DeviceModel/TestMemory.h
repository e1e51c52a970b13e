// A parameter memory of its own for each test, and short words for what such tests do again and again.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

#include "DeviceModel/parameters/ParameterFactory.h"
#include "foundation/LanguageSupport.h"
#include "platform/text/Text.h"
#include "support/ParameterMemory.h"

struct TestUpdater : CUpdaterBase {
    TestUpdater(IVirtualMemory& memory, std::function<void(bool valueChanged)> body)
        : CUpdaterBase(memory, nullptr, nullptr), run(std::move(body)) {}
    void OnValueChanged() override { run(true); }
    void OnRawValueSet() override { run(false); }
    std::function<void(bool valueChanged)> run;
};

class MemoryTest : public testing::Test, protected ParameterMemory {
  protected:
    void React(
        int32_t id, std::function<void(bool valueChanged)> body = [](bool) {}) {
        memory.GetPrimitiveParameter(id)->AddAction(std::make_unique<TestUpdater>(memory, std::move(body)));
    }
    std::vector<uint8_t> Bytes(bool working = false) const {
        const auto bytes = memory.GetBuffer(working)->Bytes();
        return {bytes.begin(), bytes.end()};
    }
    CValueWrapper& Value(int32_t id) const { return *memory.GetPrimitiveParameter(id)->GetValueWrapper(); }

    CParameterFactory factory{memory, &services};
};

using Texts = std::vector<std::u16string>;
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
