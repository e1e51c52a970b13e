/*
 * Keeps what can be printed for a function id in three maps and turns it into XML on request.
 * texts_ has finished XML, documentations_ has titles and sections, and userInterfaces_ marks the
 * documentations whose content comes from views instead of sections. SetUIService has to be called
 * before one of the latter is built, since uiService_ is null at first and is used there without a
 * check.
 */
#pragma once

#include <map>

#include "DeviceModel/services/DocumentationSections.h"
#include "DeviceModel/services/IDocumentationService.h"

class CBaseLibraryInterfaces;
class CDocumentation;
class ICommonServices;
class ICommunication;
class IParameters;
class IUIService;
class IVirtualMemory;

// Registrations come while the device model is set up; then one documentation at a time is built.
class CDocumentationService final : public IDocumentationService {
  public:
    // Nothing is owned: what is passed in must outlive the service.
    CDocumentationService(const CBaseLibraryInterfaces& interfaces, ICommonServices& services,
                          IParameters& parameters, ICommunication* communication)
        : interfaces_(interfaces),
          services_(services),
          parameters_(parameters),
          communication_(communication) {}

    void SetUIService(IUIService* service) { uiService_ = service; }  // whose views are printed

    void RequestPrinting(int32_t functionId) override;
    bool RegisterFunctionDocumentation(int32_t id, std::u16string_view xml) override;
    // If a documentation has the same id, GetDocumentation builds that one from now on.
    bool UnregisterFunctionDocumentation(int32_t id) override { return texts_.erase(id) > 0; }
    bool AddDocumentation(int32_t id, MemoryKind userInterface, std::u16string_view title,
                          std::u16string_view defaultSection) override;
    bool AddDocumentation(int32_t id, std::u16string_view title, std::u16string_view defaultSection) override;
    bool AddSection(int32_t sectionId, std::u16string_view name, int32_t documentationId) override;
    bool RemoveSection(int32_t sectionId, int32_t documentationId) override;
    bool AddParameterToSection(int32_t parameterId, int32_t documentationId, int32_t sectionId) override;
    bool RemoveParameterFromSection(int32_t parameterId, int32_t documentationId, int32_t sectionId) override;
    void SetDefaultSectionName(std::u16string_view name, int32_t documentationId) override;
    std::u16string GetDocumentation(int32_t id, bool online) override;
    std::u16string GetDocumentationForFunctionCall(std::u16string_view functionCall, bool online) override;

  private:
    // As a nested class it may use the private references and PrintParameter.
    class LayoutPrinter;

    CDMDocumentation* Find(int32_t id);
    CDocumentSection* FindSection(int32_t documentationId, int32_t sectionId);
    void LogError(std::u16string_view message, std::u16string_view detail = {}) const;
    std::u16string GetRegisteredText(const std::u16string& xml) const;
    void PrintSections(const CDMDocumentation& documentation, CDocumentation& document) const;
    void PrintParameter(int32_t parameterId, const IVirtualMemory& memory, CDocumentation& document) const;

    const CBaseLibraryInterfaces& interfaces_;
    ICommonServices& services_;
    IParameters& parameters_;
    ICommunication* communication_;  // null: nothing can be read
    IUIService* uiService_ = nullptr;

    std::map<int32_t, std::u16string> texts_;
    std::map<int32_t, CDMDocumentation> documentations_;
    // An id gets in here just after documentations_ took it, so each key has its entry there. An
    // id that is absent here prints its sections.
    std::map<int32_t, MemoryKind> userInterfaces_;  // of those that print views
};
