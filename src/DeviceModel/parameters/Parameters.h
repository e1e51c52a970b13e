// The registry of the device model's memories. As a memory it is whichever of them is current, so code
// written against it works on the selected data set.
#pragma once

#include <atomic>
#include <map>

#include "DeviceModel/parameters/IParameters.h"
#include "DeviceModel/parameters/ValueScope.h"

class CParameters : public IParameters, public IVirtualMemory {
  public:
    bool AddMemory(IVirtualMemory* memory, MemoryKind kind) override;
    void SelectMemory(MemoryKind kind) override { current_ = GetMemory(kind); }
    void SelectMemoryLike(const IVirtualMemory& memory) override;
    IVirtualMemory* GetMemory(MemoryKind kind) const override;
    IVirtualMemory* GetCurrentMemory() const override { return current_; }
    MemoryKind GetCurrentKind() const override;
    ValueLock& GetLock() const override { return lock_; }
    bool IsModified(MemoryKind kind) const override;

    // The current memory's; without one they raise the registry's error.
    void AddParameter(std::unique_ptr<CParameterBase> parameter, int32_t id) override;
    bool Exists(int32_t id) const override { return Current().Exists(id); }
    CParameterBase* GetParameter(int32_t id) const override { return Current().GetParameter(id); }
    CParameterBase* LookupParameter(int32_t id) const override { return Current().LookupParameter(id); }
    int32_t GetParameterCount() const override { return Current().GetParameterCount(); }
    CPrimitiveParameter* GetPrimitiveParameter(int32_t id) const override {
        return Current().GetPrimitiveParameter(id);
    }
    CPrimitiveParameter* GetNumericParameter(int32_t id) const override {
        return Current().GetNumericParameter(id);
    }
    void SetValueBuffer(CBinaryBuffer* buffer) override { Current().SetValueBuffer(buffer); }
    CBinaryBuffer* GetBuffer(bool working) const override { return Current().GetBuffer(working); }
    void NotifyValueChanged(int32_t id) override { Current().NotifyValueChanged(id); }
    void SetValueBytes(int32_t id, std::span<const uint8_t> bytes) override {
        Current().SetValueBytes(id, bytes);
    }
    void SetNotificationSink(IControlNotifications* sink) override { Current().SetNotificationSink(sink); }
    IControlNotifications* GetNotificationSink() const override { return Current().GetNotificationSink(); }
    const std::u16string& GetName() const override { return Current().GetName(); }
    IParameterBufferAdministration* GetBufferAdministration() override {
        return Current().GetBufferAdministration();
    }
    void SetOwner(IParameters*) override {}  // it is the owner
    bool IsOnline() const override { return Current().IsOnline(); }
    std::vector<int32_t> GetParametersDifferentFrom(const IVirtualMemory& other) const override {
        return Current().GetParametersDifferentFrom(other);
    }
    std::vector<int32_t> GetModifiedParameterIds() const override {
        return Current().GetModifiedParameterIds();
    }
    std::vector<int32_t> GetParameterIds() const override { return Current().GetParameterIds(); }
    void SetMenuBuilderOnUpdaters(IMenuBuilder* menuBuilder) override {
        Current().SetMenuBuilderOnUpdaters(menuBuilder);
    }
    void RunUpdaters(bool valueChanged) override { Current().RunUpdaters(valueChanged); }
    std::vector<int32_t> GetParameterIdsWithUpdaters() const override {
        return Current().GetParameterIdsWithUpdaters();
    }
    std::vector<int32_t> GetReadableParameterIds() const override {
        return Current().GetReadableParameterIds();
    }
    void Notify(ControlNotification event, int32_t id) override { Current().Notify(event, id); }
    void NotifyByText(ControlNotification event, std::u16string_view id) override {
        Current().NotifyByText(event, id);
    }
    void SetKind(MemoryKind kind) override { Current().SetKind(kind); }
    MemoryKind GetKind() const override { return Current().GetKind(); }
    void AddNotificationTarget(std::u16string_view key) override { Current().AddNotificationTarget(key); }
    const std::vector<std::u16string>& GetNotificationTargets() const override {
        return Current().GetNotificationTargets();
    }
    void SetNotificationFilter(NotificationFilter filter) override {
        Current().SetNotificationFilter(std::move(filter));
    }

  private:
    MemoryKind KindLike(const IVirtualMemory& memory) const;  // that of the memory with the same name
    IVirtualMemory& Current() const;

    std::map<MemoryKind, IVirtualMemory*> memories_;
    std::atomic<IVirtualMemory*> current_ = nullptr;  // a transfer selects another one on its own thread
    mutable ValueLock lock_;
};
