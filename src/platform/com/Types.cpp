#include "platform/com/Types.h"

#include "platform/text/Format.h"

std::u16string StringFromGUID(const GUID& id) {
    std::u16string text = text::Format(u"{%08X-%04X-%04X-", id.Data1, id.Data2, id.Data3);
    for (size_t i = 0; i < id.Data4.size(); ++i)
        text += text::Format(i == 2 ? u"-%02X" : u"%02X", id.Data4[i]);
    return text + u"}";
}

bool GUIDFromString(std::u16string_view text, GUID& id) {
    if (text.size() == 38 && text.front() == u'{' && text.back() == u'}') text = text.substr(1, 36);
    return text.size() == 36 && com::ReadId(text.data(), id);
}
