#include "engine/common/Hash.h"
#include "engine/fx/EffectFactory.h"
#include "engine/render/cache/EffectCacheIndex.h"
#include "engine/render/cache/EffectCacheSL.h"
#include "engine/render/cache/PreloadEffectCacheData.h"
#include "tests/engine/render/material/MaterialFixture.h"
#include "tests/support/FakeRenderer.h"

#include <future>

namespace kivo::render {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;

struct EffectCacheTest : testing::Test, MaterialWorld {
    EffectCacheTest() {
        files.folder.Write("fx/rich.kfx.json", R"({"WIND": {"type": "const", "min": 0, "max": 255, "default": 0}})");
        files.folder.Write("list.xml",
                           R"(<Kivo><Effects><e Name="fx\rich.kfx" ShaderMacro="WIND,SHADOW_MAP_ENABLE_DEPTH_TEX"/>
            <e Name="fx\plain.kfx"/><e Name=""/></Effects><Depends><d Name="fx\a_gl.vs"/></Depends></Kivo>)");
    }
    ~EffectCacheTest() override {
        factory.behavior = 0;
        factory.SetCache(nullptr);
        effects.SetCacheEnabled(false);
    }

    void UseCache(uint32_t behavior) {
        factory.behavior = behavior;
        factory.SetCache(std::make_shared<EffectCacheSL>("effect_cache"));
    }
    bool Build(int32_t number) {
        return renderer.CreateEffectCacheWithMacros(
            {{"WIND", {"1", "2", "3"}}, {"SHADOW_MAP_ENABLE_DEPTH_TEX", {"0", "1"}}}, "prepared", "list.xml", number);
    }
    // Simulates the next start of the game.
    void Restart() {
        effects.ReleaseAll();
        files.log.Clear();
        effects.SetCacheEnabled(true);
        effects.SetCacheFolder("prepared");
        effects.SetPreloadListFile("preload.xml");
        effects.LoadEffectCache();
    }
    static std::set<std::string> List(const std::string &folder) {
        std::set<std::string> names;
        for (const auto &entry : fs::recursive_directory_iterator(folder))
            names.insert(entry.path().lexically_relative(folder).string());
        return names;
    }
    size_t Count(const std::string &file, std::string_view part) const {
        const std::string text = files.folder.Read(file);
        size_t count = 0;
        for (size_t at = 0; (at = text.find(part, at)) != text.npos; ++at) ++count;
        return count;
    }
    void WaitForPreload() {
        while (renderer.GetPreloadEffectCacheProgress().total) files.loader.WaitIdle(1);
    }

