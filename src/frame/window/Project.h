// The folder where a frame application keeps what belongs to one actuator: its data sets and printouts, each
// named after the time when it was written.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

class Project {
  public:
    Project(std::u16string_view folder, std::u16string_view systemTag)
        : folder_(folder), systemTag_(systemTag) {}

    const std::u16string& GetSystemTag() const { return systemTag_; }

    // The path; empty: it can't be written.
    std::u16string SaveDataSet(std::string_view bytes) const;
    std::u16string SavePage(std::string_view html) const;

    struct StoredDataSet {
        std::u16string time;  // such as "2026-12-23 07:04:12"
        std::u16string path;
    };
    std::vector<StoredDataSet> ListDataSets() const;  // the latest first

  private:
    std::u16string Save(std::string_view bytes, std::u16string_view ending) const;

    const std::u16string folder_;
    const std::u16string systemTag_;
};
