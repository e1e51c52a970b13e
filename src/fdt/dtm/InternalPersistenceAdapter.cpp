/*
 * Puts the device type, the state of the data set and a dirty flag of its own behind one
 * interface, passing most calls straight on to the two objects given to Initialize. That has to
 * come first: both pointers start as null, and neither object is owned here.
 */
#include "fdt/dtm/InternalPersistenceAdapter.h"

#include "fdt/documents/DeviceType.h"
#include "fdt/dtm/DTMStatus.h"

void CInternalPersistenceAdapter::Initialize(IDTMStatus* status, CDeviceType* deviceType) {
    status_ = status;
    deviceType_ = deviceType;
}

bool CInternalPersistenceAdapter::IsDirty() const {
    // The flag starts as true, so a new adapter is dirty until ResetDirty.
    return dirty_ || deviceType_->IsModified();
}

void CInternalPersistenceAdapter::ResetDirty() {
    dirty_ = false;
    deviceType_->ResetModified();
}

std::u16string CInternalPersistenceAdapter::GetDeviceTypeXML() const {
    return deviceType_->WriteToXML();
}

DataSetState CInternalPersistenceAdapter::GetDataSetState() const {
    return status_->GetDataSetState();
}

bool CInternalPersistenceAdapter::IsModifiedInDevice() const {
    return status_->IsModifiedInDevice();
}

void CInternalPersistenceAdapter::SetIsModifiedInDevice(bool modified) {
    status_->SetIsModifiedInDevice(modified);
}

void CInternalPersistenceAdapter::SetDataSetState(DataSetState state) {
    status_->SetDataSetState(state);
}

void CInternalPersistenceAdapter::AssignDeviceType(const CDeviceType& deviceType) {
    deviceType.CopyTo(*deviceType_);
}

bool CInternalPersistenceAdapter::IsDeviceTypeEmpty() const {
    return !deviceType_->GetElement();
}
