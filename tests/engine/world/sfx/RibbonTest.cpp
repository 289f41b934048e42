#include "engine/world/sfx/ribbons/LeadingExFx.h"
#include "engine/world/sfx/ribbons/LeadingFx.h"
#include "engine/world/sfx/ribbons/PolyTubeExFx.h"
#include "engine/world/sfx/ribbons/PolyTubeFx.h"
#include "tests/engine/world/sfx/SfxTest.h"
#include "tests/support/TrackFile.h"
#include "tests/support/VectorMatchers.h"
#include "tests/support/heap/HeapCalls.h"
#include "tests/support/world/SfxPictureStage.h"

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Vector3;
using testing::HasSubstr;

class Ribbons : public SfxPictureStage {
protected:
    Ribbons() {
        // The first track is straight. The second one is shifted by 2 in its second half.
        rig.folder.Write("straight.trk",
                         TrackFile{.times = {0, 1000}, .segments = {{.positions = {{0, 0, 0}, {0, 0, 9}}}}}.Bytes());
        rig.folder.Write("aside.trk", TrackFile{.times = {0, 490, 510, 1000},
                                                .segments = {{.positions = {{}, {}, {0, 2, 0}, {0, 2, 0}}}}}
                                          .Bytes());
    }

    // By default the ribbon is white, alpha blended, and lives for 100 seconds.
    static SfxElement Ribbon(std::string kind, XmlAttributes fields, XmlAttributes usual, SfxElements children) {
        fields.merge(usual);
        fields.insert({{"Texture", "white.png"}, {"BlendMode", 0}, {"FxLifeSpan", 100.f}});
        return SfxRecord(std::move(kind), "ribbon", std::move(fields), std::move(children));
    }
    // Both kinds of ribbons run 16 units to the right, so if they start at kLeft, they fill the second row of letters.
    static SfxElement Beam(XmlAttributes fields = {}, SfxElements children = {}) {
        return Ribbon("Leading", fields,
                      {{"EndPos", Xyz(16, 0, 0)}, {"EndPosType", 1}, {"FaceCamera", true}, {"Width", 2.f}}, children);
    }
    // A single ribbon. Its length is a quarter of the track, which it follows in one second.
    static SfxElement Guided(XmlAttributes fields = {}, SfxElements children = {}) {
        return Ribbon("LeadingEx", fields,
                      {{"EndPos", Xyz(16, 0, 0)},
                       {"EndPosType", 1},
                       {"LeadingTrack", "straight.trk"},
                       {"PloyPerSecond", 0.01f},
                       {"EmitAtBegin", true},
                       {"PloyLifeStart", 1.f},
                       {"PloyLifeEnd", 1.f},
                       {"PloyMinLength", 0.25f},
                       {"PloyMaxLength", 0.25f},
                       {"PloyMinSize", 0.5f},
                       {"PloyMaxSize", 0.5f},
                       {"LeadingEndAngle", 0.f}},
                      children);
    }
    static SfxElement Trail(std::string kind, XmlAttributes fields = {}, SfxElements children = {}) {
        return Ribbon(kind, fields, {{"NodeLen", 1.f}, {"SectionLifespan", 10.f}}, children);
    }

    template <class Effect>
    static Effect &Sub(const SfxGroup &effect) {
        return dynamic_cast<Effect &>(*effect.GetSubSfxByName("ribbon"));
    }
    // Returns the vertices that were drawn in the last frame.
    template <class Effect>
    static std::vector<SfxVertex> VerticesOf(const SfxGroup &effect, size_t inQuad) {
        Effect &ribbon = Sub<Effect>(effect);
        std::vector<SfxVertex> vertices(ribbon.GetQuadCount() * inQuad);
        EXPECT_EQ(ribbon.FillVertices(std::as_writable_bytes(std::span(vertices)), 0), ribbon.GetQuadCount());
        return vertices;
    }
    // Moves the node to each position for one frame. Returns the second row of letters from each.
    std::string Visit(ISpaceNode &node, std::initializer_list<Vector3> positions) {
        std::string letters;
        for (const Vector3 &position : positions) node.SetPosition(position), letters = Letters();
        return letters.substr(9, 8);
    }
    // Moves the effect by 2 to the right in each frame.
    std::string Sweep(const SfxGroup &effect, int frames) {
        std::string row;
        while (frames-- > 0)
            row = Visit(*effect.GetSpaceNode(), {effect.GetSpaceNode()->GetPosition() + Vector3{2, 0, 0}});
        return row;
    }
    std::string Second(int frames = 1) { return Letters(frames).substr(9, 8); }

