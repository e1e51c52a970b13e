// The data that lie beside the program.
#pragma once

#include "foundation/LanguageSupport.h"
#include "foundation/Paths.h"
#include "foundation/XMLLoader.h"

// Loads the texts and adds the schema folder, both from beside the DLL, into the objects that the
// program shares.
inline void LoadTextsAndSchemas() {
    GetLanguageSupport()->SetLanguageFromFile(CombinePath(GetDllFolder(), u"NLS\\Language.xml"), u"1033",
                                              false);
    GetXMLLoader()->AddSchemaFolder(CombinePath(GetDllFolder(), u"schemas\\1.2.1"), true);
}
