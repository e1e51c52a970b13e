/*
 * Writes data sets and printouts into one folder and finds the data sets there again. The file
 * name carries what is known about a file: Save builds it from the system tag, the local time and
 * an ending, and ListDataSets takes the time back out of it. The two have to change together, or
 * stored files are no longer found.
 */
#include "frame/window/Project.h"

#include <algorithm>

#include "platform/files/Files.h"
#include "platform/text/Format.h"
#include "platform/threads/Clock.h"

namespace {

constexpr std::u16string_view kDataSet = u".dataset";
constexpr std::u16string_view kPage = u".html";

}  // namespace

std::u16string Project::Save(std::string_view bytes, std::u16string_view ending) const {
    const SYSTEMTIME now = SystemClock().GetLocalTime();
    // Dots part hours, minutes and seconds because Windows allows no colon in a file name: the tag
    // FV7 gives "FV7 2026-12-23 07.04.12".
    const std::u16string name =
        folder_ + u"\\" + systemTag_ +
        text::Format(u" %04d-%02d-%02d %02d.%02d.%02d", int32_t{now.wYear}, int32_t{now.wMonth},
                     int32_t{now.wDay}, int32_t{now.wHour}, int32_t{now.wMinute}, int32_t{now.wSecond});
    std::u16string path = name + std::u16string(ending);
    for (int32_t number = 2; files::Exists(path); ++number)  // of the same second
        path = name + text::Format(u" (%d)", number) + std::u16string(ending);
    files::CreateFolders(folder_);
    return files::ReplaceFile(path, bytes) ? path : std::u16string();
}

std::u16string Project::SaveDataSet(std::string_view bytes) const {
    return Save(bytes, kDataSet);
}

std::u16string Project::SavePage(std::string_view html) const {
    return Save(html, kPage);
}

std::vector<Project::StoredDataSet> Project::ListDataSets() const {
    std::vector<StoredDataSet> stored;
    const std::u16string begin = systemTag_ + u" ";
    for (const files::FolderEntry& entry : files::ListFolder(folder_)) {
        if (entry.isFolder || !entry.name.starts_with(begin) || !entry.name.ends_with(kDataSet)) continue;
        // What is left between tag and ending: "2026-12-23 07.04.12", with " (2)" behind it for
        // the second file of a second.
        std::u16string time =
            entry.name.substr(begin.size(), entry.name.size() - begin.size() - kDataSet.size());
        std::ranges::replace(time, u'.', u':');
        stored.push_back({time, folder_ + u"\\" + entry.name});
    }
    // With the year first and zeros in front, the order of the texts is the order of time.
    std::ranges::sort(stored, std::greater(), &StoredDataSet::time);
    return stored;
}
