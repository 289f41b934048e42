// Reads effect files as text and as binary XML, creates the effects, and plays them in view for some frames.
#include "engine/common/FrameTimeControl.h"
#include "engine/world/World.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/sfx/SfxBase.h"
#include "tests/engine/render/RendererRig.h"
#include "tests/support/Fuzz.h"
#include "tests/support/ModelFile.h"
#include "tests/support/SfxFile.h"
#include "tests/support/TrackFile.h"

using namespace kivo;
using namespace kivo::tests;

// Builds four effect files and returns each as text and as binary XML, so that changed inputs
// start from valid examples of both formats. The file names inside must match what FuzzOne writes
// to its folder, such as way.trk, dot.png and dots.spr. If one is renamed in only one place, the
// seeds refer to a missing file.
std::vector<std::string> FuzzSeeds() {
    const SfxElement keys = SfxCurve("DistFrame", {{0, 1}, {1, 2}}, 4);
    SfxFile all, playable = {{{"Loop", true}}};
    // Puts every name in kSfxElements into one file with the same fields. EmissionType cycles
    // through 7, 8, 9 and 10, so the fifth element gets 7 again. SfxName is the name that FuzzOne
    // gives to the input, so here an effect refers to its own file.
    for (int32_t kind = 0; const char *element : kSfxElements)
        all.root.children.push_back(SfxRecord(element, "a",
                                              {{"EmissionType", uint32_t(7 + kind++ % 4)},
                                               {"TrkShapeFile", "way.trk"},
                                               {"TrkShapeSample", 2},
                                               {"TrkPoint", "4,0.2,0,0"},
                                               {"SelBindBonesIdx", "1,2"},
                                               {"SfxName", "fuzz.sfx"},
                                               {"LeadingStartAngle", 400.f}},
                                              {{"Texture_TexTrimInfo", {{"Vertices", "0,0 1,0 1,1"}}},
                                               SfxComponent("ShaderComponent", {SfxVariable("FloatKeyFrame", keys)})}));
    const XmlAttributes motion = {{"TimeLen", 1.f},
                                  {"CycleType", 1},
                                  {"Forward", "0,1,0,9"},
                                  {"EndPos", Xyz(1, 2, 3)},
                                  {"TrackSampledName", "way.trk"}};
    for (int32_t type = 0; const char *track : {"TrackFixPoint", "TrackLine", "TrackCircle", "TrackRotate",
                                                "TrackScale", "TrackSampled", "TrackSpline"}) {
        // The counter pairs each track with its own ShakeType, from 0 for TrackFixPoint to 6 for
        // TrackSpline. The track is put on the camera and also on the lens flare around it, so
        // parent and child both have one.
        const SfxElement shake =
            SfxRecord("FxCamera", "b", {{"ShakeType", type++}, {"IsAttenuated", true}, {"MoveDuration", 1.f}}, {keys});
        playable.root.children.push_back(WithTrack(
            SfxRecord("LensFlare", "c", {{"FxLifeSpan", 0.3f}}, {WithTrack(shake, {track, motion})}), {track, motion}));
    }
    SfxFile drawn;
    // Types 0 to 7 become a ParticleSystem, and 8 to 10 a ParticlePolyTube. The remainders spread
    // the other choices over the same records: type 9 is a tube with dot.png, TrackCacheType 1 and
    // DirType 1.
    for (uint32_t type = 0; type <= 10; ++type)
        drawn.root.children.push_back(SfxRecord(type < 8 ? "ParticleSystem" : "ParticlePolyTube", "d",
                                                {{"EmissionType", type},
                                                 {"Texture", type % 2 ? "dot.png" : "dots.spr"},
                                                 {"TrkShapeFile", "way.trk"},
                                                 {"FxLifeSpan", 0.4f},
                                                 {"ParticlesPerSecond", 30.f},
                                                 {"MinSpriteLifespan", 0.2f},
                                                 {"AnchorSum", 2},
                                                 {"TrackCacheType", type % 4},
                                                 {"DirType", type % 8},
                                                 {"AlongMoveDir", type == 3},
                                                 {"Steps", 2}},
                                                {SfxCurve("SpriteScaleFrame", {{0, 1}, {0.5f, 2}})}));
    // AffectEmitters holds the same "d" that the particle records above were given, which ties the
    // forces to them.
    for (const char *force : {"PForceMagnet", "PForceVortex", "PForceWave", "PForceScale"})
        drawn.root.children.push_back(SfxRecord(force, "e", {{"AffectEmitters", "d"}, {"FxLifeSpan", 1.f}}));
    SfxFile others;
    for (const char *kind : {"Leading", "LeadingEx", "PolyTube", "PolyTubeEx", "Model", "ParticleModel", "GroupCluster",
                             "WanderCluster", "LightingFx", "SpeedRate", "ShaderCtrl", "VegCollision"}) {
        const XmlAttributes fields = {
            {"Texture", "dots.spr"},    {"ModelName", "tile.gim"}, {"LeadingTrack", "way.trk"}, {"FxLifeSpan", 0.4f},
            {"EarlierTime", 0.2f},      {"SegCount", 2},           {"MidIntrpSum", 1},          {"ColorStyle", 2},
            {"PloyPerSecond", 20.f},    {"NoiseScale", 1.f},       {"InertiaInit", 1.f},        {"ModelCount", 3},
            {"ParticlesPerSecond", 9.f}};
        others.root.children.push_back(WithTrack(SfxRecord(kind, "f", fields, {keys}), {"TrackLine", motion}));
    }
    return {others.Text(),   others.Binary(),   all.Text(),   all.Binary(),
            playable.Text(), playable.Binary(), drawn.Text(), drawn.Binary()};
}

