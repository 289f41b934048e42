#include "uikit/sprite/Sprite.h"
#include "tests/support/TempFolder.h"
#include "tests/support/uikit/KitFiles.h"
#include "tests/support/uikit/KitTest.h"
#include "uikit/render/IRenderer.h"
#include "uikit/sprite/Animation.h"
#include "uikit/sprite/LabelAtlas.h"
#include "uikit/sprite/RenderTexture.h"
#include "uikit/sprite/SpriteBatchNode.h"
#include "uikit/sprite/SpriteFrameCache.h"
#include "uikit/texture/TextureCache.h"

// The pixels of sprites are tested in tests/engine/zidaruz/frame/.

namespace cocos2d {
namespace {

using namespace kivo::tests;
using testing::ElementsAre;

struct SpriteTest : KitTest {
    SpriteTest() {
        folder.Write("ui/sheet.png", PictureFile("rrgg rrgg bbww bbww"));
        folder.Write("other.png", PictureFile("ww"));
        folder.Write("ui/sheet.plist",
                     SheetFile{"", {{"a", "{{0,0},{2,2}}"}, {"b", "{{2,0},{2,2}}"}, {"c", "{{0,2},{2,2}}"}}}.Bytes());
        frames.addSpriteFramesWithFile("ui/sheet.plist");
    }
    void draw() {
        renderer.draws.clear();
        scene->visit();
        Director::getInstance()->doRender();
    }

