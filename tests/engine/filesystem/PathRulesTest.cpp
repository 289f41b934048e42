#include "engine/filesystem/PathRules.h"

#include <gtest/gtest.h>

namespace kivo::filesystem {
namespace {

using Text = std::optional<std::string>;
constexpr std::nullopt_t kNone = std::nullopt;

TEST(PathRules, NormalizesPaths) {
    struct Case {
        const char *path;
        Text normal;
    };
    const Case cases[] = {
        {"", ""},
        {"//", ""},
        {"a", "a"},
        {"a/./b//c\\..\\d", "a\\b\\d"},
        {"res/../script/init.py", "script\\init.py"},
        {"\\a\\", "a"},
        {"a/.", "a\\."},
        {".", "."},
        {"a/..", ""},
        {"...", "..."},
        {"..", kNone},
        {"..\\a", kNone},
        {"a\\..\\..", kNone},
        {"C:\\a", kNone},
        {"a b", kNone},
        {"a\t", kNone},
        {"it's", kNone},
        {"a<b", kNone},
        {"M\xC3\xBCll*?|", "M\xC3\xBCll*?|"},
    };
    for (const Case &c : cases) {
        EXPECT_EQ(NormalizePath(c.path), c.normal) << c.path;
        EXPECT_EQ(IsValidPath(c.path), c.normal.has_value()) << c.path;
    }
    for (const char *path : {"", "a", "a\\b", "a\\.b"}) EXPECT_TRUE(IsNormalizedPath(path)) << path;
    for (const char *path : {"a/b", "a\\\\b", "a\\", "\\a", ".\\a", "a\\.", "a\\..\\b", "a b"})
        EXPECT_FALSE(IsNormalizedPath(path)) << path;
}

TEST(PathRules, JoinsPathsAndFindsRelativeOnes) {
    EXPECT_EQ(JoinPath("a\\b", "..\\c"), "a\\c");
    EXPECT_EQ(JoinPath("", "c"), "c");
    EXPECT_EQ(JoinPath("a", "..\\..\\c"), kNone);

    struct Case {
        const char *folder, *path;
        Text relative;
    };
    const Case cases[] = {
        {"a\\b\\c", "a\\d", "..\\..\\d"},
        {"a", "a\\b", "b"},
        {"a", "a", ""},
        {"a\\b", "a", "..\\"},
        {"", "a", "a"},
        {"a", "c:", kNone},
    };
    for (const Case &c : cases) EXPECT_EQ(RelativePath(c.folder, c.path), c.relative) << c.folder << " " << c.path;
}

TEST(PathRules, SplitsPaths) {
    EXPECT_EQ(ParentPath("a\\b\\c.d"), "a\\b");
    EXPECT_EQ(ParentPath("a/b"), "");
    EXPECT_EQ(FileName("a\\b.c.d"), "b.c.d");
    EXPECT_EQ(FileName("b"), "b");
    EXPECT_EQ(FileExtension("a\\b.c.d"), ".d");
    EXPECT_EQ(FileExtension("dir.x\\name"), "");
    EXPECT_EQ(FileStem("a\\b.c.d"), "b.c");
    EXPECT_EQ(FileStem("dir.x\\name"), "name");
}

} // namespace
} // namespace kivo::filesystem
