// Draws materials with the renderer, the engine's own effects, and a real device.
#include "engine/common/FrameTimeControl.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/render/geometry/IPrimitives.h"
#include "engine/render/material/IMaterialGroup.h"
#include "engine/render/pipeline/EngineParams.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "tests/engine/kvimage/ContainerFiles.h"
#include "tests/engine/render/RendererRig.h"
#include "tests/support/FakeGame.h"
#include "tests/support/MaterialGroupFile.h"

namespace kivo::render {
namespace {

using tests::MaterialFile;
using tests::Picture;
using tests::Rgb;

struct MaterialDrawTest : testing::Test {
    struct Card {
        IMaterial *material;
        float left = -1, right = 1, depth = 5; // x range in the window, which shows -1 to 1
    };

    MaterialDrawTest() {
        rig.WritePicture("red.png", "r");
        rig.WritePicture("green.png", "g");
        rig.WritePicture("holed.png", "rrrr----");
        rig.WritePicture("quarters.png", "rrrrgggg rrrrgggg rrrrgggg rrrrgggg bbbbwwww bbbbwwww bbbbwwww bbbbwwww");
        environment.background = 0xff0000ff;
        environment.ambient = {1, 1, 1, 1};
    }
    ~MaterialDrawTest() override { FrameTimeControl::Instance().SetFixedFrameTime(0); }

    MaterialPtr Load(const MaterialFile &file) {
        const std::string name = std::to_string(++fileCount) + ".mtl";
        rig.folder.Write(name, file.Text());
        return renderer.LoadMaterial(name.c_str());
    }
    // Draws the cards in this order.
    Picture Show(const std::vector<Card> &cards) {
        const auto scene = renderer.CreateSceneContext();
        const auto camera = renderer.CreateCamera();
        camera->SetOrtho(2, 2, 1, 10);
        scene->SetCamera(camera.get());
        scene->SetEnvironment(&environment);
        std::vector<IPrimitives *> quads;
        const Picture picture = rig.Show([&] {
            renderer.AddRenderStep(StepType::Forward, kBackBuffer, scene.get());
            for (const Card &card : cards) quads.emplace_back(MakeQuad(card))->Render();
        });
        for (IPrimitives *quad : quads) renderer.ReleasePrimitives(quad);
        return picture;
    }
    IPrimitives *MakeQuad(const Card &card) {
        IPrimitives *quad =
            renderer.CreatePrimitives(PrimitiveKind::QuadList, MaskPosition | MaskNormal | MaskTexCoord);
        quad->Create(1, -1);
        for (int32_t index = 0; const auto &[u, v] : {std::pair(0.f, 0.f), {1, 0}, {1, 1}, {0, 1}}) {
            const float vertex[] = {u ? card.right : card.left, 1 - 2 * v, card.depth, 0, 0, -1, u, v};
            quad->SetVertex(index++, std::as_bytes(std::span(vertex)));
        }
        quad->UnlockStreamVertices(0);
        math3d::Matrix identity;
        identity.SetIdentity();
        quad->SetWorldMatrix(identity);
        quad->SetMaterial(card.material);
        return quad;
    }

