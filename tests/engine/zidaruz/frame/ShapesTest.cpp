// Shapes, clips, render textures and shared textures, by the pixels of the real device: four by four cells of 16.

#include "tests/support/uikit/KitFiles.h"
#include "tests/support/uikit/UiRig.h"
#include "uikit/base/GLView.h"
#include "uikit/base/KitSettings.h"
#include "uikit/clip/ClippingNode.h"
#include "uikit/clip/ClippingRectangleNode.h"
#include "uikit/shape/DrawNode.h"
#include "uikit/shape/ProgressTimer.h"
#include "uikit/sprite/RenderTexture.h"
#include "uikit/ui/Layout.h"
#include "uikit/ui/Scale9Sprite.h"

namespace kivo::zidaruz {
namespace {

using namespace cocos2d;
using namespace tests;

constexpr Color4F kRed{1, 0, 0, 1}, kGreen{0, 1, 0, 1}, kBlue{0, 0, 1, 1};

struct Shapes : testing::Test {
    ~Shapes() override { EXPECT_EQ(rig.GetComplaints(), ""); }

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

    UiRig rig{64, 64};
    int pictures = 0;
};

TEST_F(Shapes, DotsAreRoundAndPointsHaveTheirSize) {
    DrawNode *node = Add(DrawNode::create());
    node->drawDot({32, 32}, 10, kRed);
    node->drawPoint({8, 8}, 6, kGreen);
    node->drawLine({0, 60.5f}, {64, 60.5f}, kBlue);
    node->drawSegment({44, 8}, {56, 8}, 3, Color4F::WHITE);
    const Picture picture = rig.ShowUi();
    EXPECT_NEAR(picture.Count(0xff0000), 314, 8);
    EXPECT_EQ(picture.Count(0x00ff00), 36u);
    EXPECT_NEAR(picture.Count(0x0000ff), 64, 1);
    EXPECT_NEAR(picture.Count(0xffffff), 72 + 28, 5);
    node->clear();
    EXPECT_EQ(rig.ShowUi().Count(0), 64u * 64);
}

TEST_F(Shapes, StencilsNestInvertAndEnd) {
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
}

TEST_F(Shapes, TheNinthStencilDoesNotClip) {
    Node *parent = nullptr;
    for (int i = 0; i < 9; ++i)
        parent = Add(ClippingNode::create(Box({0, 0}, {i < 7 ? 64.f : i == 7 ? 32.f : 16.f, 16})), parent);
    Add(Box({0, 0}, {64, 64}, kGreen), parent);
    EXPECT_EQ(Cells(), ".... .... .... gg..");
}

TEST_F(Shapes, EachStencilHasItsOwnThreshold) {
    for (float y : {0.f, 16.f}) {
        ClippingNode *clip = Add(ClippingNode::create(Enlarged(Crisp("wh-w"), 16)));
        clip->setPositionY(y);
        clip->setAlphaThreshold(y ? 0.75f : 0.25f);
        Add(Box({0, 0}, {64, 64}), clip);
    }
    EXPECT_EQ(Cells(), ".... .... r..r rr.r");
}

TEST_F(Shapes, RectanglesAndLayoutsClipWithinEachOtherAtAnyDesignSize) {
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

TEST_F(Shapes, ProgressSweepsClockwiseAndBarsGrowFromTheMidpoint) {
    ProgressTimer *timer = Add(Enlarged(ProgressTimer::create(Crisp("rg by")), 32));
    timer->setPercentage(25);
    EXPECT_EQ(Cells(), "..gg ..gg .... ....");
    timer->setPercentage(75);
    EXPECT_EQ(Cells(), "..gg ..gg bbyy bbyy");
    timer->setReverseDirection(true);
    EXPECT_EQ(Cells(), "rr.. rr.. bbyy bbyy");
    timer->setType(ProgressTimer::Type::BAR);
    timer->setMidpoint({0, 0});
    timer->setBarChangeRate({1, 0});
    EXPECT_EQ(Cells(), "...g ...g ...y ...y");
    timer->setReverseDirection(false);
    EXPECT_EQ(Cells(), "rrg. rrg. bby. bby.");
}

TEST_F(Shapes, APanelKeepsItsCorners) {
    ui::Scale9Sprite *panel = Add(Enlarged(ui::Scale9Sprite::create(File("rwg wbw ywr")), 16));
    panel->getSprite()->getTexture()->setAliasTexParameters();
    panel->setContentSize({4, 4});
    EXPECT_EQ(Cells(), "rwwg wbbw wbbw ywwr");
    panel->setCapInsets({0, 0, 1, 1});
    EXPECT_EQ(Cells(), "rrwg rrwg wwbw yywr");
}

TEST_F(Shapes, RenderTexturesNestStandUprightAndAreSaved) {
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

TEST_F(Shapes, MergedPicturesShareATextureAndOutlastAPurge) {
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
