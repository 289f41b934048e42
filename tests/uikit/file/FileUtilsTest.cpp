/*
 * Checks how FileUtils finds, caches and reads files, with small trees in a temporary folder.
 * Files made by touch() hold their own names, so the text tells which one was read. Property lists
 * are written to a.plist and read back: a good one is compared with an expected map, broken ones
 * must give an empty map and one log line. Fonts are looked up on the machine itself.
 */
#include "tests/support/TempFolder.h"
#include "tests/support/uikit/KitTest.h"
#include "uikit/file/PropertyList.h"

namespace cocos2d {
namespace {

struct FileUtilsTest : KitTest {
    void touch(std::initializer_list<const char *> names) const {
        for (const char *name : names) folder.Write(name, name);
    }
    ValueMap read(const std::string &text) {
        folder.Write("a.plist", text);
        return files.getValueMapFromFile("a.plist");
    }
    kivo::tests::TempFolder folder;
    FileUtils &files = *FileUtils::getInstance();
};

TEST_F(FileUtilsTest, FullPathsAreInitiallyTheNames) {
    touch({"ui/a.png"});
    EXPECT_EQ(files.fullPathForFilename("ui/a.png"), "ui/a.png");
    EXPECT_EQ(files.getStringFromFile("ui/a.png"), "ui/a.png");
    // An absolute name is returned as it is, even if no such file exists, while a missing relative
    // name gives an empty string.
    EXPECT_EQ(files.fullPathForFilename("/no/such"), "/no/such");
    EXPECT_EQ(files.fullPathForFilename(""), "");
    EXPECT_TRUE(files.isFileExist(folder.Path() / "ui/a.png"));
    EXPECT_FALSE(files.isFileExist("/no/such") || files.isFileExist("b.png") || files.isFileExist("ui"));
    EXPECT_THAT(log, testing::IsEmpty());

    EXPECT_EQ(files.fullPathForFilename("b.png"), "");
    files.setPopupNotify(false);
    // The second lookup is silent, so the log holds one line for the two.
    files.fullPathForFilename("b.png");
    EXPECT_THAT(log,
                testing::ElementsAre("cocos2d: fullPathForFilename: No file found at b.png. Possible missing file."));
    EXPECT_EQ(files.getWritablePath(), folder.Path().string() + "/");
}

TEST_F(FileUtilsTest, SearchPathsHavePriorityOverResolutions) {
    touch({"base/icons/a.png", "base/icons/hd/a.png", "patch/icons/a.png"});
    files.addSearchPath("base");
    EXPECT_EQ(files.fullPathForFilename("icons/a.png"), "base/icons/a.png");
    files.setSearchResolutionsOrder({"hd"});
    EXPECT_EQ(files.fullPathForFilename("icons/a.png"), "base/icons/hd/a.png");
    // The backslash becomes a slash, and true puts the path at the front. Adding it again changes
    // nothing, so the list holds it once.
    files.addSearchPath("patch\\", true);
    files.addSearchPath("patch/");
    // A search path is tried with its resolutions before the next path, so patch wins although
    // base has an hd file.
    EXPECT_EQ(files.fullPathForFilename("icons/a.png"), "patch/icons/a.png");
    EXPECT_THAT(files.getSearchPaths(), testing::ElementsAre("patch/", "", "base/"));

    // The found path is cached, so the lookup still gives the deleted file until the cache is
    // purged.
    std::filesystem::remove("patch/icons/a.png");
    EXPECT_EQ(files.fullPathForFilename("icons/a.png"), "patch/icons/a.png");
    files.purgeCachedEntries();
    EXPECT_EQ(files.fullPathForFilename("icons/a.png"), "base/icons/hd/a.png");
}

TEST_F(FileUtilsTest, LayoutsUseFilesFromTheirFolderFirst) {
    touch({"ui/shop/bg.png", "ui/bag/bg.png", "ui/common.png", "top.png", "ui/shop/top.png", "ui/bag/Own.png"});
    // Slashes and case are adapted to the folders on disk. bg.png comes from the layout's folder
    // and common.png from its parent. For top.png the file outside the layout folders wins over
    // ui/shop/top.png.
    files.setNodeRelativePath("UI\\Shop\\");
    EXPECT_EQ(files.fullPathForFilename("BG.png"), "ui/shop/bg.png");
    EXPECT_EQ(files.fullPathForFilename("common.png"), "ui/common.png");
    EXPECT_EQ(files.fullPathForFilename("top.png"), "top.png");
    files.setNodeRelativePath("ui/bag");
    EXPECT_EQ(files.fullPathForFilename("BG.png"), "ui/bag/bg.png");
    EXPECT_EQ(files.fullPathForFilename("Own.png"), "ui/bag/Own.png");
    files.setNodeRelativePath("");
    EXPECT_EQ(files.fullPathForFilename("BG.png"), "");
    EXPECT_EQ(files.fullPathForFilename("TOP.PNG"), "top.png");
}

TEST_F(FileUtilsTest, IsThreadSafeWhileSearchPathsChange) {
    touch({"a/x.png"});
    files.addSearchPath("a");
    std::thread loader([&] {
        for (int i = 0; i < 500; ++i) EXPECT_EQ(files.fullPathForFilename("x.png"), "a/x.png");
    });
    // The path a is in each new list, so x.png can be found at any moment of the change.
    for (int i = 0; i < 500; ++i) files.setSearchPaths({std::to_string(i), "a"});
    loader.join();
}

TEST_F(FileUtilsTest, ReadsAPropertyList) {
    const ValueMap expected{
        {"a&b", Value("x < y")},
        {"blank", Value(" ")},
        {"list", Value(ValueVector{Value(-3), Value(0.5), Value(true), Value(false), Value(ValueMap{}), Value(0.0)})},
        {"packed", Value("QUJD")},
        {"time", Value(1.7e12)}};
    // Numbers are trimmed, but a string of one blank is kept. CDATA joins the text around it,
    // <data> stays as written, an empty <real> is 0.0, and an integer too large for 32 bits
    // becomes a double.
    EXPECT_EQ(read(R"(<?xml version="1.0" encoding="UTF-8"?>
        <!DOCTYPE plist PUBLIC "-//Maker//DTD PLIST 1.0//EN" "list.dtd">
        <plist version="1.0"><dict>
            <key>a&amp;b</key> <!-- note --> <string>x <![CDATA[<]]> y</string>
            <key>blank</key><string> </string>
            <key>list</key>
            <array><integer> -3 </integer><real>5e-1</real><true/><false/><dict> </dict><real/></array>
            <key>packed</key><data>QUJD</data>
            <key>time</key><integer>1700000000000</integer>
        </dict></plist>)"),
              expected);
    EXPECT_THAT(log, testing::IsEmpty());
}

TEST_F(FileUtilsTest, BrokenPropertyListsAreEmptyAndLogged) {
    auto nested = [](int depth) {
        std::string open, close;
        // The dict counts as the first level, so depth - 1 arrays follow.
        for (int i = 1; i < depth; ++i) open += "<array>", close += "</array>";
        return "<plist><dict><key>k</key>" + open + close + "</dict></plist>";
    };
    EXPECT_EQ(read(nested(kMaxPropertyListDepth)).size(), 1u);
    const std::string broken[] = {
        "",
        "<plist/>",
        "<plist><dict><key>a</key><true/>",
        "<plist><dict><key>a</key><true/><key>b</key></dict></plist>",
        "<plist><dict><string>a</string><true/></dict></plist>",
        "<plist><dict><key>a</key><colour/></dict></plist>",
        "<plist><dict><key>a</key><real>1x</real></dict></plist>",
        "<plist><dict><key>a</key><real>inf</real></dict></plist>",
        "<plist><array/></plist>",
        nested(kMaxPropertyListDepth + 1),
        nested(200000),
    };
    for (const std::string &text : broken) {
        log.clear();
        // Entries read before the error are dropped too: the list that breaks off after a complete
        // entry a does not return it.
        EXPECT_TRUE(read(text).empty()) << text.substr(0, 80);
        EXPECT_EQ(logged("Cannot read the property list a.plist"), 1) << text.substr(0, 80);
    }
}

TEST(FontPaths, FindsFontFamiliesInAnyCase) {
    FileUtils files;
    std::string path = "as it was", again;
    EXPECT_FALSE(files.getFontPathByName("No Such Family", path));
    EXPECT_EQ(path, "as it was");
    ASSERT_TRUE(files.getFontPathByName("dejavu SANS", path));
    EXPECT_THAT(path, testing::EndsWith("/DejaVuSans.ttf"));
    // The path of a font file is accepted in place of a family and comes back unchanged.
    EXPECT_TRUE(files.getFontPathByName(path, again) && again == path);
    EXPECT_FALSE(files.getFontPathByName("DejaVu Sans.ttf", again));
}

} // namespace
} // namespace cocos2d
