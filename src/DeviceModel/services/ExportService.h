#pragma once

#include <vector>

#include "DeviceModel/services/IExportService.h"
#include "platform/xml/Dom.h"

class CXmlBuilder;
class ICommonServices;
class IParameters;

class CHARTExportService final : public IExportService {
  public:
    CHARTExportService(IParameters& parameters, ICommonServices& services)
        : parameters_(parameters), services_(services) {}

    bool AddExportedParameter(int32_t parameterId) override;
    void WriteExportedVariables(const CDTMParameterDocumentImpl& document) override;
    void ReadExportedParameters(const CDTMParameterDocumentImpl& document) override;

  private:
    void WriteVariables(const IXMLDOMDocument2Ptr& document) const;
    // False: it can't be taken over, and the error text says why.
    bool ReadExportedVariable(const IXMLDOMNodePtr& variable, std::u16string& error) const;

    IParameters& parameters_;
    ICommonServices& services_;
    std::vector<int32_t> exported_;  // in the order of the written variables
};
