// What a DTM for a certain device adds to the DTM that all of them share.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/FdtEnumTexts.h"
#include "platform/xml/Dom.h"

class CDeviceType;
class CDTMParameterDocumentImpl;

// What happens to the stored data set. An end is told after a failure too.
enum class StorageEvent { LoadBegins, LoadEnds, SaveBegins, SaveEnds };

class IDTMBaseCallback {
  public:
    virtual ~IDTMBaseCallback() = default;

    virtual bool IsDeviceTypeSupported(CDeviceType& deviceType) = 0;
    // Sets the DTM up for the device type: functions, device model, parts of the stored data set.
    virtual void OnInitNew(CDeviceType& deviceType) = 0;
    virtual void OnStatusChanged(StorageEvent event) = 0;
    virtual std::u16string GetDeviceTag() const = 0;

    // Adds the bus information and the exported values to an otherwise complete document.
    virtual void FillParameterDocument(CDTMParameterDocumentImpl& document) = 0;

    // Answers whether the function succeeded. With `handled` set, the DTM tells the frame about the end
    // itself.
    virtual bool OnExecuteFunction(int32_t functionId, std::u16string_view invokeId, bool& handled) = 0;
    virtual void AdaptFunctionsDocument(const IXMLDOMDocument2Ptr& document, OperationPhase phase) = 0;
};
