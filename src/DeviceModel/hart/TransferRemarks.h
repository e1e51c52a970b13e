// Why a transfer didn't bring every value, or not as it was: for the one message at its end, which has each
// reason once, with all values that it is about.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

class CPrimitiveParameter;

class CTransferRemarks {
  public:
    enum class Origin { Device, Line };  // whether the device says so itself

    void Add(Origin origin, std::u16string_view reason, const std::vector<CPrimitiveParameter*>& values);

    // What another one has, as far as it is about the values that are meant.
    void Add(const CTransferRemarks& other, const std::function<bool(int32_t parameterId)>& isMeant);

    // Drops what is about other values only.
    void KeepAbout(const std::function<bool(int32_t parameterId)>& isMeant);

    bool IsEmpty() const { return remarks_.empty(); }
    bool HasAnswer() const { return hasAnswer_; }  // of the device
    bool IsAbout(const std::function<bool(int32_t parameterId)>& isMeant) const;
    // A line for each reason, with so many of its values by their names.
    std::u16string GetText(uint32_t namedValues) const;

  private:
    struct Remark {
        bool IsAbout(const std::function<bool(int32_t parameterId)>& isMeant) const;

        std::u16string reason;
        std::vector<CPrimitiveParameter*> values;  // none: it is about the transfer as a whole
    };
    std::vector<Remark> remarks_;
    bool hasAnswer_ = false;
};
