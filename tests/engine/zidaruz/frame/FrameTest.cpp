// The UI in the game's frames. Checks the pixels of a real device.

#include "engine/fx/States.h"
#include "engine/world/World.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/scene/SceneEnvironment.h"
#include "tests/engine/kvimage/ContainerFiles.h"
#include "tests/support/uikit/KitFiles.h"
#include "tests/support/uikit/UiRig.h"
#include "tests/support/world/Square.h"
#include "uikit/base/GLView.h"
#include "uikit/base/Log.h"
#include "uikit/node/LayerColor.h"
#include "uikit/shader/GLProgramState.h"
#include "uikit/sprite/Sprite.h"
#include "uikit/sprite/SpriteFrameCache.h"
#include "uikit/texture/TextureCache.h"

namespace kivo::zidaruz {
namespace {

using namespace cocos2d;
using namespace tests;

constexpr int kWidth = 64, kHeight = 32;
constexpr Color4B kRed{255, 0, 0, 255}, kBlue{0, 0, 255, 255};

// The parameter is true for a render thread.
struct Frame : testing::TestWithParam<bool> {
    Frame() { common::g_interfaces.world = &world; }
    ~Frame() override {
        world.Shutdown();
        common::g_interfaces.world = nullptr;
        EXPECT_EQ(rig.GetWarnings(), "");
    }

    static Director &director() { return *Director::getInstance(); }
    // x and y are the position of the bottom left corner.
    template <class T>
    T *Put(T *node, float x = 0, float y = 0) {
        node->setAnchorPoint(Vec2::ZERO);
        node->setPosition(x, y);
        rig.scene->addChild(node);
        return node;
    }
    Sprite *NewSprite(std::string_view rows) {
        const std::string name = "picture" + std::to_string(++pictures) + ".png";
        rig.folder.Write(name, PictureFile(rows));
        return Sprite::create(name);
    }
    // Returns the letters of the pixels in the bottom left corner.
    static std::string Corner(const Picture &picture, uint32_t width, uint32_t height) {
        const std::string all = picture.Letters(picture.GetWidth(), picture.GetHeight());
        std::string rows;
        for (uint32_t y = picture.GetHeight() - height; y < picture.GetHeight(); ++y)
            rows += (rows.empty() ? "" : " ") + all.substr(y * (picture.GetWidth() + 1), width);
        return rows;
    }
    // Creates a scene with a square of this color in front of its camera.
    world::IScene *NewWorldScene(uint32_t color, float distance) {
        world.Init(30);
        world::IScene *scene = world.CreateScene({});
        scene->GetEnvironment().backgroundColor = 0xff000000;
        scene->CreateCamera(true)->SetPerspect(90, 1, 0, 0);
        Place(*scene, new Square(color), {0, 0, distance});
        scene->Update(0);
        return scene;
    }