    static constexpr Vector3 kLeft = {-8, 1, 4};
};

TEST_F(Ribbons, AreVisibleFromAbove) {
    const XmlAttributes away = {{"EndPos", Xyz(0, 0, 6)}};
    const SfxElement guided =
        Guided({{"EndPos", Xyz(0, 0, 6)}, {"PloyMovement", 1}, {"PloyMinLength", 1.f}, {"PloyMaxLength", 1.f}});
    for (const SfxElement &record : {Beam(away), guided, Trail("PolyTube"), Trail("PolyTubeEx")}) {
        SCOPED_TRACE(SfxFile({}, {record}).Text());
        SfxGroup &effect = Play(Only(record), {0, -1, 2});
        for (float z = 2; z <= 8 && record.name.starts_with("PolyTube"); ++z)
            effect.GetSpaceNode()->SetPosition({0, -1, z}), Run();
        EXPECT_EQ(Run().At(64, 40), Rgb(kWhite));
        Remove(effect);
    }
}

// --- Beams

TEST_F(Ribbons, BeamsReachTheirEndPoint) {
    const struct {
        int32_t type;
        std::vector<float> end;
        const char *row;
    } cases[] = {{0, Xyz(4, 1, 4), "..wwww.."},
                 {0, Xyz(0, 0, 0), "........"},
                 {1, Xyz(4, 0, 0), "..ww...."},
                 {2, Xyz(16, 0, 0), "..wwwwww"}};
    for (const auto &[type, end, row] : cases) {
        SfxGroup &effect =
            Play(Only(WithTrack(Beam({{"EndPosType", type}, {"EndPos", end}, {"PosOffset", Xyz(4, 0, 0)}}),
                                {"TrackFixPoint"})),
                 kLeft);
        EXPECT_EQ(Second(), row) << type;
        Remove(effect);
    }
    Play(Only(Beam({}, {Tint("ColorFrame", kRed)})), kLeft).SetEndPos({6, 0, 0});
    EXPECT_EQ(Letters(), "........ rrr..... ........ ........");
}

TEST_F(Ribbons, BeamsHaveStripsTwistAndJitter) {
    const XmlAttributes fields = {{"FaceCamera", false}, {"PieceCount", 3},    {"SegCount", 1},      {"Width", 3.f},
                                  {"TexStyle", 1},       {"StartAngle", 90.f}, {"TwistAngle", 180.f}};
    SfxGroup &effect = Play(Only(Beam(fields)), kLeft);
    Run();
    const std::vector<SfxVertex> corners = VerticesOf<LeadingFx>(effect, 4);
    ASSERT_EQ(corners.size(), 24u);
    EXPECT_THAT(corners[0].position - kLeft, IsNear(Vector3{0, -1, 0}, 0.01f));
    EXPECT_THAT(corners[1].position - kLeft, IsNear(Vector3{8, 0, 3}, 0.01f));
    EXPECT_THAT(corners[5].position - kLeft, IsNear(Vector3{16, 1, 0}, 0.01f));
    EXPECT_THAT(corners[8].position - kLeft, IsNear(Vector3{0, -0.5f, 0.866f}, 0.01f));
    EXPECT_EQ(corners[5].uv, (math3d::Vector2{2, 1}));

    SfxGroup &jittering = Play(Only(Beam({{"SegCount", 1}, {"TorquePercent", 1.f}, {"TorqueInterval", 300.f}})), kLeft);
    std::string changes;
    for (float last = 0; changes.size() < 7;) {
        Run();
        const float y = VerticesOf<LeadingFx>(jittering, 4)[1].position.y;
        changes += std::exchange(last, y) != y ? 'x' : '-';
    }
    EXPECT_EQ(changes, "x--x--x");
}

