/*
 * Tests the merging of pictures into shared textures. First the packers place rectangles on their
 * own. Then sprites load files whose paths are registered for merging, and the tests check which
 * part of the texture a sprite shows and which bytes reach the device. A group has to be
 * registered before the sprites that should use it are loaded.
 */
#include "engine/kvimage/FormatTables.h"
#include "tests/engine/kvimage/ContainerFiles.h"
#include "tests/support/TempFolder.h"
#include "tests/support/uikit/KitFiles.h"
#include "tests/support/uikit/KitTest.h"
#include "uikit/base/KitSettings.h"
#include "uikit/sprite/MergedSpriteFrameMgr.h"
#include "uikit/sprite/Sprite.h"

namespace cocos2d {
namespace {

using namespace kivo::tests;
using namespace kivo::image;

TEST(BinPack, AllPackersPlaceRectangles) {
    // Two packers fill from the origin and two from the far corner, at 1024 - 100 = 924 and 1024 -
    // 50 = 974. Those two differ in the third place: LinesDynamic stacks it at 974 - 40 = 934,
    // while Lines_Generic continues the line.
    const std::pair<const char *, std::array<BinRect, 3>> cases[] = {
        {"MaxRects", {{{0, 0, 100, 50}, {100, 0, 100, 50}, {200, 0, 100, 40}}}},
        {"Lines", {{{0, 0, 100, 50}, {100, 0, 100, 50}, {200, 0, 100, 40}}}},
        {"LinesDynamic", {{{924, 974, 100, 50}, {824, 974, 100, 50}, {924, 934, 100, 40}}}},
        {"Lines_Generic", {{{924, 974, 100, 50}, {824, 974, 100, 50}, {724, 974, 100, 40}}}}};
    for (const auto &[name, places] : cases) {
        const RefPtr packer = BinPackAlgorithm_Base::findFactory(name)();
        packer->init(1024, 1024, 0, 1, 1);
        EXPECT_FALSE(packer->insert(1026, 64, nullptr));
        for (const BinRect &position : places) {
            BinRect found;
            EXPECT_TRUE(packer->insert(position.w, position.h, &found) && found == position) << name;
        }
    }
}

struct Merging : KitTest {
    Merging() { g_kitSettings.mergeEnabled = true; }
    // The settings are global and must be reset for the tests that follow.
    ~Merging() override { g_kitSettings = {}; }

    // The path must be registered before the sprite is created. The tick then empties the
    // autorelease pool, so that no forgotten reference counts as a use of the frame.
    RefPtr<Sprite> load(const std::string &name, const std::string &file) {
        folder.Write(name, file);
        manager.insertMergeSpritePath(name);
        const RefPtr sprite = Sprite::create(name);
        tick(0);
        return sprite;
    }
    static const RecordingHalTexture &onDevice(const Texture2D *texture) {
        return static_cast<RecordingHalTexture &>(*texture->getHalTexture());
    }

