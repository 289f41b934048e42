#include "engine/framework/Path.h"

#include "platform/Files.h"
#include "tests/support/TempFolder.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <thread>

namespace kivo::framework {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

// Runs each test in a temporary folder.
class PathInFolder : public testing::Test {
protected:
    void Touch(const char *name) const { temp_.Write(name, "12345"); }

    const tests::TempFolder temp_;
    const fs::path folder_ = temp_.Path();
};

TEST(Path, AcceptsBothSeparators) {
    struct Case {
        const char *text, *path, *parent, *fileName, *extension;
    };
    for (const Case &c : std::initializer_list<Case>{
             {"a\\b/", "a/b", "a", "b", ""},
             {"/", "/", "", "/", ""},
             {"\\a", "/a", "/", "a", ""},
             {"/a//b.tar.gz", "/a//b.tar.gz", "/a", "b.tar.gz", ".gz"},
             {"a", "a", "", "a", ""},
             {"a.b\\c", "a.b/c", "a.b", "c", ""},
             {"a//", "a/", "a", "/", ""},
             {"", "", "", "", ""},
         }) {
        Path path(c.text);
        EXPECT_EQ(path.ToString(), c.path);
        EXPECT_EQ(path.GetParent().ToString(), c.parent) << c.text;
        EXPECT_EQ(path.GetFileName(), c.fileName) << c.text;
        EXPECT_EQ(path.GetExtension(), c.extension) << c.text;
    }
    EXPECT_TRUE(Path(static_cast<const char *>(nullptr)).Empty());
    EXPECT_TRUE(Path("/A/b").EqualsNoCase("\\a\\B"));
    EXPECT_NE(Path("/A/b"), Path("/a/b"));
    EXPECT_TRUE(IsRelativePath("a\\b"));
    EXPECT_FALSE(IsRelativePath("\\a"));
}

TEST(PathText, IsSplitIntoItsParts) {
    struct Case {
        const char *path, *folder, *fileName, *extension, *withOther;
    };
    for (const Case &c : std::initializer_list<Case>{
             {"a/b\\c.d.gim", "a/b\\", "c.d.gim", ".gim", "a/b\\c.d.mesh"},
             {"a.b\\c", "a.b\\", "c", "", "a.b\\c.mesh"},
             {"c.", "", "c.", ".", "c.mesh"},
             {"/a/", "/a/", "", "", "/a/.mesh"},
             {"", "", "", "", ".mesh"},
         }) {
        EXPECT_EQ(FolderOf(c.path), c.folder);
        EXPECT_EQ(FileNameOf(c.path), c.fileName);
        EXPECT_EQ(ExtensionOf(c.path), c.extension);
        EXPECT_EQ(WithExtension(c.path, ".mesh"), c.withOther);
        EXPECT_EQ(WithoutExtension(c.path) + c.extension, c.path);
    }
}

TEST(Path, JoinsPathsWithOneSeparator) {
    struct Case {
        const char *first, *second, *joined;
    };
    for (const Case &c : std::initializer_list<Case>{
             {"/w", "x", "/w/x"},
             {"a", "\\b", "a/b"},
             {"/", "b", "/b"},
             {"/", "/b", "//b"},
             {"file", ".txt", "file.txt"},
             {"a", ".\\b", "a/./b"},
             {"a", "..", "a/.."},
             {"a", "..\\b", "a/../b"},
             {"", "b", "b"},
             {"a", "", "a"},
         }) {
        EXPECT_EQ(JoinPath(c.first, c.second).ToString(), c.joined) << c.first << " + " << c.second;
    }
}

TEST_F(PathInFolder, ConvertsBetweenAbsoluteAndRelativePaths) {
    std::string here = folder_.string();
    ASSERT_EQ(GetCurrentDir().ToString(), here);
    struct Case {
        std::string path, absolute, relative;
    };
    for (const Case &c : std::initializer_list<Case>{
             {"\\a\\.\\b\\..\\c", "/a/c", "/a/c"},
             {"/../x", "/", "/"},
             {"/a/.git//b", "/a/.git/b", "/a/.git/b"},
             {"x\\y", here + "/x/y", "x/y"},
             {".git/x", here + "/.git/x", ".git/x"},
             {"x/../y", here + "/y", "y"},
             {".", here, ""},
             {"", here, ""},
             {"../x", folder_.parent_path().string() + "/x", folder_.parent_path().string() + "/x"},
             {"../" + folder_.filename().string() + "2/x", here + "2/x", here + "2/x"},
         }) {
        EXPECT_EQ(MakeAbsolutePath(c.path).ToString(), c.absolute) << c.path;
        EXPECT_EQ(MakeRelativePath(c.path).ToString(), c.relative) << c.path;
    }

    ASSERT_TRUE(SetCurrentDir("/"));
    EXPECT_EQ(MakeAbsolutePath("x").ToString(), "/x");
    EXPECT_EQ(MakeRelativePath("x/y").ToString(), "x/y");
    EXPECT_EQ(MakeRelativePath(".").ToString(), "");
    EXPECT_FALSE(SetCurrentDir("/no such folder"));
    EXPECT_EQ(GetCurrentDir().ToString(), "/");
}

TEST_F(PathInFolder, HandlesADeletedCurrentFolder) {
    fs::create_directory("gone");
    fs::current_path("gone");
    fs::remove(folder_ / "gone");
    EXPECT_TRUE(GetCurrentDir().Empty());
    EXPECT_EQ(MakeAbsolutePath("x").ToString(), "x");
    Path way;
    EXPECT_FALSE(MakeRelativeTo("/a", "x", way));
}

TEST(Path, JoinFolderDoesNotTreatANameAsAnExtension) {
    EXPECT_EQ(JoinFolder("/game", ".dumps").ToString(), "/game/.dumps");
    EXPECT_EQ(JoinFolder("/", ".dumps").ToString(), "/.dumps");
    EXPECT_EQ(JoinFolder("", ".dumps").ToString(), ".dumps");
    EXPECT_EQ(JoinFolder("/game", "a.cur").ToString(), "/game/a.cur");
}

TEST(Path, FindsTheRelativePathBetweenFolders) {
    struct Case {
        const char *base, *target, *way;
    };
    for (const Case &c : std::initializer_list<Case>{
             {"/a/b", "/a/c/d", "../c/d"},
             {"/a/b/c", "/a", "../.."},
             {"/a", "/a/b", "b"},
             {"/a/B", "/a/b", "../b"},
             {"/a/./b", "/a/b/", "old"},
         }) {
        Path way("old");
        EXPECT_TRUE(MakeRelativeTo(c.base, c.target, way));
        EXPECT_EQ(way.ToString(), c.way) << c.base << " to " << c.target;
    }
}

TEST_F(PathInFolder, CreatesFolders) {
    EXPECT_TRUE(CreateDirectories(".\\record\\new"));
    EXPECT_TRUE(fs::is_directory("record/new"));
    EXPECT_TRUE(CreateDirectories("record/new/"));
    Touch("file");
    EXPECT_FALSE(CreateDirectories("file/below"));
    EXPECT_FALSE(CreateDirectories("file"));
    EXPECT_FALSE(CreateDirectories(""));
}

TEST_F(PathInFolder, ReturnsFileInformation) {
    const std::time_t before = std::time(nullptr) - 1; // a file's time lags a little
    Touch("sub/file");
    EXPECT_TRUE(sys::FileExists("sub\\file"));
    EXPECT_TRUE(Path("sub").Exists());
    EXPECT_FALSE(sys::FileExists("sub/File"));
    EXPECT_TRUE(sys::IsDirectory("sub"));
    EXPECT_FALSE(sys::IsDirectory("sub/file"));

    sys::FileStatus status;
    ASSERT_EQ(sys::GetFileStatus("sub\\file", status), 0);
    EXPECT_EQ(status.size, 5u);
    EXPECT_FALSE(status.isFolder);
    EXPECT_GE(status.modified, before);
    EXPECT_LE(status.modified, std::time(nullptr));
    ASSERT_EQ(sys::GetFileStatus("sub", status), 0);
    EXPECT_TRUE(status.isFolder);
    EXPECT_EQ(sys::GetFileStatus("none", status), -1);
}

TEST_F(PathInFolder, ListDirectorySkipsHiddenFiles) {
    for (const char *name : {"d/b", "d/a", "d/.git", "d/c/x"}) Touch(name);
    std::vector<Path> entries;
    EXPECT_TRUE(ListDirectory("d", entries));
    EXPECT_THAT(entries, ElementsAre(Path("d/a"), Path("d/b"), Path("d/c")));
    EXPECT_FALSE(ListDirectory("none", entries));
}

struct Scan {
    std::vector<std::string> seen;
    std::string refuse;