TEST_F(Ribbons, BeamTexturesCanBeRotatedRepeatedAndScrolled) {
    std::string rows;
    for (int row = 0; row < 16; ++row) rows += row < 8 ? "rrrrrrrrgggggggg " : "bbbbbbbbwwwwwwww ";
    rig.WritePicture("sharp.png", rows.substr(0, rows.size() - 1));
    const struct {
        XmlAttributes fields;
        const char *row;
    } cases[] = {{{}, "rrrrgggg"},
                 {{{"TextureClockRotate", 1}}, "bbbbrrrr"},
                 {{{"TextureClockRotate", 2}}, "wwwwbbbb"},
                 {{{"TextureClockRotate", 7}}, "ggggwwww"},
                 {{{"TexStyle", 2}}, "rgrgrgrg"},
                 {{{"TexStyle", 1}, {"UVSpeed", 2.f}}, "ggrrrrgg"},
                 {{{"Texture", "frames.spr"}, {"SprSpeed", 5.f}}, "bbbbbbbb"}};
    for (auto [fields, row] : cases) {
        fields.insert({{"Texture", "sharp.png"}, {"Width", 6.f}});
        // The second row of letters shows one side of the beam.
        SfxGroup &effect = Play(Only(Beam(fields, {SfxCurve("LenUvScaleFrame", {{0, 12.5f}})})), {-8, 1.5f, 4});
        EXPECT_EQ(Second(), row);
        effect.Shutdown();
        effect.Restart();
        EXPECT_EQ(Second(), row);
        Remove(effect);
    }
}

TEST_F(Ribbons, BeamsFollowASocketAndHaveAnEndEffect) {
    SaveSfx(Only(Sprite({{"RenderBias", 1}}, {Tint("ColorFrame", kGreen)}), {{"EndLessPlay", true}}), "spark.sfx");
    ModelFile post = ModelFile::Of(Shape::Square(), Paint(kBlue));
    const std::vector<float> below = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, -2, 0, 1};
    post.sections = {{"Sockets", {{"Version", 4}}, {}, {{"Socket", {{"Name", "foot"}, {"MatrixToBone", below}}}}}};
    SfxGroup &effect = Play(Only(Beam({{"EndPosSfx", "spark.sfx"}})), kLeft);
    for (const bool destroys : {false, true}) {
        Model &model = Add(post, Cell(3));
        effect.AttachEndPos(&model, 0, true);
        EXPECT_EQ(Letters(), "...b.... wwwg.... ........ ........");
        model.GetSpaceNode()->SetPosition(Cell(5));
        EXPECT_EQ(Second(), "wwwwwg..");
        destroys ? SafeReleaseWithChildren(model) : void(scene->RemoveObject(&model));
        effect.SetEndPos({3, 0, 0});
        EXPECT_EQ(Second(), "wg......");
        if (!destroys) SafeReleaseWithChildren(model);
    }
    effect.Shutdown();
    EXPECT_EQ(Second(2), "........");
    effect.Restart();
    EXPECT_EQ(Second(), "wg......");
    effect.ResetForReuse();
    EXPECT_EQ(Second(), "wwwwwwwg");

    effect.AttachToBone(nullptr, 0, 1);
    EXPECT_THAT(TakeWarnings(), HasSubstr("sfx.attach_to_bone() failed!"));
}

TEST_F(Ribbons, BeamsConnectTwoBones) {
    ModelFile file = ModelFile::Of(Shape::Square(0.1f).Moved({0, 9, 0}));
    file.mesh.bones = {Bone::At("root", 255, {2, 0, 0}), Bone::At("hand", 0, {8, 0, 0})};
    Model &model = Add(file, kLeft);
    SfxGroup &effect = Play(Only(Beam()));
    scene->RemoveObject(&effect);
    model.GetSpaceNode()->AddChild(&effect, false)->SetPosition({12, 0, 0});
    effect.AttachToBone(nullptr, 0, 1);
    EXPECT_EQ(Second(), ".www....");
    effect.AttachToBone(nullptr, 0xFFFF, 1);
    EXPECT_EQ(Second(), "....ww..");
}

