// Unsigned numbers whose value is an index into a HART index array.
#pragma once

#include "DeviceModel/parameters/NumericParameter.h"

class IIndexParameter {
  public:
    virtual ~IIndexParameter() = default;
    virtual void SetIndexArrayId(int32_t id) = 0;
    virtual int32_t GetIndexArrayId() const = 0;
};

// Keeps the array id apart from the number itself, so that code holding an IIndexParameter can
// read or change it whatever the width of the index.
class CIndexParameter : public IIndexParameter {
  public:
    explicit CIndexParameter(int32_t indexArrayId) : indexArrayId_(indexArrayId) {}
    void SetIndexArrayId(int32_t id) override { indexArrayId_ = id; }
    int32_t GetIndexArrayId() const override { return indexArrayId_; }

  private:
    int32_t indexArrayId_;
};

// The number is stored like any other of its width, but reports DataTypeCode as its data type:
// CIndex8Parameter stores an unsigned byte and reports Index8. CNumericParameter::GetTypeLimitText
// recognises an index by that difference.
template <class Number, DataType DataTypeCode>
class TIndexParameter final : public Number, public CIndexParameter {
  public:
    TIndexParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name, int32_t indexArrayId)
        : Number(memory, id, name, DataTypeCode), CIndexParameter(indexArrayId) {}
};

using CIndex8Parameter = TIndexParameter<CUInt8Parameter, DataType::Index8>;
using CIndex16Parameter = TIndexParameter<CUInt16Parameter, DataType::Index16>;
using CIndex24Parameter = TIndexParameter<CUInt24Parameter, DataType::Index24>;
using CIndex32Parameter = TIndexParameter<CUInt32Parameter, DataType::Index32>;
