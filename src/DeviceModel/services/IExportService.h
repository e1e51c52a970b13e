// Writes chosen parameters into the DTM's parameter document, and takes them over from one.
#pragma once

#include <cstdint>

class CDTMParameterDocumentImpl;

class IExportService {
  public:
    virtual ~IExportService() = default;
    virtual bool AddExportedParameter(int32_t parameterId) = 0;  // false: it is exported already
    // From the data set, without what is confidential. Never raises.
    virtual void WriteExportedVariables(const CDTMParameterDocumentImpl& document) = 0;
    // Into the data set, not as edits of the user's. The first variable that can't be taken over ends it and
    // raises; those before it stay.
    virtual void ReadExportedParameters(const CDTMParameterDocumentImpl& document) = 0;
};
