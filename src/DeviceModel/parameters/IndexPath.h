// How a parameter inside a collection or an index array is named: by a path of indexes.
#pragma once

#include <cstdint>
#include <vector>

class CParameterBase;
class IVirtualMemory;

struct IndexEntry {
    enum class Kind : uint8_t { Literal = 0, Parameter = 1 };

    int32_t value = -1;         // -1: nothing is selected
    Kind kind = Kind::Literal;  // Parameter: `value` is the id of the parameter that holds the index
};

int32_t ResolveIndexEntry(const IVirtualMemory& memory, const IndexEntry& entry);

// Follows the path to the parameter it selects; null when a step leads nowhere.
CParameterBase* ResolveIndexedParameter(const IVirtualMemory& memory, int32_t parameterId,
                                        const std::vector<IndexEntry>& path);
