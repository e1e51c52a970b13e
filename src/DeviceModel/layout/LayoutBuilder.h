// Layouts that were written by hand: a file holds one for each control, by its ProgID, and perhaps one
// without for all others.
#pragma once

#include <string>
#include <string_view>

#include "platform/xml/Dom.h"

class CLayoutBuilder {
  public:
    void Initialize(std::u16string_view path);  // raises when the file can't be loaded
    // With language texts in the place of their keys. "<UILayoutDescription />" when there is none for it.
    std::u16string GetLayout(std::u16string_view uiProgId) const;

  private:
    IXMLDOMDocument2Ptr document_;
};
