// The schemas that a frame of one FDT version ("1.2", "1.2.1") brings. While the object lives, the DTM checks
// its documents against them.
#pragma once

#include <string>
#include <string_view>

#include "foundation/Paths.h"
#include "foundation/XMLLoader.h"
#include "support/ErrorOf.h"

class FrameSchemas {
  public:
    explicit FrameSchemas(std::string_view fdtVersion) {
        GetXMLLoader()->ReleaseSchemaCache();
        GetXMLLoader()->AddSchemaFolder(
            CombinePath(GetDllFolder(), u"schemas\\" + text::FromUtf8(fdtVersion)), true);
    }
    ~FrameSchemas() { GetXMLLoader()->ReleaseSchemaCache(); }
    FrameSchemas(const FrameSchemas&) = delete;
    FrameSchemas& operator=(const FrameSchemas&) = delete;

    // Why the frame refuses the document; "" when it takes it.
    std::string Refuse(std::u16string_view document) const {
        return Raised([&] { GetXMLLoader()->Validate(u"frame", document, true); });
    }
};
