// How a stored data set begins: its format, and the number of texts that it ends with.
#pragma once

#include <cstdint>

#include "platform/com/Stream.h"

class CStorageHeader {
  public:
    virtual ~CStorageHeader() = default;
    void Write(const com_ptr<IStream>& stream);  // in the current version
    // A stream without a header has version 0, and stays where it was.
    void Read(const com_ptr<IStream>& stream);

    uint32_t GetVersion() const { return version_; }
    uint32_t GetCount() const { return count_; }
    void SetCount(uint32_t count) { count_ = count; }

  private:
    static constexpr uint32_t kCurrentVersion = 4;

    uint32_t version_ = kCurrentVersion;
    uint32_t count_ = 0;
};
