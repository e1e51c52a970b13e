// Files and folders. Inside the system every absolute path has the form C:\home\x; this is the only place
// that translates it. Native paths are accepted as well; what is reported back has the system's form.
#pragma once

#include <cstdint>
#include <fstream>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace files {

inline constexpr uint32_t ERROR_SUCCESS = 0;
inline constexpr uint32_t ERROR_FILE_NOT_FOUND = 2;
inline constexpr uint32_t ERROR_PATH_NOT_FOUND = 3;
inline constexpr uint32_t ERROR_ACCESS_DENIED = 5;
inline constexpr uint32_t ERROR_READ_FAULT = 30;
inline constexpr uint32_t ERROR_ALREADY_EXISTS = 183;

std::string ToNative(std::u16string_view path);
std::u16string FromNative(std::string_view path);

bool Exists(std::u16string_view path);  // folders count; the empty path doesn't
// The one path of what links lead to; empty when there is nothing.
std::u16string ResolveLinks(std::u16string_view path);
// With all parents; an existing folder gives ERROR_ALREADY_EXISTS.
uint32_t CreateFolders(std::u16string_view path);

std::u16string AppDataFolder();   // of the user, without final backslash; empty when there is none
std::u16string ExecutablePath();  // of the process; empty when unreadable
// The library or program that holds this code or data; empty: none does.
std::u16string ModulePath(const void* address);

struct FolderEntry {
    std::u16string name;
    bool isFolder = false;
};
// In the file system's order, "." and ".." included.
std::vector<FolderEntry> ListFolder(std::u16string_view folder);

std::optional<uint64_t> FileSize(std::u16string_view path);

struct FileContent {
    uint32_t error = ERROR_SUCCESS;  // one of the codes above
    std::string bytes;
};
FileContent ReadFile(std::u16string_view path);
// The new file takes the place of the old one when it is complete. False: the old one stays.
bool ReplaceFile(std::u16string_view path, std::string_view bytes);

// A text file for appending or writing anew: each line feed is stored as CR LF, every write is flushed.
class TextFile {
  public:
    bool Open(std::u16string_view path, bool truncate);  // false: it can't be written
    void Close();
    bool IsOpen() const { return stream_.is_open(); }
    bool Write(std::u16string_view text);
    uint64_t Position();  // the file's end when appending

  private:
    std::ofstream stream_;
};

}  // namespace files
