// The device's part of a DTM for tests that need little of it: any device type is fine, and nothing is added.
#pragma once

#include "fdt/dtm/DTMBaseCallback.h"

class SilentCallback : public IDTMBaseCallback {
  public:
    bool IsDeviceTypeSupported(CDeviceType&) override { return true; }
    void OnInitNew(CDeviceType&) override {}
    void OnStatusChanged(StorageEvent) override {}
    std::u16string GetDeviceTag() const override { return u"V-101"; }
    void FillParameterDocument(CDTMParameterDocumentImpl&) override {}
    bool OnExecuteFunction(int32_t, std::u16string_view, bool&) override { return false; }
    void AdaptFunctionsDocument(const IXMLDOMDocument2Ptr&, OperationPhase) override {}
};
