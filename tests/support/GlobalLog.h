// What a piece of code writes into the library's one log, at every level, with plain line feeds.
#pragma once

#include <functional>
#include <string>

#include "foundation/Logger.h"
#include "platform/text/Text.h"
#include "support/TemporaryFolder.h"

inline std::string LoggedBy(const std::function<void()>& body) {
    static const TemporaryFolder folder;
    static const std::u16string file = folder.In(u"dtm.log");
    static const bool isOn =
        GetLogger()->Configure(u"<Configuration outFile=\"" + file + u"\" logLevel=\"5\"/>");
    if (!isOn) return "the log can't be written";
    const size_t before = files::ReadFile(file).bytes.size();
    body();
    std::string added = files::ReadFile(file).bytes.substr(before);
    std::erase(added, '\r');
    return added;
}
