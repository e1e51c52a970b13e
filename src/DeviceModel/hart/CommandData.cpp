// The items of a transaction lie back to back, without padding, lengths or separators:
//
//   value      the whole value; numbers most significant byte first, texts and dates as they are stored
//   group      1 to 4 bytes, most significant first; several masked values each have their bits in it
//   constant   one byte
//
//   for example   value       group                        value
//                 u16 0x1234  0xF0 -> 5      0x0F -> 10    u8 7
//   bytes         12 34       5A                           07
//
// A masked value joins the open group, unless its bits are taken there or it needs a wider group: then a new
// one begins. Anything that isn't masked closes the group. An element that its index doesn't reach has no
// bytes.
#include "DeviceModel/hart/CommandData.h"

#include <algorithm>
#include <array>

#include "DeviceModel/hart/Communication.h"
#include "DeviceModel/hart/CommunicationOptimizer.h"
#include "DeviceModel/parameters/BinaryBuffer.h"
#include "DeviceModel/parameters/IParameters.h"
#include "DeviceModel/parameters/ParameterBase.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "foundation/Conversions.h"
#include "foundation/Location.h"
#include "foundation/Logger.h"

namespace {

using Kind = CTransactionItem::Kind;

CParameterBase* FollowPath(const IVirtualMemory& memory, const CTransactionItem& item) {
    const ValueScope scope(memory);  // the path may go through the values of index parameters
    try {
        return ResolveIndexedParameter(memory, item.parameterId, item.path);
    } catch (...) {
        return nullptr;  // an index without an element: ordinary for slots that aren't in use
    }
}

bool IsEntered(const CPrimitiveParameter& parameter) {
    const ValueScope scope(parameter.GetMemory());
    return parameter.GetValueOrigin() == ValueOrigin::User;
}

void LogConstant(const Location& location, std::u16string_view text, uint8_t constant) {
    GetLogger()->Log(LogLevel::Trace, {}, location.Text(), text, CConversions::to_string(constant));
}

}  // namespace

CPrimitiveParameter* FindCarriedParameter(const IVirtualMemory& memory, const CTransactionItem& item) {
    if (item.kind == Kind::Constant) return nullptr;
    CParameterBase* parameter =
        item.kind == Kind::Indexed ? FollowPath(memory, item) : memory.LookupParameter(item.parameterId);
    if (!parameter || parameter->GetKind() != ParameterKind::Primitive) return nullptr;
    return static_cast<CPrimitiveParameter*>(parameter);
}

std::vector<CPrimitiveParameter*> FindCarriedParameters(const IVirtualMemory& memory,
                                                        const std::vector<CTransactionItem>& items) {
    std::vector<CPrimitiveParameter*> parameters;
    for (const CTransactionItem& item : items)
        if (CPrimitiveParameter* const parameter = FindCarriedParameter(memory, item))
            parameters.push_back(parameter);
    return parameters;
}

bool CommandDataWalk::Next() {
    while (next_ != end_) {
        item_ = next_++;
        parameter_ = item_->kind == Kind::Parameter ? memory_.GetPrimitiveParameter(item_->parameterId)
                                                    : FindCarriedParameter(memory_, *item_);
        if (!parameter_ && item_->kind == Kind::Indexed) continue;
        Place();
        return true;
    }
    return false;
}

void CommandDataWalk::Place() {
    const uint32_t mask = parameter_ ? item_->bitMask : 0;
    uint32_t width = parameter_ ? parameter_->GetSize() : 1;
    if (mask != 0) {
        width = item_->byteCount > 0 ? item_->byteCount : (std::bit_width(mask) + 7) / 8;
        if (groupMask_ != 0 && (groupMask_ & mask) == 0 && width <= width_) {
            groupMask_ |= mask;
            return;
        }
    }
    offset_ += width_;
    width_ = width;
    groupMask_ = mask;
}

void CCommandDataBase::GetParameterBytes(const CPrimitiveParameter& parameter,
                                         std::span<uint8_t> destination) const {
    const ValueScope scope(parameters_);
    const std::span<const uint8_t> stored = parameter.GetRawData();
    std::copy_n(stored.begin(), std::min(stored.size(), destination.size()), destination.begin());
}