    UiRig rig{kWidth, kHeight, "", GetParam() ? "EnableRenderThread='true'" : ""};
    world::World &world = world::World::Instance();
    int pictures = 0;
};

TEST_P(Frame, DrawsSpritesAndLayersPixelForPixel) {
    rig.renderer.SetBackgroundColor(0xff00ff00);
    Put(LayerColor::create(kBlue, 5, 2));
    Put(NewSprite("rw- -yr wrr"), 1, 1);
    Put(NewSprite("h"), kWidth - 1, kHeight - 1);
    Put(LayerColor::create({255, 0, 0, 51}, 1, 1), kWidth - 1, 0);
    for (const auto projection : {Director::Projection::_3D, Director::Projection::_2D}) {
        director().setProjection(projection);
        const Picture picture = rig.ShowUi();
        EXPECT_EQ(Corner(picture, 6, 5), "gggggg grwggg ggyrgg bwrrbg bbbbbg");
        EXPECT_EQ(picture.At(1, kHeight - 4), Rgb(0xff0000));
        EXPECT_EQ(picture.At(kWidth - 1, 0), Rgb(0x80ff80, 1));
        EXPECT_EQ(picture.At(kWidth - 1, kHeight - 1), Rgb(0x33cc00, 1));
        EXPECT_EQ(picture.Count(0x00ff00), kWidth * kHeight - 10u - 4 - 2);
    }
}

TEST_P(Frame, RestoresRotatedAndTrimmedSpriteFrames) {
    // The image "rgb wyw", rotated by 90 degrees clockwise. It is the top left part of an image of 4 x 4 pixels.
    rig.folder.Write("ui/cells.png", PictureFile("-wr -yg -wb"));
    rig.folder.Write("ui/sheet.plist",
                     SheetFile{"cells.png", {{"a", "{{1,0},{3,2}}", true, "{-0.5,1}", "{4,4}"}}}.Bytes());
    SpriteFrameCache::getInstance()->addSpriteFramesWithFile("ui\\sheet.plist");
    Sprite *sprite = Put(Sprite::createWithSpriteFrameName("a"));
    EXPECT_EQ(Corner(rig.ShowUi(), 4, 4), "rgb. wyw. .... ....");
    sprite->setFlippedX(true);
    EXPECT_EQ(Corner(rig.ShowUi(), 4, 4), ".bgr .wyw .... ....");
    sprite->setFlippedY(true);
    EXPECT_EQ(Corner(rig.ShowUi(), 4, 4), ".... .... .wyw .bgr");
}

TEST_P(Frame, AllImageFormatsHaveTheSameColorsAndOrientation) {
    const auto rows = "rgb wyr";
    image::DDSFile dds{.width = 3,
                       .height = 2,
                       .pixelFlags = 0x40,
                       .fourCC = 0,
                       .bits = 24,
                       .red = 0xff0000,
                       .green = 0xff00,
                       .blue = 0xff};
    dds.data = std::string("\0\0\xff\0\xff\0\xff\0\0\xff\xff\xff\0\xff\xff\0\0\xff", 18);
    rig.folder.Write("a.tga", PictureFile(rows, image::ImageFileType::TGA));
    rig.folder.Write("b.dds", dds.Bytes());
    rig.folder.Write("c.cbk", CczFile{PictureFile(rows)}.Bytes());
    const Color4B raw[] = {kRed, {0, 255, 0, 255}, kBlue, Color4B::WHITE, {255, 255, 0, 255}, kRed};
    auto *texture = makeAutoreleased<Texture2D>();
    texture->initWithData(raw, sizeof raw, Texture2D::PixelFormat::RGBA8888, 3, 2);
    for (float x = 0; Sprite * sprite : {Sprite::create("a.tga"), Sprite::create("b.dds"), Sprite::create("c.jpg"),
                                         Sprite::createWithTexture(texture)})
        Put(sprite, std::exchange(x, x + 3));
    EXPECT_EQ(Corner(rig.ShowUi(), 12, 2), "rgbrgbrgbrgb wyrwyrwyrwyr");
}

TEST_P(Frame, ProgramsUseTheValuesOfTheirState) {
    NewSprite("ww")->getTexture()->setSeparateAlphaTexture(NewSprite("rb")->getTexture());
    Put(Sprite::create("picture1.png"));
    Put(NewSprite("g"), 2)
        ->setGLProgramState(GLProgramState::getOrCreateWithGLProgramName(GLProgram::SHADER_NAME_POSITION_GRAYSCALE));
    GLProgramState *test =
        GLProgramState::getOrCreateWithGLProgramName(GLProgram::SHADER_NAME_POSITION_TEXTURE_ALPHA_TEST_NO_MV);
    test->setUniformFloat("CC_alpha_value", 0.6f);
    Put(NewSprite("hy"), 3)->setGLProgramState(test);

    GLProgram *own = GLProgram::createWithByteArrays(
        "in vec4 position; uniform mat4 CC_PMatrix; void main() { gl_Position = CC_PMatrix * position; }",
        "uniform vec3 tint; uniform sampler2D mask1; out vec4 result;"
        "void main() { result = vec4(tint, 1) * texture(mask1, vec2(0.5)); }");
    std::vector<GLProgramState *> states;
    for (float x : {5.f, 6.f}) {
        Put(NewSprite("b"), x)->setGLProgramState(states.emplace_back(GLProgramState::create(own)));
        states.back()->setUniformVec3("tint", {1, 0, 1});
        states.back()->setUniformTexture("mask1", NewSprite("y")->getTexture());
    }
    const Picture picture = rig.ShowUi();
    EXPECT_EQ(Corner(picture, 7, 1), "w.?.yrr");
    EXPECT_EQ(picture.At(2, kHeight - 1), Rgb(0xb6b6b6, 1));

    states[1]->setUniformVec3("tint", {0, 1, 1});
    own->addDefine("ANYTHING");
    EXPECT_EQ(Corner(rig.ShowUi(), 7, 1), "w.?.yrg");
}

TEST_P(Frame, FollowsTheSizeOfTheWindow) {
    Put(LayerColor::create(kRed, kWidth / 2, kHeight / 2));
    Put(NewSprite("gg gg"), kWidth - 2, kHeight - 2);
    rig.ShowUi();
    rig.Resize(2 * kWidth, 3 * kHeight);
    GLView &view = *director().getOpenGLView();
    EXPECT_EQ(view.getFrameSize(), (Size{2 * kWidth, 3 * kHeight}));
    Picture picture = rig.ShowUi();
    EXPECT_EQ(picture.Letters(2, 2), ".. r.");
    EXPECT_EQ(std::pair(picture.Count(0xff0000), picture.Count(0x00ff00)), std::pair(kWidth * kHeight * 3u / 2, 24u));

    view.setDesignResolutionSize(0, 0, ResolutionPolicy::EXACT_FIT);
    picture = rig.ShowUi();
    EXPECT_EQ(std::pair(picture.Count(0xff0000), picture.Count(0x00ff00)), std::pair(kWidth * kHeight / 4u, 4u));
}

TEST_P(Frame, EngineAndUiDoNotChangeEachOthersStates) {
    struct StateChanger : render::ICustomStep {
        void Render() override {
            device::KivoDevice &device = *device::KivoDevice::Current();
            for (auto [id, value] : {std::pair<uint32_t, uint32_t>(fx::RS_FillMode, fx::FillLine),
                                     {fx::RS_ScissorTest, 1},
                                     {fx::RS_ZTest, 1},
                                     {fx::RS_ZFunc, fx::CmpNever},
                                     {fx::RS_ColorWriteMask, 0},
                                     {fx::RS_StencilTest, 1},
                                     {fx::RS_StencilFunc, fx::CmpNever}})
                device.ApplyRenderState(id, value);
            device.SetScissor({0, 0, 1, 1});
            device.SetViewport({0, 0, 4, 4, 0, 1});
        }
    };
    Put(LayerColor::create(kRed))->setBlendFunc(BlendFunc::ADDITIVE);
    const auto meddle = [&] { rig.renderer.AddCustomStep(std::make_shared<StateChanger>()); };
    EXPECT_EQ(rig.ShowUi(meddle).Count(0xff0000), kWidth * kHeight * 1u);

    world::IScene *scene = NewWorldScene(0xff0000ff, 2);
    EXPECT_EQ(rig.ShowUi([] {}, [&] { scene->Render(); }).Letters(4, 4), "rrrr rbbr rbbr rrrr");
    world.SetActiveScene(scene);
    EXPECT_EQ(rig.ShowUi([&] { world.Render(0); }).Letters(4, 4), "rrrr rmmr rmmr rrrr");
    scene->Release();
}

TEST_P(Frame, DrawsScenesBelowAndAboveTheUi) {
    world::IScene *main = NewWorldScene(0xffffffff, 1.05f), *under = NewWorldScene(0xff00ff00, 2),
                  *over = NewWorldScene(0xff0000ff, 1.05f);
    world.SetActiveScene(main);
    Put(LayerColor::create(kRed, kWidth, kHeight / 2));
    EXPECT_EQ(rig.ui.AttachRenderStep0(under), 0);
    EXPECT_EQ(rig.ui.AttachRenderStep(nullptr, {}), 0);
    EXPECT_EQ(rig.ui.AttachRenderStep(over, {0.5f, 0.75f, 1, 1}), 1);
    EXPECT_EQ(rig.ui.AttachRenderStep(over, {NAN, 1, 0, 0}), 2);
    auto show = [&] { return rig.ShowUi([&] { world.Render(0); }).Letters(4, 4); };
    EXPECT_EQ(show(), "wwww wggw rrrr rrbb");
    under->Release();
    rig.ui.DetachLastRenderStep();
    EXPECT_EQ(show(), "wwww wwww rrrr rrbb");
    rig.ui.DetachAllRenderSteps();
    rig.ui.DetachLastRenderStep();
    EXPECT_EQ(show(), "wwww wwww rrrr rrrr");

    int attached = 0;
    while (rig.ui.AttachRenderStep0(over) >= 0) ++attached;
    EXPECT_GT(attached, 100);
    rig.ui.DetachAllRenderSteps0();
    EXPECT_EQ(rig.ui.AttachRenderStep0(over), 0);
    rig.log.Clear();
    over->Release();
    main->Release();
}

TEST_P(Frame, RestartsAfterTheDirectorEnds) {
    Put(NewSprite("r"));
    EXPECT_EQ(Corner(rig.ShowUi(), 1, 1), "r");
    director().popScene();
    rig.ui.Update();
    ASSERT_TRUE(Director::findInstance() && !director().getRunningScene());
    EXPECT_EQ(director().getWinSize(), (Size{kWidth, kHeight}));
    director().runWithScene(rig.scene = Scene::create());
    Put(NewSprite("g"));
    EXPECT_EQ(Corner(rig.ShowUi(), 1, 1), "g");
}

TEST_P(Frame, PrereleaseReleasesAllDeviceResources) {
    const std::weak_ptr pixels = Put(NewSprite("r"))->getTexture()->getHalTexture();
    rig.ShowUi();
    NewSprite("g")->visit();
    rig.folder.Write("late.png", PictureFile("b"));
    director().getTextureCache()->addImageAsync("late.png", nullptr);
    rig.log.Clear();
    rig.ui.Prerelease();
    EXPECT_TRUE(pixels.expired());
    logWithLevel(kLogError, "after the end");
    rig.ui.Update();
    EXPECT_FALSE(rig.ui.OnMouseDown(1, 0, {}) || Director::findInstance());
    EXPECT_THAT(rig.log.Lines(), testing::IsEmpty());
}

TEST_P(Frame, ShowsStatisticsInTwoLines) {
    rig.Resize(200, 60);
    director().getOpenGLView()->setDesignResolutionSize(0, 0, ResolutionPolicy::EXACT_FIT);
    director().setDisplayStats(true);
    Put(LayerColor::create({60, 120, 200, 255}, 200, 60));
    const Picture one = rig.ShowUi();
    EXPECT_EQ(one.Count(0x3c78c8), 200u * 60 - 2 * 15 * 12 * 18);
    EXPECT_GT(one.Count(0xffffff), 500u);
    rig.scene->removeAllChildren();
    EXPECT_NE(rig.ShowUi().Count(0xffffff), one.Count(0xffffff));
}

INSTANTIATE_TEST_SUITE_P(OpenGL, Frame, testing::Bool());

} // namespace
} // namespace kivo::zidaruz
