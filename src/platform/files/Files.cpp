#include "platform/files/Files.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <link.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <system_error>

#include "platform/text/Text.h"

namespace files {

namespace fs = std::filesystem;

namespace {

uint32_t ErrorOf(int error, const fs::path& path) {
    std::error_code ignored;
    switch (error) {
        case 0:
            return ERROR_SUCCESS;
        case ENOENT:
            return path.has_parent_path() && !fs::exists(path.parent_path(), ignored) ? ERROR_PATH_NOT_FOUND
                                                                                      : ERROR_FILE_NOT_FOUND;
        case ENOTDIR:
        case ENAMETOOLONG:
            return ERROR_PATH_NOT_FOUND;
        case EEXIST:
            return ERROR_ALREADY_EXISTS;
        case EACCES:
        case EPERM:
        case EROFS:
            return ERROR_ACCESS_DENIED;
        default:
            return ERROR_READ_FAULT;
    }
}

struct Descriptor {
    int number;
    ~Descriptor() {
        if (number >= 0) close(number);
    }
};

}  // namespace

std::string ToNative(std::u16string_view path) {
    // A zero would end the path early and name another file; other drives than C: don't exist.
    if (path.find(u'\0') != path.npos) return {};
    if (path.size() >= 2 && path[1] == u':') {
        if (text::ToLower(path[0]) != u'c') return {};
        path.remove_prefix(2);
        if (path.empty()) return "/";
    }
    std::string native = text::ToUtf8(path);
    std::ranges::replace(native, '\\', '/');
    return native;
}

std::u16string FromNative(std::string_view path) {
    std::u16string own = text::FromUtf8(path);
    std::ranges::replace(own, u'/', u'\\');
    return own.starts_with(u'\\') ? u"C:" + own : own;
}

bool Exists(std::u16string_view path) {
    std::error_code error;
    return fs::exists(ToNative(path), error);
}

std::u16string ResolveLinks(std::u16string_view path) {
    std::error_code error;
    return FromNative(fs::canonical(ToNative(path), error).native());
}

uint32_t CreateFolders(std::u16string_view path) {
    std::string native = ToNative(path);
    while (native.size() > 1 && native.ends_with('/'))
        native.pop_back();
    if (native.empty()) return ERROR_PATH_NOT_FOUND;
    std::error_code error;
    if (fs::exists(native, error)) return ERROR_ALREADY_EXISTS;
    const bool created = fs::create_directories(native, error);
    if (error) return ErrorOf(error.value(), native);
    return created ? ERROR_SUCCESS : ERROR_ALREADY_EXISTS;  // somebody else was quicker
}

std::u16string AppDataFolder() {
    const auto absolute = [](const char* name) -> fs::path {
        const char* value = std::getenv(name);
        return value && *value == '/' ? value : "";
    };
    fs::path folder = absolute("XDG_DATA_HOME");
    if (folder.empty()) {
        folder = absolute("HOME");
        if (folder.empty()) return {};
        folder /= ".local/share";
    }
    folder = folder.lexically_normal();
    return FromNative((folder.has_filename() ? folder : folder.parent_path()).native());
}

std::u16string ExecutablePath() {
    std::error_code error;
    return FromNative(fs::read_symlink("/proc/self/exe", error).native());
}

std::u16string ModulePath(const void* address) {
    Dl_info info;
    link_map* module = nullptr;
    if (!dladdr1(address, &info, reinterpret_cast<void**>(&module), RTLD_DL_LINKMAP) || !module) return {};
    if (!*module->l_name) return ExecutablePath();  // the program itself has no name there
    std::error_code error;
    return FromNative(fs::absolute(module->l_name, error).lexically_normal().native());
}

std::vector<FolderEntry> ListFolder(std::u16string_view folder) {
    std::error_code error;
    fs::directory_iterator entry(ToNative(folder), error);
    if (error) return {};
    std::vector<FolderEntry> entries{{u".", true}, {u"..", true}};
    for (; entry != fs::directory_iterator(); entry.increment(error)) {
        std::error_code gone;
        entries.push_back({text::FromUtf8(entry->path().filename().native()), entry->is_directory(gone)});
    }
    std::ranges::sort(entries, {}, &FolderEntry::name);  // the disk has an order of its own
    return entries;
}

std::optional<uint64_t> FileSize(std::u16string_view path) {
    std::error_code error;
    const uint64_t size = fs::file_size(ToNative(path), error);
    return error ? std::nullopt : std::optional(size);
}

FileContent ReadFile(std::u16string_view path) {
    const std::string native = ToNative(path);
    const Descriptor file{open(native.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK)};
    if (file.number < 0) return {ErrorOf(errno, native), {}};
    struct stat status;
    if (fstat(file.number, &status) != 0) return {ERROR_READ_FAULT, {}};
    if (!S_ISREG(status.st_mode)) return {ERROR_ACCESS_DENIED, {}};

    FileContent content;
    content.bytes.resize(static_cast<size_t>(status.st_size));
    size_t filled = 0;
    while (filled < content.bytes.size()) {
        const ssize_t count = read(file.number, content.bytes.data() + filled, content.bytes.size() - filled);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return {ERROR_READ_FAULT, {}};
        if (count == 0) break;
        filled += static_cast<size_t>(count);
    }
    content.bytes.resize(filled);
    return content;
}

bool ReplaceFile(std::u16string_view path, std::string_view bytes) {
    const std::string native = ToNative(path), beside = native + ".new";
    bool isComplete = false;
    {
        const Descriptor file{open(beside.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666)};
        if (file.number < 0) return false;
        while (!bytes.empty()) {
            const ssize_t count = write(file.number, bytes.data(), bytes.size());
            if (count < 0 && errno == EINTR) continue;
            if (count <= 0) break;
            bytes.remove_prefix(static_cast<size_t>(count));
        }
        isComplete = bytes.empty() && fsync(file.number) == 0;
    }
    isComplete = isComplete && rename(beside.c_str(), native.c_str()) == 0;
    if (!isComplete) unlink(beside.c_str());
    return isComplete;
}

bool TextFile::Open(std::u16string_view path, bool truncate) {
    Close();
    if (truncate) std::ofstream(ToNative(path), std::ios::binary | std::ios::trunc);
    // Without a buffer each write reaches the file at once and whole, and none is left over when one fails.
    stream_.rdbuf()->pubsetbuf(nullptr, 0);
    // Another process may have the same file open, and empty it.
    stream_.open(ToNative(path), std::ios::binary | std::ios::out | std::ios::app);
    if (stream_.is_open()) stream_.seekp(0, std::ios::end);
    return stream_.is_open();
}

void TextFile::Close() {
    if (stream_.is_open()) stream_.close();
    stream_.clear();
}

bool TextFile::Write(std::u16string_view text) {
    if (!stream_.is_open()) return false;
    std::string bytes;
    for (const char byte : text::ToUtf8(text)) {
        if (byte == '\n') bytes += '\r';
        bytes += byte;
    }
    stream_.clear();  // a full disk may have room again
    stream_.write(bytes.data(), static_cast<std::streamsize>(bytes.size())).flush();
    return stream_.good();
}

uint64_t TextFile::Position() {
    const std::streamoff position = stream_.is_open() ? std::streamoff(stream_.tellp()) : 0;
    return position < 0 ? 0 : static_cast<uint64_t>(position);
}

}  // namespace files
