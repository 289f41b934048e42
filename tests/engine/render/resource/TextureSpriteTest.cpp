#include "engine/rm/KVResource.h"
#include "tests/engine/render/resource/TextureFixture.h"
#include "tests/support/device/RecordingDevice.h"

namespace kivo::render {
namespace {

class TextureSpriteTest : public testing::Test {
protected:
    TextureSpriteTest() {
        mgr.Init();
        files.WritePicture("fx/a.png", "rgbw rgbw");
        files.WritePicture("fx/b.png", "rr rr");
    }
    ~TextureSpriteTest() override { mgr.ReleaseAll(); }

    TexturePtr Make(const std::string &text) {
        files.folder.Write("fx/s.spr", text);
        return mgr.CreateTexture("fx/s.spr");
    }

    tests::RecordingDevice device;
    TextureFiles files;
    TextureMgr &mgr = TextureMgr::Instance();
};

TEST_F(TextureSpriteTest, FramesAreRegionsOfAnImage) {
    TexturePtr sprite = Make("\xEF\xBB\xBF" // byte order mark that some editors write
                             "1 8 4\r\n4\r\n400\r\n\r\na.png 0 0 2 4\r\na.png\t2 0 4 4\r\n"
                             "some\\folder\\a.png 4 0 6\r\na.png 6 0 8 4");
    ASSERT_EQ(sprite->GetType(), TextureKind::Sprite);
    EXPECT_EQ(sprite->GetFrameCount(), 4);
    EXPECT_EQ(sprite->GetSize(), (TextureSize{2, 4}));
    EXPECT_TRUE(sprite->IsSingleTexture());
    TextureFrame frame;
    sprite->GetFrame(5, frame);
    EXPECT_EQ(frame.uv, (math3d::Rect{0.25f, 0, 0.5f, 1}));
    EXPECT_STREQ(frame.texture->GetName(), "fx\\a.png");
    sprite->GetFrame(2, frame);
    EXPECT_EQ(frame.uv, kWholeTexture) << "three numbers are no rectangle";

    const struct {
        float time, fraction, left, nextLeft;
    } cases[] = {{0, 0, 0, 0.25f},      {150, 0.5f, 0.25f, 0}, {350, 0.5f, 0.75f, 0},   {400, 1, 0.75f, 0},
                 {450, 0.5f, 0, 0.25f}, {-5, 0, 0, 0.25f},     {INFINITY, 0, 0, 0.25f}, {NAN, 0, 0, 0.25f}};
    for (const auto &[time, fraction, left, nextLeft] : cases) {
        EXPECT_NEAR(sprite->GetFrameAtTime(time, frame), fraction, 1e-4) << time;
        EXPECT_EQ(frame.uv.left, left) << time;
        sprite->GetNextFrameAtTime(time, frame);
        EXPECT_EQ(frame.uv.left, nextLeft) << time;
    }
}

TEST_F(TextureSpriteTest, SpritesOfOneFilePlayIndependently) {
    TexturePtr first = Make("1\n4\n400\na.png 0 0 1 2\na.png 1 0 2 2\na.png 2 0 3 2\na.png 3 0 4 2\n");
    const int opened = files.opened;
    TexturePtr second = mgr.CreateTexture("fx/s.spr");
    EXPECT_NE(second, first);
    EXPECT_EQ(files.opened, opened);
    second->SetCurFrame(2);
    second->SetCurFrame(4);
    mgr.UpdateFrame();
    EXPECT_EQ(first->GetCurFrame(), 0);
    EXPECT_EQ(second->GetCurFrame(), 2);
    TextureFrame frame;
    second->GetCurrentFrame(frame);
    EXPECT_EQ(frame.uv.left, 0.5f);
    EXPECT_EQ(second->GetDeviceTexture(), first->GetDeviceTexture());

    second->SetLoop(false);
    second->SetCurTime(400);
    EXPECT_TRUE(second->IsAtEnd());
    EXPECT_TRUE(second->HasJustEnded());
    second->AcknowledgeEnd();
    EXPECT_FALSE(second->HasJustEnded());
    EXPECT_TRUE(second->IsAtEnd());
    first.reset();
    second.reset();
    mgr.ReleaseUnused();
    EXPECT_TRUE(mgr.GetTextureNames().empty()) << "their pictures are gone with them";
}

TEST_F(TextureSpriteTest, ReportsLeaksThatShowNothing) {
    TexturePtr sprite = Make("1\n1\n100\na.png\n");
    ASSERT_TRUE(sprite->GetTextureBase()->EnsureLoaded());
    EXPECT_EQ(sprite->GetType(), TextureKind::Sprite);
    EXPECT_TRUE(sprite->GetDeviceTexture());
    mgr.ReleaseAll();
    EXPECT_TRUE(files.log.Has("TextureSpritefile: fx\\s.spr, id: , ref count is 1!"));
    EXPECT_TRUE(files.log.Has("TextureSpriteData file: fx\\s.spr,  ref count is 1!"));
    EXPECT_FALSE(sprite->GetDeviceTexture());
}

TEST_F(TextureSpriteTest, BrokenFilesAreRefused) {
    TexturePtr mixed = Make("1\n3\n300\na.png\nb.png\nnone.png\n");
    EXPECT_FALSE(mixed->IsSingleTexture());
    EXPECT_TRUE(files.log.Has("not support multi textrue spr: fx\\s.spr"));
    TextureFrame frame;
    mixed->GetFrame(1, frame);
    EXPECT_STREQ(frame.texture->GetName(), "fx\\b.png");
    mixed.reset();
    mgr.ReleaseUnused();

    for (const char *text :
         {"", "1\n2\n3\n", "1\n0\n100\na.png\n", "1\n65535\n100\na.png\n", "1\n-1\n100\na.png\n", "x y z"}) {
        files.log.Clear();
        EXPECT_EQ(Make(text)->GetType(), TextureKind::Lost) << text;
        EXPECT_TRUE(files.log.Has("Sprite texture file fx\\s.spr ")) << text;
    }
    TexturePtr itself = Make("1\n1\n0\ns.spr 0 0 0 0\n");
    EXPECT_EQ(itself->GetType(), TextureKind::Sprite);
    EXPECT_FALSE(itself->GetDeviceTexture());
    EXPECT_EQ(itself->GetFrameAtTime(100, frame), 0);
    EXPECT_FALSE(frame.texture);
    itself.reset();
    mgr.ReleaseUnused();
    Make("1\n1\n100\na.png 0 0 l 2\n");
    EXPECT_TRUE(files.log.Has("Sprite texture file fx\\s.spr: unexpected \"l 2\""));
}

} // namespace
} // namespace kivo::render
