// The pixels of particles: quads, simulated on the processor and on the graphics card, and tubes.
#include "engine/render/FrameCounters.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/world/sfx/particles/GpuParticlePoly.h"
#include "tests/support/AssetsFolder.h"
#include "tests/support/heap/HeapCalls.h"
#include "tests/support/world/Pond.h"
#include "tests/support/world/SfxPictureStage.h"

#include <fstream>

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Vector3;
using testing::HasSubstr;

// Looks at the first sub-effect. The cast yields null for another particle class, and a
// GpuParticlePoly must also confirm that it uses the graphics card, because some settings make it
// fall back to the processor.
bool IsOnGpu(SfxGroup &effect) {
    const auto *system = dynamic_cast<GpuParticlePoly *>(effect.GetSubSfx(0));
    return system && system->IsOnGpu();
}

// --- Quads, made either way

class ParticleQuads : public SfxPictureStage, public testing::WithParamInterface<bool> {
protected:
    // Set in the constructor, hence before a test body creates its first effect. Both values of
    // the parameter run the same tests, so a test states one expected picture for both ways and
    // branches on GetParam() just where the ways may differ, as in the number of draws.
    ParticleQuads() { g_worldSettings.gpuParticles = GetParam(); }
};
INSTANTIATE_TEST_SUITE_P(, ParticleQuads, testing::Bool(), [](const auto &way) { return way.param ? "Gpu" : "Cpu"; });

TEST_P(ParticleQuads, HavePositionAndSize) {
    // With a lifetime of one second this curve has reached 2 after half a second, so the 16 pixels
    // of a plain quad become 32. A height ratio of 0.5 then gives 16. With ScaleStyle 1 the height
    // has its own curve: 3 times 16 is 48, independent of the width. The repeating curve restarts
    // at 0.4, so at 0.5 it is a quarter into its second round, where the scale is 1 and the size
    // 16 again.
    const SfxElement growth = SfxCurve("SpriteScaleFrame", {{0, 0}, {1, 4}});
    const struct {
        SfxElement record;
        uint32_t width, height; // after half a second
        Vector3 scale = {1, 1, 1};
    } cases[] = {
        {Quads(), 16, 16},
        {Quads({{"Radius", 0.5f}, {"HWRatio", 3.f}}), 8, 24},
        {Quads({{"SpriteLifespan", 1.f}, {"HWRatio", 0.5f}}, {growth}), 32, 16},
        {Quads({{"SpriteLifespan", 1.f}, {"ScaleStyle", 1}}, {growth, SfxCurve("SpriteHeightFrame", {{0, 3}})}), 32,
         48},
        {Quads({{"SpriteLifespan", 1.f}, {"TrackCacheType", 3}}, {growth}), 32, 32},
        {Quads({{"SpriteLifespan", 1.f}}, {SfxCurve("SpriteScaleFrame", {{0, 0}, {0.4f, 4}}, 1)}), 16, 16}, // repeats
        {Quads(), 32, 16, {2, 1, 1}},
        {Quads({{"TrackActionType", 1}}), 32, 16, {2, 1, 1}},
        {Quads({{"SpriteLifespan", 0.5f}}), 0, 0},
        {Emitting("ParticleSystem"), 0, 0},
    };
    for (const auto &[record, width, height, scale] : cases) {
        SCOPED_TRACE(SfxFile({}, {record}).Text());
        SfxGroup &effect = Play(Only(record), {1, 0, 4});
        effect.GetSpaceNode()->SetScale(scale);
        // Ensures that the case really tests the way it was started for. A silent fallback to the
        // processor would otherwise pass with the right pixels.
        EXPECT_EQ(IsOnGpu(effect), GetParam());
        const Picture picture = Run(4);
        EXPECT_EQ(picture.Count(kWhite), width * height);
        // One unit is 8 pixels, so x = 1 puts the center at pixel 64 + 8 = 72. The upper left
        // pixel must belong to the quad, since the count alone would also accept a quad of the
        // right size in the wrong place. If nothing is expected, the center itself must be black.
        EXPECT_EQ(picture.At(72 - width / 2, 32 - height / 2), Rgb(width > 0 ? kWhite : 0));
        Remove(effect);
    }
    TakeWarnings(); // of the last case, which has no SpriteScaleFrame
}

