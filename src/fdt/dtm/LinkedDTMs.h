// The DTMs below this one in the frame's topology, and where each sits on the bus.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class CBusInformation;
class IContainerServices;

class CLinkedDTM {
  public:
    virtual ~CLinkedDTM();
    // What the DTM tells of itself is kept. False: it couldn't be read, which is logged.
    bool Initialize(std::u16string_view systemTag, std::unique_ptr<CBusInformation> busInformation,
                    IContainerServices* container);

    // A `BusInformation` document. The DTM takes it over, or this raises.
    void SetBusInformation(std::u16string_view xml);
    std::u16string GetBusInformation() const;
    std::u16string GetTag() const { return tag_; }
    std::u16string GetName() const { return name_; }  // of the device type

  private:
    bool ReadFromDTM();

    IContainerServices* container_ = nullptr;
    std::u16string systemTag_;
    std::unique_ptr<CBusInformation> busInformation_;
    std::u16string tag_;
    std::u16string name_;
};

class CLinkedDTMList {
  public:
    virtual ~CLinkedDTMList() = default;
    void SetContainerServices(IContainerServices* container) { container_ = container; }

    // Asks the frame anew. A DTM that can't be read is left out.
    void Refresh(std::u16string_view systemTag, std::u16string_view channel, std::u16string_view busCategory);
    void Clear() { dtms_.clear(); }
    int32_t GetCount() const { return static_cast<int32_t>(dtms_.size()); }
    CLinkedDTM& GetAt(int32_t index) const;  // from 0; raises InvalidIndex

  private:
    IContainerServices* container_ = nullptr;
    std::vector<std::unique_ptr<CLinkedDTM>> dtms_;
};
