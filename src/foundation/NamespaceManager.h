// The namespace prefixes that queries on a document may use.
#pragma once

#include <string>
#include <string_view>

#include "platform/xml/Dom.h"

class INamespaceManager {
  public:
    virtual ~INamespaceManager() = default;
    virtual void ApplyToDocument(const IXMLDOMDocument2Ptr& document) const = 0;
    virtual void AddNamespace(std::u16string_view prefix, std::u16string_view uri) = 0;
};

class CNullNamespaceManager : public INamespaceManager {  // declares nothing
  public:
    void ApplyToDocument(const IXMLDOMDocument2Ptr& document) const override;
    void AddNamespace(std::u16string_view prefix, std::u16string_view uri) override;
};

class CNamespaceManager : public INamespaceManager {
  public:
    void ApplyToDocument(const IXMLDOMDocument2Ptr& document) const override;
    void AddNamespace(std::u16string_view prefix, std::u16string_view uri) override;

  private:
    std::u16string declarations_;
};

// fdt, dtmInfo, dtmPara, appId, func, ops; fixed
class CFdtCommonNamespaceManager : public INamespaceManager {
  public:
    CFdtCommonNamespaceManager();
    void ApplyToDocument(const IXMLDOMDocument2Ptr& document) const override;
    void AddNamespace(std::u16string_view prefix, std::u16string_view uri) override;

  private:
    CNamespaceManager declarations_;
};

const INamespaceManager& GetNullNamespaceManager();
const INamespaceManager& GetFdtNamespaceManager();
