// What the DTM knows of its device, as frames and other DTMs read it: identity, state of the data set, place
// on the bus, channels and exported values.
#pragma once

#include <string>
#include <string_view>

#include "fdt/documents/TemplateDocument.h"
#include "foundation/FdtEnumTexts.h"

class CBusInformation;
class IDTMOwner;

class CDTMParameterDocumentImpl : public CTemplateDocument {
  public:
    // The owner may be null: the document then stays what it was loaded with. An empty text gives it the
    // frame of an own document.
    void Initialize(IDTMOwner* owner, std::u16string_view xml);
    std::u16string GetParameters();  // brought up to date with the owner
    std::u16string GetXML() const;   // as it stands; empty without a document

    std::u16string GetTag() const;
    void SetTag(std::u16string_view tag);
    DataSetState GetDataSetState() const;
    void SetDataSetState(DataSetState state);
    bool GetModifiedInDevice() const;
    void SetModifiedInDevice(bool modified);
    bool HasExportedVariables() const;

    void SetBusInformation(const CBusInformation& busInformation);
    void ReadBusInformation(CBusInformation& busInformation) const;

  private:
    void Fill();
    void FillDeviceType();
    void FillChannels();

    IDTMOwner* owner_ = nullptr;
};
