// The XML documents that carry HART requests and their answers.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "fdt/HART/DataExchangeStatus.h"
#include "fdt/HART/SchemaVersion.h"
#include "foundation/FdtEnumTexts.h"
#include "platform/xml/Dom.h"

inline constexpr std::u16string_view HartProtocolId = u"036D1498-387B-11D4-86E1-00E0987270B9";

class CHartXMLBuilder {
  public:
    void SetVersion(const SchemaVersion& version) { version_ = version; }
    std::u16string CreateConnectRequest(std::u16string_view tag, uint8_t shortAddress,
                                        std::u16string_view systemTag) const;
    std::u16string CreateDisconnectRequest(std::u16string_view communicationReference) const;
    std::u16string CreateDataExchangeRequest(uint8_t command, std::u16string_view communicationReference,
                                             std::u16string_view data) const;
    std::u16string CreateAbort(std::u16string_view communicationReference) const;

  private:
    SchemaVersion version_;  // the system tag joins from 1.2.1 on
};

class CHartXMLExtractor {
  public:
    void LoadXML(std::u16string_view response);
    IXMLDOMNodePtr GetNode(std::u16string_view xpath, bool required) const;
    std::u16string GetByteArray() const;  // empty when the answer has no data
    uint8_t GetCommandNumber() const;
    CDataExchangeStatus GetStatus() const;

  private:
    uint8_t GetByte(std::u16string_view xpath) const;

    IXMLDOMDocument2Ptr document_;
};

// The attribute tells it as well, whatever namespace a channel puts its element in.
bool ContainsCommunicationError(std::u16string_view response);
std::u16string BuildCommunicationErrorXml(CommunicationError communicationError, std::u16string_view tag,
                                          std::u16string_view errorCode, std::u16string_view descriptor,
                                          std::u16string_view rootNamespace);