TEST_F(Ribbons, LogsTheReasonOfFailures) {
    SfxDataMgr::Instance().SetReplacement(SaveSfx({}));
    const struct {
        SfxElement record;
        const char *warning;
        int subEffects;
    } cases[] = {{Beam({{"PieceCount", -2}, {"SegCount", -3}}), "Failed to create Leading-fx", 0},
                 {Beam({{"Texture", ""}}), "LeadingFx's texture load failed", 1},
                 {Beam({{"EndPosSfx", "self.sfx"}}), "Sfx file self.sfx contains itself!", 1},
                 {Guided({{"Texture", ""}}), "LeadingExFx's texture load failed", 1},
                 {Guided({{"PloyPerSecond", 1e4f}, {"PloyLifeEnd", 1e30f}}), "cut to 1923 ribbons", 1},
                 {Trail("PolyTube", {{"Texture", ""}}), "polytube's texture load failed!", 0},
                 {Trail("PolyTube", {{"TrailLength", 1025.f}}), "ribbon too many node", 0},
                 {Trail("PolyTube", {{"NodeLen", 0.f}, {"TrailWidth", 0.f}}), "ribbon too many node", 0},
                 {Trail("PolyTube", {{"ColorStyle", 2}, {"SectionLifespan", 1e30f}}), "cut to 4096 colours", 1},
                 {Trail("PolyTubeEx", {{"SectionMaxLen", 0.f}}), "polytube ex max len error: self.sfx : ribbon", 1}};
    common::g_interfaces.resFileSystem->SetResourceCache(false);
    for (const auto &[record, warning, subEffects] : cases) {
        ISfxBase &effect = *world.CreateSfx(SaveSfx(Only(record), "self.sfx").c_str());
        scene->AddObject(&effect)->SetPosition(kLeft);
        Run(2);
        EXPECT_THAT(TakeWarnings(), HasSubstr(warning));
        EXPECT_EQ(effect.GetSubSfxCount(), subEffects) << warning;
        SafeReleaseWithChildren(effect);
        while (SfxFactory::Instance().DeleteReleased()) {
        }
    }
}

// --- Guided ribbons

TEST_F(Ribbons, GuidedRibbonsMoveFromStartToEnd) {
    SfxGroup &effect = Play(Only(Guided({{"SmoothShutdown", true}})), kLeft);
    EXPECT_EQ(Second(), "w.......");
    EXPECT_EQ(Second(3), "..ww....");
    effect.SetState(SfxState::ShuttingDown);
    EXPECT_EQ(Second(5), ".......w");
    EXPECT_EQ(StatesOf(effect), "2:2");
    EXPECT_EQ(Second(4), "........");
    EXPECT_EQ(StatesOf(effect), "3:3");
}

TEST_F(Ribbons, GuidedRibbonsFollowTheirTrackAndHaveColors) {
    const XmlAttributes laidOut = {{"PloyMovement", 1}, {"PloyMinLength", 1.f}, {"PloyMaxLength", 1.f}};
    const auto halves = SfxColorCurve("ColorFrame", {{0.49f, kRed}, {0.5f, kBlue}, {1, kBlue}});
    const struct {
        XmlAttributes fields;
        const char *letters; // a quad that faces the camera looks wider at the edge of such a wide view
    } cases[] = {
        {{{"LeadingTrack", "aside.trk"}}, "....rrrr rrrr...r ........ ........"},
        {{{"LeadingTrack", "aside.trk"}, {"LeadingStartAngle", 180.f}, {"LeadingEndAngle", 180.f}},
         "........ rrrr.... ....rrrr ........"},
        {{{"LeadingTrack", "aside.trk"}, {"TrackMinRepeat", 2}, {"TrackMaxRepeat", 2}},
         "..rr..rr rr..rr.r ........ ........"},
        {{{"ColorType", 2}}, "........ rrrrbbbb ........ ........"},
        {{{"LeadingTrack", ""}}, "........ ........ ........ ........"},
        {{{"PloyPerSecond", 0.f}}, "........ ........ ........ ........"},
    };
    for (auto [fields, letters] : cases) {
        fields.insert(laidOut.begin(), laidOut.end());
        SfxGroup &effect = Play(Only(Guided(fields, {halves})), kLeft);
        EXPECT_EQ(Letters(), letters);
        Remove(effect);
    }

    // Noise is constant over time, but a shake is not.
    for (const char *field : {"NoiseScale", "ShakeOffset"}) {
        XmlAttributes fields = {{field, 2.f}, {"NoiseDensity", 50.f}, {"ShakeSmooth", false}};
        fields.insert(laidOut.begin(), laidOut.end());
        SfxGroup &effect = Play(Only(Guided(fields)), kLeft);
        const Picture first = Run();
        EXPECT_NE(first.Letters(8, 4).substr(9, 8), "wwwwwwww");
        EXPECT_EQ(CountDifferences(first, Run()) > 0, field[0] == 'S');
        Remove(effect);
    }
}

