#include "foundation/Paths.h"

#include "foundation/StringUtilities.h"
#include "platform/files/Files.h"

std::u16string GetModuleFolder(const void* address) {
    const std::u16string path = files::ModulePath(address);
    return path.substr(0, path.rfind(u'\\') + 1);
}

std::u16string GetDllFolder() {
    // This code is linked into each deliverable, so it lies where the caller lies.
    static const char here = 0;
    return GetModuleFolder(&here);
}

std::u16string CombinePath(std::u16string_view folder, std::u16string_view name) {
    std::u16string path(folder.empty() ? u".\\" : folder);
    if (!path.ends_with(u'\\')) path += u'\\';
    return path.append(name);
}

std::u16string MakeAbsolutePath(std::u16string_view path) {
    const bool isAbsolute = CStringUtilities::Contains(path, u":\\") || path.starts_with(u'/');
    return isAbsolute ? std::u16string(path) : CombinePath(GetDllFolder(), path);
}

bool CreateDirectoryPath(std::u16string_view path) {
    return files::CreateFolders(path) == files::ERROR_SUCCESS;
}

std::u16string GetAppDataFolder() {
    return files::AppDataFolder();
}

bool FileExists(std::u16string_view path) {
    return files::Exists(path);
}
