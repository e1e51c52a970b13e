// One registered documentation: a title, and parameters in named sections. Section 0 is always there at
// first.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct CDocumentSection {
    int32_t id;
    std::u16string name;
    std::vector<int32_t> parameters = {};  // in the order added; one may stand there twice

    void RemoveParameter(int32_t parameterId) { std::erase(parameters, parameterId); }
};

class CDMDocumentation {
  public:
    CDMDocumentation(std::u16string_view title, std::u16string_view defaultSection)
        : title_(title), sections_{{0, std::u16string(defaultSection)}} {}

    bool AddSection(int32_t id, std::u16string_view name);  // false: there is one of that id
    bool RemoveSection(int32_t id) {
        return std::erase_if(sections_, [id](const CDocumentSection& section) { return section.id == id; }) >
               0;
    }
    CDocumentSection* FindSection(int32_t id);  // null: there is none

    const std::u16string& GetTitle() const { return title_; }
    const std::vector<CDocumentSection>& GetSections() const { return sections_; }  // in the order added

  private:
    std::u16string title_;
    std::vector<CDocumentSection> sections_;
};