    TempFolder folder;
    SpriteFrameCache &frames = *SpriteFrameCache::getInstance();
};

TEST_F(SpriteTest, MissingFilesCreateNoSprite) {
    EXPECT_FALSE(Sprite::create("missing.png") || Sprite::createWithSpriteFrameName("missing") ||
                 Sprite::createWithTexture(nullptr) || SpriteBatchNode::create("missing.png"));
    Sprite *sprite = Sprite::createWithSpriteFrameName("b");
    sprite->setSpriteFrame("missing");
    EXPECT_EQ(sprite->getSpriteFrame(), frames.getSpriteFrameByName("b"));
    sprite->setTexture("missing.png");
    EXPECT_EQ(sprite->getTexture(),
              Director::getInstance()->getTextureCache()->getTextureForKey("/cc_2x2_white_image"));
    EXPECT_EQ(sprite->getContentSize(), Size::ZERO);
}

TEST_F(SpriteTest, TextureRectsAreRelativeToTheFrame) {
    Sprite *sprite = Sprite::createWithSpriteFrameName("b");
    sprite->setTextureRect({0, 1, 1, 1});
    EXPECT_EQ(sprite->getTextureRect(), Rect(2, 1, 1, 1));
    EXPECT_EQ(sprite->getSpriteFrame()->getRect(), Rect(2, 1, 1, 1));
    sprite->setTexture("other.png");
    sprite->setTextureRect({1, 0, 1, 1});
    EXPECT_EQ(sprite->getTextureRect(), Rect(1, 0, 1, 1));
}

TEST_F(SpriteTest, ContentScaleFactorIsPixelsPerPoint) {
    Director::getInstance()->setContentScaleFactor(2);
    Director::getInstance()->setContentScaleFactor(0);
    const Sprite *sprite = Sprite::create("ui/sheet.png");
    EXPECT_EQ(sprite->getContentSize(), (Size{2, 2}));
    EXPECT_EQ(sprite->getQuad().br.texCoords.u, 1);
}

TEST_F(SpriteTest, FramesShowTheSamePixelsAfterTheContentScaleFactorChanges) {
    folder.Write("ui/trimmed.plist",
                 SheetFile{"sheet.png", {{"trimmed", "{{2,0},{2,2}}", false, "{2,-4}", "{8,12}"}}}.Bytes());
    frames.addSpriteFramesWithFile("ui/trimmed.plist");
    SpriteFrame *frame = frames.getSpriteFrameByName("trimmed");
    Sprite *old = Sprite::createWithSpriteFrame(frame);
    Director::getInstance()->setContentScaleFactor(2);
    const Sprite *sprite = Sprite::createWithSpriteFrame(frame);
    EXPECT_EQ(sprite->getContentSize(), (Size{4, 6}));
    EXPECT_EQ(sprite->getTextureRect(), Rect(1, 0, 1, 1));
    EXPECT_EQ(frame->getOffset(), (Vec2{1, -2}));
    EXPECT_EQ(frame->getRectInPixels(), Rect(2, 0, 2, 2));
    EXPECT_EQ(sprite->getQuad().bl.texCoords.u, 0.5f);
    EXPECT_EQ(sprite->getQuad().br.texCoords.u, 1);
    EXPECT_EQ(old->getSpriteFrame(), frame);
}

TEST_F(SpriteTest, PremultipliedTexturesDarkenWithTheOpacity) {
    Texture2D *texture = Director::getInstance()->getTextureCache()->addImage("other.png");
    Sprite *sprite = Sprite::createWithSpriteFrameName("a");
    sprite->setColor({255, 100, 0});
    sprite->setOpacity(51);
    sprite->setFlippedX(true);
    EXPECT_EQ(sprite->getQuad().tl.colors, Color4B(255, 100, 0, 51));
    texture->setPremultipliedAlpha(true);
    sprite->setTexture(texture);
    EXPECT_EQ(sprite->getQuad().tl.colors, Color4B(51, 20, 0, 51));

    const auto *copy = static_cast<Sprite *>(sprite->clone());
    EXPECT_EQ(copy->getBlendFunc(), BlendFunc::ALPHA_PREMULTIPLIED);
    EXPECT_EQ(std::memcmp(&copy->getQuad(), &sprite->getQuad(), sizeof(V3F_C4B_T2F_Quad)), 0);
}

TEST_F(SpriteTest, BrokenSheetsAddNothing) {
    const std::pair<const char *, SheetFile> cases[] = {
        {"no rectangle", {"ui/sheet.png", {{"x", "{{0,0},{1,1}}"}, {"y"}}}},
        {"cut", {"ui/sheet.png", {{"x", "{{0,0},{1,"}}}},
        {"no number", {"ui/sheet.png", {{"x", "{{0,0},{nan,1}}"}}}},
        {"negative", {"ui/sheet.png", {{"x", "{{0,0},{-1,1}}"}}}},
        {"odd offset", {"ui/sheet.png", {{"x", "{{0,0},{1,1}}", false, "1,1"}}}},
        {"no picture", {"missing.png", {{"x", "{{0,0},{1,1}}"}}}},
    };
    for (const auto &[name, sheet] : cases) {
        folder.Write("broken.plist", sheet.Bytes());
        frames.addSpriteFramesWithFile("broken.plist");
        EXPECT_FALSE(frames.hasSpriteFrame("x")) << name;
    }
    EXPECT_EQ(logged("cocos2d: SpriteFrameCache:"), 6);
}

TEST_F(SpriteTest, PurgingRemovesUnusedFrames) {
    scene->addChild(Sprite::createWithSpriteFrameName("a"));
    Sprite::create("other.png");
    tick(0);
    Director::getInstance()->purgeCachedData();
    EXPECT_TRUE(frames.hasSpriteFrame("a") && !frames.hasSpriteFrame("b"));
    EXPECT_EQ(logged("removing unused texture"), 1);
    frames.addSpriteFramesWithFile("ui/sheet.plist");
    EXPECT_TRUE(frames.hasSpriteFrame("b"));
}

TEST_F(SpriteTest, AnimationsShowEachFrameForItsTime) {
    std::vector<SpriteFrame *> list;
    for (const char *name : {"a", "b", "c"}) list.push_back(frames.getSpriteFrameByName(name));
    Animation *animation = Animation::createWithSpriteFrames(list, 0.1f);
    Sprite *sprite = Sprite::create();
    scene->addChild(sprite);
    sprite->runAction(Animate::create(animation));
    scene->runAction(Animate::create(animation));
    sprite->runAction(Animate::create(Animation::createWithSpriteFrames({}, 1)));
    std::string shown;
    for (int step = 0; step < 7; ++step) {
        tick(0.05f);
        shown += char('a' + (std::ranges::find(list, sprite->getSpriteFrame()) - list.begin()));
    }
    EXPECT_EQ(shown, "abbcccc");
    EXPECT_EQ(sprite->getNumberOfRunningActions() + scene->getNumberOfRunningActions(), 0u);
    EXPECT_FALSE(Animation::createWithSpriteFrames({nullptr}, 1));
}

TEST_F(SpriteTest, BatchNodesSetTheBlendingOfTheirSprites) {
    SpriteBatchNode *batch = SpriteBatchNode::create("ui/sheet.png");
    batch->setBlendFunc(BlendFunc::DISABLE);
    Sprite *outer = Sprite::createWithSpriteFrameName("a");
    outer->addChild(Sprite::createWithSpriteFrameName("b"));
    batch->addChild(outer);
    batch->addChild(Sprite::create("other.png"));
    scene->addChild(batch);
    scene->setPosition(9, 9);
    scene->addChild(Sprite::createWithSpriteFrameName("c"));
    draw();
    std::vector<std::pair<int, bool>> draws;
    for (const auto &each : renderer.draws) draws.emplace_back(each.primitiveCount, each.blend.enabled);
    EXPECT_THAT(draws, ElementsAre(std::pair(4, false), std::pair(2, true), std::pair(2, true)));
}

TEST_F(SpriteTest, LabelAtlasSkipsUnknownCharacters) {
    EXPECT_FALSE(LabelAtlas::create("", "ui/sheet.png", 0, 2, '0'));
    LabelAtlas *label = LabelAtlas::create("1", "ui/sheet.png", 2, 2, '0');
    scene->addChild(label);
    scene->visit();
    label->setString("3 41"); // while its draw command is queued
    Director::getInstance()->doRender();
    EXPECT_EQ(label->getContentSize(), (Size{8, 2}));
    const auto vertices = renderer.draws.at(0).getVertices<V3F_C4B_T2F>();
    ASSERT_EQ(vertices.size(), 12u);
    auto topLeft = [&](size_t quad) {
        const V3F_C4B_T2F &vertex = vertices[6 * quad + 4];
        return std::tuple(vertex.vertices.x, vertex.texCoords.u, vertex.texCoords.v);
    };
    EXPECT_EQ(topLeft(0), std::tuple(0, 0.5f, 0.5f));
    EXPECT_EQ(topLeft(1), std::tuple(6, 0.5f, 0));
}

// The queue of a panel runs twice if the panel gets another parent while it is drawn.
TEST_F(SpriteTest, RenderTexturesAreSavedOnceIfTheirQueueRunsTwice) {
    Director &director = *Director::getInstance();
    GroupCommand group;
    int saved = 0;
    group.init(0);
    director.getRenderer()->pushGroup(group.getRenderQueueID());
    RenderTexture::create(2, 2)->saveToFile("a.png", true, [&](auto...) { ++saved; });
    director.getRenderer()->popGroup();
    for (int time = 0; time < 2; ++time) director.getRenderer()->addCommand(&group);
    for (int frame = 0; frame < 2; ++frame) director.doRender();
    EXPECT_EQ(saved, 1);
}

// The number of cells is infinity divided by infinity. The sanitizers check how that is converted.
TEST_F(SpriteTest, LabelAtlasHandlesInfiniteSizes) {
    folder.Write("large.png", PictureFile("wwwww wwwww wwwww wwwww wwwww"));
    Texture2D *texture = Director::getInstance()->getTextureCache()->addImage("large.png");
    Director::getInstance()->setContentScaleFactor(std::numeric_limits<float>::min());
    LabelAtlas *label = LabelAtlas::createWithTexture("0", texture, {INFINITY, INFINITY}, '0');
    Director::getInstance()->setContentScaleFactor(1);
    ASSERT_TRUE(label);
    scene->addChild(label);
    draw();
    EXPECT_TRUE(renderer.draws.empty());
}

} // namespace
} // namespace cocos2d
