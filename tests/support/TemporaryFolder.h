// A folder of the test's own, gone with the object.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>
#include <string_view>

#include "platform/files/Files.h"
#include "platform/text/Text.h"

// Makes a uniquely named folder under the system's temporary one and removes it with its contents
// in the destructor. Paths are handed out with backslashes and turned into native ones just before
// the file system is used.
class TemporaryFolder {
  public:
    TemporaryFolder() {
        // Not const, since mkdtemp writes the final name over the six X's in place.
        std::string name = (std::filesystem::temp_directory_path() / "pravant-XXXXXX").native();
        path_ = files::FromNative(mkdtemp(name.data()));
    }
    ~TemporaryFolder() { std::filesystem::remove_all(files::ToNative(path_)); }
    // A copy would delete the folder while the other object still uses it.
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    const std::u16string& Path() const { return path_; }
    std::u16string In(std::u16string_view name) const { return path_ + u"\\" + std::u16string(name); }
    // With the folders in between; returns the path.
    std::u16string Write(std::u16string_view name, std::string_view bytes) const {
        const std::filesystem::path path = files::ToNative(In(name));
        std::filesystem::create_directories(path.parent_path());
        // The stream is a temporary, so the file is closed before the path is returned.
        std::ofstream(path, std::ios::binary) << bytes;
        return In(name);
    }
    std::u16string Write(std::u16string_view name, std::u16string_view text) const {
        return Write(name, text::ToUtf8(text));
    }

  private:
    std::u16string path_;
};
