// Reads effect documents into records.

#include "engine/utils/xml/Diagnostics.h"
#include "engine/world/sfx/data/ControlFxData.h"
#include "engine/world/sfx/data/ForceFxData.h"
#include "engine/world/sfx/data/GpuParticleSfxData.h"
#include "engine/world/sfx/data/ModelFxData.h"
#include "engine/world/sfx/data/ParticleFxData.h"
#include "engine/world/sfx/data/RibbonFxData.h"
#include "engine/world/sfx/data/SpriteFxData.h"
#include "tests/engine/world/sfx/SfxTest.h"
#include "tests/support/TrackFile.h"

#include <numbers>

namespace kivo::tests {
namespace {

using namespace world;
using math3d::Vector2;
using math3d::Vector3;
using testing::ElementsAre;
using testing::FloatNear;
using testing::HasSubstr;

// Files give angles in degrees and the records hold radians, so the expectations below are written
// in degrees and converted here.
constexpr float kDegree = std::numbers::pi_v<float> / 180;
auto IsDegrees(float angle) { return FloatNear(angle * kDegree, 1e-4f); }

class SfxRecords : public SfxStage {
protected:
    // Supplies the resources that the records refer to: a single picture, a sheet with two frames
    // that lasts 800 ms, and a model.
    SfxRecords() {
        rig.WritePicture("plain.png", "rgbw");
        rig.folder.Write("sheet.spr", "1\n2\n800\nplain.png 0 0 1 1\nplain.png 1 0 2 1\n");
        Save("box", ModelFile::Of(Shape::Square()));
        SfxDataMgr::Instance().SetReplacement("nothing.sfx");
    }

    // The returned reference stays valid until the test ends, because the tree is kept in a list
    // of pointers: growing the list moves the pointers but not the records. The document, however,
    // is overwritten by the next call, so its diagnostics have to be checked before that.
    const FxGroupData &Parse(const std::string &bytes) {
        EXPECT_TRUE(document.LoadFromMemory(bytes));
        return *trees.emplace_back(FxGroupData::LoadFile(document, {}));
    }
    // Returns the only record of a file.
    template <class Record = SfxBaseData>
    const Record &Read(const std::string &text) {
        // The element needs a root around it, whose own name does not matter. If the record was
        // dropped, at() throws, and if it has another type, the cast to a reference throws, so a
        // wrong result ends the test instead of being used.
        return dynamic_cast<const Record &>(*Parse("<Any>" + text + "</Any>").children.at(0));
    }
    template <class Track>
    const Track &ReadTrack(int type, const std::string &text) {
        // Requires that a track was read; std::get then throws if the number has selected another
        // kind of track. Tests that expect no track use Read directly.
        return std::get<Track>(*Read("<Dummy TrackType='" + std::to_string(type) + "'>" + text + "</Dummy>").track);
    }
    // The name comes from the number of corners, such as shape4.trk, so a second outline with as
    // many corners would overwrite the first. The keys are 1000 apart.
    void SaveOutline(std::vector<Vector3> corners) {
        TrackFile file = {.segments = {{.positions = corners}}};
        for (size_t i = 0; i < corners.size(); ++i) file.times.push_back(float(1000 * i));
        rig.folder.Write("shape" + std::to_string(corners.size()) + ".trk", file.Bytes());
    }

