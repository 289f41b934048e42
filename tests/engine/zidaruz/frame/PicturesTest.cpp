// A table of images. Each is shown in the center of a white window, in every way that the UI supports.

#include "tests/support/uikit/KitFiles.h"
#include "tests/support/uikit/UiRig.h"
#include "uikit/base/GLView.h"
#include "uikit/base/KitSettings.h"
#include "uikit/loader/CSLoader.h"
#include "uikit/node/LayerColor.h"
#include "uikit/shape/DrawNode.h"
#include "uikit/shape/ProgressTimer.h"
#include "uikit/sprite/RenderTexture.h"
#include "uikit/texture/TextureCache.h"
#include "uikit/ui/Scale9Sprite.h"

namespace kivo::zidaruz {
namespace {

using namespace cocos2d;
using namespace tests;
using namespace image;
using namespace std::string_literals;
using KitFormat = Texture2D::PixelFormat;

constexpr int kSide = 16;

// A square in which all pixels are the same.
std::string SquareFile(PixelFormat format, const std::string &pixel, ImageFileType type = ImageFileType::PNG) {
    const auto pixels = SurfaceDataBitmap::Create(kSide, kSide, format, 2);
    for (uint32_t y = 0; y < kSide; ++y)
        for (size_t x = 0; x < kSide; ++x)
            std::copy(pixel.begin(), pixel.end(), pixels->GetData() + y * pixels->GetPitch() + x * pixel.size());
    uint32_t size = 0;
    const SharedBytes file = pixels->Save(type, size);
    return {reinterpret_cast<const char *>(file.get()), size};
}

struct Pictures : testing::Test {
    Pictures() { rig.folder.Write("red.png", SquareFile(PF_A8R8G8B8, "\0\0\xff\xff"s)); }
    ~Pictures() override {
        g_kitSettings = {};
        EXPECT_EQ(rig.GetWarnings(), "");
    }

    // Returns the color at the center.
    Rgb See(Node *node) {
        rig.scene->removeAllChildren();
        rig.scene->addChild(LayerColor::create(Color4B::WHITE));
        rig.scene->addChild(node);
        return rig.ShowUi().At(33, 30);
    }
    static Node *InTheMiddle(Node *node) {
        node->setPosition(32, 32);
        return node;
    }
    static RenderTexture *Drawn(Node *node) {
        RenderTexture *texture = RenderTexture::create(64, 64);
        texture->setPosition(32, 32);
        texture->begin();
        node->visit();
        texture->end();
        return texture;
    }
    // Returns a node that shows the current content of the render texture.
    static Node *Read(const RenderTexture *drawn) {
        Texture2D *texture = makeAutoreleased<Texture2D>();
        texture->initWithImage(drawn->newImage());
        return InTheMiddle(Sprite::createWithTexture(texture));
    }
    void ExpectEverywhere(const std::string &name, const std::function<Node *()> &make, Rgb color) {
        SCOPED_TRACE(name);
        const Rgb wanted(color.value, std::max(color.tolerance, 2));
        EXPECT_EQ(See(InTheMiddle(make())), wanted) << "at once";
        EXPECT_EQ(See(InTheMiddle(make())->clone()), wanted) << "cloned";
        RenderTexture *texture = Drawn(InTheMiddle(make()));
        EXPECT_EQ(See(texture), wanted) << "through a texture";
        EXPECT_EQ(See(Read(texture)), wanted) << "as an image of that";
        EXPECT_EQ(See(Drawn(Drawn(InTheMiddle(make())))), wanted) << "through two textures";
        Director::getInstance()->setContentScaleFactor(2);
        EXPECT_EQ(See(InTheMiddle(make())), wanted) << "with a content scale of 2";
        EXPECT_EQ(See(Drawn(InTheMiddle(make()))), wanted) << "through a texture, with a content scale of 2";
        Director::getInstance()->setContentScaleFactor(1);
    }

    UiRig rig{64, 64};
};

TEST_F(Pictures, AllFileFormatsLookTheSame) {
    const struct {
        const char *name;
        std::string file;
        Rgb color;
    } rows[] = {
        {"colours.png", SquareFile(PF_R8G8B8, "\x20\x80\xff"), 0xff8020},
        {"half.png", SquareFile(PF_A8R8G8B8, "\0\0\xff\x80"s), 0xff7f7f},
        {"grey.png", SquareFile(PF_L8, "\x80"), 0x808080},
        {"grey.jpg", SquareFile(PF_L8, "\x80", ImageFileType::JPG), {0x808080, 3}},
        {"grey.tga", SquareFile(PF_L8, "\x80", ImageFileType::TGA), 0x808080},
        {"deep.png", SquareFile(PF_R16, "\x80\x80"), 0x808080},
    };
    for (const auto &[name, file, color] : rows) {
        ASSERT_FALSE(file.empty()) << name;
        rig.folder.Write(name, file);
        ASSERT_TRUE(Sprite::create(name)) << name;
        ExpectEverywhere(
            name, [name] { return Sprite::create(name); }, color);

        rig.folder.Write("layout.json",
                         R"({"nodeTree": {"classname": "Sprite", "x": 32, "y": 32, "images": [{"name": ")" +
                             std::string(name) + R"("}]}})");
        EXPECT_EQ(See(CSLoader::createNode("layout.json")), Rgb(color.value, 3)) << name << " from a layout";

        g_kitSettings.mergeEnabled = true;
        g_kitSettings.mergeGroups = {{.textureSize = 64}};
        Director::getInstance()->insertMergeSpritePath(name);
        Sprite *shared = Sprite::create(name);
        EXPECT_EQ(shared->getTexture()->getPixelsWide(), 64) << name;
        EXPECT_EQ(See(InTheMiddle(shared)), Rgb(color.value, 3)) << name << " out of a shared texture";
        EXPECT_EQ(See(Drawn(InTheMiddle(Sprite::create(name)))), Rgb(color.value, 3)) << name << " by both";
        g_kitSettings = {};
    }
}

