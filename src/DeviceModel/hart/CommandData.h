// The data bytes of requests and replies: where each item of a transaction lies, and the two that write and
// read them.
#pragma once

#include <bit>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "DeviceModel/hart/Command.h"

class CPrimitiveParameter;
class ICommunication;
class IParameters;
class IVirtualMemory;
class Location;

// The parameter whose value travels in the item; null for a constant, for an element that its path doesn't
// reach and for a parameter that the memory doesn't hold.
CPrimitiveParameter* FindCarriedParameter(const IVirtualMemory& memory, const CTransactionItem& item);
// Those of all items that have one, in their order.
std::vector<CPrimitiveParameter*> FindCarriedParameters(const IVirtualMemory& memory,
                                                        const std::vector<CTransactionItem>& items);

// Walks the items of a request or a reply and places each in the data bytes. Everything that has to know the
// layout uses this walk, so requests, replies and expected lengths always agree.
class CommandDataWalk {
  public:
    CommandDataWalk(const std::vector<CTransactionItem>& items, const IVirtualMemory& memory)
        : next_(items.data()), end_(next_ + items.size()), memory_(memory) {}

    // Steps to the next item that has bytes; false after the last. Raises for a parameter that the memory
    // doesn't hold. An element's path is followed only now: the index may have come with an earlier item.
    bool Next();

    const CTransactionItem& Item() const { return *item_; }
    CPrimitiveParameter* Parameter() const { return parameter_; }  // null: a constant
    uint32_t End() const { return offset_ + width_; }              // how long the data are up to here
    // The item's bytes, or those of the group that it shares. The data reach to End.
    std::span<uint8_t> Bytes(std::vector<uint8_t>& data) const {
        return std::span(data).subspan(offset_, width_);
    }

  private:
    void Place();

    const CTransactionItem* next_;
    const CTransactionItem* end_;
    const IVirtualMemory& memory_;
    const CTransactionItem* item_ = nullptr;
    CPrimitiveParameter* parameter_ = nullptr;
    uint32_t offset_ = 0;
    uint32_t width_ = 0;
    uint32_t groupMask_ = 0;  // bits taken in the open group; 0: none is open
};

class CCommandDataBase {
  public:
    explicit CCommandDataBase(IParameters& parameters) : parameters_(parameters) {}
    virtual ~CCommandDataBase() = default;

  protected:
    // Copies the stored value, as far as there is room for it.
    void GetParameterBytes(const CPrimitiveParameter& parameter, std::span<uint8_t> destination) const;
    static int GetMaskShift(uint32_t mask) { return std::countr_zero(mask); }
    void LogParameter(const Location& location, const CPrimitiveParameter& parameter) const;

    IParameters& parameters_;
};

class CCommandDataAssembler : public CCommandDataBase {
  public:
    using CCommandDataBase::CCommandDataBase;
    void AssembleData(const std::vector<CTransactionItem>& items, std::vector<uint8_t>& data) const;

  private:
    void AssembleItem(const CTransactionItem& item, const CPrimitiveParameter& parameter,
                      std::span<uint8_t> bytes) const;
};

class CCommandDataDisassembler : public CCommandDataBase {
  public:
    CCommandDataDisassembler(IParameters& parameters, ICommunication& communication)
        : CCommandDataBase(parameters), communication_(communication) {}

    // Values that lie beyond the end of a short reply keep what they have; a constant there raises.
    void DisassembleData(const std::vector<CTransactionItem>& items, std::u16string_view reply,
                         bool keepsEntries = false) const;
    uint32_t GetExpectedLength(const std::vector<CTransactionItem>& items) const;

  private:
    static void DisassembleItem(const CTransactionItem& item, const CPrimitiveParameter& parameter,
                                std::span<uint8_t> bytes, IVirtualMemory& memory);

    ICommunication& communication_;
};