    std::vector<std::unique_ptr<FxGroupData>> trees;
    utils::XmlDoc document; // the last one that was read
};

TEST_F(SfxRecords, AllTypesAreReadFromTextAndBinary) {
    SfxFile file;
    const XmlAttributes fields = {{"ModelName", "box.gim"}, {"SfxName", SaveSfx({})}, {"PosOffset", Xyz(1, 2, 3)}};
    for (const char *element : kSfxElements) {
        // The position in the list of elements doubles as the expected type number. After each
        // proper element comes one that is no effect, and it must vanish without shifting the
        // records that follow.
        file.root.children.push_back(SfxRecord(element, element, fields));
        file.root.children.push_back({"NoKind"});
    }
    for (const std::string &bytes : {file.Text(), file.Binary()}) {
        const FxGroupData &root = Parse(bytes);
        ASSERT_EQ(root.children.size(), size_t(kSfxTypeCount));
        std::vector<int> controls;
        for (int kind = 0; const auto &record : root.children) {
            EXPECT_EQ(record->GetKind(), SfxType(kind));
            EXPECT_STREQ(record->name.c_str(), kSfxElements[kind]);
            EXPECT_EQ(record->posOffset, (Vector3{1, 2, 3}));
            if (record->IsControl()) controls.push_back(kind);
            ++kind;
        }
        EXPECT_THAT(controls, ElementsAre(16, 17, 18, 19, 21));
    }
    TakeWarnings(); // some kinds are invisible without their curves, and log a warning
}

// A wrong value is reported and leaves the default in place, so a group with several bad fields
// can still be used. Upper case TRUE is accepted, whereas 0 is not a valid boolean. A lifetime of
// nan becomes 0 without a report. Loop ends up false next to EndLessPlay, although the text sets
// both. Names are cut to 39 characters.
TEST_F(SfxRecords, MalformedFieldsKeepTheirDefault) {
    const auto &group =
        Read<FxGroupData>("<FxGroup Mode2d='TRUE' CanMergeRender='0' FxLifeSpan='nan' FxStartTime='1e99' "
                          "PosOffset='1,2' RenderOrder='x' Loop='true' EndLessPlay='true' Name='" +
                          std::string(50, 'n') + "'/>");
    EXPECT_THAT(xml::GetDiagnostics(document),
                ElementsAre("FxGroup.CanMergeRender cannot be \"0\"", "FxGroup.FxStartTime cannot be \"1e99\"",
                            "FxGroup.PosOffset cannot be \"1,2\": it needs 3 numbers",
                            "FxGroup.RenderOrder cannot be \"x\""));
    EXPECT_TRUE(group.mode2d && group.canMergeRender && group.endLessPlay && !group.loop);
    EXPECT_EQ(std::tuple(group.lifeSpan, group.startTime, group.renderOrder, group.displayPercent),
              std::tuple(0, 0, 0, 1));
    EXPECT_EQ(group.posOffset, Vector3());
    EXPECT_EQ(group.name.Length(), 39);
    EXPECT_STREQ(Read("<Dummy/>").name.c_str(), "Unknown");
}

TEST_F(SfxRecords, CurvesSortTheirKeysOrUseTheDefault) {
    const auto &light = Read<LightingFxData>(R"(<LightingFx Att1='7'>
        <Intensity ChangeType='3'><a Time='1' Value='5'/><b/><c Time='1' Value='9'/></Intensity>
        <LightAmbient><Frame Value='128,255,0,0'/></LightAmbient><LightRange/></LightingFx>)");
    // Two keys share time 1; past them, the value of the first one holds.
    EXPECT_EQ(light.intensity.Sample(1.5f), 5);
    EXPECT_EQ(light.lightAmbient.Sample(0), 0x80FF0000);
    // An absent curve and an empty one differ: the missing LightColor gets its default, but the
    // empty LightRange has no keys at all. Without the element, LightRange yields 200, as the
    // second record shows.
    EXPECT_EQ(light.lightColor.Sample(0), 0xFF888888);
    EXPECT_EQ(light.lightRange.GetKeyCount(), 0);
    // Att1 alone replaces the middle number of the default. If the combined attribute exists too,
    // it wins.
    EXPECT_EQ(light.attenuation, (Vector3{1, 7, 0}));
    const auto &other = Read<LightingFxData>("<LightingFx Att1='7' Attenuation='1,0,0.5'/>");
    EXPECT_EQ(other.attenuation, (Vector3{1, 0, 0.5f}));
    EXPECT_EQ(other.lightRange.Sample(0), 200);

    const auto &gpu =
        Read<GpuParticleSfxData>("<GpuParticle MagnetStrength='4' OrbitorStrength='4'><OrbitorStrength><k "
                                 "Value='6'/></OrbitorStrength></GpuParticle>");
    // An attribute serves as a constant curve, a child element with keys takes precedence over the
    // attribute, and without either the value is 1.
    EXPECT_EQ(
        std::tuple(gpu.magnetStrength.Sample(0), gpu.orbitorStrength.Sample(0), gpu.vectorFieldStrength.Sample(0)),
        std::tuple(4, 6, 1));
}

// The number decides which element is looked up. The fourth number of Forward is a roll in
// degrees. An empty RadiusFrame falls back to the plain Radius. With YZCopyFromX the z axis takes
// the curve of x, even if it has its own element. CycleType overrides the older trkLoop.
TEST_F(SfxRecords, TheTrackTypeSelectsTheTrack) {
    EXPECT_THAT(ReadTrack<SfxTrackDirectionData>(0, "<TrackFixPoint Forward='0,1,0,90'/>").roll, IsDegrees(90));
    EXPECT_EQ(ReadTrack<SfxTrackDirectionData>(0, "<TrackFixPoint Forward='0,1,0'/>").forward, (Vector3{0, 1, 0}));
    EXPECT_EQ(ReadTrack<SfxTrackLineData>(1, "<TrackLine/>").cycleType, PlayMode::PingPong);
    EXPECT_EQ(ReadTrack<SfxTrackCircleData>(2, "<TrackCircle Radius='3'><RadiusFrame/></TrackCircle>").radius.Sample(0),
              3);
    EXPECT_EQ(ReadTrack<SfxTrackRotateData>(3, "<TrackRotate EndAngle='5'/>").endAngle, 360);
    EXPECT_EQ(ReadTrack<SfxTrackScaleData>(4, "<TrackScale YZCopyFromX='true'><XScale><k Value='2'/></XScale>"
                                              "<ZScale><k/></ZScale></TrackScale>")
                  .zScale.Sample(0),
              2);
    EXPECT_EQ(ReadTrack<SfxTrackSampleData>(5, "<TrackSampled trkLoop='false'/>").cycleType, PlayMode::Once);
    EXPECT_EQ(ReadTrack<SfxTrackSampleData>(5, "<TrackSampled trkLoop='false' CycleType='1'/>").cycleType,
              PlayMode::PingPong);
    // Neither an unknown number nor one that belongs to another element gives a track.
    for (const char *type : {"7", "-1", "2"})
        EXPECT_FALSE(Read(std::string("<Dummy TrackType='") + type + "'><TrackLine/></Dummy>").track) << type;
    // The billboard type takes effect just for a group that has a child element.
    EXPECT_EQ(Read("<FxGroup BillboardType='2'/>").billboardType, 0);
    EXPECT_EQ(Read("<FxGroup BillboardType='2'><x/></FxGroup>").billboardType, 2);
}

TEST_F(SfxRecords, EmittersConvertTheirFields) {
    const auto &old = Read<ParticlePolyFxData>(
        "<ParticleSystem FxLifeSpan='5' EmissionLifeSpan='2' PreEmitTime='7.5' AccelForward='0,0,0' PlaneDir='3,0,4' "
        "MinOrigDegree='10' MaxOrigDegree='30' MaxEndDegree='90' Texture='sheet.spr' MinSpriteLifespan='0' "
        "MaxSpriteLifespan='2' IsSprBlend='true' SoftSprite='true' TextureFlip='true' TextureClockRotate='3' "
        "DirType='2' "
        "HWRatio='4' EmissionType='7' SelBindBonesIdx='3, 12;7 65537'/>");
    // The shorter of the two lifetimes applies, 2 instead of 5. A minimum sprite lifetime of 0 is
    // replaced by the duration of the sheet, 800 ms.
    EXPECT_EQ(std::tuple(old.lifeSpan, old.preEmitTime, old.minSpriteLifespan, old.maxSpriteLifespan),
              std::tuple(2, 3, 0.8f, 2));
    // A direction of zero length cannot be normalised and becomes the y axis. The vector 3,0,4 has
    // length 5 and becomes 0.6,0,0.8.
    EXPECT_EQ(old.accelForward, (Vector3{0, 1, 0}));
    EXPECT_THAT(old.planeDir, IsNear({0.6f, 0, 0.8f}));
    // A range is stored as its middle and half its width: 10 to 30 becomes 20 and 10. The end
    // angles run from 0 to 90, so their middle is 45; less the 20 of the start that leaves a spin
    // of 25, with 45 to either side.
    EXPECT_THAT(
        (std::array{old.origRotation, old.origRotationRandom, old.spin, old.spinRandom, old.textureClockRotate}),
        ElementsAre(IsDegrees(20), IsDegrees(10), IsDegrees(25), IsDegrees(45), IsDegrees(-90)));
    EXPECT_EQ(std::tuple(old.isSprBlend, old.softSprite, old.sprWorkMode, old.sizeRatio.Sample(0)),
              std::tuple(true, false, 0u, 4));
    // Commas, semicolons and spaces all separate the numbers. They are kept in 16 bits, so 65537
    // turns into 1.
    EXPECT_THAT(old.bindBones, ElementsAre(3, 12, 7, 1));

    const auto &plain = Read<ParticlePolyFxData>(
        "<ParticleSystem FxLifeSpan='1' EmissionLifeSpan='2' OrigDegree='45' MaxEndDegree='90' Texture='plain.png' "
        "IsSprBlend='true' TextureFlip='true' TextureClockRotate='3' HWRatio='FloatKeyFrame' ScaleStyle='1'>"
        "<SpriteHeightFrame><k Value='6'/></SpriteHeightFrame></ParticleSystem>");
    // MaxEndDegree does not cause a spin here, unlike in the record above, which gives its start
    // angles as a range.
    EXPECT_THAT((std::array{plain.origRotation, plain.spin, plain.textureClockRotate}),
                ElementsAre(IsDegrees(45), 0, IsDegrees(270)));
    // A single picture has no frames to blend, so the flag is cleared. The height ratio is a word
    // instead of a number and yields no keys; with ScaleStyle 1 the height comes from the child
    // curve.
    EXPECT_EQ(std::tuple(plain.lifeSpan, plain.isSprBlend, plain.sprWorkMode), std::tuple(1, false, 2u));
    EXPECT_EQ(std::tuple(plain.hwRatio.GetKeyCount(), plain.sizeRatio.Sample(0)), std::tuple(0, 6));
}

TEST_F(SfxRecords, TrackFilesContainEmissionPoints) {
    SaveOutline({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
    SaveOutline({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}});
    SaveOutline({{0, 0, 0}, {10, 0, 0}});
    SaveOutline({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {4, 0, 0}});
    const auto read = [&](int type, int corners, const std::string &more = "") -> const EmitterData & {
        return Read<EmitterData>("<ParticleSystem Name='e' MinRadius='1' EmissionType='" + std::to_string(type) +
                                 "' TrkShapeFile='shape" + std::to_string(corners) + ".trk' " + more + "/>");
    };
    const ShapeSamples &square = read(9, 4).shapeSamples;
    // The unit square is divided into 4 by 4 cells with one point in the middle of each. A cell is
    // 0.25 wide, so half of it is 0.125, and the second point lies one cell further in y.
    ASSERT_EQ(square.points.size(), 16u);
    EXPECT_EQ(square.halfCell, (Vector2{0.125f, 0.125f}));
    EXPECT_EQ(square.points[1], (Vector2{0.125f, 0.375f}));
    const ShapeSamples &triangle = read(9, 3, "TrkShapeSample='5'").shapeSamples;
    EXPECT_NEAR(double(triangle.points.size()), 100, 15);
    // The long side of the triangle is the line x / 4 + y / 3 = 1. No point may lie beyond it,
    // apart from rounding.
    for (const Vector2 point : triangle.points) EXPECT_LE(point.x / 4 + point.y / 3, 1.0001f);

    const TrackPoints &line = read(10, 2, "TrkPoint='3,0.25,0.1'").trackPoints;
    // The line is 10 long. The three numbers are the count, the spacing and the start as parts of
    // that length: from 0.1 * 10 = 1 in steps of 0.25 * 10 = 2.5 to 1, 3.5 and 6.
    EXPECT_THAT(line.positions, ElementsAre(IsNear({1, 0, 0}), IsNear({3.5f, 0, 0}), IsNear({6, 0, 0})));
    EXPECT_THAT(line.directions, testing::Each(IsNear({0, -1, 0})));
    EXPECT_EQ(TakeWarnings(), "");

    // Five corners on one line enclose no area and thus give no points. The outline with nine
    // corners was not saved, so its file is missing.
    const struct {
        int type, corners;
        const char *more, *error;
    } failures[] = {
        {9, 2, "",
         "must more than 2 keypoints in track of emitter data\n[ERROR] particle.m_trk_sample_points is 0 in e"},
        {9, 5, "", "particle.m_trk_sample_points is 0 in e"},
        {9, 4, "TrkShapeSample='-3'", "particle.m_trk_sample_points is 0 in e"},
        {10, 2, "TrkPoint='0,1,0,0'", "error : trk samplenum < 1\n[ERROR] particle.m_trk_points_pos is 0 in e"},
        {10, 9, "", "emitter data create trk file failed"},
    };
    for (const auto &[type, corners, more, error] : failures) {
        // Reading stops at the faulty emission shape. MinRadius is 1 in the text but keeps its
        // default of 10.
        EXPECT_EQ(static_cast<const ParticlePolyFxData &>(read(type, corners, more)).minRadius, 10) << "is not read";
        EXPECT_THAT(TakeWarnings(), HasSubstr(error));
    }

    // Both requests are far beyond the limit, and 1e30 does not even fit into an integer, so the
    // limit must apply before the conversion.
    EXPECT_EQ(read(9, 4, "TrkShapeSample='2000000000'").shapeSamples.points.size(), size_t(kMaxEmissionPoints));
    EXPECT_EQ(read(10, 2, "TrkPoint='1e30'").trackPoints.positions.size(), size_t(kMaxEmissionPoints));
    EXPECT_THAT(TakeWarnings(), HasSubstr("An emitter cannot have"));
}

TEST_F(SfxRecords, RefusesInvalidOutlines) {
    const auto read = [&](const std::string &outline, const std::string &sprite = "") -> const TextureTrimInfo & {
        return Read<SpriteFxData>("<Sprite " + sprite + "><Texture_TexTrimInfo " + outline + "/></Sprite>").outline;
    };
    // The irregular spaces are intended: pairs may be separated by one or more blanks, and a blank
    // may follow a comma.
    const std::string four = "0,0 1, 0  1,1 0.5,1 ";
    const TextureTrimInfo &fan = read("Vertices='" + four + "'");
    EXPECT_THAT(fan.vertices, ElementsAre(Vector2{0, 0}, Vector2{1, 0}, Vector2{1, 1}, Vector2{0.5f, 1}));
    // A plain outline is a fan of triangles around its first corner. With InsideTrimming the first
    // half of the corners is the outer edge and the second half the inner one. A side between them
    // takes two triangles: 0,1,5 and 0,5,4 for the first.
    EXPECT_THAT(fan.indices, ElementsAre(0, 1, 2, 0, 2, 3));
    EXPECT_THAT(read("InsideTrimming='true' Vertices='" + four + four + "'").indices,
                ElementsAre(0, 1, 5, 0, 5, 4, 1, 2, 6, 1, 6, 5, 2, 3, 7, 2, 7, 6, 3, 4, 0, 3, 0, 7));
    // A custom technique turns the outline off without a warning.
    EXPECT_TRUE(read("Vertices='" + four + "'", "DecalTech='common/shader/model.fx::TShader'").vertices.empty());
    EXPECT_EQ(TakeWarnings(), "");

    // An inner edge is missing, two corners are no area, a single number has no partner, and
    // twenty corners are too many. Vertices and indices must both be empty, since indices without
    // vertices would point nowhere.
    for (const std::string &bad : {"InsideTrimming='true' Vertices='" + four + "'", std::string("Vertices='0,0 1,1'"),
                                   "Vertices='" + four + "7'", "Vertices='" + four + four + four + four + four + "'"}) {
        const TextureTrimInfo &outline = read(bad);
        EXPECT_TRUE(outline.vertices.empty() && outline.indices.empty()) << bad;
        EXPECT_THAT(TakeWarnings(), HasSubstr("outline"));
    }
}

TEST_F(SfxRecords, OtherTypesConvertTheirFields) {
    const auto &sprite = Read<SpriteFxData>("<Sprite IsDecal='true' RandomOrigRotate='true' DecalColorName='c' "
                                            "EffectColorName='no' TextureClockRotate='1' DirectionRotate='90'/>");
    // RandomOrigRotate counts just for a decal, as the plain sprite below shows, while RandomOrig
    // works without that flag. Two names for the color are given, and the decal's is used. Without
    // a curve in the text the color still has two keys.
    EXPECT_EQ(std::tuple(sprite.randomOrigRotate, sprite.effectColorName, sprite.colorFrame.GetKeyCount()),
              std::tuple(true, "c", 2));
    EXPECT_THAT(sprite.textureClockRotate, IsDegrees(90));
    EXPECT_NEAR(sprite.directionRotate, 90 * kDegree, 1e-3);
    EXPECT_FALSE(Read<SpriteFxData>("<Sprite RandomOrigRotate='true'/>").randomOrigRotate);
    EXPECT_TRUE(Read<SpriteFxData>("<Sprite RandomOrig='true'/>").randomOrigRotate);

    const auto &beam = Read<LeadingFxData>("<Leading FaceCamera='true' StartAngle='5' RotSpeed='5' TwistAngle='180'/>");
    // A beam that faces the camera loses its start angle and rotation speed but keeps its twist.
    EXPECT_THAT((std::array{beam.startAngle, beam.rotSpeed, beam.twistAngle}), ElementsAre(0, 0, IsDegrees(180)));

    const auto &ribbon =
        Read<LeadingExFxData>("<LeadingEx LeadingStartAngle='400' LeadingEndAngle='90' PloyLifeStart='2' "
                              "PloyStartTime='3' PloyEndTime='1' TrackMinRepeat='4' LenUvScale='50'/>");
    // The comparison is exact, so it needs the same rounded factor that the record uses; kDegree
    // differs from it in the last digits. 400 degrees wrap around to 40.
    EXPECT_EQ(std::tuple(ribbon.leadingStartAngle, ribbon.leadingEndAngle),
              std::tuple(40 * 0.017453307f, 90 * 0.017453307f));
    // The times are stored relative to PloyLifeStart: 3 / 2 = 1.5 and 1 / 2 = 0.5. A minimum of 4
    // repeats exceeds the maximum of 1, so the two are swapped.
    EXPECT_EQ(std::tuple(ribbon.polyStartTime, ribbon.polyEndTime, ribbon.trackMinRepeat, ribbon.trackMaxRepeat,
                         ribbon.lenUvScale),
              std::tuple(1.5f, 0.5f, 1, 4, 1));
    // Two full turns stay one full turn and do not become 0. For a huge angle the exact remainder
    // is meaningless, so the next line just demands a result between 0 and about one turn.
    EXPECT_THAT(Read<LeadingExFxData>("<LeadingEx LeadingStartAngle='720'/>").leadingStartAngle, IsDegrees(360));
    EXPECT_NEAR(Read<LeadingExFxData>("<LeadingEx LeadingStartAngle='1e30'/>").leadingStartAngle, 3.15, 3.15);

    EXPECT_EQ(Read("<PostProcess PostProcessName='rayflare' RenderLevel='1'/>").renderLevel, 4);
    EXPECT_EQ(Read<ParticleForceWaveData>("<PForceWave AffectRange='0'/>").affectRange, 0.1f);
    const auto &flock = Read<GroupClusterData>("<GroupCluster ModelName='box.gim' TurningSpeed='10'/>");
    EXPECT_THAT((std::array{flock.updownAngle, flock.turningSpeed}), ElementsAre(IsDegrees(60), IsDegrees(10)));
    EXPECT_TRUE(flock.mesh);
}

TEST_F(SfxRecords, LimitsCounts) {
    const auto &emitter = Read<ParticlePolyTubeFxData>(
        "<ParticlePolyTube RandomSumInterval='-1' EmitUnevenTime='0' ParticlesPerSecond='-5' Steps='4000000000'/>");
    // Negative counts become 0 and huge ones end at 1000. The interval between emissions may not
    // be 0, so it is raised to something positive.
    EXPECT_EQ(std::tuple(emitter.randomSumInterval, emitter.particlesPerSecond, emitter.steps),
              std::tuple(0, 0, 1000u));
    EXPECT_GT(emitter.emitUnevenTime, 0);
    const auto &beam = Read<LeadingFxData>("<Leading PieceCount='-2' SegCount='2000000000'/>");
    EXPECT_EQ(std::tuple(beam.pieceCount, beam.segCount), std::tuple(0, 1000));
    EXPECT_THAT(TakeWarnings(), HasSubstr("SegCount 2e+09 is out of range, using 1000"));
}

TEST_F(SfxRecords, RecordsWithoutTheirResourceKeepTheirChildren) {
    // A model without a file is still a record: it logs an error, but its name, level of detail
    // and children survive, so the effects below it can play.
    const auto &model = Read<ModelFxData>("<Model AnimName='a' PostProcessKind='3'><Dummy/></Model>");
    EXPECT_EQ(std::tuple(model.animName, model.postProcessKind, model.children.size()), std::tuple("a", 0, 1u));
    EXPECT_THAT(TakeWarnings(), HasSubstr("Model-fx's ModelName is empty!"));

    rig.WritePicture("bad.png", "r");
    // Both pictures exist, but this one has a description that cannot be parsed and plain.png has
    // none, which are separate errors below.
    rig.folder.Write("bad.pnginfo", "no XML");
    const std::pair<const char *, const char *> cases[] = {
        {"<ParticleModel/>", "Paraticle's ModelName is empty!"},
        {"<ParticleRes/>", "res paraticle is empty!"},
        {"<ParticleRes SfxName='gone.sfx'/>", "res paraticle file gone.sfx is not found!"},
        {"<WanderCluster/>", "Cluster sfx's mesh file  is not found!"},
        {"<Sprite Texture='gone.txg|clip'/>", "Failed to load fx's texture file gone.txg|clip!"},
        {"<GpuParticle VoxelTexture='gone.png'/>", "Failed to load fx's voxel texture file gone.png!"},
        {"<GpuParticle VoxelTexture='plain.png'/>", "voxel texture file info is not found!"},
        {"<GpuParticle VoxelTexture='bad.png'/>", "voxel texture file read failed!"},
        {"<PostProcess><VariableProps/></PostProcess>", "sfx version too old!"},
    };
    for (const auto &[text, error] : cases) {
        Read(text);
        EXPECT_THAT(TakeWarnings(), HasSubstr(error));
    }
    EXPECT_FALSE(Read<ParticleModelFxData>("<ParticleModel HookAsParticle='true'/>").mesh);
    // Written after the loop, because one of the cases there depends on this file being absent.
    // The axes that are not mentioned get the unit 0.
    rig.folder.Write("plain.pnginfo", "<Info Size='8' UnitY='2'/>");
    EXPECT_EQ(Read<GpuParticleSfxData>("<GpuParticle VoxelTexture='plain.png'/>").voxels.unit, (Vector3{0, 2, 0}));
}

TEST_F(SfxRecords, AParentUsesTheLowestLevelOfItsChildren) {
    const auto &parent = Read("<Dummy RenderLevel='4'><Dummy RenderLevel='3'><Dummy RenderLevel='2'/></Dummy>"
                              "<Dummy FxIgnore='true'/></Dummy>");
    // The level 2 of the grandchild passes through the child to the top. The ignored record has no
    // part in it.
    EXPECT_EQ(parent.renderLevel, 2);
}

TEST_F(SfxRecords, LimitsDepthAndNumberOfRecords) {
    SfxElement nest = {"FxGroup"};
    // Builds the nesting from the inside out: each round wraps what exists so far into another
    // group.
    for (int i = 0; i < 200; ++i) nest = {"FxGroup", {}, {}, {std::move(nest)}};
    int depth = 0;
    // Follows the first child downwards and counts the steps. Of the 200 nested levels, 64 remain.
    for (const SfxBaseData *record = &Parse(EncodeBinaryXml(nest)); !record->children.empty(); ++depth)
        record = record->children[0].get();
    EXPECT_EQ(depth, 64);
    EXPECT_THAT(TakeWarnings(), HasSubstr("are dropped"));
    // One record too many: the first 10,000 are kept, and the surplus is dropped with a warning
    // instead of failing the whole file.
    EXPECT_EQ(Parse(SfxFile({}, SfxElements(10'001, {"Dummy"})).Binary()).children.size(), 10'000u);
    EXPECT_THAT(TakeWarnings(), HasSubstr("are dropped"));
}

} // namespace
} // namespace kivo::tests
