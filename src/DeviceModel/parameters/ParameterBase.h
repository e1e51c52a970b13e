// What every device parameter is: a raw value for the device, a typed value for the program, a text for
// people.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "DeviceModel/parameters/ParameterAction.h"
#include "DeviceModel/parameters/ParameterObserver.h"
#include "DeviceModel/parameters/Updater.h"
#include "DeviceModel/parameters/ValueWrapper.h"

class CPrimitiveParameter;
class IVirtualMemory;

class ITransmittable {
  public:
    virtual ~ITransmittable() = default;
    virtual void SetRawValue(std::span<const uint8_t> bytes) = 0;  // exactly GetSize bytes
    virtual uint32_t GetSize() const = 0;
    virtual std::span<const uint8_t> GetRawData() const = 0;
};

class IRuntimeEvaluation {
  public:
    virtual ~IRuntimeEvaluation() = default;
    virtual CValueWrapper* GetValueWrapper() const = 0;
};

class IDisplayable {
  public:
    virtual ~IDisplayable() = default;
    virtual std::u16string GetDisplayValue() const = 0;
    // False: the text was refused, and the error text says why. That changes nothing.
    virtual bool SetFromEngineeringValue(std::u16string_view text, std::u16string& error) = 0;
    virtual std::u16string GetUnit() const = 0;   // translated
    virtual std::u16string GetHelp() const = 0;   // a text key
    virtual std::u16string GetLabel() const = 0;  // a text key
};

enum class ParameterKind { Primitive = 1, Collection = 4, IndexArray = 5, Image = 6 };

class CParameterBase : public ITransmittable, public IRuntimeEvaluation, public IDisplayable {
  public:
    CParameterBase(ParameterKind kind, IVirtualMemory& memory, int32_t id, std::u16string_view name);

    virtual std::span<const uint8_t> GetBufferData() const = 0;
    virtual ParameterKind GetKind() const { return kind_; }
    virtual std::u16string GetAdditionalDescription() const;
    std::u16string GetHelp() const override { return helpKey_; }
    std::u16string GetLabel() const override { return labelKey_; }

    const std::u16string& GetName() const { return name_; }
    int32_t GetId() const { return id_; }
    IVirtualMemory& GetMemory() const { return memory_; }
    void SetLabel(std::u16string_view key);
    void SetHelp(std::u16string_view key);
    void SetCommunicated(bool communicated) { communicated_ = communicated; }
    bool IsCommunicated() const { return communicated_; }  // false: the user interface's own value
    // Updaters keep it up to date: it never gets too old.
    void SetComputed(bool computed) { computed_ = computed; }
    bool IsComputed() const { return computed_; }
    void EnableChangeNotification(bool on) { notifiesChanges_ = on; }

    // When the device last sent the value, in the seconds of CurrentTimeStamp; 0: it never did.
    int64_t GetTimeStamp() const { return timeStamp_; }
    void SetTimeStamp(int64_t seconds) { timeStamp_ = seconds; }
    static int64_t CurrentTimeStamp();

  protected:
    void NotifyAttributeChanged() const;  // when change notification is on

  private:
    std::u16string name_;
    ParameterKind kind_;
    IVirtualMemory& memory_;
    int32_t id_;
    bool communicated_ = true;
    bool computed_ = false;
    std::u16string labelKey_;
    std::u16string helpKey_;
    int64_t timeStamp_ = 0;
    bool notifiesChanges_ = false;
};

enum class Handling { Read, Write, ReadWrite, None };

// Who wrote a parameter's value last. An edit is the user's value once it is applied.
enum class ValueOrigin {
    Unknown,  // initial, stored or computed
    User,
    Device,
};

// An optional check of a parameter's value.
class IValidator {
  public:
    virtual ~IValidator() = default;
    virtual bool Check(const CPrimitiveParameter& parameter, std::u16string& error) const = 0;
    virtual bool Decides(const CPrimitiveParameter& parameter) const = 0;
};

