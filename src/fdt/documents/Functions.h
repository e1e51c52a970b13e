// The functions that the DTM offers through the frame, and what the function manager asks of them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/FdtEnumTexts.h"

class IDTMNotification;
class IDTMStatus;
class IFunctionControls;

class IFunction {
  public:
    virtual ~IFunction() = default;
    virtual int32_t GetId() const = 0;
    virtual bool IsEnabled(OperationPhase phase) const = 0;
    virtual bool IsVisible() const = 0;
    virtual bool IsChecked() const = 0;
    // The texts are in the current language.
    virtual bool HasLabel() const = 0;
    virtual std::u16string GetLabel() const = 0;
    virtual bool HasName() const = 0;
    virtual std::u16string GetName() const = 0;
};

// A function whose user interface is a control that the frame opens.
class IFunctionActiveXInfo {
  public:
    virtual ~IFunctionActiveXInfo() = default;
    virtual std::u16string GetProgId() const = 0;
};

// A function that carries itself out, and tells the frame about its end.
class IFunctionCommand {
  public:
    virtual ~IFunctionCommand() = default;
    virtual void Execute(std::u16string_view invokeId, IDTMNotification* notification) = 0;
};

// Is a function offered while the DTM can talk to its device, while it can't, or both?
enum class Availability { Online, Offline, Always };

class CFunctionBase : public IFunction {
  public:
    explicit CFunctionBase(int32_t id) : id_(id) {}

    void SetDTMStatus(const IDTMStatus* status) { status_ = status; }
    void SetMode(Availability availability) { availability_ = availability; }
    void SetLabel(std::u16string_view languageKey) { labelKey_ = languageKey; }

    int32_t GetId() const override { return id_; }
    bool IsEnabled(OperationPhase phase) const override;
    bool IsVisible() const override { return true; }
    bool IsChecked() const override { return false; }
    bool HasLabel() const override { return !labelKey_.empty(); }
    std::u16string GetLabel() const override;  // the key itself, when the language has no text for it
    bool HasName() const override { return false; }
    std::u16string GetName() const override { return {}; }

  private:
    const int32_t id_;
    const IDTMStatus* status_ = nullptr;  // of the DTM, from the registration on
    Availability availability_ = Availability::Always;
    std::u16string labelKey_;
};

class CFunctionActiveX final : public CFunctionBase, public IFunctionActiveXInfo, public IFunctionCommand {
  public:
    CFunctionActiveX(int32_t id, std::u16string_view progId, IFunctionControls* controls)
        : CFunctionBase(id), progId_(progId), controls_(controls) {}

    bool IsEnabled(OperationPhase phase) const override;  // not while its control is open
    std::u16string GetProgId() const override { return progId_; }
    void Execute(std::u16string_view invokeId, IDTMNotification* notification) override;

  private:
    const std::u16string progId_;
    IFunctionControls* const controls_;
};
