#pragma once

#include <cstdint>
#include <map>

// Where an icon stands in an image list. One that was never added shows the first image.
class CIconMapping {
  public:
    void Add(int32_t iconId, int32_t index) { indexes_[iconId] = index; }
    void ClearMaps() { indexes_.clear(); }
    int32_t GetImageIndex(int32_t iconId) const {
        const auto found = indexes_.find(iconId);
        return found == indexes_.end() ? 0 : found->second;
    }

  private:
    std::map<int32_t, int32_t> indexes_;
};
