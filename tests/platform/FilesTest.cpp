/*
 * Checks file access that takes Windows-style paths and gives Win32 error codes on top of a native
 * Unix file system. It covers path translation, folders, whole-file reading and replacing,
 * appended text files, the user's data folder, module paths and the system version. The file tests
 * work on real files in a temporary folder of their own. The settings test changes the environment
 * of the whole process and has to put it back.
 */
#include "platform/files/Files.h"

#include <sys/utsname.h>

#include <algorithm>
#include <cstdlib>

#include "platform/files/System.h"
#include "platform/text/Format.h"
#include "platform/text/Text.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace std::string_literals;

// Only its address matters: it lies in the test executable and must lead back to that file.
const int somethingOfThisProgram = 0;

TEST(Paths, TranslateBothWays) {
    // The drive letter C, in either case, stands for the native root, both kinds of slash are
    // accepted, and names change between UTF-16 and UTF-8: U+00E4 becomes the bytes C3 A4.
    EXPECT_EQ(files::ToNative(u"C:\\home\\x\\\u00E4.txt"), "/home/x/\xC3\xA4.txt");
    EXPECT_EQ(files::ToNative(u"c:/home"), "/home");
    EXPECT_EQ(files::ToNative(u"/home/x\\y"), "/home/x/y");
    EXPECT_EQ(files::ToNative(u".\\x.xml"), "./x.xml");
    EXPECT_EQ(files::ToNative(u"C:"), "/");
    EXPECT_EQ(files::FromNative("/home/x"), u"C:\\home\\x");
    EXPECT_EQ(files::FromNative("a/b"), u"a\\b");
    EXPECT_EQ(files::FromNative(""), u"");

    // Neither may reach a file of another name.
    EXPECT_FALSE(files::Exists(u"D:\\"));
    // The s suffix keeps the null character inside the string. Cut off there, the path would name
    // the existing folder /etc.
    EXPECT_FALSE(files::Exists(u"C:\\etc\0.xml"s));
}

TEST(Files, CreatesFoldersWithTheirParents) {
    const TemporaryFolder folder;
    EXPECT_EQ(files::CreateFolders(folder.In(u"a\\b\\c\\")), files::ERROR_SUCCESS);
    EXPECT_TRUE(files::Exists(folder.In(u"a\\b\\c")));
    EXPECT_EQ(files::CreateFolders(folder.In(u"a\\b\\c")), files::ERROR_ALREADY_EXISTS);
    EXPECT_EQ(files::CreateFolders(u""), files::ERROR_PATH_NOT_FOUND);
    // Opening creates the file, which stays after the temporary object is gone. The next check
    // needs it as a parent that is no folder.
    ASSERT_TRUE(files::TextFile().Open(folder.In(u"file"), true));
    EXPECT_EQ(files::CreateFolders(folder.In(u"file\\x")), files::ERROR_PATH_NOT_FOUND);

    const auto entries = files::ListFolder(folder.Path());
    std::map<std::u16string, bool> found;
    for (const auto& entry : entries)
        found[entry.name] = entry.isFolder;
    EXPECT_EQ(found,
              (std::map<std::u16string, bool>{{u".", true}, {u"..", true}, {u"a", true}, {u"file", false}}));
    // The names are created out of order, with "1.2.1" before "1.2", so neither the order of
    // creation nor chance is likely to look sorted.
    for (const char16_t* const name : {u"1.2.1", u"z", u"1.2", u"m", u"c", u"x", u"b"})
        EXPECT_TRUE(files::TextFile().Open(folder.In(name), true));
    EXPECT_TRUE(std::ranges::is_sorted(files::ListFolder(folder.Path()), {}, &files::FolderEntry::name));
    EXPECT_TRUE(files::ListFolder(folder.In(u"none")).empty());
}

