#include "engine/fx/EffectCacheSL.h"
#include "engine/fx/IncludeOpener.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <random>

namespace kivo::fx {
namespace {

namespace fs = std::filesystem;

class CacheFiles : public testing::Test {
protected:
    CacheFiles() { fs::create_directories(folder_); }
    ~CacheFiles() override { fs::remove_all(folder_); }

    std::string Load(const std::string &path) {
        uint32_t size = 0;
        auto data = cache_.Load(path, &size);
        return data ? std::string(data.get(), size) : "null";
    }

    fs::path folder_ = fs::path(testing::TempDir()) / ("fx-cache-" + std::to_string(std::random_device()()));
    DefaultEffectCacheSL cache_{(folder_ / "cache").string()};
};

TEST_F(CacheFiles, AreNamedByEffectAndKey) {
    DefaultEffectCacheSL cache;
    EXPECT_EQ(cache.GetEffectPath("shader\\shadow.kfx", 0x25), "effect_cache/shader/shadow.kfx/0000000000000025.kfxo");
    EXPECT_EQ(cache.GetPipelinePath("shader/shadow.kfx", 0x25, 1, 2),
              "effect_cache/shader/shadow.kfx/0000000000000025_1_2.pipe");
    EXPECT_EQ(cache.GetShaderPath("shader/shadow.kfx", ~uint64_t(0), 1, 2, true),
              "effect_cache/shader/shadow.kfx/ffffffffffffffff_1_2.ps");
    EXPECT_EQ(cache.GetShaderPath("a.kfx", 0, 1, 2, false), "effect_cache/a.kfx/0000000000000000_1_2.vs");
}

TEST_F(CacheFiles, AreSavedWholeOrNotAtAll) {
    const std::string path = cache_.GetEffectPath("a/b.kfx", 1);
    EXPECT_EQ(Load(path), "null");
    EXPECT_TRUE(cache_.Save(path, "first", 5));
    EXPECT_TRUE(cache_.Save(path, "", 0));
    EXPECT_EQ(Load(path), "") << "an empty file is no missing file";
    EXPECT_TRUE(cache_.Save(path, "second", 6));
    EXPECT_EQ(Load(path), "second");
    EXPECT_EQ(std::distance(fs::directory_iterator(fs::path(path).parent_path()), {}), 1)
        << "nothing is left beside it";
    EXPECT_FALSE(cache_.Save(path + "/below a file", "x", 1));
    EXPECT_FALSE(cache_.Save(fs::path(path).parent_path(), "x", 1)) << "a folder has that name";
    EXPECT_EQ(Load(fs::path(path).parent_path()), "null");
    cache_.Clear();
    EXPECT_EQ(Load(path), "null");
    cache_.Clear();
}

TEST_F(CacheFiles, StayInsideTheirFolder) {
    std::ofstream(folder_ / "outside") << "secret";
    const std::string outside = cache_.GetEffectPath("a\\..\\..\\..\\outside.kfx", 1);
    EXPECT_FALSE(cache_.Save(outside, "x", 1));
    EXPECT_EQ(Load((folder_ / "outside").string()), "null");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder_), {}), 1);
    EXPECT_TRUE(cache_.Save(cache_.GetEffectPath("a/../b.kfx", 1), "x", 1)) << "a detour inside is none";
}

TEST_F(CacheFiles, IncludesAreFoundBesideTheFileThatNamesThem) {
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
        EXPECT_TRUE(opener->Locate(c.current, c.name, path));
        EXPECT_EQ(path, c.path);
    }

    std::ofstream(folder_ / "Light.h") << "a\r\nb";
    std::string text = "unchanged";
    EXPECT_FALSE(opener->Open((folder_ / "none.h").string(), text));
    EXPECT_FALSE(opener->Open(folder_.string(), text)) << "a folder is no file";
    EXPECT_EQ(text, "unchanged");
    EXPECT_TRUE(opener->Open(folder_.string() + "\\light.h", text));
    EXPECT_EQ(text, "a\r\nb");
}

} // namespace
} // namespace kivo::fx
