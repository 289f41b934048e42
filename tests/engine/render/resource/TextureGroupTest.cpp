#include "engine/math3d/Matrix.h"
#include "engine/render/resource/TextureClip.h"
#include "engine/render/resource/TextureGroupMgr.h"
#include "engine/rm/KVResource.h"
#include "tests/engine/render/resource/TextureFixture.h"
#include "tests/support/device/RecordingDevice.h"
#include "tests/support/device/RecordingResources.h"

namespace kivo::render {
namespace {

using math3d::Rect;

class TextureGroupTest : public testing::Test {
protected:
    TextureGroupTest() {
        mgr.Init();
        files.WritePicture("ui/a.png", "rg bw");
    }
    ~TextureGroupTest() override { mgr.ReleaseAll(); }

    void WriteGroup(const std::string &textures, const std::string &clips) {
        files.folder.Write("ui/g.txg", "<x><TextureGroup Version='1,0,0,0'><Textures>" + textures +
                                           "</Textures><Clips>" + clips + "</Clips></TextureGroup></x>");
    }

    tests::RecordingDevice device;
    TextureFiles files;
    TextureMgr &mgr = TextureMgr::Instance();
};

TEST_F(TextureGroupTest, CyclicGroupsGetAReplacementTexture) {
    files.loader.SetResObjectCache(false);
    files.folder.Write("ui/s.spr", "1 2 2\n1\n100\ng.txg|c\n");
    for (const std::string name : {"g.txg|c", "s.spr"}) {
        WriteGroup("<t Name='a' Filename='" + name + "'/>", "<c Name='c' TexName='a' Size='1,1'/>");
        const TexturePtr clip = mgr.CreateTexture("ui/g.txg|c");
        ASSERT_TRUE(clip) << name;
        EXPECT_EQ(clip->GetDeviceTexture(), mgr.GetCheckerTexture()) << name;
    }
}

TEST_F(TextureGroupTest, CreatesClipsOfTextures) {
    files.WritePicture("root.png", "rrrr gggg");
    WriteGroup("<t Name='a' Filename='a.png' Size='512,512'/><t Name='b' Filename='root.png' ResRootBase='TRUE'/>"
               "<t Name='a' Filename='none.png'/><t Name='lost' Filename='none.png' Size='0,0'/>",
               "<c Name='half' TexName='a' Pos='256,0' Size='256,256'/><c Name='row' TexName='b' Pos='0,1' Size='4,1'/>"
               "<c Name='row' TexName='a'/><c Name='x' TexName='nobody'/><c Name='lost' TexName='lost' Size='32,32'/>"
               "<c Name='bare' TexName='a'/>");
    TextureGroup *group = TextureGroupMgr::Instance().LoadTextureGroup("ui/g.txg");
    ASSERT_TRUE(group);
    EXPECT_EQ(group->GetTextureCount(), 3);
    EXPECT_EQ(group->GetClipCount(), 4);
    EXPECT_EQ(group->GetTextureByName("b"), group->GetTextureAt(1));
    const std::pair<const char *, Rect> parts[] = {
        {"half", {0.5f, 0, 1, 0.5f}}, {"row", {0, 0.5f, 1, 1}}, {"lost", {0, 0, 0.5f, 0.5f}}, {"bare", {0, 0, 0, 0}}};
    for (int32_t i = 0; i < 4; ++i) {
        ASSERT_TRUE(group->GetClipAt(i));
        EXPECT_EQ(group->GetClipAt(i), group->GetClipByName(parts[i].first));
        EXPECT_EQ(group->GetClipAt(i)->GetUVRect(), parts[i].second) << parts[i].first;
    }
    EXPECT_EQ(group->GetClipAt(1)->GetSize(), (TextureSize{4, 1}));
    EXPECT_STREQ(group->GetClipAt(1)->GetName(), "ui\\g.txg|row");
    EXPECT_FALSE(group->GetClipAt(4) || group->GetClipAt(-1) || group->GetClipByName("x") || group->GetTextureAt(3));
    for (const char *line :
         {"[TextureGroup ui\\g.txg] TextureName a duplicated!", "[TextureGroup ui\\g.txg] ClipName row is duplicated!",
          "[TextureGroup ui\\g.txg Clip x] TexName nobody is not found!"})
        EXPECT_TRUE(files.log.Has(line)) << line;
    group->Release();
}

TEST_F(TextureGroupTest, AClipKeepsItsGroupLoaded) {
    WriteGroup("<t Name='a' Filename='a.png'/>", "<c Name='c' TexName='a' Size='1,2'/>");
    TexturePtr clip = mgr.CreateTexture("ui/g.txg|c");
    ASSERT_TRUE(clip);
    EXPECT_EQ(clip->GetSize(), (TextureSize{1, 2}));
    const int opened = files.opened;
    TexturePtr again = mgr.CreateTexture("ui/g.txg|c");
    EXPECT_EQ(again, clip);
    EXPECT_EQ(files.opened, opened);
    EXPECT_FALSE(mgr.CreateTexture("ui/g.txg|none"));
    again.reset();
    mgr.ReleaseUnused();
    EXPECT_TRUE(clip->HasDeviceTexture());
    clip.reset(); // this also releases the group
    mgr.ReleaseUnused();
    EXPECT_TRUE(mgr.GetTextureNames().empty());

    files.folder.Write("ui/broken.txg", "<x><");
    EXPECT_FALSE(mgr.CreateTexture("ui/broken.txg|c"));
    EXPECT_FALSE(mgr.CreateTexture("none.txg|c"));
    EXPECT_FALSE(mgr.CreateTexture("..\\none.txg|c"));
    EXPECT_TRUE(files.log.Has("TextureGroup ui\\broken.txg parse error!"));
    EXPECT_TRUE(files.log.Has("TextureGroup none.txg is not found!"));
}

TEST_F(TextureGroupTest, WritesToAClipAffectItsRegion) {
    TexturePtr whole = mgr.CreateEmptyTexture("", {.width = 8, .height = 4, .usage = TextureUsage::Plain});
    TexturePtr clip = TextureClip::Create(Hold(whole.get()), {0.5f, 0.25f, 1, 1});
    const auto &impl = static_cast<tests::RecordingTexture &>(whole->GetDeviceTexture()->GetImpl());
    const math3d::IntRect corner{3, 2, 4, 3}, outside{3, 2, 5, 3};
    LockedPixels pixels;
    for (const math3d::IntRect *part : {static_cast<const math3d::IntRect *>(nullptr), &corner}) {
        ASSERT_TRUE(clip->Lock(pixels, false, 0, 0, part));
        clip->Unlock(0, 0);
    }
    EXPECT_FALSE(clip->Lock(pixels, false, 0, 0, &outside));
    EXPECT_THAT(impl.writes, testing::ElementsAre("2D level 0 at 4,1: 4x3", "2D level 0 at 7,3: 1x1"));

    math3d::Matrix transform;
    transform.SetIdentity();
    clip->ApplyUVTransform(transform);
    float u = 0.5f, v = 1;
    clip->TransformUV(u, v);
    EXPECT_EQ(u, 0.5f * transform.m[0][0] + transform.m[2][0]);
    EXPECT_EQ(u, 0.75f);
    EXPECT_EQ(v, 1 * transform.m[1][1] + transform.m[2][1]);
}

} // namespace
} // namespace kivo::render