// The letters are the corners of the quad: upper left and upper right, then lower left and lower
// right. In "gw rb" the upper right corner g has moved to the upper left, which is a quarter turn
// to the left; "br wg" is a quarter turn to the right. The trimming outline covers just the upper
// half of the texture, so the lower two letters stay dark.
TEST_P(ParticleQuads, TexturesCanBeFlippedRotatedAndTrimmed) {
    const struct {
        XmlAttributes fields;
        const char *square;
        SfxElements children = {};
    } cases[] = {
        {{}, "rg bw"},
        {{{"TextureFlip", true}}, "gr wb"},
        {{{"TextureClockRotate", 1.f}}, "gw rb"},
        {{{"OrigDegree", 90.f}}, "gw rb"},
        {{{"OrigDegree", 0.f}, {"RotDegreeSpeed", -360.f}, {"SpriteLifespan", 0.5f}}, "br wg"},
        {{{"DirType", 4}, {"ParticleDir", Xyz(0, 0, -1)}}, "rg bw"},
        {{{"DirType", 4}, {"ParticleDir", Xyz(0, 0, 1)}}, "gr wb"}, // seen from behind
        {{{"DirType", 2}}, ".. .."},
        {{}, "rg ..", {{"Texture_TexTrimInfo", {{"Vertices", "0,0 1,0 1,0.5 0,0.5"}}}}},
    };
    // The fields are copied, because the table is const and the shared settings are added to them.
    // Radius 2 makes the quad 32 pixels wide, so each corner of the texture fills one letter of 16
    // pixels.
    for (auto [fields, square, children] : cases) {
        fields.insert({{"Texture", "corners.png"}, {"Radius", 2.f}});
        SfxGroup &effect = Play(Only(Quads(fields, children)));
        EXPECT_EQ(Square(), square) << testing::PrintToString(fields);
        Remove(effect);
    }
}

TEST_P(ParticleQuads, CanFaceTheCameraOrHaveAFixedDirection) {
    // The camera is four units above the effect and looks down. A quad that lies flat shows its
    // full 256 pixels, and one that stands upright is seen from its edge and shows none. Tipping
    // the node therefore swaps the results of types 2 and 3, which turn with it. Types 0 and 4
    // show their full area both times.
    LookFrom({0, 4, 4}, {0, 0, 1});
    const struct {
        XmlAttributes fields;
        uint32_t area, whenTipped; // pixels, normally and after rotating the node by 90 degrees
    } cases[] = {
        {{}, 256, 256},
        {{{"DirType", 1}}, 0, 0},
        {{{"DirType", 2}}, 256, 0},
        {{{"DirType", 3}, {"ParticleDir", Xyz(0, 0, 1)}}, 0, 256},
        {{{"DirType", 4}}, 256, 256},
        {{{"DirType", 5}}, 0, 0},
    };
    for (const auto &[fields, area, whenTipped] : cases) {
        SfxGroup &effect = Play(Only(Quads(fields)));
        EXPECT_EQ(Run().Count(kWhite), area) << testing::PrintToString(fields);
        effect.GetSpaceNode()->SetWorldOrientation({0, 0, 4}, {0, 1, 0}, {0, 0, -1});
        EXPECT_EQ(Run().Count(kWhite), whenTipped) << testing::PrintToString(fields);
        Remove(effect);
    }
}

TEST_P(ParticleQuads, KeepTheDirectionOfTheirMovement) {
    Play(Only(Quads(Flying(8, Xyz(1, 0, 0), {{"AlongMoveDir", true}, {"HWRatio", 3.f}, {"Friction", 8.f}}))),
         Cell(0) - Vector3{0, 2, 0});
    // A height ratio of 3 would make an unturned quad three letters high. Here it is three letters
    // wide, along its movement. Three frames later the picture is the same: friction has stopped
    // the particle, and it keeps its direction without any speed.
    EXPECT_EQ(Letters(), "........ .www.... ........ ........");
    EXPECT_EQ(Letters(3), "........ .www.... ........ ........");
}

TEST_P(ParticleQuads, CombineTheirColorWithTheEffect) {
    const SfxElements curves = {Tint("ColorFrame", 0xFF80FF00),
                                SfxColorCurve("ColorFramePar", {{0, kRed}, {1, kBlue}})};
    // After two frames, a quarter of the lifetime, the particle curve from red to blue is at
    // 0xBF0040. Type 0 shows the effect color, type 1 the particle color, type 2 their product,
    // such as 0x80 * 0xBF / 0xFF = 0x60 for red, and type 3 their average, such as (0x80 + 0xBF) /
    // 2 = 0xA0.
    for (int32_t type = 0; const uint32_t color : {0x80FF00, 0xBF0040, 0x600000, 0xA08020}) {
        SfxGroup &effect = Play(Only(Quads({{"ColorType", type++}, {"SpriteLifespan", 1.f}}, curves)));
        EXPECT_EQ(Middle(2), Rgb(color, 1));
        // Stopping the effect holds its color at that moment, so the next picture differs by the
        // alpha alone.
        effect.SetPlayRate(0);
        effect.SetAlphaPercent(0.5f);
        // Halves the three channels at once. The mask removes the bit that the shift carries from
        // one channel into the next.
        EXPECT_EQ(Middle(), Rgb(color >> 1 & 0x7F7F7F, 2));
        Remove(effect);
    }
}

