// Shapes, clips, render textures, and shared textures. Checks the pixels of a real device, in 4 x 4 cells of 16 pixels.

#include "engine/kvimage/FormatTables.h"
#include "tests/engine/kvimage/ContainerFiles.h"
#include "tests/support/uikit/KitFiles.h"
#include "tests/support/uikit/UiRig.h"
#include "uikit/base/GLView.h"
#include "uikit/base/KitSettings.h"
#include "uikit/clip/ClippingNode.h"
#include "uikit/clip/ClippingRectangleNode.h"
#include "uikit/event/EventDispatcher.h"
#include "uikit/node/LayerColor.h"
#include "uikit/render/IRenderer.h"
#include "uikit/shape/DrawNode.h"
#include "uikit/shape/ProgressTimer.h"
#include "uikit/sprite/RenderTexture.h"
#include "uikit/texture/TextureCache.h"
#include "uikit/ui/Layout.h"
#include "uikit/ui/Scale9Sprite.h"

namespace kivo::zidaruz {
namespace {

using namespace cocos2d;
using namespace tests;
using image::CompBlksFile, image::DDSFile;

constexpr Color4F kRed{1, 0, 0, 1}, kGreen{0, 1, 0, 1}, kBlue{0, 0, 1, 1};

struct Shapes : testing::Test {
    ~Shapes() override { EXPECT_EQ(rig.GetWarnings(), ""); }

    std::string Cells() { return rig.ShowUi().Letters(4, 4); }
    template <class T>
    T *Add(T *node, Node *parent = nullptr) {
        (parent ? parent : rig.scene)->addChild(node);
        return node;
    }
    static DrawNode *Box(Vec2 from, Vec2 to, Color4F color = kRed) {
        DrawNode *node = DrawNode::create();
        node->drawSolidRect(from, to, color);
        return node;
    }
    std::string File(std::string_view rows) {
        const std::string name = "picture" + std::to_string(++pictures) + ".png";
        rig.folder.Write(name, PictureFile(rows));
        return name;
    }
    template <class T>
    static T *Enlarged(T *node, float scale) {
        node->setAnchorPoint(Vec2::ZERO);
        node->setScale(scale);
        return node;
    }
    Sprite *Crisp(std::string_view rows) {
        Sprite *sprite = Sprite::create(File(rows));
        sprite->getTexture()->setAliasTexParameters();
        return sprite;
    }

    // Returns the cells in which a press reaches a green widget that covers the window.
    std::string TouchedCells() {
        std::string cells;
        for (int y = 8; y < 64; y += 16) {
            for (int x = 8; x < 64; x += 16) {
                cells += rig.ui.OnMouseDown(1, 0, {x, y}) ? 'g' : '.';
                rig.ui.OnMouseUp(1, 0, {x, y});
            }
            cells += ' ';
        }
        return cells.substr(0, cells.size() - 1);
    }
    static ui::Layout *GreenButton() {
        ui::Layout *button = ui::Layout::create();
        button->setContentSize({64, 64});
        button->setBackGroundColorType(ui::Layout::BackGroundColorType::SOLID);
        button->setBackGroundColor({0, 255, 0});
        button->setTouchEnabled(true);
        return button;
    }

