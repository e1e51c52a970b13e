#include "foundation/IdGenerator.h"

#include <atomic>
#include <random>

#include "foundation/Location.h"
#include "foundation/Logger.h"
#include "platform/com/Types.h"

namespace {

constinit std::atomic<uint32_t> lastId = 1;

}  // namespace

uint32_t CIdGenerator::GetId() const {
    const uint32_t id = ++lastId;
    if (id != 0) return id;
    GetLogger()->Log(LogLevel::Warning, u"", Location(u"CIdGenerator::GetId").Text(), u"Id overflow -> 0",
                     u"");
    return ++lastId;
}

std::u16string CIdGenerator::CreateGuid() const {
    static thread_local std::random_device random;
    GUID id{random(), static_cast<uint16_t>(random()), static_cast<uint16_t>(random()), {}};
    for (uint8_t& byte : id.Data4)
        byte = static_cast<uint8_t>(random());
    id.Data3 = static_cast<uint16_t>((id.Data3 & 0x0FFF) | 0x4000);  // marks it as a random one
    id.Data4[0] = static_cast<uint8_t>((id.Data4[0] & 0x3F) | 0x80);
    return StringFromGUID(id).substr(1, 36);
}