    RendererRig rig;
    Renderer &renderer = rig.renderer;
    SceneEnvironment environment;
    int fileCount = 0;
};

// A red card with a transparent right half, in front of a blue background. A green card behind it is drawn later.
TEST_F(MaterialDrawTest, ShowsAllTransparentModes) {
    const struct {
        uint32_t mode;
        uint32_t left, right;                   // colors without the green card
        bool hidesBehindLeft, hidesBehindRight; // whether that half writes depth
    } cases[] = {
        {0, 0xff0000, 0x000000, true, true},   {1, 0xff0000, 0x000000, true, true},
        {2, 0x80007f, 0x0000ff, false, false}, {3, 0xff0000, 0x0000ff, true, false},
        {4, 0x80007f, 0x0000ff, true, true},   {5, 0x8000ff, 0x0000ff, false, false},
        {6, 0x80007f, 0x0000ff, true, false},
    };
    const MaterialPtr green = Load({.values = {{"Tex0", "green.png"}}});
    for (const auto &row : cases)
        for (const bool isFromFile : {true, false}) {
            SCOPED_TRACE(testing::Message() << "mode " << row.mode << (isFromFile ? " from a file" : " set later"));
            const MaterialPtr material = Load({.values = {{"Tex0", "holed.png"}},
                                               .mode = isFromFile && row.mode ? row.mode : 2,
                                               .states = {{"AlphaRef", 64}, {"AlphaVal", 128}}});
            if (!isFromFile || !row.mode) material->SetTransparentMode(TransparentMode(row.mode));
            const Picture alone = Show({{material.get()}});
            EXPECT_EQ(alone.At(16, 32), Rgb(row.left, 1));
            EXPECT_EQ(alone.At(48, 32), Rgb(row.right, 1));
            const Picture both = Show({{material.get()}, {.material = green.get(), .depth = 6}});
            EXPECT_EQ(both.At(16, 32) != Rgb(0x00ff00), row.hidesBehindLeft);
            EXPECT_EQ(both.At(48, 32) != Rgb(0x00ff00), row.hidesBehindRight);
        }
    EXPECT_EQ(rig.GetWarnings(), "");
}

TEST_F(MaterialDrawTest, FogHidesAdditiveMaterials) {
    environment.fog = {.mode = 4, .color = {1, 1, 1, 1}, .start = 1, .end = 2};
    const MaterialPtr flare = Load({.values = {{"Tex0", "red.png"}}, .mode = 5});
    const MaterialPtr wall = Load({.values = {{"Tex0", "red.png"}}});
    EXPECT_EQ(Show({{flare.get(), -1, 0}, {wall.get(), 0, 1}}).Letters(2, 1), "bw");
}

TEST_F(MaterialDrawTest, AppliesTextureTransformsAndScrolling) {
    const struct {
        tests::XmlAttributes stage;
        const char *letters;
    } cases[] = {
        {MaterialFile::Placement(), "rrgg rrgg bbww bbww"},
        {MaterialFile::Placement({{"UOffset", 0.25f}, {"VOffset", 0.25f}}), "grrg wbbw wbbw grrg"},
        {MaterialFile::Placement({{"RotateAngle", 1.570796f}}), "bbrr bbrr wwgg wwgg"},
        {MaterialFile::Placement({{"UScale", 2.f}, {"RotateCenter", "0,0"}}), "rgrg rgrg bwbw bwbw"},
        {MaterialFile::Placement({{"MirrorRepeat", 1}}), "rggr rggr bwwb bwwb"},
        {MaterialFile::Placement({{"MirrorRepeat", 2}}), "bbww rrgg rrgg bbww"},
        {MaterialFile::Scroll(400, {{"USpeed", 1.f}}), "grrg grrg wbbw wbbw"},
    };
    FrameTimeControl::Instance().SetFixedFrameTime(100);
    for (const auto &[stage, letters] : cases) {
        const MaterialPtr material = Load({.values = {{"Tex0", "quarters.png"}}, .stages = {{0, stage}}});
        renderer.UpdateFrameTime();
        EXPECT_EQ(Show({{material.get()}}).Letters(4, 4), letters);
    }

    // Mirroring in one material must not affect the next draw.
    const MaterialPtr mirrored = Load({.values = {{"Tex0", "quarters.png"}}, .stages = {{0, cases[4].stage}}});
    const MaterialPtr repeated = Load({.values = {{"Tex0", "quarters.png"}}, .stages = {{0, cases[3].stage}}});
    EXPECT_EQ(Show({{mirrored.get(), -1, 0}, {repeated.get(), 0, 1}}).Letters(8, 2), "rggrrgrg bwwbbwbw");
}

TEST_F(MaterialDrawTest, SeparateAlphaTexturesUseTheirOwnShader) {
    image::KTXFile file;
    file.glType = 0x1401, file.glFormat = 0x1908; // 8-bit RGBA
    file.width = 4, file.height = 1;
    file.levels = {std::string(16, '\xff')};
    file.extras = file.Entry("AlPitch", {"\4\0\0\0", 4}) + file.Entry("AlChann", {"\xff\xff\0\0", 4});
    rig.folder.Write("split.ktx", file.Bytes());

    const MaterialPtr material = Load({.values = {{"Tex0", "split.ktx"}}, .mode = 3, .states = {{"AlphaRef", 128}}});
    EXPECT_EQ(Show({{material.get()}}).Letters(4, 1), "wwbb");
    material->SetTextureFile("Tex0", "green.png");
    EXPECT_EQ(Show({{material.get()}}).Letters(4, 1), "gggg");
    material->SetTextureFile("Tex0", "split.ktx");
    EXPECT_EQ(Show({{material.get()}}).Letters(4, 1), "wwbb");

    const TexturePtr split = TextureMgr::Instance().CreateTexture("split.ktx");
    material->SetTextureFile("Tex0", "green.png");
    split->GetTextureBase()->ReleaseDeviceTexture();
    material->SetTextureFile("Tex0", "split.ktx"); // its device texture does not exist yet
    TextureMgr::Instance().RestoreDeviceTextures();
    EXPECT_EQ(Show({{material.get()}}).Letters(4, 1), "wwbb");
}

TEST_F(MaterialDrawTest, AControllerChangesOnlyItsObject) {
    rig.folder.Write("g.mtg", tests::MaterialGroupFile{.materials = {{{.values = {{"Tex0", "red.png"}}}}}}.Text());
    const MaterialGroupDataPtr data = renderer.LoadMaterialGroupData("g.mtg");
    const MaterialGroupPtr left = renderer.CreateMaterialGroup(), right = renderer.CreateMaterialGroup();
    left->AddData(data.get());
    right->AddData(data.get());
    auto show = [&] { return Show({{left->GetMaterial(0), -1, 0}, {right->GetMaterial(0), 0, 1}}); };
    IMaterialController &script = *left->GetController(1), &effect = *left->GetController(2);

    script.SetTextureByPath("Tex0", "green.png");
    EXPECT_EQ(show().Letters(2, 1), "gr");
    effect.SetVector4BySemantic(ShaderSemantic::EmissiveMtl, std::array{1.f, 1.f, 1.f, 0.f});
    effect.SetTextureByPath("Tex0", "holed.png");
    effect.SetTransparentMode(TransparentMode::AlphaTest);
    left->SetAlphaRef(128);
    EXPECT_EQ(show().Letters(4, 1).substr(1), "brr");
    effect.Reset();
    script.LoadTechnique(1, "<ModelNormalTech>::TNoShader");
    script.SetTransparentMode(TransparentMode::BlendAdd);
    EXPECT_EQ(show().Letters(2, 1), "cr");
    script.SetAlpha(0.5f);
    EXPECT_EQ(show().At(16, 32), Rgb(0x007fff, 1));
    left->ResetAll();
    EXPECT_EQ(show().Letters(2, 1), "rr");
    EXPECT_EQ(rig.GetWarnings(), "");
}

TEST_F(MaterialDrawTest, TheCacheGivesTheSameImageInASecondRun) {
    struct Game : tests::FakeGame {
        utils::XmlDoc *GetConfig() const override { return &config; }
        mutable utils::XmlDoc config;
    } game;
    game.config.LoadFromMemory(
        "<kivo><render EffectCacheBehavior='15' EffectCache='%WORK_DIR%\\effect_cache'/></kivo>");
    auto run = [&] {
        rig.Stop();
        game::SetCurrent(&game);
        rig.Start({64, 64});
        const MaterialPtr plain = Load({.values = {{"Tex0", "holed.png"}}});
        const MaterialPtr cut = Load({.values = {{"Tex0", "holed.png"}}, .mode = 3, .states = {{"AlphaRef", 64}}});
        return Show({{plain.get(), -1, 0}, {cut.get(), 0, 1}}).Letters(4, 1);
    };
    auto count = [](const char *extension) {
        return std::ranges::count(std::filesystem::directory_iterator("effect_cache/common/shader/model.kfx"),
                                  extension, [](const auto &entry) { return entry.path().extension(); });
    };
    EXPECT_EQ(run(), "r.rb");
    EXPECT_EQ(count(".kfxo"), 2);

    // The game's files replace the engine's, so these broken files would be used if anything were compiled. If the
    // device keeps compiled programs, this includes shaders.
    const bool keepsPrograms = device::KivoDevice::Current()->GetCaps().programBinaries && count(".pipe");
    if (keepsPrograms)
        for (const char *name : {"model.kfx", "model_gl.vs", "model_gl.ps"})
            rig.folder.Write(std::string("common/shader/") + name, "broken");
    RecordProperty("programs", keepsPrograms);
    EXPECT_EQ(run(), "r.rb");
    EXPECT_EQ(rig.GetWarnings(), "");

    renderer.DeleteEffectCacheFiles();
    EXPECT_FALSE(std::filesystem::exists("effect_cache"));
    rig.Stop();
    game::SetCurrent(nullptr);
    rig.Start({64, 64});
}

TEST_F(MaterialDrawTest, TheVideoIsBehindTheScene) {
    const TexturePtr picture = renderer.CreateTexture("quarters.png");
    const MaterialPtr hole = Load({.values = {{"Tex0", "red.png"}}, .mode = 5});
    g_frameParams.video = picture.get();
    EXPECT_TRUE(renderer.EnableVideoPrimitive(true));
    EXPECT_EQ(Show({{hole.get(), 0, 1}}).Letters(2, 2), "ry bw");
    const auto ui = renderer.CreateSceneContext();
    EXPECT_EQ(rig.Show([&] { renderer.AddRenderStep(StepType::UI, kBackBuffer, ui.get()); }).Letters(2, 2), "rg bw");
    EXPECT_FALSE(renderer.EnableVideoPrimitive(false));
    EXPECT_EQ(Show({}).Letters(2, 2), "bb bb");
    g_frameParams.video = nullptr;
}

TEST_F(MaterialDrawTest, RandomTexturesContainNoise) {
    auto show = [&](int32_t seed) {
        const MaterialPtr material = Load({});
        material->SetTexture("Tex0", renderer.CreateRandomTexture({seed, 0.25f, image::PF_A8R8G8B8, 64, 64}).get());
        const Picture picture = Show({{material.get()}});
        std::vector<uint32_t> row;
        for (uint32_t x = 0; x < 64; ++x) row.push_back(picture.At(x, 30).value);
        return row;
    };
    const std::vector<uint32_t> row = show(1);
    EXPECT_GT(std::set(row.begin(), row.end()).size(), 10u);
    EXPECT_THAT(row, testing::Each(testing::Truly([](uint32_t color) { return (color & 0xffff) == 0; })));
    EXPECT_EQ(show(1), row);
    EXPECT_NE(show(2), row);
    EXPECT_FALSE(renderer.CreateRandomTexture({1, 0.25f, image::PF_R5G6B5, 8, 8}));
    EXPECT_TRUE(rig.log.Has("random texture only support A8R8G8B8!"));
    EXPECT_FALSE(renderer.CreateRandomTexture({1, 0.25f, image::PF_A8R8G8B8, 1 << 16, 1 << 16}));
}

TEST_F(MaterialDrawTest, SkipLevelRemovesTheLargestLevelsOfDdsFiles) {
    const char *name = "common/textures/mipmap_debug.dds";
    const TextureSize whole = renderer.CreateTexture(name)->GetSurfaceSize();
    for (const auto &[level, width] : {std::pair(2u, whole.width / 4), {99, 1}, {0, whole.width}}) {
        renderer.RefreshTextures();
        renderer.SetTextureSkipLevel(level);
        EXPECT_EQ(renderer.CreateTexture(name)->GetSurfaceSize().width, width);
        EXPECT_EQ(renderer.CreateTexture(name)->GetSize(), whole) << "who places pictures by their size sees no other";
        EXPECT_EQ(renderer.CreateTexture("quarters.png")->GetSurfaceSize().width, 8);
    }
}

} // namespace
} // namespace kivo::render