    static bool See(const char *fullPath, const char *relativePath, const char *name, bool isFolder, void *user) {
        auto &scan = *static_cast<Scan *>(user);
        EXPECT_TRUE(fs::exists(fullPath));
        EXPECT_EQ(fs::path(relativePath).filename(), name);
        scan.seen.push_back(std::string(relativePath) + (isFolder ? "/" : ""));
        return relativePath != scan.refuse;
    }
};

TEST_F(PathInFolder, ScanDirectoryFiltersByPattern) {
    for (const char *name : {"r/a.TXT", "r/b.png", "r/s.txt/c.txt", "r/s.txt/d", "r/z.txt"}) Touch(name);
    Scan all;
    EXPECT_EQ(ScanDirectory("r", Scan::See, &all, true, "*.*"), 10) << "six entries and each folder's two own";
    EXPECT_THAT(all.seen, ElementsAre("a.TXT", "b.png", "s.txt/", "s.txt/c.txt", "s.txt/d", "z.txt"));

    Scan flat;
    EXPECT_EQ(ScanDirectory("r", "s.txt", Scan::See, &flat, false, "?.t*t"), 1);
    EXPECT_THAT(flat.seen, ElementsAre("s.txt/c.txt"));

    Scan notInside{.seen = {}, .refuse = "s.txt"};
    EXPECT_EQ(ScanDirectory("r", Scan::See, &notInside, true, "*.txt"), 3);
    EXPECT_THAT(notInside.seen, ElementsAre("a.TXT", "s.txt/", "z.txt"));

    Scan stopped{.seen = {}, .refuse = "s.txt/c.txt"};
    EXPECT_EQ(ScanDirectory("r", Scan::See, &stopped, true, "*.txt"), -1);
    EXPECT_THAT(stopped.seen, ElementsAre("a.TXT", "s.txt/", "s.txt/c.txt"));
    EXPECT_EQ(ScanDirectory("none", Scan::See, &stopped, true, "*"), 0);
}

TEST_F(PathInFolder, FindsNamesInAnyLetterCase) {
    for (const char *name : {"Data/Tree.MTL", "Data/TREE.mtl", "data2/x", "Map/Old.txt", "map/Inner/b.txt",
                             "map/new.txt", "Карта.txt", "É.txt", "\xC4\xC9.Txt"})
        Touch(name);
    fs::create_directory_symlink(".", "Loop");
    fs::create_directory_symlink(".", "loop");
    struct Case {
        std::string path, found, written;
    };
    const Case cases[] = {
        {"Data/Tree.MTL", "Data/Tree.MTL", "Data/Tree.MTL"},
        {"data/tree.mtl", "Data/TREE.mtl", "Data/TREE.mtl"},
        {folder_.string() + "/DATA2/X", folder_.string() + "/data2/x", folder_.string() + "/data2/x"},
        {"data\\tree.mtl", "Data/TREE.mtl", "Data/TREE.mtl"},
        {folder_.string() + "\\DATA2/new\\x", "", folder_.string() + "/data2/new/x"},
        {"data/none", "", "Data/none"},
        {"none/x", "", "none/x"},
        // The folder exists in two spellings, Map and map.
        {"map/old.txt", "Map/Old.txt", "Map/Old.txt"},
        {"Map/new.txt", "map/new.txt", "map/new.txt"},
        {"MAP//inner/B.txt", "map/Inner/b.txt", "map/Inner/b.txt"},
        {"Map/inner/c.txt", "", "map/Inner/c.txt"},
        // Letters beyond ASCII, and bytes of an old code page.
        {"карта.TXT", "Карта.txt", "Карта.txt"},
        {"é.txt", "É.txt", "É.txt"},
        {"\xC4\xC9.txt", "\xC4\xC9.Txt", "\xC4\xC9.Txt"},
        {"\xE4\xC9.txt", "", "\xE4\xC9.txt"},
    };
    for (const auto &[path, found, written] : cases) {
        EXPECT_EQ(platform::FindPathNoCase(path), found) << path;
        EXPECT_EQ(platform::FindPathToWrite(path), written) << path;
    }
    EXPECT_THAT(platform::FindPathsNoCase("map"), ElementsAre("map", "Map"));
    std::string deep = "none";
    for (int i = 0; i < 200; ++i) deep.insert(0, "loop/");
    EXPECT_EQ(platform::FindPathNoCase(deep), "") << "each step has two ways to go on";

    std::this_thread::sleep_for(std::chrono::milliseconds(150)); // from now on, the folder is cached
    const auto time = fs::last_write_time("map");
    EXPECT_EQ(platform::FindPathNoCase("map/late.txt"), "");
    Touch("map/Late.txt");
    fs::last_write_time("map", time); // like an unpacked archive, which restores old times
    EXPECT_EQ(platform::FindPathNoCase("map/late.txt"), "map/Late.txt");
}

TEST_F(PathInFolder, AFileLockFollowsARenamedFile) {
    Touch("log");
    platform::FileLock lock("log");
    ASSERT_TRUE(lock);
    fs::rename("log", "old");
    EXPECT_FALSE(platform::FileLock("old"));
    EXPECT_FALSE(platform::FileLock("log")) << "no such file";
    lock = {};
    EXPECT_TRUE(platform::FileLock("old"));
}

TEST(Path, FindsTheExecutable) {
    EXPECT_EQ(GetExecutablePath().GetFileName(), "test_framework");
    EXPECT_TRUE(sys::IsDirectory(GetExecutableDir()));
}

} // namespace
} // namespace kivo::framework