TEST_F(Ribbons, GuidedRibbonsSpawnAtTheirRate) {
    SfxGroup &effect = Play(Only(Guided({{"PloyPerSecond", 4.f}, {"EmitAtBegin", false}})), kLeft);
    std::string counts;
    while (counts.size() < 7) Step(), counts += char('0' + Sub<LeadingExFx>(effect).GetRibbonCount());
    EXPECT_EQ(counts, "0112233");
    effect.Restart();
    EXPECT_EQ(Sub<LeadingExFx>(effect).GetRibbonCount(), 0u);
}

// --- Trails

class Trails : public Ribbons, public testing::WithParamInterface<const char *> {
protected:
    SfxGroup &Begin(XmlAttributes fields = {}, SfxElements children = {}) {
        return Play(Only(Trail(GetParam(), std::move(fields), std::move(children))), kLeft - Vector3{2, 0, 0});
    }
    // In the first frame, the trail only stores its position.
    SfxGroup &Lay(int letters, XmlAttributes fields = {}, SfxElements children = {}) {
        SfxGroup &effect = Begin(std::move(fields), std::move(children));
        Run();
        Sweep(effect, letters + 1);
        return effect;
    }
};
INSTANTIATE_TEST_SUITE_P(Kind, Trails, testing::Values("PolyTube", "PolyTubeEx"));

TEST_P(Trails, MarkThePathOfTheEffectAndExpire) {
    SfxGroup &effect = Lay(5, {{"SectionLifespan", 1.f}});
    EXPECT_EQ(Letters(), "........ wwwww... ........ ........");
    EXPECT_THAT(Second(4), testing::MatchesRegex(R"(\.\.\.?\.?w+\.\.\.)"));
    EXPECT_EQ(Second(4), "........");

    // There must be no streak from the old position.
    Sweep(effect, 2);
    scene->RemoveObject(&effect);
    scene->AddObject(&effect)->SetPosition(kLeft);
    EXPECT_EQ(Second(2), "........");
}

TEST_P(Trails, StayVisibleWhenTheEffectLeavesTheView) {
    SfxGroup &effect = Lay(3, {{"TrailLength", 20.f}});
    EXPECT_EQ(Visit(*effect.GetSpaceNode(), {{500, 1, 4}, {900, 1, 4}}), "wwwwwwww");
}

TEST_P(Trails, CanFollowTheirGroup) {
    for (const int32_t level : {0, 1}) {
        SfxGroup &effect = Play(Only(Trail(GetParam(), {{"ParentLevel", level}})), kLeft);
        EXPECT_EQ(Visit(NodeOf(effect, "ribbon"), {{-2, 0, 0}, {}, {2, 0, 0}, {4, 0, 0}}), "ww......");
        EXPECT_THAT(Visit(*effect.GetSpaceNode(), {kLeft + Vector3{6, 0, 0}}),
                    testing::MatchesRegex(level ? R"(\.\..ww\.{3})" : R"(w{5}\.{3})"));
        Remove(effect);
    }
}

TEST_P(Trails, MoveWithTheWind) {
    Play(Only(Trail(GetParam(), {{"WindStrength", Xyz(16, 0, 0)}})), {4, 1, 4});
    EXPECT_EQ(Second(4), "...www..");
}