void CCommandDataBase::LogParameter(const Location& location, const CPrimitiveParameter& parameter) const {
    std::u16string value = u"***";
    if (!parameter.IsConfidential()) {
        const ValueScope scope(parameters_);
        value = parameter.GetDisplayValue();
    }
    GetLogger()->Log(LogLevel::Trace, {}, location.Text(), u"Parameter name " + parameter.GetName(), value);
}

void CCommandDataAssembler::AssembleData(const std::vector<CTransactionItem>& items,
                                         std::vector<uint8_t>& data) const {
    const Location location(u"CCommandDataAssembler::AssembleData");
    const bool traced = GetLogger()->IsEnabled(LogLevel::Trace);
    CommandDataWalk walk(items, *parameters_.GetCurrentMemory());
    while (walk.Next()) {
        data.resize(walk.End());
        const std::span<uint8_t> bytes = walk.Bytes(data);
        if (const CPrimitiveParameter* parameter = walk.Parameter()) {
            if (traced) LogParameter(location, *parameter);
            AssembleItem(walk.Item(), *parameter, bytes);
        } else {
            bytes[0] = walk.Item().constant;
            if (traced) LogConstant(location, u"A constant is added", walk.Item().constant);
        }
    }
}

void CCommandDataAssembler::AssembleItem(const CTransactionItem& item, const CPrimitiveParameter& parameter,
                                         std::span<uint8_t> bytes) const {
    if (item.bitMask == 0) {
        GetParameterBytes(parameter, bytes);
        if (!parameter.KeepsByteOrder()) std::reverse(bytes.begin(), bytes.end());
        return;
    }
    std::array<uint8_t, 4> stored{};
    GetParameterBytes(parameter, stored);
    const uint32_t value = stored[0] | stored[1] << 8 | stored[2] << 16 | uint32_t{stored[3]} << 24;
    uint32_t bits = (value << GetMaskShift(item.bitMask)) & item.bitMask;
    for (auto byte = bytes.rbegin(); byte != bytes.rend(); ++byte, bits >>= 8)
        *byte |= static_cast<uint8_t>(bits);
}

void CCommandDataDisassembler::DisassembleData(const std::vector<CTransactionItem>& items,
                                               std::u16string_view reply, bool keepsEntries) const {
    // The log knows both directions by the assembler's name.
    const Location location(u"CCommandDataAssembler::DisassembleData");
    const bool traced = GetLogger()->IsEnabled(LogLevel::Trace);
    ICommunicationOptimizer* const optimizer = communication_.GetObserver();
    std::vector<uint8_t> data = CConversions::to_byte_array(reply, false);
    IVirtualMemory& memory = *parameters_.GetCurrentMemory();
    CommandDataWalk walk(items, memory);
    while (walk.Next()) {
        const bool arrived = walk.End() <= data.size();
        if (const CPrimitiveParameter* parameter = walk.Parameter()) {
            if (arrived && !(keepsEntries && IsEntered(*parameter)))
                DisassembleItem(walk.Item(), *parameter, walk.Bytes(data), memory);
            if (optimizer) optimizer->ForgetParameter(walk.Item().parameterId);
            if (traced && arrived) LogParameter(location, *parameter);
        } else {
            if (!arrived) throw MissingValue();
            if (traced) LogConstant(location, u"A constant was in the response", walk.Bytes(data)[0]);
        }
    }
}

void CCommandDataDisassembler::DisassembleItem(const CTransactionItem& item,
                                               const CPrimitiveParameter& parameter, std::span<uint8_t> bytes,
                                               IVirtualMemory& memory) {
    if (item.bitMask == 0) {
        if (!parameter.KeepsByteOrder()) std::reverse(bytes.begin(), bytes.end());
        memory.SetValueBytes(parameter.GetId(), bytes);
        return;
    }
    uint32_t group = 0;
    for (const uint8_t byte : bytes)
        group = group << 8 | byte;
    uint32_t value = (group & item.bitMask) >> GetMaskShift(item.bitMask);
    std::array<uint8_t, 8> stored{};
    for (uint8_t& byte : stored) {
        byte = static_cast<uint8_t>(value);
        value >>= 8;
    }
    memory.SetValueBytes(parameter.GetId(),
                         std::span(stored).first(std::min<size_t>(parameter.GetSize(), stored.size())));
}

uint32_t CCommandDataDisassembler::GetExpectedLength(const std::vector<CTransactionItem>& items) const {
    CommandDataWalk walk(items, *parameters_.GetCurrentMemory());
    while (walk.Next()) {
    }
    return walk.End();
}
