// A part of the stored data set: it turns itself into an XML text and back. It may change while another
// thread stores it. Whoever does that resets the mark before taking the text, and every change sets it last:
// so a change that the text lacks, or has in half, is stored the next time.
#pragma once

#include <string>
#include <string_view>

#include "foundation/SharedValue.h"

class IPersistence {
  public:
    virtual ~IPersistence() = default;
    // Raises for a text that can't be read, and takes nothing of it.
    virtual void Check(std::u16string_view) const {}
    virtual void ReadFromXML(std::u16string_view xml) = 0;  // it counts as stored then
    virtual std::u16string WriteToXML() = 0;
    virtual bool IsModified() const = 0;
    virtual void ResetModified() = 0;
};

// A text that is stored with the data set, such as the device tag. New ones count as modified.
class CStringObject : public IPersistence {
  public:
    void ReadFromXML(std::u16string_view xml) override;
    std::u16string WriteToXML() override;
    bool IsModified() const override;
    void ResetModified() override;
    void SetValue(std::u16string_view value);
    std::u16string GetValue() const { return value_.Get(); }

  private:
    SharedValue<std::u16string> value_;
    SharedValue<bool> modified_ = true;
};
