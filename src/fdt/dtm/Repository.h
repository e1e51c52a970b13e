// Named values that are stored with the data set, for parts of the DTM that have no text of their own there.
// Any thread may use it.
#pragma once

#include <map>
#include <string>
#include <string_view>

#include "foundation/Threading.h"
#include "platform/com/Variant.h"

class CStreamWrapper;

class CRepository {
  public:
    using Items = std::map<std::u16string, _variant_t, std::less<>>;

    virtual ~CRepository() = default;

    // A value that can't be stored raises StreamError and changes nothing.
    void SetItem(std::u16string_view name, const _variant_t& value);
    _variant_t GetItem(std::u16string_view name) const;  // raises a standard exception for a missing one

    void Save(CStreamWrapper& stream) const;
    static Items ReadItems(CStreamWrapper& stream);
    void Load(Items items);  // others that are already there stay

    bool IsModified() const;  // at first, too
    void ResetModified();

  private:
    Threading::CCriticalSection lock_;  // over both
    Items items_;
    bool modified_ = true;
};
