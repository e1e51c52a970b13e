// The device's part of a DTM, for whoever needs little of it: any device type is fine, and nothing is added.
#pragma once

#include "fdt/dtm/DTMBaseCallback.h"

class CSilentDTMBaseCallback : public IDTMBaseCallback {
  public:
    bool IsDeviceTypeSupported(CDeviceType&) override { return true; }
    void OnInitNew(CDeviceType&) override {}
    void OnStatusChanged(StorageEvent) override {}
    std::u16string GetDeviceTag() const override { return {}; }
    void FillParameterDocument(CDTMParameterDocumentImpl&) override {}
    bool OnExecuteFunction(int32_t, std::u16string_view, bool&) override { return false; }
    void AdaptFunctionsDocument(const IXMLDOMDocument2Ptr&, OperationPhase) override {}
};
