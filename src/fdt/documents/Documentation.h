// Builds the document that a frame prints: values with their units and limits, in nested lists.
//
//     CDocumentation page;
//     page.Initialize(u"Diagnosis", u"Pravant", u"...", u"1.0", u"2024-05-31", u"");
//     page.PushVariableList(u"Motor");
//     page.AddDocumentVariable(u"Temperature", u"48", StatusFlag::Ok);
//     page.AddUnit(u"°C");
//     page.PopVariableList();
//
// A step that lacks what it builds on (a document, a variable to describe) raises NotInitialized.
#pragma once

#include <string>
#include <string_view>

#include "foundation/FdtEnumTexts.h"
#include "platform/xml/Dom.h"

class CDocumentation {
  public:
    virtual ~CDocumentation() = default;

    // Starts a new document with one list.
    void Initialize(std::u16string_view title, std::u16string_view name, std::u16string_view vendor,
                    std::u16string_view version, std::u16string_view date, std::u16string_view listName);

    // A list inside the current one, in front of its variables.
    void PushVariableList(std::u16string_view name);
    void PopVariableList();  // the outermost list stays open

    void AddDocumentVariable(std::u16string_view name, std::u16string_view display, StatusFlag status);
    // Both describe the variable that was added last to the current list. Empty texts add nothing.
    void AddUnit(std::u16string_view unit);
    void AddRange(std::u16string_view lower, std::u16string_view upper);

    std::u16string GetXML() const;  // empty without a document

  private:
    IXMLDOMNodePtr currentList_;      // null: there is no document
    IXMLDOMNodePtr currentVariable_;  // null right after a change of list
};
