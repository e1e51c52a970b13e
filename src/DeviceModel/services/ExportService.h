// Writes chosen parameters into the DTM's parameter document, and takes them over from one.
#pragma once

#include <cstdint>

class CDTMParameterDocumentImpl;

class IExportService {
  public:
    virtual ~IExportService() = default;
    virtual void AddExportedParameter(int32_t parameterId) = 0;
    virtual void WriteExportedVariables(CDTMParameterDocumentImpl& document) = 0;  // never raises
    virtual void ReadExportedParameters(CDTMParameterDocumentImpl& document) = 0;
};