// A letter stands for one frame of 0.125 seconds. Mode 0 spreads the four pictures over the
// lifetime: 2.1 / 4 = 0.525 seconds each, so the change comes after the fourth letter. Mode 1 uses
// the speed of the sheet, 0.25 seconds per picture; at double speed and starting from index 2, the
// first letter is already w. With lifetime 0 the particle lives for one round of the sheet, one
// second, and the eighth letter is dark.
TEST_P(ParticleQuads, PlayTexturesWithFrames) {
    const std::pair<XmlAttributes, const char *> cases[] = {
        {{{"SpriteLifespan", 2.1f}}, "rrrrgggg"},
        {{{"SprWorkMode", 1}}, "rggbbwwr"},
        {{{"SprWorkMode", 1}, {"SprSpeedRate", 2.f}, {"SprStartIdx", 2}}, "wrgbwrgb"},
        {{{"SprWorkMode", 1}, {"SpriteLifespan", 0.f}}, "rggbbww."},
        {{{"SprWorkMode", 2}}, "wwwwwwww"},
    };
    for (auto [fields, frames] : cases) {
        fields.insert({{"Texture", "frames.spr"}, {"SprStartRandom", false}});
        SfxGroup &effect = Play(Only(Quads(fields)));
        EXPECT_EQ(IsOnGpu(effect), GetParam());
        std::string seen;
        while (seen.size() < 8) seen += Run().Letters(1, 1);
        EXPECT_EQ(seen, frames);
        Remove(effect);
    }
    // Each picture now lasts 0.5 seconds. After 0.125 seconds a quarter of the way from red to
    // green is done, which gives 0xBF4000.
    Play(Only(
        Quads({{"Texture", "frames.spr"}, {"SprStartRandom", false}, {"SpriteLifespan", 2.f}, {"IsSprBlend", true}})));
    EXPECT_EQ(Middle(), Rgb(0xBF4000, 2));
}

// The five effects fill the first five letters of the top row. Linear fog that ends at 8 covers
// half of the white at depth 4, which leaves 0x8080FF. Blend mode 5 brings the tint 0x201000 out
// four times as bright, as 0x804000. The Mode2d effect is placed in pixels from the center: 64 - 8
// = 56 and 32 - 24 = 8 is the middle of the fourth letter.
TEST_P(ParticleQuads, SupportFogBlendingAndDepth) {
    FogDesc fog = {.mode = FogDesc::kLinear, .end = 8};
    fog.color.current = {0, 0, 1, 1};
    fog.color.SetTarget(kBlue);
    scene->SetFog(fog);
    rig.WritePicture("red.png", "rr rr");
    Play(Only(Quads()), Cell(0)).SetFogEnable(true);
    Play(Only(Quads({{"BlendMode", 100}, {"Texture", "red.png"}}, {Tint("ColorFramePar", 0xFFD58080)})), Cell(1));
    Play(Only(Quads({{"BlendMode", 5}}, {Tint("ColorFramePar", 0xFF201000)})), Cell(2));
    Play(Only(Quads({{"Radius", 8.f}}), {{"Mode2d", true}}), {-8, 24, 0});
    // The pass kind is changed just around the creation of the fifth effect and is back at 0
    // before the picture is taken, so the other four are created without it.
    SfxFactory::Instance().passKind = int(SfxPassKind::Overdraw);
    Play(Only(Quads({{"ParticlesPerSecond", 2.f}})), Cell(4));
    SfxFactory::Instance().passKind = 0;
    const Picture picture = Run();
    for (uint32_t column = 0; const uint32_t color : {0x8080FF, 0x00FF00, 0x804000, 0xFFFFFF, 0x401004})
        EXPECT_EQ(picture.At(8 + 16 * column++, 8), Rgb(color, 3));
}

