// A document of the DTM that begins as a template: a text or file in which {KEY} stands for a text of the
// current language.
#pragma once

#include <string_view>

#include "platform/xml/Dom.h"

class CTemplateDocument {
  public:
    virtual ~CTemplateDocument() = default;

    // Both replace the document. After a failure there is none.
    void LoadTemplate(std::u16string_view xml);
    void LoadTemplateFromFile(std::u16string_view path);
    const IXMLDOMDocument2Ptr& GetDocument() const { return document_; }  // null: there is none

  protected:
    IXMLDOMDocument2Ptr document_;
};