    tests::FakeRenderer renderer;
    fx::EffectFactory &factory = fx::EffectFactory::Instance();
    EffectMgr &effects = EffectMgr::Instance();
};

TEST_F(EffectCacheTest, FileNamesContainEffectKeyPassAndDevice) {
    EffectCacheSL cache("%DOC_DIR%\\cache");
    EXPECT_EQ(cache.GetEffectPath("fx\\a.kfx", 0x2a), "fx\\a.kfx\\000000000000002a_gl.kfxo");
    EXPECT_EQ(cache.GetShaderPath("a", 0x2a, 1, 2, false), "a\\000000000000002a_1_2_gl.vs");
    EXPECT_EQ(cache.GetPipelinePath("a", ~0ull, 3, 1), "a\\ffffffffffffffff_3_1_gl.pipe");

    EXPECT_TRUE(cache.Save("fx\\a.kfx\\1.kfxo", "abc", 3));
    EXPECT_EQ(files.folder.Read("Documents/cache/fx/a.kfx/1.kfxo"), "abc");
}

TEST_F(EffectCacheTest, WrittenFilesHavePriorityOverShippedOnes) {
    EffectCacheSL cache("deep/cache");
    auto load = [&cache](const char *path) {
        uint32_t size = 0;
        const auto bytes = cache.Load(path, &size);
        return bytes ? std::string(bytes.get(), size) : "none";
    };
    files.folder.Write("effect_cache/b/1.pipe", "shipped");
    EXPECT_EQ(load("b\\1.pipe"), "shipped");
    EXPECT_TRUE(cache.Save("B\\1.pipe", "written", 7));
    EXPECT_EQ(load("b\\1.pipe"), "written");
    files.folder.Write("deep/outside", "x");
    EXPECT_EQ(load("..\\outside"), "none");
}

TEST_F(EffectCacheTest, ReportsFilesThatCannotBeWritten) {
    EffectCacheSL cache("cache");
    EXPECT_FALSE(cache.Save("a\\..\\..\\out.kfxo", "abc", 3));
    EXPECT_FALSE(fs::exists("out.kfxo"));
    files.folder.Write("cache/file", "");
    EXPECT_FALSE(cache.Save("file\\1.kfxo", "abc", 3));
    EXPECT_TRUE(files.log.Has("Create directory cache/file failed, reason "));
    files.folder.Write("cache/folder.kfxo/in", "");
    EXPECT_FALSE(cache.Save("folder.kfxo", "abc", 3));
    EXPECT_THAT(List("cache"), ElementsAre("file", "folder.kfxo", "folder.kfxo/in"));
}

TEST_F(EffectCacheTest, ClearingDeletesOnlyCacheFiles) {
    for (const char *name : {"c/a/1.kfxo", "c/a/1.vs", "c/b/deep/1.pipe", "c/save.dat", "elsewhere/1.kfxo"})
        files.folder.Write(name, "x");
    fs::create_directory("c/mine");
    fs::create_directory_symlink("../elsewhere", "c/link");
    EffectCacheSL("c").Clear();
    EXPECT_THAT(List("c"), ElementsAre("a", "a/1.vs", "link", "mine", "save.dat"));
    EXPECT_TRUE(fs::exists("elsewhere/1.kfxo"));
    EXPECT_TRUE(files.log.Has("Delete all effect cache c result Success"));
}

TEST_F(EffectCacheTest, PreloadsOneKeyAtATimeAndReportsItsProgress) {
    const EffectPreloadEntry entries[] = {{"fx\\rich.kfx", {"10", "0000000000000002", "Fz"}},
                                          {"fx\\plain.kfx", {"0", "1"}}};
    EXPECT_FALSE(renderer.PreloadEffectCache(entries));
    UseCache(fx::CacheWriteEffect);

    // Blocks the loader after its first task, and records the progress after each task.
    struct Watch final : game::IAsyncTaskListener {
        void OnTaskDone(const char *, double, bool) override {
            done.push_back(TechniqueMgr::Instance().GetPreloadProgress().done);
            if (done.size() == 1) open.get_future().wait();
        }
        std::promise<void> open;
        std::vector<int32_t> done;
    } watch;
    files.loader.SetTaskListener(&watch);
    ASSERT_TRUE(renderer.PreloadEffectCache(entries));
    EXPECT_FALSE(renderer.PreloadEffectCache({entries, 1}));
    EXPECT_EQ(renderer.GetPreloadEffectCacheProgress().total, 5);
    watch.open.set_value();
    WaitForPreload();
    files.loader.WaitIdle(-1);
    files.loader.SetTaskListener(nullptr);
    EXPECT_THAT(watch.done, ElementsAre(1, 2, 3, 4, 0));
    EXPECT_THAT(List("effect_cache/fx/rich.kfx"),
                ElementsAre("0000000000000002_gl.kfxo", "0000000000000010_gl.kfxo", "00000000000000f0_gl.kfxo"));

    // The variant must come from memory, because its source file no longer exists.
    fs::remove("fx/a_gl.vs");
    const ShaderMacroPtr macros = ShaderMacroMgr::CreateMacroSet();
    macros->AddMacro("WIND", "16");
    EXPECT_TRUE(effects.CreateEffect("fx/rich.fx", macros.get()));
}

TEST_F(EffectCacheTest, ThePreloadEndsWithTheRenderer) {
    UseCache(fx::CacheReadEffect);
    const EffectPreloadEntry entry{"fx\\rich.kfx", std::vector<std::string>(200'000, "1")};
    ASSERT_TRUE(renderer.PreloadEffectCache({&entry, 1}));
    TechniqueMgr::Instance().ReleaseAll();
    EXPECT_EQ(renderer.GetPreloadEffectCacheProgress(), EffectPreloadProgress());
    EXPECT_EQ(files.loader.GetTaskCount(), 0u);
    EXPECT_TRUE(renderer.PreloadEffectCache({}));
}

TEST_F(EffectCacheTest, TheBuilderCompilesAllCombinations) {
    UseCache(fx::CacheWriteEffect | fx::CacheWritePipeline);
    ASSERT_TRUE(Build(0));
    EXPECT_TRUE(files.log.Has("Creating all effect fx\\rich.kfx, estimated num: 6"));
    EXPECT_TRUE(files.log.Has("createalleffect(fx\\rich.kfx), total num :6"));
    EXPECT_EQ(List("effect_cache/fx/rich.kfx").size(), 4u * 3); // each contains the programs of two techniques

    const std::string source = files.folder.Read("fx/plain.kfx"),
                      identity = files.folder.Read("prepared/cache_identity");
    const auto hash = int32_t(common::HashBytes(source.data(), source.size()));
    EXPECT_THAT(identity, HasSubstr(R"(<file Name="fx\plain.kfx" ShaderMacro="" Id=")" + std::to_string(hash) + '"'));
    EXPECT_THAT(identity, HasSubstr('"' + std::to_string(int32_t(common::HashString("fx\\plain.kfx"))) + "_0.fxo\""));
    EXPECT_EQ(Count("prepared/cache_identity", ".fxo"), 8u);

    ASSERT_TRUE(Build(2));
    EXPECT_EQ(Count("prepared/cache_identity", ".fxo"), 1u);
    EXPECT_FALSE(renderer.CreateEffectCacheWithMacros({}, "prepared", "none.xml", 0));
    EXPECT_FALSE(renderer.CreateEffectCache("none.xml", "prepared", "list.xml", 0));
    EXPECT_FALSE(renderer.CreateEffectCacheWithMacros({}, "list.xml", "list.xml", 1)); // not a folder
    EXPECT_TRUE(files.log.Has("CreateAllEffect fx\\rich.kfx, macro :WIND，has no validate value"));
}

TEST_F(EffectCacheTest, DetectsChangedSourcesAtTheNextStart) {
    Restart();
    EXPECT_TRUE(files.log.Has("load cache_identity file error prepared\\cache_identity"));
    ASSERT_TRUE(Build(0));
    const std::string record = std::to_string(int32_t(common::HashString("fx\\plain.kfx"))) + "_0.fxo";
    files.folder.Write("prepared/" + record, std::string("\0\0\0\0\7\0\0\0\x8\0\0\0\1\0\0\0x", 17));
    Restart();
    EXPECT_TRUE(EffectCacheIndex::Instance().IsValid());
    EXPECT_FALSE(files.log.Has("out of date") || files.log.Has(record));
    EXPECT_FALSE(EffectCacheIndex::Instance().AddCacheRecord({7, 8}));

    files.folder.Write("fx/a_gl.vs", "other");
    fs::remove("fx/plain.kfx");
    Restart();
    for (const char *line : {"effect cache file fx\\a_gl.vs changed", "effect cache file fx\\plain.kfx changed",
                             "Effect cache depend file fx\\plain.kfx is not found!", "effect_cache is out of date"})
        EXPECT_TRUE(files.log.Has(line)) << line;
    EXPECT_FALSE(files.log.Has("rich.kfx changed"));
}

TEST_F(EffectCacheTest, ThePreloadListGrowsWithEachRun) {
    Restart();
    effects.Prerelease();
    EXPECT_FALSE(fs::exists("preload.xml")); // no effect has been built yet
    ASSERT_TRUE(Build(1));
    effects.CreateEffect("<unlisted>", nullptr);
    effects.Prerelease();
    EXPECT_EQ(Count("preload.xml", "<file EffectName=\"fx\\rich.kfx\" FileId="), 7u);
    EXPECT_EQ(Count("preload.xml", "<file"), 7u);

    Restart();
    ASSERT_TRUE(Build(2));
    effects.Prerelease();
    EXPECT_EQ(Count("preload.xml", "<file"), 8u);
}

} // namespace
} // namespace kivo::render