TEST(Files, TellsWhyItCannotRead) {
    const TemporaryFolder folder;
    // A missing last part and a missing folder on the way give different codes, and a folder read
    // as a file is an access error.
    EXPECT_EQ(files::ReadFile(folder.In(u"none")).error, files::ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(files::ReadFile(folder.In(u"none\\none")).error, files::ERROR_PATH_NOT_FOUND);
    EXPECT_EQ(files::ReadFile(folder.Path()).error, files::ERROR_ACCESS_DENIED);
    EXPECT_FALSE(files::FileSize(folder.In(u"none")));
    EXPECT_FALSE(files::FileSize(folder.Path()));
    EXPECT_FALSE(files::Exists(u""));
}

TEST(Files, ReplacesAFileOnlyByACompleteOne) {
    const TemporaryFolder folder;
    const std::u16string path = folder.In(u"file");
    EXPECT_TRUE(files::ReplaceFile(path, "the first"));
    // The explicit length is needed because a plain literal would end at the null. The line feed
    // must come back unchanged, unlike in TextFile, which writes CR LF.
    EXPECT_TRUE(files::ReplaceFile(path, std::string_view("\0\n", 2)));
    EXPECT_EQ(files::ReadFile(path).bytes, std::string_view("\0\n", 2));
    EXPECT_FALSE(files::ReplaceFile(folder.Path(), "a folder has the name"));
    EXPECT_FALSE(files::ReplaceFile(folder.In(u"none\\file"), ""));
    // The three entries are ".", ".." and the file, so neither the successful nor the failed
    // replacements leave a temporary file behind.
    EXPECT_EQ(files::ListFolder(folder.Path()).size(), 3u) << "nothing is left over";
}

TEST(Files, AppendsTextAtTheEnd) {
    const TemporaryFolder folder;
    const std::u16string path = folder.In(u"log.txt");
    files::TextFile log;
    EXPECT_FALSE(log.Write(u"x"));
    ASSERT_TRUE(log.Open(path, false));
    EXPECT_EQ(log.Position(), 0u);
    EXPECT_TRUE(log.Write(u"one\n\u00E4\n"));
    // Each line feed becomes CR LF: "one" takes 3+2 bytes and U+00E4 takes 2+2, which makes the 9
    // bytes expected as the position after reopening.
    EXPECT_EQ(files::ReadFile(path).bytes, "one\r\n\xC3\xA4\r\n");  // without closing first

    ASSERT_TRUE(log.Open(path, false));
    EXPECT_EQ(log.Position(), 9u);
    EXPECT_TRUE(log.Write(u"two"));
    EXPECT_EQ(log.Position(), 12u);
    EXPECT_EQ(files::FileSize(path), 12u);

    // true empties the file, while false keeps its content and continues at the end.
    ASSERT_TRUE(log.Open(path, true));
    EXPECT_EQ(log.Position(), 0u);
    EXPECT_EQ(files::FileSize(path), 0u);
    // A failed Open also gives up the file that was open before.
    EXPECT_FALSE(log.Open(folder.Path(), false));
    EXPECT_FALSE(log.IsOpen());
}

TEST(TextFile, IsWrittenAtItsEndWhoeverHasEmptiedIt) {
    const TemporaryFolder folder;
    files::TextFile first, second;
    ASSERT_TRUE(first.Open(folder.In(u"log.txt"), true));
    EXPECT_TRUE(first.Write(u"one"));
    ASSERT_TRUE(second.Open(folder.In(u"log.txt"), true));
    // Each write must go to the current end, not to a remembered offset. After "two" the second
    // writer would stand at 3, and its "four" would overwrite "thre". The && operators keep the
    // writes in this order.
    EXPECT_TRUE(second.Write(u"two") && first.Write(u"three") && second.Write(u"four"));
    EXPECT_EQ(files::ReadFile(folder.In(u"log.txt")).bytes, "twothreefour");
}

TEST(TextFile, ReportsAFullDisk) {
    files::TextFile file;
    // Linux refuses each write to this device as if the disk were full. The failure must show in
    // Write itself, not later when a buffer is flushed.
    ASSERT_TRUE(file.Open(u"/dev/full", false));
    EXPECT_FALSE(file.Write(u"lost"));
}

TEST(Folders, FollowTheUsersSettings) {
    const char* home = std::getenv("HOME");
    const char* data = std::getenv("XDG_DATA_HOME");
    // Copies are taken because setenv may invalidate the pointers from getenv, and a null must not
    // reach the string.
    const std::string oldHome = home ? home : "", oldData = data ? data : "";

    setenv("HOME", "/home/eva", 1);
    setenv("XDG_DATA_HOME", "/data/eva/", 1);
    EXPECT_EQ(files::AppDataFolder(), u"C:\\data\\eva");
    // A relative data folder is ignored and the default below HOME is used; without HOME as well,
    // the result is empty.
    setenv("XDG_DATA_HOME", "relative", 1);
    EXPECT_EQ(files::AppDataFolder(), u"C:\\home\\eva\\.local\\share");
    unsetenv("HOME");
    EXPECT_EQ(files::AppDataFolder(), u"");

    if (home) setenv("HOME", oldHome.c_str(), 1);
    // A variable that was not set must be removed again, or later tests in this process would see
    // the changed one.
    data ? setenv("XDG_DATA_HOME", oldData.c_str(), 1) : unsetenv("XDG_DATA_HOME");
}

TEST(Modules, KnowTheirFiles) {
    EXPECT_TRUE(files::ExecutablePath().ends_with(u"\\platform_tests"));
    EXPECT_EQ(files::ModulePath(&somethingOfThisProgram), files::ExecutablePath());
    // This object lives in the shared library, so its address must give the library's path and not
    // that of the program.
    const std::u16string library = files::ModulePath(&SystemVersionResources());
    EXPECT_TRUE(library.starts_with(u"C:\\"));
    EXPECT_TRUE(library.ends_with(u"\\libplatform.so"));
    // Heap memory belongs to no module, and the answer is an empty path.
    const auto heap = std::make_unique<int>();
    EXPECT_EQ(files::ModulePath(heap.get()), u"");
}

TEST(System, DescribesItself) {
    const auto version = ReadOsVersion();
    ASSERT_TRUE(version);
    EXPECT_EQ(version->platformId, 2u);
    utsname kernel;
    ASSERT_EQ(uname(&kernel), 0);
    // The dot after the minor number matters: without it, version 6.1 would also match a kernel
    // 6.10.
    EXPECT_TRUE(std::string_view(kernel.release)
                    .starts_with(
                        text::ToUtf8(text::Format(u"%u.%u.", version->majorVersion, version->minorVersion))));
    EXPECT_EQ(version->name.find(u'"'), version->name.npos);
    EXPECT_NE(version->name, u"");
    EXPECT_EQ(SystemVersionResources().GetSize(files::ExecutablePath()), 0u);
}

}  // namespace