// A parameter with a value of its own.
class CPrimitiveParameter : public CParameterBase, public IParameterAction {
  public:
    CPrimitiveParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name, DataType dataType);

    virtual DataType GetDataType() const { return dataType_; }
    virtual void AddAction(std::unique_ptr<CUpdaterBase> updater);
    virtual void SetValidator(std::unique_ptr<IValidator> validator);
    // Run what reacts to a typed write, or to raw bytes; true: something did.
    virtual bool OnValueChanged();
    virtual bool OnRawValueSet();
    virtual void OnEditDiscarded() {}  // the value is again the one from before the edit
    virtual std::u16string GetUnitKey() const { return unitKey_; }
    virtual void ApplyDefaultValue() = 0;
    virtual bool Validate(std::u16string& error) const;
    // As SetFromEngineeringValue, but for good: what is accepted is no edit that waits to be applied.
    bool ApplyEngineeringValue(std::u16string_view text, std::u16string& error);

    CValueWrapper* GetValueWrapper() const override { return value_.get(); }
    uint32_t GetSize() const override;
    std::span<const uint8_t> GetRawData() const override;
    std::span<const uint8_t> GetBufferData() const override;
    std::u16string GetUnit() const override;

    void SetRawValue(std::span<const uint8_t> bytes) override;

    void AddDependentParameter(CParameterBase* parameter) { dependents_.push_back(parameter); }
    const std::vector<CParameterBase*>& GetDependentParameters() const { return dependents_; }
    void AddObserver(IParameterObserver* observer) { observers_.push_back(observer); }
    const std::vector<std::unique_ptr<CUpdaterBase>>& GetUpdaters() const { return updaters_; }
    void RunUpdaters(bool valueChanged) const;  // false: raw bytes were set

    void SetHandling(Handling handling);
    Handling GetHandling() const { return handling_; }
    void SetVisible(bool visible);
    bool IsVisible() const { return visible_; }
    void SetUnit(std::u16string_view key);
    void SetUnitParameter(CPrimitiveParameter* parameter);
    CPrimitiveParameter* GetUnitParameter() const { return unitParameter_; }

    void SetPreEditAction(int32_t methodId, IOperations* executor) override;
    int32_t GetPreEditAction() const override { return preEditAction_; }
    void AddPostEditAction(int32_t methodId, IOperations* executor) override;
    int32_t GetPostEditAction() const override { return lastPostEditAction_; }
    void SetPreReadAction(int32_t methodId) override { preReadAction_ = methodId; }
    int32_t GetPreReadAction() const override { return preReadAction_; }
    void SetPreWriteAction(int32_t methodId) override { preWriteAction_ = methodId; }
    int32_t GetPreWriteAction() const override { return preWriteAction_; }
    void SetPostReadAction(int32_t methodId) override { postReadAction_ = methodId; }
    int32_t GetPostReadAction() const override { return postReadAction_; }
    void SetPostWriteAction(int32_t methodId) override { postWriteAction_ = methodId; }
    int32_t GetPostWriteAction() const override { return postWriteAction_; }
    // Neither lets an exception out: a failure is logged and answered with false.
    bool ExecutePreEditAction() const;
    static bool ExecutePostEditAction(const CPrimitiveParameter& parameter);

    // Shows in its own way what the other one holds, and is known as far as that is.
    void SetSource(const CPrimitiveParameter* source) { source_ = source; }
    const CPrimitiveParameter* GetSource() const { return source_; }

    void SetRefreshing(bool refreshing);
    bool IsRefreshing() const { return refreshing_; }  // read again and again while shown online
    void SetValid(bool valid) { valid_ = valid; }
    bool IsValid() const { return valid_; }  // the memory holds a value that the device confirmed
    void SetUpdaterOrder(int32_t order) { updaterOrder_ = order; }
    int32_t GetUpdaterOrder() const { return updaterOrder_; }
    uint32_t GetWriteDelay() const { return 0; }  // milliseconds to wait after a write to the device
    void SetOpenBreakoutSetting(bool on) { openBreakoutSetting_ = on; }
    bool IsOpenBreakoutSetting() const { return openBreakoutSetting_; }
    // People change it. The breakout torque is one, too, while it has no limit.
    bool IsSetting() const { return GetHandling() == Handling::ReadWrite || IsOpenBreakoutSetting(); }
    // Confidential values never reach the log or the screen.
    void SetConfidential(bool on) { confidential_ = on; }
    bool IsConfidential() const { return confidential_; }
    // Stands for unused places of a reply: its value means nothing.
    void SetSpare(bool on) { spare_ = on; }
    bool IsSpare() const { return spare_; }

    void SetValueOrigin(ValueOrigin origin) { valueOrigin_ = origin; }
    ValueOrigin GetValueOrigin() const { return valueOrigin_; }
    // False: the bytes are a number, reversed between the memory and the wire.
    bool KeepsByteOrder() const { return keepsByteOrder_; }

  protected:
    void SetValueWrapper(std::unique_ptr<CValueWrapper> value) { value_ = std::move(value); }
    void SetKeepsByteOrder(bool keeps) { keepsByteOrder_ = keeps; }

  private:
    void TellObservers(void (IParameterObserver::*change)(int32_t, MemoryKind)) const;

    struct PostEditAction {
        int32_t methodId;
        IOperations* executor;
    };

    DataType dataType_;
    std::unique_ptr<CValueWrapper> value_;
    std::vector<std::unique_ptr<CUpdaterBase>> updaters_;
    std::unique_ptr<IValidator> validator_;
    int32_t preEditAction_ = 0;
    int32_t lastPostEditAction_ = 0;
    int32_t preReadAction_ = 0;
    int32_t preWriteAction_ = 0;
    int32_t postReadAction_ = 0;
    int32_t postWriteAction_ = 0;
    std::vector<PostEditAction> postEditActions_;
    IOperations* actionExecutor_ = nullptr;
    bool refreshing_ = false;
    std::vector<CParameterBase*> dependents_;
    Handling handling_ = Handling::ReadWrite;
    bool visible_ = true;
    std::u16string unitKey_;
    CPrimitiveParameter* unitParameter_ = nullptr;
    const CPrimitiveParameter* source_ = nullptr;
    bool valid_ = true;
    std::vector<IParameterObserver*> observers_;
    ValueOrigin valueOrigin_ = ValueOrigin::Unknown;
    int32_t updaterOrder_ = 0;
    bool openBreakoutSetting_ = false;
    bool confidential_ = false;
    bool spare_ = false;
    bool keepsByteOrder_ = true;
};

// Every parameter of the memory that has a value of its own, in order of creation.
std::vector<CPrimitiveParameter*> GetValues(const IVirtualMemory& memory);
