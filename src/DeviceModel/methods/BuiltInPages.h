// The pages that device methods show, one class a built-in function. The library makes one for each call.
#pragma once

#include "DeviceModel/methods/MethodPage.h"

class CParameterBase;
class ILocalVariableAccess;
class IVirtualMemory;

class CBuiltInAcknowledge final : public CMessagePage {
  public:
    CBuiltInAcknowledge(std::u16string_view captionKey, std::u16string_view prompt,
                        CBuiltInEmbedVarBase values);
};

class CBuiltInPutMessage final : public CMessagePage {
  public:
    CBuiltInPutMessage(std::u16string_view captionKey, std::u16string_view prompt,
                       CBuiltInEmbedVarBase values);
};

// What the device has reported, in words that are shown as they are.
class CBuiltInDisplayStatus final : public CBuiltInUIBase {
  public:
    CBuiltInDisplayStatus(std::u16string_view captionKey, std::u16string_view text);
};

class CBuiltInDelay final : public CMessagePage {
  public:
    CBuiltInDelay(std::u16string_view captionKey, int32_t seconds, std::u16string_view prompt,
                  CBuiltInEmbedVarBase values);

    bool IsEndedBy(Answer answer) const override { return answer == Answer::Cancel; }
    uint32_t GetPeriod() const override { return 1000; }
    bool IsCountdown() const override { return secondsLeft_ >= 0; }
    bool HasRunOut() const override { return secondsLeft_ == 0; }
    std::u16string Tick() override;

  private:
    std::u16string ComposeText() const;

    int32_t secondsLeft_;  // below zero: until the user cancels it
};

class CBuiltInDisplayDynamics final : public CMessagePage {
  public:
    CBuiltInDisplayDynamics(std::u16string_view captionKey, std::u16string_view prompt,
                            CBuiltInEmbedVarBase values);

    bool IsEndedBy(Answer answer) const override { return answer == Answer::Ok; }
    uint32_t GetPeriod() const override { return 1000; }
    std::u16string Tick() override;
};

class CBuiltInSelectFromList : public CMessagePage {
  public:
    CBuiltInSelectFromList(std::u16string_view captionKey, std::u16string_view prompt,
                           CBuiltInEmbedVarBase values, std::u16string_view options);
    int32_t GetSelection() const;  // raises when the answer holds no number

  protected:
    using CMessagePage::CMessagePage;
};

class CBuiltInSelectFromListAndDisplayDynamics final : public CBuiltInSelectFromList {
  public:
    CBuiltInSelectFromListAndDisplayDynamics(std::u16string_view captionKey, std::u16string_view prompt,
                                             CBuiltInEmbedVarBase values, std::u16string_view options);

    bool IsEndedBy(Answer answer) const override { return answer == Answer::Ok || answer == Answer::Cancel; }
    uint32_t GetPeriod() const override { return 2000; }
    std::u16string Tick() override;
    void ShowText(std::u16string_view text) override;
    ControlNotification GetRefreshKind() const override { return ControlNotification::MethodPageRefreshed; }
};

// The user edits a value of the memory that the method works on, or one of the method's own variables. What
// is refused stays as it was.
class CBuiltInGetDevVarValue final : public CMessagePage {
  public:
    CBuiltInGetDevVarValue(std::u16string_view captionKey, std::u16string_view prompt,
                           CBuiltInEmbedVarBase values, IVirtualMemory& memory, int32_t parameterId);
    bool TakeEntry() const;

  private:
    CPrimitiveParameter& parameter_;
};

class CBuiltInGetLocalVarValue final : public CMessagePage {
  public:
    CBuiltInGetLocalVarValue(std::u16string_view captionKey, std::u16string_view prompt,
                             CBuiltInEmbedVarBase values, const ILocalVariableAccess& variables,
                             std::u16string_view name);
    bool TakeEntry() const;

  private:
    CParameterBase* const variable_;  // null: there is none of that name
};