TEST_P(Trails, ColorDependsOnAge) {
    Lay(7, {{"ColorStyle", 2}, {"SectionLifespan", 2.f}},
        {SfxColorCurve("ColorFrame", {{0.2f, kRed}, {0.21f, kBlue}, {1, kBlue}})});
    EXPECT_THAT(Second(), testing::MatchesRegex(R"(bbb.+r\.)"));
}

TEST_P(Trails, LookTheSameWhenBatched) {
    const std::string path =
        SaveSfx({{},
                 {Trail(GetParam(), {{"Texture", "corners.png"}, {"SectionLifespan", 1.f}, {"MidIntrpSum", 3}}),
                  Beam({{"SegCount", 700}, {"Width", 0.3f}, {"Texture", "corners.png"}})}});
    std::vector<ISpaceNode *> nodes;
    for (int i = 0; i < 3; ++i) nodes.push_back(scene->AddObject(world.CreateSfx(path.c_str())));
    auto circle = [&, angle = 0.f]() mutable {
        angle += 0.8f;
        for (size_t i = 0; i < nodes.size(); ++i)
            nodes[i]->SetPosition({5 * std::cos(angle), 0.4f * std::sin(angle) + 2.5f * float(i) - 2.5f, 4});
    };
    for (int frame = 0; frame < 24; ++frame) circle(), Run();
    const auto draw = [&] { return rig.Show([&] { world.Render(0); }); };
    const Picture merged = draw();
    EXPECT_EQ(GetDraws(), 3); // the third beam does not fit into the batch
    EXPECT_LT(merged.Count(0), 128u * 64 - 500);
    Merge(false);
    // Merging changes the order, so pixels differ where a beam and a trail cross.
    EXPECT_LT(CountDifferences(merged, draw()), 150u);
    EXPECT_EQ(GetDraws(), 6);
    rig.Show([&] {
        const size_t before = heapCalls;
        circle();
        world.Update(0);
        world.Render(0);
        EXPECT_EQ(heapCalls, before);
    });
}

TEST_F(Ribbons, TrailsFadeOnce) {
    for (const bool isTold : {false, true}) {
        SfxGroup &effect =
            Play(Only(Trail("PolyTube", {{"EarlierTime", 0.5f}, {"FxLifeSpan", isTold ? 100.f : 1.f}})), kLeft);
        Sweep(effect, 3);
        std::string quarters;
        for (int frame = 0; frame < 8; ++frame) {
            quarters += char('0' + ((Run().Argb(24, 24) & 255) + 32) / 64);
            if (isTold && frame == 0) effect.SetState(SfxState::ShuttingDown);
        }
        EXPECT_EQ(quarters, "43210000") << isTold;
        EXPECT_EQ(StatesOf(effect), "3:3");
        Remove(effect);
    }
}

TEST_F(Ribbons, TrailsAreSmoothAndLimitTheirLength) {
    SfxGroup &effect = Play(Only(Trail("PolyTube", {{"MidIntrpSum", 1}, {"Allignment", 1}, {"TrailLength", 10.f}})));
    ISpaceNode &node = *effect.GetSpaceNode();
    Visit(node, {{-4, 0, 4}, {0, 0, 4}, {0, 4, 4}});
    const std::vector<SfxVertex> corners = VerticesOf<PolyTubeFx>(effect, 6);
    ASSERT_EQ(corners.size(), 4 * 6u);
    EXPECT_THAT(corners[0].position, IsNear(Vector3{-4, 0, 4.5f}));
    EXPECT_LT(corners[2].position.y, -0.2f); // the smooth curve swings out before the bend
    EXPECT_THAT(corners[8].position, IsNear(Vector3{0, 0, 4.5f}));

    Visit(node, {{0, 4.2f, 4}, {0, 4.4f, 4}, {0, 4.6f, 4}});
    EXPECT_EQ(Sub<PolyTubeFx>(effect).GetQuadCount(), 6u);
    Visit(node, {{2, 4.6f, 4}, {4, 4.6f, 4}, {6, 4.6f, 4}});
    EXPECT_EQ(Sub<PolyTubeFx>(effect).GetQuadCount(), 8u);
}