    UiRig rig{64, 64};
    int pictures = 0;
};

TEST_F(Shapes, DotsPointsAndLinesHaveTheRightSize) {
    DrawNode *node = Add(DrawNode::create());
    node->drawDot({32, 32}, 10, kRed);
    node->drawPoint({8, 8}, 6, kGreen);
    node->drawLine({0, 60.5f}, {64, 60.5f}, kBlue);
    node->drawSegment({44, 8}, {56, 8}, 3, Color4F::WHITE);
    const Picture picture = rig.ShowUi();
    auto getLight = [&](int channel) {
        double light = 0;
        for (uint32_t i = 0; i < 64 * 64; ++i) light += (picture.Argb(i % 64, i / 64) >> channel & 255) / 255.0;
        return light;
    };
    const double white = 72 + 28.3;
    EXPECT_NEAR(getLight(16), 314.2 + white, 2);
    EXPECT_NEAR(getLight(8), 36 + white, 1);
    EXPECT_NEAR(getLight(0), 64 + white, 2);
    EXPECT_LT(picture.Count(0xff0000), 300u); // the others are on its soft edge
    node->clear();
    EXPECT_EQ(rig.ShowUi().Count(0), 64u * 64);
}

TEST_F(Shapes, BordersFollowTheEdgeAndCurvesTheirControlPoints) {
    DrawNode *node = Add(DrawNode::create());
    node->drawPolygon(std::array<Vec2, 4>{{{4, 4}, {24, 4}, {24, 24}, {4, 24}}}, kRed, 2, kBlue);
    node->drawSolidCircle({48, 14}, 10, 0, 64, {1, 0.5f}, Color4F::WHITE);
    node->drawQuadBezier({0, 30}, {16, 71}, {32, 30}, 32, kGreen);
    node->drawCubicBezier({32, 30.5f}, {32, 62.5f}, {64, 62.5f}, {64, 30.5f}, 32, kGreen);
    const Picture picture = rig.ShowUi();
    EXPECT_EQ(picture.Count(0xff0000), 16u * 16);
    EXPECT_EQ(picture.Count(0x0000ff), 24u * 24 - 16 * 16);
    EXPECT_NEAR(picture.Count(0xffffff), 157, 6);
    EXPECT_EQ(picture.At(16, 63 - 50), Rgb(0x00ff00));
    EXPECT_EQ(picture.At(48, 63 - 54), Rgb(0x00ff00));
}

TEST_F(Shapes, EmptyShapesHideNothing) {
    DrawNode *node = Add(DrawNode::create());
    node->drawSolidPoly(std::array<Vec2, 5>{{{0, 0}, {0, 32}, {32, 32}, {32, 0}, {0, 0}}}, kRed);
    EXPECT_EQ(Cells(), ".... .... rr.. rr..");
    node->clear();
    node->drawTriangle({0, 0}, {0, 40}, {40, 0}, kRed);
    node->drawDot({0, 0}, 0, kRed);
    EXPECT_EQ(Cells(), ".... .... r... rr..");
}

TEST_F(Shapes, StencilsCanBeNestedAndInverted) {
    ClippingNode *outer = Add(ClippingNode::create(Box({0, 0}, {48, 48})));
    ClippingNode *inner = Add(ClippingNode::create(Box({16, 16}, {64, 32})), outer);
    Add(Box({0, 0}, {64, 64}, kGreen), inner);
    Add(Box({0, 32}, {16, 64}, kBlue), outer);
    Add(Box({48, 48}, {64, 64}));
    EXPECT_EQ(Cells(), "...r b... .gg. ....");
    inner->setInverted(true);
    EXPECT_EQ(Cells(), "...r bgg. g... ggg.");
    inner->setStencil(nullptr);
    EXPECT_EQ(Cells(), "...r bgg. ggg. ggg.");
    // Each of them would keep the other alive forever.
    Node *ring = Box({0, 0}, {16, 16});
    EXPECT_FALSE(Add(ClippingNode::create(ring), Add(ring))->getStencil());
    EXPECT_TRUE(rig.log.Has("the stencil contains the node itself"));
    rig.log.Clear();
}

TEST_F(Shapes, StencilsStayInvisibleWithAnyGlobalOrder) {
    ClippingNode *clip = Add(ClippingNode::create(Box({0, 0}, {32, 32})));
    Node *child = Add(Box({16, 16}, {64, 64}, kGreen), clip);
    for (const auto &[ofClip, ofStencil] : {std::pair(0.f, 0.f), {1, 0}, {-1, 0}, {0, 1}, {0, -1}, {2, 2}}) {
        clip->setGlobalZOrder(ofClip);
        child->setGlobalZOrder(ofClip);
        clip->getStencil()->setGlobalZOrder(ofStencil);
        EXPECT_EQ(Cells(), ".... .... .g.. ....") << ofClip << ' ' << ofStencil;
    }
}

TEST_F(Shapes, OnlyEightNestedStencilsClip) {
    Node *parent = nullptr;
    for (int i = 0; i < 9; ++i)
        parent = Add(ClippingNode::create(Box({0, 0}, {i < 7 ? 64.f : i == 7 ? 32.f : 16.f, 16})), parent);
    Add(Box({0, 0}, {64, 64}, kGreen), parent);
    EXPECT_EQ(Cells(), ".... .... .... gg..");
    EXPECT_TRUE(rig.log.Has("the stencil buffer has 8 layers"));
    rig.log.Clear();
}

TEST_F(Shapes, EachStencilHasItsOwnAlphaThreshold) {
    for (float y : {0.f, 16.f}) {
        ClippingNode *clip = Add(ClippingNode::create(Enlarged(Crisp("wh-w"), 16)));
        clip->setPositionY(y);
        clip->setAlphaThreshold(y ? 0.75f : 0.25f);
        Add(Box({0, 0}, {64, 64}), clip);
    }
    EXPECT_EQ(Cells(), ".... .... r..r rr.r");
}

TEST_F(Shapes, TouchesReachWidgetsOnlyInsideTheStencil) {
    DrawNode *dot = DrawNode::create();
    dot->drawDot({32, 32}, 28, kRed);
    Node *tree = Node::create();
    tree->setPosition(16, 64);
    tree->setRotation(90);
    Add(LayerColor::create(Color4B::WHITE, 32, 16), tree);
    Add(Box({0, 16}, {64, 32}), tree)->setVisible(false);
    auto progress = [&](ProgressTimer::Type type) {
        ProgressTimer *timer = Enlarged(ProgressTimer::create(Crisp("w")), 64);
        timer->setType(type);
        timer->setPercentage(50);
        return timer;
    };
    const std::pair<RefPtr<Node>, std::string> cases[] = {
        {dot, ".gg. gggg gggg .gg."},
        {tree, ".g.. .g.. .... ...."},
        {Enlarged(Crisp("w-"), 16), ".... .... .... gg.."},
        {progress(ProgressTimer::Type::RADIAL), "..gg ..gg ..gg ..gg"},
        {progress(ProgressTimer::Type::BAR), ".... .gg. .gg. ...."}};

    ClippingNode *clip = Add(ClippingNode::create());
    Add(GreenButton(), clip);
    for (auto [stencil, cells] : cases) {
        clip->setStencil(stencil);
        for (bool inverted : {false, true}) {
            clip->setInverted(inverted);
            EXPECT_EQ(Cells(), cells);
            EXPECT_EQ(TouchedCells(), cells);
            for (char &cell : cells) cell = cell == 'g' ? '.' : cell == '.' ? 'g' : cell;
        }
    }

    clip->setStencil(cases[2].first);
    clip->setAlphaThreshold(0.5f);
    EXPECT_EQ(Cells(), "gggg gggg gggg .ggg");
    EXPECT_EQ(TouchedCells(), "gggg gggg gggg gggg") << "what is seen through a picture's clear pixels takes touches";
}

TEST_F(Shapes, NestedRectanglesAndLayoutsClipAtAnyDesignSize) {
    Director::getInstance()->getOpenGLView()->setDesignResolutionSize(128, 128, ResolutionPolicy::EXACT_FIT);
    ClippingRectangleNode *outer = Add(ClippingRectangleNode::create({16, 0, 48, 48}));
    outer->setScale(2);
    ui::Layout *layout = Add(ui::Layout::create(), outer);
    layout->setContentSize({32, 16});
    layout->setClippingEnabled(true);
    Add(Box({0, 0}, {64, 64}, kGreen), layout);
    Add(Box({48, 32}, {64, 64}, kBlue), outer);
    for (auto type : {ui::Layout::ClippingType::STENCIL, ui::Layout::ClippingType::SCISSOR}) {
        layout->setClippingType(type);
        EXPECT_EQ(Cells(), ".... ...b .... .g..");
    }
}

TEST_F(Shapes, ProgressTimersShowTheirPercentage) {
    ProgressTimer *timer = Add(Enlarged(ProgressTimer::create(Crisp("rg by")), 32));
    timer->setPercentage(25);
    EXPECT_EQ(Cells(), "..gg ..gg .... ....");
    timer->setPercentage(75);
    EXPECT_EQ(Cells(), "..gg ..gg bbyy bbyy");
    timer->setReverseDirection(true);
    EXPECT_EQ(Cells(), "rr.. rr.. bbyy bbyy");
    timer->setMidpoint({1, 0}); // around this corner, a quarter turn covers the whole image
    for (const float percentage : {25.f, 75.f}) {
        timer->setPercentage(percentage);
        EXPECT_EQ(Cells(), "rrgg rrgg bbyy bbyy") << percentage;
    }
    timer->setType(ProgressTimer::Type::BAR);
    timer->setMidpoint({0, 0});
    timer->setBarChangeRate({1, 0});
    EXPECT_EQ(Cells(), "...g ...g ...y ...y");
    timer->setBarChangeRate({0, 1});
    EXPECT_EQ(Cells(), "rrgg .... .... ....");
    timer->setReverseDirection(false);
    EXPECT_EQ(Cells(), ".... rrgg bbyy bbyy");
    timer->setBarChangeRate({1, 0});
    EXPECT_EQ(Cells(), "rrg. rrg. bby. bby.");
}

TEST_F(Shapes, ScaledPanelsKeepTheirCorners) {
    ui::Scale9Sprite *panel = Add(Enlarged(ui::Scale9Sprite::create(File("rwg wbw ywr")), 16));
    panel->getSprite()->getTexture()->setAliasTexParameters();
    panel->setContentSize({4, 4});
    EXPECT_EQ(Cells(), "rwwg wbbw wbbw ywwr");
    panel->setCapInsets({0, 0, 1, 1});
    EXPECT_EQ(Cells(), "rrwg rrwg wwbw yywr");
}

TEST_F(Shapes, PanelsSupportRotatedAndTrimmedFrames) {
    // The original image is "--- rwg byw". The sheet contains it rotated, and without its empty top row.
    SpriteFrame *frame =
        SpriteFrame::createWithTexture(Crisp("br yw wg")->getTexture(), {0, 0, 3, 2}, true, {0, -0.5f}, {3, 3});
    Add(Enlarged(ui::Scale9Sprite::createWithSpriteFrame(frame), 16))->setContentSize({4, 4});
    EXPECT_EQ(Cells(), ".... rwwg rwwg byyw");
}

TEST_F(Shapes, LayoutsShowTheirBackgroundImageOverTheColor) {
    const std::string file = File("rwr w-w bwb");
    Director::getInstance()->getTextureCache()->addImage(file)->setAliasTexParameters();
    ui::Layout *layout = Add(Enlarged(GreenButton(), 64 / 5.f));
    layout->setBackGroundImage(file);
    layout->setContentSize({5, 5});
    EXPECT_EQ(rig.ShowUi().Letters(5, 5), "ggggg grwrg gwgwg gbwbg ggggg");
    layout->setBackGroundImageScale9Enabled(true);
    layout->setBackGroundColorType(ui::Layout::BackGroundColorType::NONE);
    Add(layout->clone());
    layout->removeFromParent();
    EXPECT_EQ(rig.ShowUi().Letters(5, 5), "rwwwr w...w w...w w...w bwwwb");
}

TEST_F(Shapes, RenderTexturesCanBeNestedAndSaved) {
    RenderTexture *outer = Add(RenderTexture::create(32, 32)), *inner = Add(RenderTexture::create(16, 16));
    outer->setPosition(16, 16);
    inner->setPosition(56, 56);
    outer->begin();
    Box({0, 16}, {16, 32})->visit();
    inner->begin();
    Box({0, 0}, {64, 64}, kGreen)->visit();
    inner->end();
    Node *clip = ClippingRectangleNode::create({16, 0, 16, 16});
    Add(Box({0, 0}, {64, 64}, kBlue), clip);
    clip->visit();
    outer->end();
    std::vector<std::string> saved;
    for (const char *name : {"out.png", "out.JPG"})
        outer->saveToFile(name, true, [&](RenderTexture *, const std::string &path) { saved.push_back(path); });
    EXPECT_EQ(Cells(), "...g .... r... .b..");
    ASSERT_EQ(saved.size(), 2u);

    Image png, jpg;
    ASSERT_TRUE(png.initWithImageFile("out.png") && jpg.initWithImageFile("out.JPG"));
    EXPECT_EQ(jpg.getFileType(), Image::Format::JPG);
    Add(Enlarged(Sprite::create("out.png"), 1))->setPosition(32, 0);
    EXPECT_EQ(Cells(), "...g .... r.r. .b.b");
}

TEST_F(Shapes, RenderTexturesIgnoreOuterClips) {
    ClippingNode *clip = Add(ClippingNode::create(Box({0, 0}, {48, 64})));
    RenderTexture *texture =
        Add(RenderTexture::create(64, 64), Add(ClippingRectangleNode::create({0, 16, 64, 48}), clip));
    texture->getSprite()->setPosition(32, 32);
    texture->setAutoDraw(true);
    Node *brush = Add(Box({0, 0}, {16, 64}), texture);
    Add(Box({32, 0}, {64, 64}, kBlue), clip);
    Cells();
    brush->setPositionX(48);
    EXPECT_EQ(Cells(), "r.b. r.b. r.b. ..b.");

    const RefPtr held(texture);
    texture->removeFromParent();
    Add(texture);
    EXPECT_EQ(Cells(), "r.br r.br r.br r.br");
}

TEST_F(Shapes, RenderTexturesSupportClippingAndKeptMatrices) {
    ui::Layout *layout = GreenButton();
    layout->setContentSize({32, 32});
    layout->setClippingEnabled(true);
    Add(Box({0, 0}, {64, 64}, kBlue), layout);
    RenderTexture *texture = Add(RenderTexture::create(32, 32));
    texture->setPosition(48, 48);
    texture->setKeepMatrix(true);
    texture->begin();
    layout->visit();
    Box({32, 32}, {64, 64})->visit();
    texture->end();
    EXPECT_EQ(Cells(), "...r ..b. .... ....");
}

TEST_F(Shapes, VirtualViewportsShowPartsOfTheWindow) {
    const RefPtr<Node> blue(Box({32, 32}, {48, 48}, kBlue));
    const RefPtr clip(ClippingRectangleNode::create({0, 0, 64, 48}));
    Add(Box({48, 32}, {64, 64}), clip);
    RenderTexture *texture = Add(RenderTexture::create(32, 32));
    texture->setPosition(16, 16);
    auto draw = [&] {
        texture->begin();
        blue->visit();
        clip->visit();
        texture->end();
        return Cells();
    };
    texture->setKeepMatrix(true);
    texture->setVirtualViewport({32, 32}, {0, 0, 64, 64}, {0, 0, 64, 64});
    EXPECT_EQ(draw(), ".... .... .... br..");
    texture->setVirtualViewport({0, 0}, {0, 0, 0, 64}, {0, 0, 64, 64});
    EXPECT_EQ(draw(), ".... .... .... br..");

    RenderTexture *enlarged = Add(RenderTexture::create(32, 32));
    enlarged->setPosition(48, 48);
    enlarged->setVirtualViewport({0, 16}, {0, 0, 32, 32}, {0, 0, 64, 64});
    enlarged->begin();
    Box({0, 16}, {8, 24}, kBlue)->visit();
    enlarged->end();
    EXPECT_EQ(Cells(), ".... ..b. .... br..");
}

TEST_F(Shapes, MergedCompressedTexturesNeedOneDraw) {
    // One DXT1 block for each letter, filled with its color.
    auto blocks = [](std::string_view letters) {
        const std::map<char, uint16_t> colors = {{'r', 0xf800}, {'g', 0x07e0}, {'b', 0x001f}, {'w', 0xffff}, {'.', 0}};
        common::ByteWriter bytes;
        for (char letter : letters) bytes.Write<uint64_t>(colors.at(letter));
        return bytes.Take();
    };
    const uint32_t code = image::ToGLInternalFormat(image::PF_DXT1);
    auto bordered = [&](const std::string &middle) { return blocks("...." + ("." + middle + ".") + "...."); };
    const std::pair<std::vector<std::string>, std::string> groups[] = {
        {{DDSFile{.width = 8, .height = 4, .data = blocks("rg")}.Bytes(),
          DDSFile{.width = 7, .height = 3, .data = blocks("bw")}.Bytes()},
         ".... .... .... rgbw"},
        {{CompBlksFile{code, code, {16, 12, 8, 4, 4, 4}, 0, bordered("rg") + bordered("w.")}.Bytes(),
          CompBlksFile{code, code, {16, 12, 8, 4, 4, 4}, 0, bordered("bw") + bordered(".w")}.Bytes()},
         ".... .... .... r..w"}};
    g_kitSettings.mergeGroups = {{.textureSize = 64}, {.textureSize = 64}};
    for (const auto &[files, cells] : groups)
        for (bool merges : {false, true}) {
            g_kitSettings.mergeEnabled = merges;
            rig.scene->removeAllChildren();
            for (float x = 0; const std::string &file : files) {
                const std::string name = "blocks" + std::to_string(++pictures);
                rig.folder.Write(name, file);
                Director::getInstance()->insertMergeSpritePath(name);
                Add(Enlarged(Sprite::create(name), 4))->setPositionX(std::exchange(x, 32));
            }
            size_t draws = 0;
            EventListener *counter =
                EventDispatcher::getInstance()->addCustomEventListener(Director::EVENT_AFTER_VISIT, [&](EventCustom *) {
                    draws = size_t(Director::getInstance()->getRenderer()->getDrawnBatches());
                });
            EXPECT_EQ(Cells(), cells);
            EXPECT_EQ(draws, merges ? 1u : 2u);
            EventDispatcher::getInstance()->removeEventListener(counter);
        }
    g_kitSettings = {};
}

TEST_F(Shapes, MergedTexturesSurviveAPurge) {
    g_kitSettings.mergeEnabled = true;
    g_kitSettings.mergeGroups = {{.algorithm = "LinesDynamic", .textureSize = 64}};
    Director &director = *Director::getInstance();
    std::vector<Sprite *> sprites;
    for (const char *rows : {"rg by", "ww -b"}) {
        const std::string name = File(rows);
        director.insertMergeSpritePath(name);
        sprites.push_back(Add(Enlarged(Sprite::create(name), 16)));
    }
    sprites[1]->setPosition(32, 32);
    sprites[1]->setTextureRect({0, 1, 2, 1});
    for (int round = 0; round < 2; ++round) {
        ASSERT_EQ(sprites[0]->getTexture(), sprites[1]->getTexture());
        sprites[0]->getTexture()->setAliasTexParameters();
        EXPECT_EQ(Cells(), ".... ...b rg.. by..");
        director.purgeCachedData();
    }
    sprites[0]->setTexture(Crisp("gg rr")->getTexture());
    EXPECT_EQ(Cells().substr(10), "gg.. rr..");
    g_kitSettings = {};
}

} // namespace
} // namespace kivo::zidaruz
