// The one implementation of a parameter memory: the online and the offline data set, and the scratch memories
// of device methods.
#pragma once

#include <map>
#include <unordered_map>

#include "DeviceModel/parameters/BinaryBuffer.h"
#include "DeviceModel/parameters/CommonServices.h"
#include "DeviceModel/parameters/IVirtualMemory.h"
#include "DeviceModel/parameters/ParameterBase.h"
#include "DeviceModel/parameters/ValueScope.h"

class CVirtualMemory : public IVirtualMemory, public IParameterBufferAdministration {
  public:
    // Without a buffer the memory makes one of its own.
    CVirtualMemory(CBinaryBuffer* buffer, ICommonServices& services, std::u16string_view name, bool online);
    ~CVirtualMemory() override;
    CVirtualMemory(const CVirtualMemory&) = delete;
    CVirtualMemory& operator=(const CVirtualMemory&) = delete;

    void AddParameter(std::unique_ptr<CParameterBase> parameter, int32_t id) override;
    bool Exists(int32_t id) const override { return LookupParameter(id) != nullptr; }
    CParameterBase* GetParameter(int32_t id) const override;
    CParameterBase* LookupParameter(int32_t id) const override;
    int32_t GetParameterCount() const override { return static_cast<int32_t>(ids_.size()); }
    CPrimitiveParameter* GetPrimitiveParameter(int32_t id) const override;
    CPrimitiveParameter* GetNumericParameter(int32_t id) const override;

    void SetValueBuffer(CBinaryBuffer* buffer) override { main_ = buffer; }
    CBinaryBuffer* GetBuffer(bool working) const override;

    void NotifyValueChanged(int32_t id) override;
    void SetValueBytes(int32_t id, std::span<const uint8_t> bytes) override;

    void SetNotificationSink(IControlNotifications* sink) override { sink_ = sink; }
    IControlNotifications* GetNotificationSink() const override { return sink_; }
    const std::u16string& GetName() const override { return name_; }
    IParameterBufferAdministration* GetBufferAdministration() override { return this; }
    ValueLock& GetLock() const override;
    void SetOwner(IParameters* owner) override { owner_ = owner; }
    bool IsOnline() const override { return online_; }

    std::vector<int32_t> GetParametersDifferentFrom(const IVirtualMemory& other) const override;
    std::vector<int32_t> GetModifiedParameterIds() const override;
    std::vector<int32_t> GetParameterIds() const override { return ids_; }
    void SetMenuBuilderOnUpdaters(IMenuBuilder* menuBuilder) override;
    void RunUpdaters(bool valueChanged) override;
    std::vector<int32_t> GetParameterIdsWithUpdaters() const override;
    std::vector<int32_t> GetReadableParameterIds() const override;

    void Notify(ControlNotification event, int32_t id) override;
    void NotifyByText(ControlNotification event, std::u16string_view id) override;
    void SetKind(MemoryKind kind) override { kind_ = kind; }
    MemoryKind GetKind() const override { return kind_; }
    void AddNotificationTarget(std::u16string_view key) override { targets_.emplace_back(key); }
    const std::vector<std::u16string>& GetNotificationTargets() const override { return targets_; }
    void SetNotificationFilter(NotificationFilter filter) override { filter_ = std::move(filter); }

    void CreateWorkingCopy() override;
    bool DiscardWorkingCopy() override;
    bool CommitWorkingCopy() override;
    void ChangeBeneathEdits(const std::function<void()>& change) override;
    void UpdateBeneathEdits(bool valueChanged) override;
    void RestoreEdits(const std::vector<int32_t>& ids, const CBinaryBuffer& edited) override;
    bool CompareWorkingCopy() const override;
    CBinaryBuffer& CopyOut(CBinaryBuffer& destination) const override;
    CBinaryBuffer& CopyIn(const CBinaryBuffer& source) override;
    bool IsModified() const override { return modified_; }
    void ClearModified() override { modified_ = false; }

  private:
    struct Entry {
        std::unique_ptr<CParameterBase> parameter;
        CPrimitiveParameter* primitive = nullptr;  // the same object when it has a value of its own
    };

    bool Commit(ValueOrigin origin);  // of the values that change
    const Entry* Find(int32_t id) const;
    const Entry* FindOrLog(int32_t id) const;
    void LogAccess(Severity severity, std::u16string_view message, std::u16string_view key, int32_t id) const;
    template <class Wanted>
    std::vector<int32_t> SelectPrimitives(Wanted&& wanted) const;

    std::map<int32_t, Entry> parameters_;             // what walks over all of them goes by ascending id
    std::unordered_map<int32_t, const Entry*> byId_;  // every look-up: device replies make a great many
    std::vector<std::unique_ptr<CParameterBase>> replaced_;  // others may still point to them
    std::vector<int32_t> ids_;                               // in order of creation

    std::unique_ptr<CBinaryBuffer> ownBuffer_;
    CBinaryBuffer* main_;
    std::unique_ptr<CBinaryBuffer> working_;
    bool isCopiedIn_ = false;  // what the working copy holds, so nobody has entered it
    bool modified_ = false;

    ICommonServices& services_;
    IParameters* owner_ = nullptr;
    mutable ValueLock ownLock_;  // while no registry holds the memory
    std::u16string name_;
    bool online_;
    MemoryKind kind_ = MemoryKind::Unregistered;

    IControlNotifications* sink_ = nullptr;
    std::vector<std::u16string> targets_;
    NotificationFilter filter_;
};
