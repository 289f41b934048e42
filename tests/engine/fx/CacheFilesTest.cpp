/*
 * Checks how the effect cache names, saves, loads and clears its files, and how include files are
 * located and opened. Paths come from the Get functions and go into Save and Load, which refuse
 * those that lead out of the cache folder. Each test works in a temporary folder, so relative
 * paths start empty.
 */
#include "engine/fx/EffectCacheSL.h"
#include "engine/fx/IncludeOpener.h"
#include "tests/support/TempFolder.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace kivo::fx {
namespace {

namespace fs = std::filesystem;

// The default cache is below the current folder, which is temporary here.
class CacheFiles : public testing::Test {
protected:
    // Turns a null result into "null", so a missing file can be told from an empty one.
    std::string Load(const std::string &path) {
        uint32_t size = 0;
        auto data = cache_.Load(path, &size);
        return data ? std::string(data.get(), size) : "null";
    }
    // Counts the direct entries, folders included, without looking below them.
    static auto CountFiles(const fs::path &folder) { return std::distance(fs::directory_iterator(folder), {}); }

    // Declared before the cache, so the folder is there first and goes last.
    tests::TempFolder folder_;
    DefaultEffectCacheSL cache_;
};

TEST_F(CacheFiles, AreNamedByEffectAndKey) {
    // Backslashes become slashes, and the key is written as 16 hex digits, so 0x25 is padded with
    // 14 zeros.
    EXPECT_EQ(cache_.GetEffectPath("shader\\shadow.kfx", 0x25), "effect_cache/shader/shadow.kfx/0000000000000025.kfxo");
    EXPECT_EQ(cache_.GetPipelinePath("shader/shadow.kfx", 0x25, 1, 2),
              "effect_cache/shader/shadow.kfx/0000000000000025_1_2.pipe");
    EXPECT_EQ(cache_.GetShaderPath("shader/shadow.kfx", ~uint64_t(0), 1, 2, true),
              "effect_cache/shader/shadow.kfx/ffffffffffffffff_1_2.ps");
    EXPECT_EQ(cache_.GetShaderPath("a.kfx", 0, 1, 2, false), "effect_cache/a.kfx/0000000000000000_1_2.vs");
}

TEST_F(CacheFiles, AreSavedCompletelyOrNotAtAll) {
    const std::string path = cache_.GetEffectPath("a/b.kfx", 1);
    EXPECT_EQ(Load(path), "null");
    EXPECT_TRUE(cache_.Save(path, "first", 5));
    EXPECT_TRUE(cache_.Save(path, "", 0));
    EXPECT_EQ(Load(path), "") << "an empty file is no missing file";
    EXPECT_TRUE(cache_.Save(path, "second", 6));
    EXPECT_EQ(Load(path), "second");
    EXPECT_EQ(CountFiles(fs::path(path).parent_path()), 1) << "nothing is left beside it";
    // The parent of this path is a file, so no folder can be made for it.
    EXPECT_FALSE(cache_.Save(path + "/below a file", "x", 1));
    EXPECT_FALSE(cache_.Save(fs::path(path).parent_path(), "x", 1)) << "a folder has that name";
    EXPECT_EQ(Load(fs::path(path).parent_path()), "null");
    cache_.Clear();
    EXPECT_EQ(Load(path), "null");
    cache_.Clear();
}

TEST_F(CacheFiles, StayInTheirFolder) {
    folder_.Write("outside", "secret");
    EXPECT_EQ(Load("outside"), "null");
    // Begins with the cache folder but leaves it again through "..".
    EXPECT_EQ(Load("effect_cache/../outside"), "null");
    EXPECT_FALSE(cache_.Save(cache_.GetEffectPath("a\\..\\..\\b.kfx", 1), "x", 1));
    // Only "outside" is there: the refused Save did not even create the cache folder.
    EXPECT_EQ(CountFiles("."), 1);
    EXPECT_TRUE(cache_.Save(cache_.GetEffectPath("a/../b.kfx", 1), "x", 1)) << "a detour inside is none";
}

TEST_F(CacheFiles, FindsIncludesBesideTheFileThatNamesThem) {
    auto opener = DefaultIncludeOpener::Instance();
    const struct {
        const char *current, *name, *path;
    } cases[] = {
        {"shader/water.fx", "common\\light.h", "shader/common/light.h"},
        {"shader\\water.fx", "light.h", "shader/light.h"},
        {"water.fx", "light.h", "light.h"},
        {"shader/water.fx", "/light.h", "shader/light.h"},
        {"/water.fx", "light.h", "/light.h"},
    };
    for (const auto &c : cases) {
        std::string path;
        // None of these files exists, so Locate only builds the path: the folder of the current
        // file, then the name, even if the name begins with a slash.
        EXPECT_TRUE(opener->Locate(c.current, c.name, path));
        EXPECT_EQ(path, c.path);
    }

    folder_.Write("shader/Light.h", "a\r\nb");
    std::string text = "unchanged";
    EXPECT_FALSE(opener->Open("shader/none.h", text));
    EXPECT_FALSE(opener->Open("shader", text)) << "a folder is no file";
    EXPECT_EQ(text, "unchanged");
    // The file is called Light.h, so the name is matched without regard to case. The line break
    // must come back unchanged.
    EXPECT_TRUE(opener->Open("shader\\light.h", text));
    EXPECT_EQ(text, "a\r\nb");
}

} // namespace
} // namespace kivo::fx
