// Rewrites the DTM's documents, which are built for FDT 1.2.1, for a frame whose schemas refuse them. Nothing
// here raises: a document that can't be rewritten stays as it is, and the log tells why.
#pragma once

#include <string>
#include <string_view>

#include "platform/xml/Dom.h"

class IDTMStatus;

class CXMLTagFilterBase {
  public:
    virtual ~CXMLTagFilterBase() = default;
    virtual void FilterParameterDocument(std::u16string& xml) const = 0;
    virtual void FilterInformationDocument(std::u16string& xml) const = 0;
    virtual void FilterFunctionsDocument(std::u16string& xml) const = 0;
};

class CXMLTagFilter_1_2_1 final : public CXMLTagFilterBase {  // changes nothing
  public:
    void FilterParameterDocument(std::u16string&) const override {}
    void FilterInformationDocument(std::u16string&) const override {}
    void FilterFunctionsDocument(std::u16string&) const override {}
};

// Takes out, or replaces, what FDT 1.2 doesn't know.
class CXMLTagFilter_1_2 final : public CXMLTagFilterBase {
  public:
    explicit CXMLTagFilter_1_2(const IDTMStatus& status) : status_(status) {}

    void FilterParameterDocument(std::u16string& xml) const override;
    void FilterInformationDocument(std::u16string& xml) const override;
    void FilterFunctionsDocument(std::u16string& xml) const override;

  private:
    const IDTMStatus& status_;  // for the log
};
