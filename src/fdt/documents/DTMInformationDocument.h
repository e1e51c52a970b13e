// What the DTM tells the frame about itself: its versions, the schemas it brings and the device types it
// supports.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "fdt/documents/TemplateDocument.h"

class CDeviceType;
class IDTMStatus;

class CDTMInformationDocumentImpl : public CTemplateDocument {
  public:
    using Version = std::array<uint32_t, 4>;  // major, minor, release, build

    // The running FDT version decides how much of a version the document has; without a status it is 1.2.
    void SetDTMStatus(const IDTMStatus* status) { status_ = status; }
    std::u16string GetXML() const;  // raises NotInitialized without a document

    void SetFdtVersion(const Version& version);
    Version GetFdtVersion() const;
    void SetVersionInformation(std::u16string_view name, std::u16string_view vendor,
                               std::u16string_view version, std::u16string_view date);
    void AddSchemaPath(std::u16string_view busCategory, std::u16string_view path);  // in front of the others

    void AddDeviceType(const CDeviceType* deviceType);  // a copy; null adds nothing
    int32_t GetDeviceTypeCount() const;
    // Attaches `deviceType` to the element in this document: whoever changes it changes the document. False:
    // there are fewer.
    bool GetDeviceType(int32_t index, CDeviceType& deviceType) const;
    bool ContainsDeviceType(const CDeviceType& deviceType) const;  // one with that name and id

  private:
    size_t CountVersionParts() const;

    const IDTMStatus* status_ = nullptr;
};
