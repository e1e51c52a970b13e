// What the frame prints for a function of the DTM. A documentation's id is the id of its function.
//
// There are three kinds, and the first that an id has is printed: a text that was registered as it is, the
// views of a user interface, menu by menu, or sections with parameters.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

enum class MemoryKind;

class IDocumentationService {
  public:
    virtual ~IDocumentationService() = default;
    virtual void RequestPrinting(int32_t functionId) = 0;

    // False: the id has one of that kind already, or what is named doesn't exist.
    virtual bool RegisterFunctionDocumentation(int32_t id, std::u16string_view xml) = 0;
    virtual bool UnregisterFunctionDocumentation(int32_t id) = 0;
    virtual bool AddDocumentation(int32_t id, MemoryKind userInterface, std::u16string_view title,
                                  std::u16string_view defaultSection) = 0;
    virtual bool AddDocumentation(int32_t id, std::u16string_view title,
                                  std::u16string_view defaultSection) = 0;
    virtual bool AddSection(int32_t sectionId, std::u16string_view name, int32_t documentationId) = 0;
    virtual bool RemoveSection(int32_t sectionId, int32_t documentationId) = 0;
    virtual bool AddParameterToSection(int32_t parameterId, int32_t documentationId, int32_t sectionId) = 0;
    virtual bool RemoveParameterFromSection(int32_t parameterId, int32_t documentationId,
                                            int32_t sectionId) = 0;
    virtual void SetDefaultSectionName(std::u16string_view name, int32_t documentationId) = 0;

    // Both are empty when there is nothing to print. `online` reads the values from the device first, where
    // the user interface is the online one; when that fails, the document has the values that are there.
    virtual std::u16string GetDocumentation(int32_t id, bool online) = 0;
    virtual std::u16string GetDocumentationForFunctionCall(std::u16string_view functionCall, bool online) = 0;
};
