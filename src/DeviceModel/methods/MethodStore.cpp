/*
 * Keeps the device's methods by id and enters their names in the shared lookup, through which
 * COperations turns a name back into an id.
 */
#include "DeviceModel/methods/MethodStore.h"

#include "DeviceModel/parameters/CommonServices.h"
#include "platform/text/Format.h"

void CMethodStore::Report(std::u16string_view format, int32_t id) const {
    if (services_)
        services_->GetLogger()->Log(Severity::Error, u"Access violation!", text::Format(format, id));
}

void CMethodStore::AddMethod(int32_t id, std::unique_ptr<IMethod> method) {
    // A new id inserts an empty place here, so a filled one means that the id was taken already.
    std::unique_ptr<IMethod>& place = methods_[id];
    if (place) {
        Report(u"There is already a method with id %d ! The old one was overwritten.", id);
        replaced_.push_back(std::move(place));
    }
    place = std::move(method);
    if (services_) services_->GetLookup()->AddName(id, place->GetName());
}

IMethod* CMethodStore::GetMethod(int32_t id) const {
    const auto found = methods_.find(id);
    if (found != methods_.end()) return found->second.get();
    Report(u"Method with id %d does not exist", id);
    return nullptr;
}
