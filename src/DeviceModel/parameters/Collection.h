// Groups of parameters, as HART devices have them: records whose members are found by a member id, and arrays
// of such records found by an index.
#pragma once

#include <map>

#include "DeviceModel/parameters/IndexPath.h"
#include "DeviceModel/parameters/ValuelessParameter.h"

// What one place of a group stands for: a parameter of the same memory.
struct Member {
    int32_t referencedId = 0;
    std::u16string labelKey;
    std::u16string helpKey;
    ParameterKind kind = ParameterKind::Primitive;
    IndexEntry selection;  // of a collection: which of its members is meant, -1 for the collection itself
};

struct ArrayElement : Member {
    int32_t index = 0;
};

class CStandardCollectionParameter final : public CValuelessParameter {
  public:
    CStandardCollectionParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name)
        : CValuelessParameter(ParameterKind::Collection, memory, id, name) {}

    // A member id that is taken raises.
    void AddMember(int32_t memberId, int32_t parameterId, std::u16string_view labelKey,
                   std::u16string_view helpKey);
    void AddCollectionMember(int32_t memberId, int32_t collectionId, IndexEntry selection,
                             std::u16string_view labelKey, std::u16string_view helpKey);

    CParameterBase* GetMember(int32_t memberId) const;                  // never null: raises
    std::span<const uint8_t> GetMemberRawData(int32_t memberId) const;  // raises for a group
    int32_t GetMemberCount() const { return static_cast<int32_t>(members_.size()); }

  private:
    void Add(int32_t memberId, Member member);

    std::map<int32_t, Member> members_;
};

class CHARTIndexArray final : public CValuelessParameter {
  public:
    CHARTIndexArray(IVirtualMemory& memory, int32_t id, std::u16string_view name)
        : CValuelessParameter(ParameterKind::IndexArray, memory, id, name) {}

    // An index that is taken raises.
    void AddElement(int32_t index, int32_t collectionId, IndexEntry selection, std::u16string_view labelKey,
                    std::u16string_view helpKey);

    CParameterBase* GetParameterAtIndex(int32_t index) const;                   // never null: raises
    const std::vector<ArrayElement>& GetElements() const { return elements_; }  // in the order added
    int32_t GetElementCount() const { return static_cast<int32_t>(elements_.size()); }

    uint32_t GetSize() const override { return elementSize_; }  // of one element
    void SetElementSize(uint32_t size) { elementSize_ = size; }

  private:
    const ArrayElement* Find(int32_t index) const;

    std::vector<ArrayElement> elements_;
    uint32_t elementSize_ = 0;
};
