// A version of four numbers: of the parent channel, or of the installed communication schema.
#pragma once

#include <cstdint>
#include <string_view>

class SchemaVersion {
  public:
    SchemaVersion() = default;
    SchemaVersion(int32_t major, int32_t minor, int32_t release, int32_t build);

    void Set(int32_t major, int32_t minor, int32_t release, int32_t build);
    int Compare(const SchemaVersion& other) const;  // -1, 0 or 1
    // "1.21" is 1.2.1: behind the last dot every digit is a number. What can't be read keeps its value and is
    // logged.
    void Parse(std::u16string_view text);

  private:
    int32_t numbers_[4] = {};  // major, minor, release, build
};
