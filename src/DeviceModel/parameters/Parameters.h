// The registry of the device model's memories. As a memory it is whichever of them is current, so code
// written against it works on the selected data set.
#pragma once

#include <map>

#include "DeviceModel/parameters/IParameters.h"

class CParameters : public IParameters, public IVirtualMemory {
  public:
    bool AddMemory(IVirtualMemory* memory, int32_t kind) override;
    void SelectMemory(int32_t kind) override { current_ = GetMemory(kind); }
    void SelectMemoryLike(const IVirtualMemory& memory) override;
    IVirtualMemory* GetMemory(int32_t kind) const override;
    IVirtualMemory* GetCurrentMemory() const override { return current_; }
    int32_t GetCurrentKind() const override;
    CRITICAL_SECTION* GetLock() const override { return &lock_; }
    bool IsModified(int32_t kind) const override;

    // The current memory's; without one they raise the registry's error.
    void AddParameter(std::unique_ptr<CParameterBase> parameter, int32_t id) override;
    bool Exists(int32_t id) const override;
    CParameterBase* GetParameter(int32_t id) const override;
    CParameterBase* LookupParameter(int32_t id) const override;
    int32_t GetParameterCount() const override;
    CPrimitiveParameter* GetPrimitiveParameter(int32_t id) const override;
    CPrimitiveParameter* GetNumericParameter(int32_t id) const override;
    void SetValueBuffer(CBinaryBuffer* buffer) override;
    CBinaryBuffer* GetBuffer(bool working) const override;
    void NotifyValueChanged(int32_t id) override;
    void SetValueBytes(int32_t id, std::span<const uint8_t> bytes) override;
    void SetNotificationSink(IControlNotifications* sink) override;
    IControlNotifications* GetNotificationSink() const override;
    const std::u16string& GetName() const override;
    IParameterBufferAdministration* GetBufferAdministration() override;
    void SetOwner(IParameters*) override {}  // it is the owner
    bool IsOnline() const override;
    std::vector<int32_t> GetParametersDifferentFrom(const IVirtualMemory& other) const override;
    std::vector<int32_t> GetModifiedParameterIds() const override;
    std::vector<int32_t> GetParameterIds() const override;
    void SetMenuBuilderOnUpdaters(IMenuBuilder* menuBuilder) override;
    void RunUpdaters(bool valueChanged) override;
    std::vector<int32_t> GetParameterIdsWithUpdaters() const override;
    std::vector<int32_t> GetReadableParameterIds() const override;
    void Notify(int32_t event, int32_t id) override;
    void NotifyByText(int32_t event, std::u16string_view id) override;
    void SetKind(int32_t kind) override;
    int32_t GetKind() const override;
    void AddNotificationTarget(std::u16string_view key) override;
    const std::vector<std::u16string>& GetNotificationTargets() const override;
    void SetNotificationFilter(NotificationFilter filter) override;

  private:
    int32_t KindLike(const IVirtualMemory& memory) const;  // that of the memory with the same name
    IVirtualMemory& Current() const;

    std::map<int32_t, IVirtualMemory*> memories_;
    IVirtualMemory* current_ = nullptr;
    mutable CRITICAL_SECTION lock_;
};
