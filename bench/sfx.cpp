// Reading effect files, creating effects, and playing them, each compared with the simplest code that does the same
// work.

#include "engine/common/FrameTimeControl.h"
#include "engine/world/World.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/sfx/ISfxBase.h"
#include "engine/world/sfx/SfxDataMgr.h"
#include "engine/world/sfx/SfxFactory.h"
#include "engine/world/sfx/data/SfxBaseData.h"
#include "engine/world/space/SpaceNode.h"
#include "engine/world/space/SpaceObject.h"
#include "tests/engine/render/RendererRig.h"
#include "tests/support/SfxFile.h"

#include <benchmark/benchmark.h>

using namespace kivo;
using namespace kivo::tests;
using namespace kivo::world;

namespace {

// --- 50 records, half of them emitters, with 15 fields and curves each, as an artist would set them

std::string FiftyRecords() {
    const XmlAttributes fields = {{"FxLifeSpan", 2.f},
                                  {"FxStartTime", 0.1f},
                                  {"RenderLevel", 2},
                                  {"PosOffset", Xyz(0, 1, 0)},
                                  {"BlendMode", 2u},
                                  {"EmissionType", 1u},
                                  {"Gravity", 9.f},
                                  {"ParticlesPerSecond", 30.f},
                                  {"MinRadius", 1.f},
                                  {"MaxRadius", 2.f},
                                  {"MinSpriteVelocity", 1.f},
                                  {"MaxSpriteVelocity", 3.f},
                                  {"DirType", 1u},
                                  {"Radius", 2.f},
                                  {"Width", 1.f}};
    const SfxElements curves = {SfxColorCurve("ColorFrame", {{0, 0}, {0.2f, 0xFFFF8000}, {1, 0}}),
                                SfxCurve("SpriteScaleFrame", {{0, 1}, {1, 2}})};
    // ParticleSystem stands at both even places, so 25 of the 50 records are emitters. Sprite gets
    // 13 and Leading 12.
    const char *kinds[] = {"ParticleSystem", "Sprite", "ParticleSystem", "Leading"};
    SfxFile file;
    for (int i = 0; i < 50; ++i)
        file.root.children.push_back(
            WithTrack(SfxRecord(kinds[i % 4], "record", fields, curves), {"TrackFixPoint", {{"Forward", "0,0,1,0"}}}));
    return file.Text();
}

struct Stage {
    Stage() {
        World::Instance().Init(30);
        // A fixed step makes the frames independent of the real clock. FrameOfDummies passes the
        // same 16 to Update.
        FrameTimeControl::Instance().SetFixedFrameTime(16);
        scene->CreateCamera(true);
        // One effect file with ten dummies. It is the source for both the playing and the creating
        // benchmarks.
        rig.folder.Write("ten.sfx",
                         SfxFile({{"EndLessPlay", true}}, SfxElements(10, SfxRecord("Dummy", "dummy"))).Text());
        file = SfxDataMgr::Instance().Load("ten.sfx");
    }
    // The file is released by hand, because as a member it would otherwise outlive the world's
    // shutdown.
    ~Stage() {
        file.reset();
        World::Instance().Shutdown();
    }

    render::RendererRig rig;
    IScene *scene = World::Instance().CreateScene({});
    SfxDataMgr::Pointer file;
};

void ParseText(benchmark::State &state) {
    const std::string text = FiftyRecords();
    // A new document each time, so nothing is reused between iterations. Together with
    // ReadRecords, this gives the whole way from text to effect data.
    for (auto _ : state) utils::XmlDoc().LoadFromMemory(text);
}
BENCHMARK(ParseText)->Unit(benchmark::kMicrosecond);

void ReadRecords(benchmark::State &state) {
    Stage stage;
    utils::XmlDoc document;
    // Parsed once before the loop, so that only the step from the document to the effect data is
    // timed.
    document.LoadFromMemory(FiftyRecords());
    for (auto _ : state) benchmark::DoNotOptimize(FxGroupData::LoadFile(document, {}));
}
BENCHMARK(ReadRecords)->Unit(benchmark::kMicrosecond);

// --- A frame of 10,000 dummies in 1,000 groups

std::vector<ISfxBase *> PlayDummies(Stage &stage) {
    // Gets each group followed directly by its own children: 1,000 groups of 10 make 11,000
    // entries. The list holds plain pointers, so the stage must outlive its use.
    std::vector<ISfxBase *> all;
    for (int i = 0; i < 1000; ++i) {
        ISfxBase *group = all.emplace_back(SfxFactory::Instance().CreateFromData(stage.file.get()));
        stage.scene->AddObject(group);
        for (int child = 0; child < group->GetSubSfxCount(); ++child) all.push_back(group->GetSubSfx(child));
    }
    return all;
}

// Makes one call for each of the 11,000 effects and does nothing else. This is a floor for
// FrameOfDummies, which has to visit the same effects and also update them.
void VirtualCalls(benchmark::State &state) {
    Stage stage;
    const std::vector<ISfxBase *> all = PlayDummies(stage);
    for (auto _ : state)
        for (const ISfxBase *effect : all) benchmark::DoNotOptimize(effect->GetCurTime());
}
BENCHMARK(VirtualCalls)->Unit(benchmark::kMicrosecond);

// The list from PlayDummies is not needed here, because the groups have been added to the scene,
// and the scene's update reaches them.
void FrameOfDummies(benchmark::State &state) {
    Stage stage;
    PlayDummies(stage);
    for (auto _ : state) Scene::Of(stage.scene)->Update(16);
}
BENCHMARK(FrameOfDummies)->Unit(benchmark::kMicrosecond);

// --- Creating and deleting an effect of 10 dummies

void BareNodes(benchmark::State &state) {
    // A root with ten children, as many nodes as an effect with one node for the group and one for
    // each dummy. No stage is needed, since no file or scene is involved.
    for (auto _ : state) {
        SpaceNode *root = NewSpaceNode();
        for (int i = 0; i < 10; ++i) root->AddChild(NewSpaceNode(), false);
        root->Release();
    }
}
BENCHMARK(BareNodes);

void MakeEffect(benchmark::State &state) {
    Stage stage;
    SfxFactory &factory = SfxFactory::Instance();
    for (auto _ : state) {
        // The effect is never added to a scene, so this measures creation and deletion without any
        // playing.
        SafeReleaseWithChildren(*factory.CreateFromData(stage.file.get()));
        // Runs in each iteration, so that deletion is part of the time and released effects do not
        // pile up.
        factory.DeleteReleased();
    }
}
BENCHMARK(MakeEffect);

} // namespace