TEST_P(ParticleQuads, SurviveAnErrorInTheirShader) {
    const std::string file = GetParam() ? "shader/gpu_particle.kfx" : "common/shader/sfx.kfx";
    Play(Only(Quads()));
    EXPECT_EQ(Run().Count(kWhite), 256u);
    // The broken file goes into the folder of the test, under the name of the shader that the
    // current way uses. Deleting it is enough to get the working shader back at the next reload.
    rig.folder.Write(file, "technique TShader {");
    world.ReloadSfxTechnique();
    EXPECT_EQ(Run().Count(kWhite), 0u);
    EXPECT_THAT(TakeWarnings(), HasSubstr("TShader is not found!"));
    std::filesystem::remove(rig.folder.Path() / file);
    world.ReloadSfxTechnique();
    EXPECT_EQ(Run().Count(kWhite), 256u);
}

TEST_P(ParticleQuads, ManyEffectsShareDrawsWithoutAllocations) {
    const std::string path = SaveSfx(Only(
        Quads({{"EmitEven", true}, {"ParticlesPerSecond", 16.f}, {"SpriteLifespan", 1.f}, {"SpriteVelocity", 1.f}})));
    for (int i = 0; i < 100; ++i) scene->AddObject(world.CreateSfx(path.c_str()))->SetPosition(Cell(i % 8, i % 3));
    // Twelve frames are 1.5 seconds, longer than a particle lives, so the number of particles has
    // settled at 16 per effect. Those 1600 quads fit into one draw on the processor.
    Run(12);
    EXPECT_EQ(GetDraws(), GetParam() ? 5 : 1);
    rig.Show([&] {
        // Read inside the callback, so that allocations made by Show before it do not count. With
        // a time step of 0 the frame only repeats settled work, which must get by with the memory
        // it already has.
        const size_t before = heapCalls;
        world.Update(0);
        world.Render(0);
        EXPECT_EQ(heapCalls, before);
    });
}

TEST_P(ParticleQuads, MirrorsUseTheDrawsOfTheView) {
    const std::string path = SaveSfx(Only(Quads({{"TrackActionType", 1}})));
    for (int column = 0; column < 4; ++column) {
        ISfxBase *effect = world.CreateSfx(path.c_str());
        // The second effect refuses to merge. The other three form one batch, which makes two
        // items for the four effects.
        effect->SetCanMergeRender(column != 1);
        scene->AddObject(effect)->SetPosition(Cell(column));
    }
    world.Update(0);
    render::ISceneContext *current = nullptr;
    // The scene context is fetched during a first rendering, because the pond needs the context of
    // the view before the frame that is checked.
    rig.Show([&] { world.Render(0), current = rig.renderer.GetCurrentSceneContext(); });
    render::ISceneContext &view = *current;
    const Pond pond(rig.renderer, view);
    const Picture picture = rig.Show([&] {
        world.Render(0);
        // A failed ASSERT leaves just this callback; the comparison of the letters below still
        // runs.
        ASSERT_EQ(view.GetItemCount(), 2) << "a batch, and the one that stays alone";
        for (const render::ISceneContext *mirror : {&pond.GetReflection(), &pond.GetRefraction()}) {
            ASSERT_EQ(mirror->GetItemCount(), 2);
            for (const uint32_t i : {0, 1}) EXPECT_EQ(mirror->GetItemContext(i), view.GetItemContext(i));
        }
    });
    EXPECT_EQ(picture.Letters(8, 4).substr(0, 8), "wwww....");
}