TEST_F(Ribbons, VeryLongTrailsAreComplete) {
    SfxGroup &effect =
        Play(Only(Trail("PolyTube",
                        {{"NodeLen", 0.005f}, {"TrailLength", 5.f}, {"SectionLifespan", 1e3f}, {"FxLifeSpan", 1e3f}})),
             kLeft);
    effect.GetSpaceNode()->SetScale({4, 1, 1});
    for (int frame = 0; frame <= 1500; ++frame)
        effect.GetSpaceNode()->SetPosition(kLeft + Vector3{16.f * float(frame) / 1500, 0, 0}), Step();
    EXPECT_EQ(Second(), "wwwwwwww");
    EXPECT_EQ(Sub<PolyTubeFx>(effect).GetQuadCount(), 1500u);
}

TEST_F(Ribbons, InertiaTrailsAreSubdivided) {
    for (const auto &[length, quads] : {std::pair{5.f, 2u}, {7.f, 3u}, {2000.f, 500u}}) {
        SfxGroup &effect = Play(Only(Trail("PolyTubeEx")));
        Visit(*effect.GetSpaceNode(), {{-1, 0, 4}, {0, 0, 4}, {length, 0, 4}});
        EXPECT_EQ(Sub<PolyTubeExFx>(effect).GetQuadCount(), quads); // one of the quads belongs to the new head
        Remove(effect);
    }
    EXPECT_THAT(TakeWarnings(), HasSubstr("smooth_num too large"));

    SfxGroup &effect =
        Play(Only(Trail("PolyTubeEx", {{"InertiaInit", 1.f}, {"SpeedFalloff", 0.5f}, {"Alignment", 3}})));
    Visit(*effect.GetSpaceNode(), {{-8, 0, 4}, {-7, 0, 4}, {-6, 0, 4}, {-5, 0, 4}});
    effect.GetSpaceNode()->SetPosition({-3, 0, 4});
    Run(8);
    const SfxVertex before = VerticesOf<PolyTubeExFx>(effect, 6)[0];
    Run();
    const std::vector<SfxVertex> corners = VerticesOf<PolyTubeExFx>(effect, 6);
    EXPECT_NEAR((corners[0].position.x - before.position.x) / kFrame, 8, 0.01f);
    EXPECT_THAT(corners[1].position - corners[0].position, IsNear(Vector3{0, 1, 0})); // the trail is only on one side
    EXPECT_EQ(corners[0].position.y, 0);

    effect.SetState(SfxState::ShuttingDown);
    Step(8);
    EXPECT_EQ(StatesOf(effect), "2:2");
    Step(80);
    EXPECT_EQ(StatesOf(effect), "3:3");
}

TEST_F(Ribbons, InertiaTrailsShakeAtTheirFrequency) {
    for (const float frequency : {0.f, 2.f}) {
        SfxGroup &effect =
            Play(Only(Trail("PolyTubeEx", {{"ShakeFreq", frequency}}, {SfxCurve("DistFrame", {{0, 0.75f}})})), kLeft);
        Sweep(effect, 4);
        // Measured across the head, which has no age yet. The ribbon is 1 above the camera and 4 in front of it, and
        // tilted accordingly.
        const float upright = 4 / std::hypot(4.f, 1.f);
        const std::vector<SfxVertex> vertices = VerticesOf<PolyTubeExFx>(effect, 6);
        const float aside = (vertices.at(0).position.y + vertices.at(1).position.y) / 2 - kLeft.y;
        EXPECT_NEAR(aside, frequency == 0 ? 0 : 0.75f * upright * std::cos(2 * effect.GetCurTime() * frequency),
                    0.001f);
        Remove(effect);
    }
}

TEST_F(Ribbons, InertiaTrailsMoveOutwards) {
    SfxGroup &effect = Play(Only(Trail("PolyTubeEx", {{"Centrifuge", 8.f}, {"SpeedFalloff", 1.f}, {"Alignment", 3}})));
    Visit(*effect.GetSpaceNode(), {{-8, 0, 4}, {-7, 0, 4}, {-6, 0, 4}, {-5, 0, 4}});
    EXPECT_THAT(VerticesOf<PolyTubeExFx>(effect, 6).end()[-3].position, IsNear(Vector3{-7, 2, 4}));
}

} // namespace
} // namespace kivo::world
