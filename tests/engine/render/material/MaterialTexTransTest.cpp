/*
 * Checks how a texture stage of a material turns its XML attributes into a 2D matrix, both at rest
 * and while time passes. A test loads a material through the fixture, plays some milliseconds and
 * maps a texture point through the matrix. In the results, offsets and movement are subtracted
 * from U but added to V. Movement comes from speeds or from a curve file, and the last test checks
 * which materials a frame updates at all.
 */
#include "tests/engine/render/material/MaterialFixture.h"

#include <numbers>

namespace kivo::render {
namespace {

using tests::XmlAttributes;

// Stage and Curve return a reference into the material held here. The next call of either one
// replaces that material, so an earlier reference must not be used afterwards.
struct MaterialTexTransTest : testing::Test, MaterialWorld {
    IMaterialTexTrans &Stage(const XmlAttributes &attributes) {
        material = Load(MaterialFile{.technique = kPlain, .stages = {{0, attributes}}}.Text());
        return *material->GetTexTrans(0);
    }
    // A curve from (0, 0) to (1, -2) in one second.
    IMaterialTexTrans &Curve(const std::string &mode, XmlAttributes more = {}) {
        // The curve named other has no keys and comes first, so c has to be found by its name. The
        // mode of the second key shapes the way towards it; inQuad on the first key must have no
        // effect.
        files.folder.Write(mode + ".xml", "<curves><curve name='other' dim='2'/><curve name='c' dim='2'>"
                                          "<key time='0' value='0,0,' mode='inQuad'/>"
                                          "<key time='1' value='1,-2,' lh='0,1,0,-2,' mode='" +
                                              mode + "'/></curve></curves>");
        more.insert(
            {{"USpeed", 1.f}, {"VSpeed", 1.f}, {"UVOffsetCurvePath", mode + ".xml"}, {"UVOffsetCurveName", "c"}});
        return Stage(MaterialFile::Scroll(1000, more));
    }
    // Multiplies the row vector (u, v, 1) by the matrix, so the third row holds the shift.
    static Floats Map(IMaterialTexTrans &transform, float u, float v) {
        const auto &m = transform.GetMatrix().m;
        return {u * m[0][0] + v * m[1][0] + m[2][0], u * m[0][1] + v * m[1][1] + m[2][1]};
    }
    static auto Near(float u, float v) { return testing::Pointwise(testing::FloatNear(1e-4f), Floats{u, v}); }

