// Files are loaded once, and replaced by another file if loading fails. Effects are kept and used again.

#include "engine/world/sfx/SfxCache.h"
#include "engine/world/sfx/SfxKinds.h"
#include "engine/world/sfx/data/ParticleFxData.h"
#include "tests/engine/world/sfx/SfxTest.h"

#include <thread>

namespace kivo::tests {
namespace {

using namespace world;
using testing::HasSubstr;

class SfxCreation : public SfxStage {
protected:
    SfxCreation() { files.SetReplacement(SaveSfx({{}, {Dummy("stand-in", 0, 1)}}, "common/other.sfx")); }

    // Returns the name of the first sub-effect.
    std::string Make(const std::string &path) {
        ISfxBase *effect = factory.CreateFromFile(path.c_str());
        if (!effect) return "nothing";
        scene->AddObject(effect);
        return effect->GetSubSfxCount() ? effect->GetSubSfx(0)->GetName().c_str() : "empty";
    }
    void FinishLoads() {
        while (cache.GetPendingCount() > 0) std::this_thread::yield(), cache.Poll();
    }

    const SfxFile unmakeable = {{}, {Dummy("first", 0, 1), SfxRecord("FxCamera", "shake", {{"MoveDuration", 0.f}})}};
    SfxDataMgr &files = SfxDataMgr::Instance();
    SfxFactory &factory = SfxFactory::Instance();
    SfxCache &cache = SfxCache::Instance();
};

TEST_F(SfxCreation, LoadsEachFileOnce) {
    rig.folder.Write("fx/fire.sfx", SfxFile({}, {Dummy("flame", 0, 1)}).Binary());
    SaveSfx({{}, {Dummy("crackle", 0, 3)}}, "fx/fire.sfxmusic");
    const int opened = rig.opened;
    ISfxBase *first = world.CreateSfx("fx/fire.sfx"), *second = world.CreateSfx("FX\\Fire.sfx");
    EXPECT_EQ(rig.opened - opened, 2);
    EXPECT_EQ(&SfxBase::Of(first)->GetRecord(), &SfxBase::Of(second)->GetRecord());
    EXPECT_EQ(std::tuple(second->GetSubSfxCount(), second->GetLifeSpan()), std::tuple(2, 3));
    EXPECT_TRUE(first->GetName().View().starts_with("sfx_") && first->GetName() != second->GetName());

    rig.loader.SetResObjectCache(false);
    EXPECT_NE(files.Load("fx/fire.sfx"), files.Load("fx/fire.sfx"));
    EXPECT_EQ(files.CountUnreferenced(), 2);
    SafeReleaseWithChildren(*first);
    world.ClearGarbage();
    EXPECT_EQ(files.CountUnreferenced(), 0);

    std::exchange(scene, nullptr)->Release();
    world.Shutdown();
    EXPECT_THAT(TakeWarnings(), HasSubstr("There're 1 sfx in the factory\n[ERROR] \tfx\\fire.sfx"));
}

TEST_F(SfxCreation, LogsMistakesInFiles) {
    rig.folder.Write("slips.sfx", "<FxGroup Loop='yes'><Dummy TrackType='0'><TrackFixPoint Forward='0,l,0'/></Dummy>"
                                  "<Dummy TrackType='0'><TrackFixPoint Forward='0, 1,0'/></Dummy></FxGroup>");
    rig.folder.Write("slips.sfxmusic", "<FxGroup Name='slips'><Dummy FxLifeSpna='3'/></FxGroup>");
    files.Load("slips.sfx");
    EXPECT_TRUE(rig.log.Has("slips.sfx: FxGroup.Loop cannot be \"yes\""));
    EXPECT_TRUE(rig.log.Has("slips.sfxmusic: unknown attribute Dummy.FxLifeSpna"));
    EXPECT_TRUE(rig.log.Has("slips.sfx: TrackFixPoint.Forward cannot be \"0,l,0\""));
    EXPECT_FALSE(rig.log.Has("FxGroup.Name") || rig.log.Has("\"0, 1,0\""));
    rig.log.Clear();
}

TEST_F(SfxCreation, LogsEffectsThatNeverPlay) {
    const auto make = [&](const std::string &path) { SafeReleaseWithChildren(*world.CreateSfx(path.c_str())); };
    make(SaveSfx({{}, {Dummy("short", 0, 0), Dummy("long", 0, 1)}}));
    make(SaveSfx({{{"EndLessPlay", true}}, {Dummy("a", 0, 0)}}));
    make(SaveSfx({{}, {Dummy("a", 0, 0), Dummy("only at a higher level", 0, 1, {{"RenderLevel", 9}})}}));
    make(SaveSfx({{}, {}}));
    EXPECT_EQ(TakeWarnings(), "");
    make(SaveSfx({{}, {Dummy("a", 0, 0)}}, "still.sfx"));
    EXPECT_EQ(TakeWarnings(), "[WARNING] Sfx file still.sfx never plays: none of its elements has an FxLifeSpan\n");
}

TEST_F(SfxCreation, PrefetchedFilesAreLoadedWhenNeeded) {
    const std::string path = SaveSfx({{}, {Dummy("a", 0, 1)}});
    const SfxDataMgr::Pointer waiting = files.Load(path.c_str(), false);
    EXPECT_FALSE(factory.CreateFromData(waiting.get()));
    EXPECT_THAT(TakeWarnings(), HasSubstr("[effect0.sfx] is not loaded!"));
    EXPECT_EQ(Make(path), "a");
}

TEST_F(SfxCreation, ReplacesBrokenFiles) {
    rig.folder.Write("broken.sfx", "no XML");
    const std::pair<std::string, const char *> cases[] = {
        {"gone.sfx", "Sfx file gone.sfx is not found!"},
        {"broken.sfx", "[ERROR]"},
        {SaveSfx(unmakeable), "Unable to create sfx[effect0.sfx]"},
        {SaveSfx({{}, {WithTrack(Dummy("a", 0, 1), {"TrackSampled"})}}), "Unable to create sfx[effect1.sfx]"},
    };
    for (const auto &[path, error] : cases) {
        EXPECT_EQ(Make(path), "stand-in") << path;
        EXPECT_THAT(TakeWarnings(), HasSubstr(error));
    }
    for (const char *path : {"broken.sfx", "gone.sfx"}) { // effects that replace these files still exist
        SaveSfx({{}, {Dummy("mended", 0, 1)}}, path);
        common::g_interfaces.resFileSystem->ClearResourceCache();
        EXPECT_EQ(Make(path), "mended");
    }

    files.SetReplacement(SaveSfx(unmakeable, "common/worse.sfx"));
    EXPECT_EQ(Make("effect0.sfx"), "nothing");
    EXPECT_EQ(TakeWarnings(),
              "[ERROR] Unable to create sfx[effect0.sfx]\n[ERROR] Unable to create sfx[common\\worse.sfx]\n");
}

TEST_F(SfxCreation, RefusesCyclicFiles) {
    SaveSfx({{}, {SfxRecord("ParticleRes", "to b", {{"SfxName", "b.sfx"}})}}, "a.sfx");
    SaveSfx({{}, {SfxRecord("ParticleRes", "to a", {{"SfxName", "A.sfx"}})}}, "b.sfx");
    const auto inner = [](const SfxFileData &file) {
        return static_cast<const ParticleResData &>(*file.GetRoot()->children[0]).file.get();
    };
    for (const bool isCached : {true, false}) {
        rig.loader.SetResObjectCache(isCached);
        const SfxDataMgr::Pointer a = files.Load("a.sfx");
        ASSERT_TRUE(inner(*a));
        EXPECT_FALSE(inner(*inner(*a)));
        EXPECT_THAT(TakeWarnings(), HasSubstr("Sfx file A.sfx contains itself!"));
    }

    struct SelfCreatingSfx final : SfxBase {
        bool InitFromData(const SfxBaseData &record, int level) override {
            return SfxBase::InitFromData(record, level) && !SfxFactory::Instance().CreateFromFile(GetResName().c_str());
        }
    };
    SetSfxCreator(SfxType::Dummy, NewSfx<SelfCreatingSfx>);
    EXPECT_EQ(Make(SaveSfx({{}, {Dummy("doll", 0, 1)}})), "doll");
    EXPECT_THAT(TakeWarnings(), HasSubstr("Sfx file effect0.sfx contains itself!"));
}

TEST_F(SfxCreation, ThreadsMayLoadCyclicFiles) {
    for (int round = 0; round < 30; ++round) {
        const std::string a = 'a' + std::to_string(round) + ".sfx", b = 'b' + std::to_string(round) + ".sfx";
        SfxElements filler(200, {"Leading"});
        filler.push_back(SfxRecord("ParticleRes", "", {{"SfxName", b}, {"FxIgnore", true}}));
        SaveSfx({{}, filler}, a);
        filler.back().attributes["SfxName"] = a;
        SaveSfx({{}, filler}, b);
        const common::Held<common::AsyncData> task(rig.loader.CreateResTask(a.c_str()));
        task->StartLoad();
        EXPECT_TRUE(files.Load(b.c_str()));
        rig.loader.WaitTask(task.get());
        EXPECT_EQ(task->GetProgress(), 0);
    }
    TakeWarnings();
}

TEST_F(SfxCreation, LimitsTheEffectsOfAFile) {
    const std::string path = SaveSfx({});
    for (int i = 0; i < 1000; ++i) ASSERT_EQ(Make(path), "empty");
    EXPECT_EQ(Make(path), "nothing");
    EXPECT_THAT(TakeWarnings(),
                HasSubstr("more than 1000 sfies which is not destroyed, create sfx failed[effect0.sfx]"));

    std::exchange(scene, NewScene())->Release(); // the garbage collection has not deleted its effects yet
    EXPECT_EQ(Make(path), "empty");
}

// An effect that is hidden while it dies out never ends.
TEST_F(SfxCreation, LimitsEndingEffects) {
    const std::string path = SaveSfx({});
    int made = 0;
    while (ISfxBase *effect = made < 20'000 ? factory.CreateFromFile(path.c_str()) : nullptr) {
        scene->AddObject(effect);
        effect->SetState(SfxState::ShuttingDown);
        ++made;
    }
    EXPECT_EQ(made, 11'000);
    EXPECT_THAT(TakeWarnings(), HasSubstr("create sfx failed"));
}

TEST_F(SfxCreation, RefusesTooManyNestedEffects) {
    SfxDataMgr::Instance().SetReplacement(SaveSfx({{}, {Dummy("spare", 0, 1)}}));
    SaveSfx({{}, SfxElements(5000, {"Dummy"})}, "crowd.sfx");
    const XmlAttributes fields = {{"SfxName", "crowd.sfx"}, {"ParticlesPerSecond", 900.f}, {"FxLifeSpan", 9.f}};
    EXPECT_EQ(Make(SaveSfx({{}, {SfxRecord("ParticleRes", "crowds", fields)}})), "spare");
    EXPECT_THAT(TakeWarnings(), HasSubstr("more than 100000 parts"));
}

TEST_F(SfxCreation, GpuParticlesAreNotDrawn) {
    const SfxFile file = {{}, {SfxRecord("GpuParticle", "voxels", {{"FxLifeSpan", 0.2f}})}};
    SfxGroup &effect = Play(file);
    EXPECT_THAT(TakeWarnings(), HasSubstr("GpuParticle are not drawn"));
    Play(file);
    EXPECT_EQ(Row(), "........");
    EXPECT_EQ(StatesOf(effect), "1:1");
    Step(2);
    EXPECT_EQ(StatesOf(effect), "3:3");
}

TEST_F(SfxCreation, TheCacheCreatesMissingEffectsForLater) {
    SaveSfx({{}, {Dummy("a", 0, 1, {{"RenderLevel", 3}})}}, "fx/spark.sfx");
    EXPECT_FALSE(cache.Get("fx/spark.sfx", 2));
    EXPECT_FALSE(cache.Get("FX/spark.sfx", 2));
    EXPECT_EQ(cache.GetPendingCount(), 1u);
    FinishLoads();
    EXPECT_FALSE(cache.Contains(SfxCache::GetKey("fx/spark.sfx", 4)));
    ISfxBase *effect = cache.Get("fx/spark.sfx", 2);
    ASSERT_TRUE(effect);
    EXPECT_EQ(effect->GetSubSfxCount(), 0);

    scene->AddObject(effect)->SetPosition({1, 2, 3});
    cache.Put(effect, 2);
    EXPECT_FALSE(effect->GetSpaceNode()->GetScene());
    cache.Prefetch("fx/spark.sfx", 2);
    EXPECT_EQ(cache.GetPendingCount(), 0u);
    EXPECT_EQ(cache.Get("fx\\Spark.sfx", 2), effect);
    EXPECT_EQ(scene->AddObject(effect)->GetWorldPosition(), math3d::Vector3());

    // A script that only knows a part of the effect can still delete the whole effect.
    cache.Put(effect, 2);
    SafeReleaseWithChildren(*effect);
    world.ClearGarbage();
    EXPECT_FALSE(cache.Get("fx/spark.sfx", 2));
    FinishLoads();
    effect = cache.Get("fx/spark.sfx", 2);
    ASSERT_TRUE(effect);
    scene->AddObject(effect);
}

TEST_F(SfxCreation, TheCacheHasACapacity) {
    const std::string path = SaveSfx({});
    cache.SetCapacity(5);
    for (int level = 0; level < 15; ++level) cache.Put(factory.CreateFromFile(path.c_str()), level);
    EXPECT_EQ(std::tuple(cache.GetCount(), factory.GetLiveCount()), std::tuple(11u, 11));
    EXPECT_FALSE(cache.Contains(SfxCache::GetKey(path.c_str(), 3)));
    EXPECT_TRUE(cache.Contains(SfxCache::GetKey(path.c_str(), 4)));
    cache.Clear();
    EXPECT_EQ(factory.GetLiveCount(), 0);

    for (int level = 0; level < 9; ++level) cache.Prefetch(path.c_str(), level);
    EXPECT_EQ(cache.GetPendingCount(), 6u) << "and the world ends with them";
    cache.SetCapacity(25);
}

} // namespace
} // namespace kivo::tests
