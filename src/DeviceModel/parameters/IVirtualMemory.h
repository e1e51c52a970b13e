// A parameter memory: the parameters of one data set by id, and their raw values in one buffer.
//
// The value buffer is laid out in the order in which the parameters were created. It may have a working copy:
// typed reads and writes use that one while it exists, raw values for the device and for storage come from
// the main buffer. Users that share a memory between threads read and write it in a ValueScope.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/ControlNotifications.h"

class CBinaryBuffer;
class CParameterBase;
class CPrimitiveParameter;
class IMenuBuilder;
class IParameters;
class ValueLock;

enum class MemoryKind { Unregistered, Offline, Online };

class IParameterBufferAdministration {
  public:
    virtual ~IParameterBufferAdministration() = default;
    virtual void CreateWorkingCopy() = 0;  // anew, from the main buffer
    virtual bool DiscardWorkingCopy() = 0;
    virtual bool CommitWorkingCopy() = 0;  // true: the main buffer changed
    // For what comes from the device: the change finds no edits, and what it and its updaters write is stored
    // at once. What the user has entered and not applied yet stays an edit over the new values.
    virtual void ChangeBeneathEdits(const std::function<void()>& change) = 0;
    virtual void UpdateBeneathEdits(bool valueChanged) = 0;  // runs all updaters like this
    // These parameters have edits again, as a former working copy had them.
    virtual void RestoreEdits(const std::vector<int32_t>& ids, const CBinaryBuffer& edited) = 0;
    virtual bool CompareWorkingCopy() const = 0;  // true: there is one and it differs
    virtual CBinaryBuffer& CopyOut(CBinaryBuffer& destination) const = 0;
    virtual CBinaryBuffer& CopyIn(const CBinaryBuffer& source) = 0;
    virtual bool IsModified() const = 0;  // a commit changed the main buffer
    virtual void ClearModified() = 0;
};

class IVirtualMemory {
  public:
    // Decides, per control, whether it gets the events of a parameter.
    using NotificationFilter = std::function<bool(int32_t parameterId, std::u16string_view target)>;

    virtual ~IVirtualMemory() = default;

    virtual void AddParameter(std::unique_ptr<CParameterBase> parameter, int32_t id) = 0;
    virtual bool Exists(int32_t id) const = 0;
    virtual CParameterBase* GetParameter(int32_t id) const = 0;     // null after logging the miss
    virtual CParameterBase* LookupParameter(int32_t id) const = 0;  // null silently
    virtual int32_t GetParameterCount() const = 0;
    virtual CPrimitiveParameter* GetPrimitiveParameter(int32_t id) const = 0;  // never null: raises
    virtual CPrimitiveParameter* GetNumericParameter(int32_t id) const = 0;    // likewise

    virtual void SetValueBuffer(CBinaryBuffer* buffer) = 0;
    virtual CBinaryBuffer* GetBuffer(bool working) const = 0;

    virtual void NotifyValueChanged(int32_t id) = 0;                             // a typed value was written
    virtual void SetValueBytes(int32_t id, std::span<const uint8_t> bytes) = 0;  // one came from the device

    virtual void SetNotificationSink(IControlNotifications* sink) = 0;
    virtual IControlNotifications* GetNotificationSink() const = 0;
    virtual const std::u16string& GetName() const = 0;
    virtual IParameterBufferAdministration* GetBufferAdministration() = 0;
    virtual ValueLock& GetLock() const = 0;  // for a ValueScope; all memories of a registry share one
    virtual void SetOwner(IParameters* owner) = 0;
    virtual bool IsOnline() const = 0;

    virtual std::vector<int32_t> GetParametersDifferentFrom(const IVirtualMemory& other) const = 0;
    virtual std::vector<int32_t> GetModifiedParameterIds() const = 0;
    virtual std::vector<int32_t> GetParameterIds() const = 0;  // in order of creation
    virtual void SetMenuBuilderOnUpdaters(IMenuBuilder* menuBuilder) = 0;
    virtual void RunUpdaters(bool valueChanged) = 0;
    virtual std::vector<int32_t> GetParameterIdsWithUpdaters() const = 0;  // highest updater order first
    virtual std::vector<int32_t> GetReadableParameterIds() const = 0;

    virtual void Notify(ControlNotification event, int32_t id) = 0;
    virtual void NotifyByText(ControlNotification event, std::u16string_view id) = 0;
    virtual void SetKind(MemoryKind kind) = 0;
    virtual MemoryKind GetKind() const = 0;
    virtual void AddNotificationTarget(std::u16string_view key) = 0;
    virtual const std::vector<std::u16string>& GetNotificationTargets() const = 0;
    virtual void SetNotificationFilter(NotificationFilter filter) = 0;
};

// How device methods reach their local variables: by name.
class ILocalVariableAccess {
  public:
    virtual ~ILocalVariableAccess() = default;
    virtual CParameterBase* GetParameter(std::u16string_view name) const = 0;
    virtual CPrimitiveParameter* GetPrimitiveParameter(std::u16string_view name) const = 0;
    virtual CPrimitiveParameter* GetNumericParameter(std::u16string_view name) const = 0;
};