    MaterialMgr::Ptr material;
};

TEST_F(MaterialTexTransTest, TransformsTextureCoordinates) {
    constexpr float quarter = std::numbers::pi_v<float> / 2;
    // Scaling comes after offset and rotation, around a centre of 0.5, 0.5 by default. An
    // unreadable centre leaves that default: (1 - 0.25 - 0.5) * 4 + 0.5 = 1.5. Around 0, 0 the
    // quarter turn takes (1, 0.5) to (0.5, -1), which the scales make (1, -3).
    const struct {
        XmlAttributes stage;
        float u, v; // result for (1, 0.5)
    } cases[] = {
        {{{"UOffset", 0.25f}, {"VOffset", 0.25f}}, 0.75f, 0.75f},
        {{{"RotateAngle", quarter}}, 0.5f, 0},
        {{{"RotateAngle", quarter}, {"RotateCenter", "0,0"}, {"UScale", 2.f}, {"VScale", 3.f}}, 1, -3},
        {{{"UScale", 4.f}, {"UOffset", 0.25f}, {"RotateCenter", "no comma"}}, 1.5f, 0.5f},
        {{{"MirrorRepeat", 1}, {"UOffset", 0.25f}}, 1.5f, 0.5f},
        {{{"MirrorRepeat", 2}}, 1, 2},
    };
    for (const auto &[stage, u, v] : cases)
        EXPECT_THAT(Map(Stage(MaterialFile::Placement(stage)), 1, 0.5f), Near(u, v));

    // This is still the material of the last case, where MirrorRepeat 2 affects V alone.
    IMaterialTexTrans &mirrored = *material->GetTexTrans(0);
    EXPECT_EQ(mirrored.GetUAddressMode(), TexAddressMode::Wrap);
    EXPECT_EQ(mirrored.GetVAddressMode(), TexAddressMode::Mirror);
    // A speed on U ends the mirroring of V too.
    mirrored.SetUSpeed(1);
    EXPECT_EQ(mirrored.GetVAddressMode(), TexAddressMode::Wrap);
    EXPECT_FALSE(Stage(MaterialFile::Placement()).HasTransform());
}

TEST_F(MaterialTexTransTest, ScrollsAndRotatesOverTime) {
    // A looping scroll starts again after its time, so 1200 ms gives 0.2, and without the loop it
    // stays at 1. An end offset holds the movement: 0.5 becomes 0.3. A time of 0 acts like 100 ms:
    // 0.1 * 500 / 100 = 0.5. The rotation reaches pi after 1000 ms, and half a turn around the
    // centre takes (0, 0) to (1, 1).
    const struct {
        XmlAttributes stage;
        int time;
        float u, v; // result for (0, 0)
    } cases[] = {
        {MaterialFile::Scroll(1000, {{"USpeed", 1.f}, {"VSpeed", -0.5f}, {"UOffset", 0.125f}}), 500, -0.625f, -0.25f},
        {MaterialFile::Scroll(1000, {{"USpeed", 1.f}}), 1200, -0.2f, 0},
        {MaterialFile::Scroll(1000, {{"USpeed", 1.f}, {"ULoop", false}}), 1200, -1, 0},
        {MaterialFile::Scroll(1000, {{"USpeed", 1.f}, {"UEndOffset", 0.3f}}), 500, -0.3f, 0},
        {MaterialFile::Scroll(1000, {{"USpeed", 1.f}, {"UAutoPlay", false}}), 500, 0, 0},
        {MaterialFile::Scroll(0, {{"VSpeed", 0.1f}}), 500, 0, 0.5f},
        {{{"TextureAnim", true}, {"USpeed", 0.001f}}, 300, -0.3f, 0}, // without UTime, speeds are per millisecond
        {MaterialFile::Scroll(1000, {{"RotateSpeed", "0.00314159265"}}), 1000, 1, 1},
    };
    for (const auto &[stage, time, u, v] : cases) {
        IMaterialTexTrans &transform = Stage(stage);
        Play(time);
        EXPECT_THAT(Map(transform, 0, 0), Near(u, v)) << &stage - &cases->stage;
    }
    // Without UTime the getter returns the distance for 100 ms: 0.5 * 100.
    EXPECT_EQ(Stage({{"TextureAnim", true}, {"USpeed", 0.5f}}).GetUSpeed(), 50);
}

TEST_F(MaterialTexTransTest, ALongLoadingFrameDoesNotSlowTheAnimation) {
    // The material loads during a frame of 5000 ms but then plays in frames of 10 ms. The position
    // must show the 100 ms played.
    FrameTimeControl::Instance().SetFixedFrameTime(5000);
    IMaterialTexTrans &transform = Stage(MaterialFile::Scroll(1000, {{"USpeed", 1.f}}));
    FrameTimeControl::Instance().SetFixedFrameTime(10);
    Play(100);
    EXPECT_EQ(transform.GetUPosition(), 100);
}

TEST_F(MaterialTexTransTest, PlaysStopsAndSeeks) {
    IMaterialTexTrans &transform = Stage(MaterialFile::Scroll(1000, {{"USpeed", 1.f}, {"UEndOffset", 5.f}}));
    Play(100);
    transform.StopU();
    Play(100);
    // After a stop, PlayU goes on from 100, and the 100 ms played while stopped do not count.
    // Called while U is playing, as below, it starts again from 0.
    transform.PlayU();
    Play(100);
    EXPECT_EQ(transform.GetUPosition(), 200);
    transform.PlayU();
    EXPECT_THAT(Map(transform, 0, 0), Near(0, 0));

    // A position can be set only once looping is off. Even then it must be a number within the
    // 1000 ms of the scroll, and V, which got no speed here, refuses it.
    EXPECT_FALSE(transform.SetUPosition(400));
    transform.SetULoop(false), transform.SetVLoop(false);
    EXPECT_FALSE(transform.SetUPosition(1001) || transform.SetUPosition(NAN) || transform.SetVPosition(400));
    EXPECT_TRUE(transform.SetUPosition(400));
    EXPECT_THAT(Map(transform, 0, 0), Near(-0.4f, 0));
    // Turning the loop on drops the end offset of 5; FLT_MAX stands for no limit.
    transform.SetULoop(true);
    EXPECT_EQ(transform.GetUEndOffset(), FLT_MAX);
}

TEST_F(MaterialTexTransTest, CurvesSupportAllEasingModes) {
    // The index in this list is the number passed to GetEaseFunction, so the order matters: linear
    // is 0, inQuad 1, outQuad 2, and 1 + 10 * 4 makes 41.
    std::vector<std::string> modes = {"linear"};
    for (const char *kind : {"Quad", "Cubic", "Quart", "Quint", "Sine", "Expo", "Circ", "Elastic", "Back", "Bounce"})
        for (const char *form : {"in", "out", "inOut", "outIn"}) modes.push_back(form + std::string(kind));
    for (int mode = 0; mode < 41; ++mode) {
        IMaterialTexTrans &transform = Curve(modes[size_t(mode)], {{"VOffset", 0.5f}});
        Play(300);
        const auto ease = curve::GetEaseFunction(mode);
        EXPECT_THAT(Map(transform, 0, 0), Near(-float(ease(0.3, 0, 1, 1)), 0.5f + float(ease(0.3, 0, -2, 1))))
            << modes[size_t(mode)];
    }
    IMaterialTexTrans &bezier = Curve("");
    Play(250);
    // With control values 0, 0, 1, 1 a cubic Bezier gives 3 * 0.25² - 2 * 0.25³ = 0.15625, and V
    // is -2 times that.
    EXPECT_THAT(Map(bezier, 0, 0), Near(-0.15625f, -0.3125f));
}

TEST_F(MaterialTexTransTest, CurvesWrapAtTheirEndOffset) {
    // At 800 ms the curve is at (0.8, -1.6). The remainder for 0.3 keeps its sign: 0.2 and -0.1.
    // The sign of the end offset does not matter, and 0 means no wrapping.
    for (const auto &[end, u, v] :
         {std::tuple{"0.3", 0.2f, -0.1f}, {"-0.3", 0.2f, -0.1f}, {"0", 0.8f, -1.6f}, {"1e-30", 0, 0}}) {
        IMaterialTexTrans &transform = Curve("linear", {{"UEndOffset", end}, {"VEndOffset", end}});
        Play(800);
        EXPECT_THAT(Map(transform, 0, 0), Near(-u, v)) << end;
    }
}

TEST_F(MaterialTexTransTest, AnInvalidCurveFileKeepsTheOldCurve) {
    IMaterialTexTrans &transform = Curve("linear");
    files.folder.Write("broken.xml", "<curves><curve");
    Play(500);
    for (const std::string name : {"missing.xml", "broken.xml"}) {
        transform.SetUVOffsetCurvePath(name.c_str());
        EXPECT_TRUE(files.log.Has("UV animation keyframe file(" + name + ") open failed."));
        EXPECT_THAT(Map(transform, 0, 0), Near(-0.5f, -1));
    }
    files.folder.Write("long.xml", "<curves><curve name='' dim='1'><key time='1'/><key time='4'/></curve></curves>");
    transform.SetUVOffsetCurvePath("long.xml");
    // The period follows the keys: from second 1 to second 4.
    EXPECT_EQ(transform.GetVTime(), 3000);
    transform.SetUVOffsetCurvePath("linear.xml"); // it has no curve without a name
    // Without a curve the speeds of 1 apply again, but the period of 3000 ms stays, so 500 ms move
    // both axes by a sixth.
    EXPECT_THAT(Map(transform, 0, 0), Near(-0.5f / 3, 0.5f / 3));
}

TEST_F(MaterialTexTransTest, UpdatesOnlyAnimatedMaterials) {
    std::vector<MaterialMgr::Ptr> all;
    for (int i = 0; i < 5; ++i) {
        all.push_back(materials.CreateMaterialFromTechnique(*Technique(kPlain)));
        all.back()->EnableTexTrans(true);
        all.back()->SetTexTransUVOffset(7, 0.5f, 0);
        all.back()->SetTexTransRotateSpeed(7, 0.01f);
    }
    all[0]->EnableTexTrans(false);
    all[1]->SetTexTransRotateSpeed(7, 0);
    all[2] = materials.CloneMaterial(*all[4]);
    // Clears the marks left by the setup, so that the check below sees just what Play changed. The
    // clone in slot 2 must be animated like its source.
    for (const auto &one : all) one->TakeChanged();
    Play(10);
    for (size_t i = 0; i < all.size(); ++i) EXPECT_EQ(all[i]->TakeChanged(), i >= 2) << i;
    EXPECT_EQ(all[0]->GetActiveTexTrans(7), nullptr);
    EXPECT_EQ(all[0]->GetTexTrans(8), nullptr);
}

} // namespace
} // namespace kivo::render
