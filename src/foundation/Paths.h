// Where the library lies, and paths built from there. Folders end with a backslash.
#pragma once

#include <string>
#include <string_view>

std::u16string GetModuleFolder(const void* address);  // of the library or program that holds this code
std::u16string GetDllFolder();                        // of this one
std::u16string CombinePath(std::u16string_view folder, std::u16string_view name);
std::u16string MakeAbsolutePath(std::u16string_view path);  // relative ones start at GetDllFolder
bool CreateDirectoryPath(std::u16string_view path);         // true only when it was created now
std::u16string GetAppDataFolder();
bool FileExists(std::u16string_view path);  // folders count