// The emitter crosses 16 units, the whole window, in one frame, so a lost draw would leave a gap
// in the row of letters. The processor needs 99,000 / 2,000 = 49.5, hence 50 draws.
TEST_P(ParticleQuads, SplitLargeDraws) {
    // Each particle is a little farther to the right than the one before. The last ones are on the last letter.
    Play(Only(Quads(
             {{"ParticlesPerSecond", 99'000.f}, {"SpriteLifespan", 1.f}, {"Radius", 0.001f}, {"HWRatio", 500.f}})),
         {-8, 1, 4})
        .SetEmitterSpeed({16 / kFrame, 0, 0});
    EXPECT_EQ(Letters(), "........ wwwwwwww ........ ........");
    EXPECT_EQ(render::g_frameCounters.drawCalls, GetParam() ? 2 : 50);
}

TEST_P(ParticleQuads, NeedATexture) {
    Play(Only(Quads({{"Texture", ""}})));
    EXPECT_THAT(TakeWarnings(), HasSubstr("Particle's texture load failed!"));
}

// Cuts a sprite sheet, a picture and an effect file, as text and as binary, at many places. A cut
// effect file is played directly; a cut texture is used by a complete effect that contains all the
// users of textures listed here. The last effect shows that rendering still works after all the
// failures.
TEST_P(ParticleQuads, HandleTruncatedFiles) {
    const auto file = [](const std::string &texture) {
        const XmlAttributes plain = {{"Texture", texture}}, blended = {{"Texture", texture}, {"IsSprBlend", true}};
        return SfxFile({}, {Quads(plain), Quads(blended), Sprite(blended),
                            Emitting("ParticlePolyTube", Flying(1, Xyz(1, 0, 0), plain))});
    };
    std::ifstream stream(rig.folder.Path() / "corners.png", std::ios::binary);
    const std::string picture(std::istreambuf_iterator<char>(stream), {});
    const std::pair<std::string, std::string> wholes[] = {
        {".spr", "1\n2\n250\ncorners.png 1 1 3 3\nwhite.png 0 0 2 2\n"},
        {".png", picture},
        {".sfx", file("frames.spr").Text()},
        {".sfx", file("frames.spr").Binary()},
    };
    for (int number = 0; const auto &[extension, whole] : wholes) {
        ASSERT_FALSE(whole.empty());
        // Starts with an empty file and makes at most 50 cuts per file: 120 bytes, for instance,
        // are cut every 1 + 120 / 50 = 3 bytes. The running number gives each cut a new name, so
        // nothing loaded under an earlier name can take its place.
        for (size_t size = 0; size < whole.size(); size += 1 + whole.size() / 50) {
            const std::string path = "cut" + std::to_string(number++) + extension;
            rig.folder.Write(path, whole.substr(0, size));
            ISfxBase *effect = world.CreateSfx((extension == ".sfx" ? path : SaveSfx(file(path))).c_str());
            ASSERT_TRUE(effect) << "it or the card that stands in for it: " << path;
            ISpaceNode *node = scene->AddObject(effect);
            node->SetPosition({0, 0, 4});
            Run(2);
            node->Release();
        }
    }
    EXPECT_THAT(TakeWarnings(), HasSubstr("Sprite texture file cut0.spr is not found!"));
    Play(Only(Quads()), Cell(0));
    EXPECT_EQ(Letters(), "w....... ........ ........ ........");
}

// --- One picture

using ParticleSystems = SfxPictureStage;

TEST_F(ParticleSystems, LookTheSameWithAllDrawMethods) {
    // Insertion keeps a field that is already present, so a caller can replace any of these
    // settings, as the third system does with its texture.
    const auto system = [](XmlAttributes fields, uint32_t color) {
        fields.insert({{"EmitEven", true}, {"ParticlesPerSecond", 24.f}, {"EmissionType", 0}, {"BlendMode", 2}});
        fields.insert({{"MinSpriteLifespan", 0.4f}, {"MaxSpriteLifespan", 1.f}, {"SpriteVelocity", 2.f}});
        fields.insert({{"MinRadius", 0.2f}, {"MaxRadius", 0.5f}, {"HWRatio", 2.f}, {"Texture", "corners.png"}});
        fields.insert({{"OrigDegree", 10.f}, {"RandomOrigRotate", true}, {"RotDegreeSpeedRandom", 200.f}});
        return Quads(fields, {SfxColorCurve("ColorFramePar", {{0, color}, {1, 0x40FFFFFF}}),
                              SfxColorCurve("ColorFrame", {{0, kWhite}, {0.02f, kGreen}}),
                              SfxCurve("SpriteScaleFrame", {{0, 0.5f}, {1, 1.5f}})});
    };
    const std::string path =
        SaveSfx({{},
                 {SfxRecord("PForceScale", "force", {{"AffectEmitters", "emitter"}, {"FxLifeSpan", 2.f}},
                            {SfxCurve("ScaleForce", {{0, 1}, {1, 2}})}),
                  system({{"Gravity", -3.f}}, kRed), system({{"TrackActionType", 1}, {"ColorType", 2}}, kBlue),
                  system({{"TrackActionType", 2},
                          {"Texture", "frames.spr"},
                          {"TextureFlip", true},
                          {"DirType", 3},
                          {"ParticleDir", Xyz(0, 1, 1)}},
                         kWhite)}});
    // Plays the same three effects from the same starting point. The controller is reset first,
    // because different random numbers would make the pictures incomparable, and the nodes are
    // released at the end so that the next call starts with an empty scene. The second effect is
    // mirrored by its negative scale and slightly transparent.
    const auto play = [&](bool onGpu, bool merges) {
        WorldController::Instance() = {}; // also resets the random seeds
        Merge(merges);
        g_worldSettings.gpuParticles = onGpu;
        std::vector<ISpaceNode *> nodes;
        for (const Vector3 scale : {Vector3{1, 1, 1}, Vector3{-1, 1.5f, 1}, Vector3{0.5f, 0.5f, 0.5f}}) {
            ISfxBase *effect = world.CreateSfx(path.c_str());
            effect->SetAlphaPercent(scale.x < 0 ? 0.92f : 1);
            nodes.push_back(scene->AddObject(effect));
            // The node is already in the list, so its size runs from 1 to 3 and x becomes -5, 0
            // and 5.
            nodes.back()->SetWorldOrientation({5.f * float(nodes.size()) - 10, 0, 5}, {scale.y, 0, 2}, {1, 3, 0});
            nodes.back()->SetScale(scale);
        }
        const Picture picture = Run(10);
        for (ISpaceNode *node : nodes) node->Release();
        return picture;
    };
    const Picture plain = play(false, false);
    // At least 1000 pixels must be drawn; otherwise the comparisons below could succeed with empty
    // pictures. A repetition and merging on the processor must match exactly, whereas the graphics
    // card may round differently and gets a small tolerance.
    EXPECT_LT(plain.Count(0), 128u * 64 - 1000);
    EXPECT_EQ(CountDifferences(play(false, false), plain), 0u);
    EXPECT_EQ(CountDifferences(play(false, true), plain), 0u);
    for (const bool merges : {false, true}) EXPECT_LE(CountDifferences(play(true, merges), plain, 4), 8u) << merges;
}

// The graphics card takes sheets of up to 64 frames. One frame more, a depth bias, a custom
// technique or a sheet whose frames come from different pictures leads to the processor. Effects
// are numbered from 0, so the warning about the last one names effect4.
TEST_F(ParticleSystems, UseTheProcessorIfTheShaderIsNotSufficient) {
    for (const int frames : {64, 65}) {
        std::string text = "1\n" + std::to_string(frames) + "\n1000\n";
        for (int i = 0; i < frames; ++i) text += "corners.png 1 1 3 3\n";
        rig.folder.Write(std::to_string(frames) + ".spr", text);
    }
    rig.folder.Write("apart.spr", "1\n2\n1000\ncorners.png 1 1 3 3\nwhite.png 0 0 2 2\n");
    const auto isOnGpu = [&](XmlAttributes fields) { return IsOnGpu(Play(Only(Quads(std::move(fields))))); };
    EXPECT_TRUE(isOnGpu({{"Texture", "64.spr"}}));
    EXPECT_FALSE(isOnGpu({{"Texture", "65.spr"}}));
    EXPECT_FALSE(isOnGpu({{"DepthBiasWorld", 1.f}}));
    EXPECT_FALSE(isOnGpu({{"DecalTech", "common/shader/sfx.fx::TShader"}}));
    EXPECT_FALSE(isOnGpu({{"Texture", "apart.spr"}}));
    EXPECT_THAT(TakeWarnings(), HasSubstr("spr file apart.spr used in fx effect4.sfx not standard"));
}

// The first two effects have 1500 + 499 = 1999 particles and share a draw. The single particle of
// the third makes 2000, which opens the next batch.
TEST_F(ParticleSystems, StartANewBatchWhenFull) {
    g_worldSettings.gpuParticles = false;
    const auto crowd = [](float count) { return Only(Quads({{"ParticlesPerSecond", count}, {"Radius", 0.01f}})); };
    Play(crowd(1500));
    Play(crowd(499));
    Run();
    EXPECT_EQ(GetDraws(), 1);
    Play(crowd(1));
    Run();
    EXPECT_EQ(GetDraws(), 2);
}

// The shader declares b before a, but the vertex carries the values in the order given below.
// Nothing sets a, so it keeps the 7 from the shader text. The curve for b is sampled with the age
// of the particle: after three frames the first is 0.375 seconds old and gets 3, and the second,
// emitted 0.25 seconds later, gets 1.
TEST_F(ParticleSystems, PassValuesToCustomShaders) {
    rig.folder.Write("common/shader/fadeout_shader.kfx",
                     "float b = 0;\nfloat a = 7;\nfloat4 shade = (0, 0, 0, 0);\n#include \"sfx.kfx\"\n");
    const SfxElement fading = SfxVariable("FloatKeyFrame", SfxCurve("b", {{0, 0}, {1, 8}}));
    SfxGroup &effect = Play(Only(Quads({{"DecalTech", "common/shader/fadeout_shader.fx::TShader"},
                                        {"EffectColorName", "shade"},
                                        {"SpriteLifespan", 1.f},
                                        {"EmitUnevenTime", 0.25f}},
                                       {Tint("ColorFramePar", kRed), SfxComponent("ShaderComponent", {fading})})));
    EXPECT_EQ(Run(3).Count(kRed), 256u);

    auto &system = static_cast<ParticlePoly &>(*effect.GetSubSfx(0));
    SfxFadeVertex vertices[8];
    // Two quads have four vertices each, which fills the array exactly. Vertex 4 is the first one
    // of the second particle.
    ASSERT_EQ(system.FillVertices(std::as_writable_bytes(std::span(vertices)), 0), 2u);
    EXPECT_THAT(vertices[3].values, testing::ElementsAre(7, 3, 0, 1)) << "a, b, bloom_switch, color_mul";
    EXPECT_EQ(vertices[4].values[1], 1);
    EXPECT_EQ(vertices[2].corner, (math3d::Vector2{1, 1}));
    float shade[4];
    system.GetRenderItem()->GetMaterial()->GetParamTable()->GetVector4("shade", shade);
    EXPECT_THAT(shade, testing::ElementsAre(1, 0, 0, 1));
}

TEST_F(ParticleSystems, GlowIfThePipelineSupportsIt) {
    std::string pipeline;
    // Reads the whole file, since the text contains no zero byte at which getline would stop. The
    // insertion then renames the bloom entry to bloom_new.
    std::getline(std::ifstream(tests::kAssetsFolder + std::string("/common/pipeline/pipeline.xml")), pipeline, '\0');
    rig.folder.Write("common/pipeline/pipeline.xml", pipeline.insert(pipeline.find("bloom\" class") + 5, "_new"));
    rig.renderer.InitPostProcess();
    const SfxElement dim = Tint("ColorFramePar", 0xFF606060);
    // Carrying the variable is what matters: this quad glows although the value is false, and the
    // one without the component does not.
    const SfxElement glow = SfxComponent("ShaderComponent", {SfxVariable("Bool", "enable_glow", "false")});
    Play(Only(Quads({}, {dim})), Cell(1, 1));
    Play(Only(Quads({}, {dim, glow})), Cell(6, 1));
    Play(Only(Quads({}, {Tint("ColorFramePar", 0x00FFFFFF), glow})), Cell(2, 1)); // transparent particles do not glow
    EXPECT_EQ(Run().Count(0), 128u * 64 - 2 * 256);
    for (const int32_t index : {0, 1}) rig.renderer.SetPostProcessActive("bloom_new", true, index);
    const Picture picture = Run(2);
    // Pixel 34 is just right of the first quad, which ends at 31, and inside the transparent one;
    // neither may light it. Pixel 93 is just left of the glowing quad, which starts at 96, so
    // light there has spread beyond its edge.
    EXPECT_EQ(picture.At(34, 24), Rgb(0, 2));
    EXPECT_NE(picture.At(93, 24), Rgb(0, 4));
}

// --- Tubes

class Tubes : public SfxPictureStage {
protected:
    // A tube that is one letter wide. Its particle moves one letter to the right per frame, and adds a point in each
    // frame.
    static SfxElement Tube(XmlAttributes fields = {}, SfxElements children = {}) {
        // Values given by the caller win over these defaults, which is how the tests pass another
        // lifetime or zero steps.
        fields.insert({{"Steps", 4}, {"StepFrameCount", kFrame}, {"SpriteLifespan", 2.f}});
        children.push_back(SfxCurve("WidthScaleFrame", {{0, 1}}));
        return Emitting("ParticlePolyTube", Flying(16, Xyz(1, 0, 0), std::move(fields)), std::move(children));
    }
    // Tubes only spawn particles in the update after they have been seen for the first time.
    SfxGroup &Launch(const SfxElement &record, int level = SfxLevel::kHigh) {
        SfxGroup &effect = Play(Only(record), {-8, 1, 4}, level);
        Run();
        return effect;
    }
    // The letters come in rows of eight with a space between them, so index 9 is the start of the
    // second row, where Launch places the tube.
    std::string Row(int frames) { return Letters(frames).substr(9, 8); }
};

TEST_F(Tubes, GrowFollowAndDisappear) {
    // The tube grows by one letter per frame until its four steps are used up, then the tail
    // follows: after seven frames it covers letters four to seven. The eighth frame completes the
    // lifetime of one second, and the whole tube disappears at once.
    for (const int32_t space : {0, 1, 2}) {
        SfxGroup &effect = Launch(Tube({{"SpriteLifespan", 1.f}, {"TrackActionType", space}}));
        EXPECT_EQ(Row(2), "ww......");
        EXPECT_EQ(Row(2), "wwww....");
        EXPECT_EQ(Letters(3), "........ ...wwww. ........ ........");
        EXPECT_EQ(Row(1), "........");
        Remove(effect);
    }
}

TEST_F(Tubes, AreVisibleFromAbove) {
    Play(Only(Tube({{"PlaneDir", Xyz(0, 0, 1)}})), {0, -1, 2});
    EXPECT_EQ(Run(5).At(64, 40), Rgb(kWhite));
}

TEST_F(Tubes, HaveFewerPointsAtALowLevel) {
    // Green exists just at 0.25. Four steps would put a point exactly there, whereas at the low
    // level the points around it are red and so is everything between them.
    const SfxElement ends = SfxColorCurve("ColorFrame", {{0, kRed}, {0.25f, kGreen}, {0.5f, kRed}, {1, kRed}});
    Launch(Tube({{"ColorType", 2}, {"RenderLevel", 0}}, {ends}), 0);
    EXPECT_EQ(Row(6), "..rrrr..") << "no point lies where it is green";
}

TEST_F(Tubes, ColorAndWidthChangeAlongThem) {
    const SfxElement colors = SfxColorCurve("ColorFrame", {{0, kRed}, {1, kBlue}});
    const SfxElement widths = SfxCurve("WidthScaleFrame", {{0, 0}, {1, 1}});
    const struct {
        SfxElement record;
        uint32_t head, tail; // colors of the first and the last letter
        // Four letters of 16 pixels, at the full height of 16.
        uint32_t area = 64 * 16;
    } cases[] = {
        {Tube({{"ColorType", 0}, {"FxLifeSpan", 1.25f}}, {colors}), 0x800080, 0x800080},
        {Tube({{"ColorType", 1}}, {colors}), 0xBF0040, 0xBF0040},
        {Tube({{"ColorType", 2}}, {colors}), 0xDF0020, 0x2000DF},
        {Tube({}, {widths}), 0xFFFFFF, 0xFFFFFF, 64 * 4},
        {Tube({{"ScaleStyle", 1}}, {widths}), 0xFFFFFF, 0xFFFFFF, 64 * 8},
        {Tube({{"DirType", 1}, {"PolytubeDir", Xyz(0, 1, 0)}}), 0xFFFFFF, 0xFFFFFF},
        {Tube({{"DirType", 1}, {"PolytubeDir", Xyz(1, 0, 0)}}), 0, 0, 0},
        {Tube({{"DirType", 2}}), 0, 0, 0},
    };
    // After five frames, one of them in Launch, type 0 is at 0.625 / 1.25, half of the effect's
    // life. The particle is 0.5 seconds old, a quarter of its two seconds, which type 1 shows.
    // Type 2 runs along the tube: the middle of the first letter is at 1/8, that of the last at
    // 7/8. Widths follow the same idea: a quarter of 16 is 4 pixels, and a width growing from 0 to
    // 16 along the tube averages 8.
    for (const auto &[record, head, tail, area] : cases) {
        SCOPED_TRACE(SfxFile({}, {record}).Text());
        SfxGroup &effect = Launch(record);
        const Picture picture = Run(4);
        EXPECT_EQ(picture.At(56, 24), Rgb(head, 3));
        EXPECT_EQ(picture.At(8, 24), Rgb(tail, 3));
        EXPECT_NEAR(128 * 64 - picture.Count(0), area, 16);
        Remove(effect);
    }
}

TEST_F(Tubes, ShowTheirTexture) {
    for (int32_t turns = 0; const char *corners : {"wbgr", "gwrb", "rgbw", "brwg"}) {
        SfxGroup &effect = Launch(Tube({{"Texture", "corners.png"}, {"TextClockRotate", turns++}}));
        // Here the picture is divided into letters of 32 by 8 pixels, so a row takes five
        // characters with its space. Indices 10 and 15 start the third and fourth rows, the upper
        // and lower half of the tube.
        const std::string letters = Run(4).Letters(4, 8);
        EXPECT_EQ(letters.substr(10, 2) + letters.substr(15, 2), corners);
        Remove(effect);
    }
    Launch(Tube({{"Texture", "frames.spr"}}));
    EXPECT_EQ(Row(3), "ggg.....");
    EXPECT_EQ(Row(2), ".bbbb...");
}

TEST_F(Tubes, LogProblemsOnce) {
    Launch(Tube({{"Steps", 0}}));
    EXPECT_THAT(TakeWarnings(), HasSubstr("'steps' and 'm_step_time' must larger than 0"));
    Launch(Tube({{"Texture", ""}}));
    EXPECT_THAT(TakeWarnings(), HasSubstr("Particlepolytube's texture load failed!"));
    Launch(Tube({{"ParticlesPerSecond", 1000.f}}));
    Run(2);
    EXPECT_THAT(TakeWarnings(), HasSubstr("vertex count is too large: 2000, sfx:effect2.sfx : emitter"));
    Run(2);
}

} // namespace
} // namespace kivo::world
