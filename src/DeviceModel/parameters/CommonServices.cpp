/*
 * Gives the device model one log and one table of names. Names are kept in two maps, one for each
 * direction, which AddName and RemoveName change together; log messages are passed on to the
 * common logger under a fixed label.
 */
#include "DeviceModel/parameters/CommonServices.h"

#include "foundation/Exceptions.h"
#include "platform/text/Format.h"

std::u16string CLookupService::GetName(int32_t id) const {
    const auto found = names_.find(id);
    return found == names_.end() ? text::Format(u"No name for %d", id) : found->second;
}

int32_t CLookupService::GetIDForName(std::u16string_view name) const {
    const auto found = ids_.find(name);
    if (found == ids_.end())
        throw CBaseException(u"CLookupService::GetIDForName", text::Format(u"no id for name %s found", name),
                             u"");
    return found->second;
}

// emplace keeps what is there, in each map on its own: after (1, A) and (1, B), id 1 still gives
// A, but both names give 1.
void CLookupService::AddName(int32_t id, std::u16string_view name) {
    names_.emplace(id, name);
    ids_.emplace(name, id);
}

void CLookupService::RemoveName(std::u16string_view name) {
    const auto found = ids_.find(name);
    if (found == ids_.end()) return;
    // The id is read from the entry in ids_, so that entry must go last.
    names_.erase(found->second);
    ids_.erase(found);
}

bool CLookupService::HasName(std::u16string_view name) const {
    return ids_.contains(name);
}
bool CLookupService::HasId(int32_t id) const {
    return names_.contains(id);
}

CDeviceModelLogger::CDeviceModelLogger() {
    LogInfo(u"Device Model Logger created.", u"");
}

CDeviceModelLogger::~CDeviceModelLogger() {
    // An exception that left the destructor would end the program.
    try {
        LogInfo(u"Device Model Logger terminated.", u"");
    } catch (...) {
    }
}

void CDeviceModelLogger::Log(Severity severity, std::u16string_view message, std::u16string_view detail) {
    GetLogger()->Log(severity, u">>DeviceModel<<", u"", message, detail);
}

void CDeviceModelLogger::LogInfo(std::u16string_view message, std::u16string_view detail) {
    Log(Severity::Info, message, detail);
}

// The logger goes first: it is declared last.
CCommonServices::CCommonServices()
    : lookup_(std::make_unique<CLookupService>()), logger_(std::make_unique<CDeviceModelLogger>()) {}
CCommonServices::~CCommonServices() = default;
