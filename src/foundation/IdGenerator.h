// Ids that are unique in the process, and new GUID texts.
#pragma once

#include <cstdint>
#include <string>

class CIdGenerator {
  public:
    uint32_t GetId() const;             // never 0
    std::u16string CreateGuid() const;  // 8-4-4-4-12, without braces
};
