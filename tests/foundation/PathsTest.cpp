/*
 * Checks how Windows paths are completed from the library's folder, joined and created.
 */
#include "foundation/Paths.h"

#include "support/TemporaryFolder.h"

namespace {

TEST(Paths, RelativeOnesStartBesideTheLibrary) {
    const std::u16string here = GetDllFolder();
    EXPECT_TRUE(here.starts_with(u"C:\\") && here.ends_with(u"\\"));
    EXPECT_TRUE(FileExists(here));

    EXPECT_EQ(MakeAbsolutePath(u"XML\\Menu.xml"), here + u"XML\\Menu.xml");
    EXPECT_EQ(MakeAbsolutePath(u"\\\\server\\x"), here + u"\\\\server\\x");
    EXPECT_EQ(MakeAbsolutePath(u"C:\\x.xml"), u"C:\\x.xml");
    EXPECT_EQ(MakeAbsolutePath(u"/home/x.xml"), u"/home/x.xml");

    // An empty folder means the current one; a bare backslash would point to the root of the
    // drive.
    EXPECT_EQ(CombinePath(u"", u"x.xml"), u".\\x.xml");
    EXPECT_EQ(CombinePath(u"C:\\a\\", u"b"), u"C:\\a\\b");
    EXPECT_EQ(CombinePath(u"C:\\a", u"b"), u"C:\\a\\b");
}

TEST(Paths, OnlyANewFolderCountsAsCreated) {
    const TemporaryFolder folder;
    // Both levels are created in one call, and false afterwards means that the folder was already
    // there.
    EXPECT_TRUE(CreateDirectoryPath(folder.In(u"a\\b")));
    EXPECT_FALSE(CreateDirectoryPath(folder.In(u"a\\b")));
    EXPECT_TRUE(FileExists(folder.In(u"a\\b")));
    EXPECT_FALSE(FileExists(u""));
}

}  // namespace