// Runs one input through a fresh world. The rig is static and outlives the run, so whatever an
// input could leave behind is reset here: its file is overwritten, the log is cleared, and the
// world is started and shut down each time.
void FuzzOne(std::span<const uint8_t> input) {
    static render::RendererRig rig(16, 16);
    static const TrackFile way = {.times = {0, 1, 2}, .segments = {{.positions = {{0, 0, 0}, {4, 0, 0}, {0, 3, 0}}}}};
    // Each input is stored under the same name, fuzz.sfx, so a cached resource could bring back
    // the effect of an earlier input.
    common::g_interfaces.resFileSystem->SetResourceCache(false);
    rig.folder.Write("way.trk", way.Bytes());
    ModelFile::Of(Shape::Square()).Save(rig.folder.Path() / "tile");
    rig.WritePicture("dot.png", "ww ww");
    rig.folder.Write("dots.spr", "1\n2\n100\ndot.png 0 0 1 1\ndot.png 1 1 2 2\n");
    rig.folder.Write("fuzz.sfx", {reinterpret_cast<const char *>(input.data()), input.size()});
    rig.log.Clear();
    // The fixed step equals the 100 passed to Update and Render, so a replayed input doesn't
    // depend on the speed of the machine.
    FrameTimeControl::Instance().SetFixedFrameTime(100);

    world::World &world = world::World::Instance();
    world.Init(30);
    world::IScene *scene = world.CreateScene({});
    scene->CreateCamera(true);
    world.SetActiveScene(scene);
    // An input that can't be made into an effect gives null. The frames then run with an empty
    // scene.
    if (world::ISfxBase *effect = world.CreateSfx("fuzz.sfx")) scene->AddObject(effect);
    for (int frame = 0; frame < 6; ++frame) {
        world.Update(100);
        // Writes the vertices, but does not draw them, because that could take minutes.
        rig.renderer.BeginFrame();
        world.Render(100);
        rig.renderer.FinishFrame();
    }
    // The count is read after the shutdown, when no effect may be left. Aborting makes a leaked
    // effect count as a crash, which the fuzzer reports together with its input.
    world.Shutdown();
    if (world::SfxBase::GetLiveCount() != 0) std::abort();
}
