// What the DTM itself has in its stored data set: the device type and the state of the data set.
#pragma once

#include <atomic>
#include <string>

#include "foundation/FdtEnumTexts.h"

class CDeviceType;
class IDTMStatus;

class IInternalPersistenceAdapter {
  public:
    virtual ~IInternalPersistenceAdapter() = default;
    virtual bool IsDirty() const = 0;
    virtual void SetDirty() = 0;
    virtual void ResetDirty() = 0;
    virtual std::u16string GetDeviceTypeXML() const = 0;  // raises NotInitialized while there is none
    virtual DataSetState GetDataSetState() const = 0;
    virtual bool IsModifiedInDevice() const = 0;
    virtual void SetIsModifiedInDevice(bool modified) = 0;
    virtual void SetDataSetState(DataSetState state) = 0;
    virtual void AssignDeviceType(const CDeviceType& deviceType) = 0;  // both share the element then
    virtual bool IsDeviceTypeEmpty() const = 0;
};

class CInternalPersistenceAdapter final : public IInternalPersistenceAdapter {
  public:
    void Initialize(IDTMStatus* status, CDeviceType* deviceType);

    bool IsDirty() const override;
    void SetDirty() override { dirty_ = true; }
    void ResetDirty() override;
    std::u16string GetDeviceTypeXML() const override;
    DataSetState GetDataSetState() const override;
    bool IsModifiedInDevice() const override;
    void SetIsModifiedInDevice(bool modified) override;
    void SetDataSetState(DataSetState state) override;
    void AssignDeviceType(const CDeviceType& deviceType) override;
    bool IsDeviceTypeEmpty() const override;

  private:
    IDTMStatus* status_ = nullptr;
    CDeviceType* deviceType_ = nullptr;
    std::atomic<bool> dirty_ = true;
};