    TempFolder folder;
    MergedSpriteFrameMgr &manager = *MergedSpriteFrameMgr::getInstance();
};

TEST_F(Merging, FreesSpaceWithTheLastUse) {
    manager.registerGroup({.algorithm = "MaxRects", .textureSize = 64});
    RefPtr first = load("a.png", PictureFile("rg"));
    EXPECT_EQ(first->getTextureRect(), Rect(2, 2, 2, 1));
    RefPtr second = Sprite::createWithSpriteFrame(first->getSpriteFrame());
    // Neither resetAll nor the loss of the first sprite may drop a frame that the second one still
    // shows.
    manager.resetAll();
    first = nullptr;
    tick(0);
    EXPECT_EQ(manager.getSpriteFrame("a.png"), second->getSpriteFrame());
    second = nullptr;
    EXPECT_FALSE(manager.getSpriteFrame("a.png"));
}

TEST_F(Merging, KeepsThePartAfterTheContentScaleFactorChanges) {
    manager.registerGroup({.algorithm = "MaxRects", .textureSize = 64});
    const RefPtr sprite = load("a.png", PictureFile("rgbw"));
    Director::getInstance()->setContentScaleFactor(2);
    // The part is relative to the picture, which starts at pixel 2, now point 2 / 2 = 1. So (1, 0)
    // becomes (2, 1).
    sprite->setTextureRect({1, 0, 1, 0.5f});
    EXPECT_EQ(sprite->getTextureRect(), Rect(2, 1, 1, 0.5f));
    manager.resetAll();
    EXPECT_EQ(sprite->getTextureRect(), Rect(2, 1, 1, 0.5f));
}

TEST_F(Merging, RefusesInvalidGroupsAndRemembersFailures) {
    for (const MergeGroupConfig &config :
         {MergeGroupConfig{.pixelFormat = 15}, {.alphaPixelFormat = 14}, {.algorithm = "maxrects"}, {.textureSize = 2}})
        manager.registerGroup(config);
    EXPECT_EQ(logged("not valid"), 3);
    // The fourth group is accepted but too small, so the sprite falls back to a texture of its
    // own. The second load must not log the failure again.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(load("a.png", PictureFile("rg"))->getTextureRect(), Rect(0, 0, 2, 1));
    EXPECT_EQ(logged("is larger than texture size"), 1);
}

TEST_F(Merging, UploadsCompressedTexturesOnceAndDeletesUnusedOnes) {
    manager.registerGroup({.textureSize = 64});
    // 30 pixels need 8 blocks of 4 in each direction, so the file has 64 blocks of 8 bytes.
    const std::string file = DDSFile{.width = 30, .height = 30, .data = std::string(64 * 8, 'x')}.Bytes();
    RefPtr first = load("a.dds", file);
    const RefPtr texture = first->getTexture();
    EXPECT_EQ(first->getTextureRect(), Rect(4, 4, 30, 30));
    EXPECT_TRUE(onDevice(texture).uploads.empty());
    for (int i = 0; i < 2; ++i) manager.flushPackingTextures();
    EXPECT_EQ(onDevice(texture).uploads.size(), 1u);
    EXPECT_EQ(std::ranges::count(onDevice(texture).pixels, 'x'), 64 * 8);

    EXPECT_EQ(load("plain.png", PictureFile("rg"))->getTexture()->getPixelsWide(), 2);
    EXPECT_NE(load("b.dds", file)->getTexture(), texture);
    first = nullptr;
    EXPECT_EQ(texture->getReferenceCount(), 1u);
}

TEST_F(Merging, CopiesAllBlocksOfTwiddledTextures) {
    // The picture has to pass over this group, whose size is no power of two, and go to the next
    // one.
    manager.registerGroup({.textureSize = 1000});
    manager.registerGroup({.textureSize = 128});
    const RefPtr sprite =
        load("a.pvr", PVRFile{.code = 3, .width = 64, .height = 32, .data = std::string(1024, 'x')}.Bytes());
    manager.flushPackingTextures();
    ASSERT_EQ(sprite->getTexture()->getPixelsWide(), 128);
    const std::vector<uint8_t> &bytes = onDevice(sprite->getTexture()).pixels;
    EXPECT_EQ(std::ranges::count(bytes, 'x'), 1024);
    // Twiddled blocks interleave the bits of column and row: (1, 1) gives 1 + 2 = 3, and a block
    // has 8 bytes.
    EXPECT_EQ(bytes.at(3 * 8), 'x'); // column 1, row 1
}

TEST_F(Merging, BlockFilesKeepTheirBorderAndAlpha) {
    manager.registerGroup({.textureSize = 16});
    constexpr uint32_t kAlpha8 = 0x803c;
    // The file holds 8 by 8 pixels, of which 5 by 4 from (1, 2) are the picture. Its 96 bytes are
    // 4 color blocks of 8 bytes and 64 bytes of alpha, which end up in a separate texture.
    const RefPtr sprite =
        load("a.blk",
             CompBlksFile{ToGLInternalFormat(PF_ETC1), kAlpha8, {8, 8, 5, 4, 1, 2}, 0, std::string(96, 'x')}.Bytes());
    EXPECT_EQ(sprite->getTextureRect(), Rect(1, 2, 5, 4));
    ASSERT_EQ(sprite->getTexture()->getPixelsWide(), 16);
    EXPECT_EQ(std::ranges::count(onDevice(sprite->getTexture()->getSeparateAlphaTexture()).pixels, 'x'), 64);
}

} // namespace
} // namespace cocos2d