TEST_F(Pictures, RawPixelsHaveTheChannelOrderOfTheirFormat) {
    const struct {
        KitFormat format;
        std::string pixel;
        Rgb color;
    } rows[] = {
        {KitFormat::RGBA8888, "\xff\x80\0\x80"s, 0xffbf7f},
        {KitFormat::BGRA8888, "\0\x80\xff\xff"s, 0xff8000},
        {KitFormat::RGB888, "\xff\x80\0"s, 0xff8000},
        {KitFormat::RGB565, "\0\xfc"s, {0xff8200, 3}},      // 11111 100000 00000
        {KitFormat::RGBA4444, "\x0f\xf8"s, {0xff8800, 16}}, // 1111 1000 0000 1111
        {KitFormat::RGB5A1, "\x01\xfc"s, {0xff8400, 7}},    // 11111 10000 00000 1
        {KitFormat::I8, "\x80", 0x808080},
    };
    for (const auto &[format, pixel, color] : rows) {
        std::string pixels;
        for (int i = 0; i < kSide * kSide; ++i) pixels += pixel;
        const RefPtr texture = makeRef<Texture2D>();
        ASSERT_TRUE(texture->initWithData(pixels.data(), pixels.size(), format, kSide, kSide));
        ExpectEverywhere(
            texture->getStringForFormat(), [&] { return Sprite::createWithTexture(texture); }, color);
        // A part of it, in the same format.
        ASSERT_TRUE(texture->updateWithData(pixels.data(), 5, 5, 7, 7));
        EXPECT_EQ(See(InTheMiddle(Sprite::createWithTexture(texture))), Rgb(color.value, std::max(color.tolerance, 7)));
    }
}

TEST_F(Pictures, TranslucentNodesBlendTheSameEverywhere) {
    auto sprite = [](BlendFunc blending = BlendFunc::ALPHA_NON_PREMULTIPLIED) {
        Sprite *red = Sprite::create("red.png");
        red->setBlendFunc(blending);
        red->setOpacity(128);
        return red;
    };
    const Color4F half(1, 0, 0, 0.5f);
    const std::pair<const char *, std::function<Node *()>> rows[] = {
        {"sprite", sprite},
        {"colour layer",
         [] {
             LayerColor *layer = LayerColor::create({255, 0, 0, 128});
             layer->setContentSize({8, 8});
             return layer;
         }},
        {"shape",
         [half] {
             DrawNode *shape = DrawNode::create();
             shape->drawSolidRect({-8, -8}, {8, 8}, half);
             return shape;
         }},
        {"panel",
         [] {
             ui::Scale9Sprite *panel = ui::Scale9Sprite::create("red.png");
             panel->setContentSize({30, 30});
             panel->setOpacity(128);
             return panel;
         }},
        {"progress",
         [] {
             ProgressTimer *timer = ProgressTimer::create(Sprite::create("red.png"));
             timer->setPercentage(100);
             timer->setOpacity(128);
             return timer;
         }},
    };
    for (const auto &[name, make] : rows) ExpectEverywhere(name, make, 0xff7f7f);
}

TEST_F(Pictures, AdditiveLightAndErasingWorkInRenderTextures) {
    auto red = [](uint8_t opacity, const BlendFunc &blending) {
        Sprite *sprite = Sprite::create("red.png");
        sprite->setOpacity(opacity);
        sprite->setBlendFunc(blending);
        return InTheMiddle(sprite);
    };
    auto overBlue = [&](Node *node) {
        Node *both = Node::create();
        both->addChild(LayerColor::create({0, 0, 255, 255}));
        both->addChild(node);
        return See(both);
    };
    EXPECT_EQ(overBlue(red(128, BlendFunc::ADDITIVE)), Rgb(0x8000ff, 2));
    RenderTexture *light = Drawn(red(128, BlendFunc::ADDITIVE));
    EXPECT_EQ(overBlue(light), Rgb(0x8000ff, 2));
    // An image cannot store additive light, so its color is only the same over black.
    EXPECT_EQ(See(Read(light)), Rgb(0xff7f7f, 2));

    constexpr BlendFunc kErase{cocos2d::hal::BlendFactor::ZERO, cocos2d::hal::BlendFactor::ONE_MINUS_SRC_ALPHA};
    Node *scratched = Node::create();
    scratched->addChild(LayerColor::create({0, 0, 255, 255}));
    scratched->addChild(red(255, kErase));
    EXPECT_EQ(See(Drawn(scratched)), Rgb(0xffffff));
}

TEST_F(Pictures, NoBorderShowsTheWholeDesignSize) {
    Director::getInstance()->getOpenGLView()->setDesignResolutionSize(64, 128, ResolutionPolicy::NO_BORDER);
    for (const float y : {10.f, 118.f}) {
        Sprite *sprite = Sprite::create("red.png");
        sprite->setPosition(32, y);
        rig.scene->addChild(sprite);
    }
    const Picture picture = rig.ShowUi();
    EXPECT_EQ(picture.At(32, 5), Rgb(0xff0000));
    EXPECT_EQ(picture.At(32, 58), Rgb(0xff0000));
}

} // namespace
} // namespace kivo::zidaruz
