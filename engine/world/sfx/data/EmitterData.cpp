/*
 * Fills an emitter record from its XML element. Load reads the plain fields through tables, then
 * adjusts the values that depend on others, and leaves the rotation and the spawn points to two
 * helpers, because their format depends on what the element contains. The emission shape is set up
 * last, since it is built from the finished record. Load fails if a shape or track emitter ends up
 * without points, or if the emission shape cannot be initialized.
 */
#include "engine/world/sfx/data/EmitterData.h"

#include "engine/common/log/LogPrint.h"
#include "engine/world/sfx/data/Fields.h"

namespace kivo::world {

using namespace fields;
using utils::XmlDoc;

namespace {

constexpr float kMaxRate = 10'000'000;
constexpr float kMinBurstTime = 0.001f;
constexpr float kMaxPreEmitTime = 3;
constexpr float kNoLifespan = 0.01f; // particles with less live for one run of their sheet

// Every run of digits is a bone index, of which only the low 16 bits are kept.
std::vector<uint16_t> ParseBindBones(std::string_view text) {
    std::vector<uint16_t> bones;
    bool isInNumber = false;
    for (const char character : text) {
        const bool isDigit = character >= '0' && character <= '9';
        // A digit after anything else opens a new entry, so back() below has an element to work
        // on. "3,12;7" gives 3, 12 and 7, and text without digits gives an empty list.
        if (isDigit && !isInNumber) bones.push_back(0);
        if (isDigit) bones.back() = uint16_t(bones.back() * 10 + (character - '0'));
        isInNumber = isDigit;
    }
    return bones;
}

} // namespace

bool EmitterData::Load(const XmlDoc &element) {
    // This has to run first, because the code below builds on inherited members such as lifeSpan
    // and texture.
    GeometrySfxBaseData::Load(element);
    // The field can shorten the life span but not extend it: with a life span of 5, a value of 2
    // gives 2 and a value of 8 leaves 5.
    lifeSpan = std::min(lifeSpan, ReadField(element, "EmissionLifeSpan", lifeSpan));
    ReadFields(element, {
                            {"EmissionType", emissionType},
                            {"RefThickerLen", refThickerLen},
                            {"EmissionHight", emissionHeight},
                            {"Inside", inside},
                            {"EmitAtGround", emitAtGround},
                            {"EmissionRadiusFrame", emissionRadiusFrame},
                            {"EmissionDirDegreeFrame", emissionDirDegreeFrame},
                        });
    ReadFields(element, {
                            {"ParticlesPerSecond", particlesPerSecond, Within(0, kMaxRate)},
                            {"EmitEven", emitEven},
                            {"EmitUnevenTime", emitUnevenTime, Within(kMinBurstTime, FLT_MAX)},
                            {"EmitEvenRandom", emitEvenRandom},
                            {"PreEmitTime", preEmitTime},
                            {"EarlierTime", earlierTime},
                            {"EmitAtBegin", emitAtBegin},
                            {"EmitSleepMax", emitSleepMax},
                            {"EmitSleepMin", emitSleepMin},
                            {"EmitActiveMax", emitActiveMax},
                            {"EmitActiveMin", emitActiveMin},
                            {"MinSpriteLifespan", minSpriteLifespan},
                            {"MaxSpriteLifespan", maxSpriteLifespan},
                        });
    ReadFields(element, {
                            {"MinSpriteVelocity", minSpriteVelocity},
                            {"MaxSpriteVelocity", maxSpriteVelocity},
                            {"Gravity", gravity},
                            {"AccelForward", accelForward, kDirection},
                            {"Friction", friction},
                            {"AlongMoveDir", alongMoveDir},
                            {"PlaneDir", planeDir, kDirection},
                            {"RandomSum", randomSum},
                            {"RandomSumInterval", randomSumInterval, Within(0, 1'000'000)},
                            {"AnchorSum", anchorSum},
                            {"TrackActionType", trackActionType},
                            {"IsDerive", isDerive},
                            {"DeriveValue", deriveValue},
                            {"CollisionPlane", collisionPlane},
                            {"CollisionPlaneOffset", collisionPlaneOffset},
                            {"RebondAttenuation", reboundAttenuation},
                        });
    ReadFields(element, {{"ColorType", colorType}, {"DisableBB", disableBB}, {"RandomOrigRotate", randomOrigRotate}});
    // This cap is silent, whereas a limit given by Within in the table would log a warning.
    preEmitTime = std::min(preEmitTime, kMaxPreEmitTime);
    if (const float sheetTime = texture ? texture->GetTimeLength() / 1000 : 0; sheetTime > 0) {
        // The minimum and the maximum are replaced independently. With a sheet time of 2, a range
        // of 0 to 5 becomes 2 to 5. Without a texture, or with a sheet time of 0, both stay as
        // they were read.
        if (minSpriteLifespan < kNoLifespan) minSpriteLifespan = sheetTime;
        if (maxSpriteLifespan < kNoLifespan) maxSpriteLifespan = sheetTime;
    }
    LoadRotation(element);
    EmissionShape shape;
    // The order matters: Init receives the whole record, so the spawn points must be in place
    // before it, and it is skipped when they could not be loaded.
    if (!LoadEmissionPoints(element) || !shape.Init(*this)) return false;
    // With disableBB set, reach keeps its initial value.
    if (!disableBB) reach = shape.EstimateEmissionBounds();
    return true;
}

void EmitterData::LoadRotation(const XmlDoc &element) {
    // The presence of this one attribute selects the format. If it is there, the older angle
    // fields are not read at all.
    if (element->HasAttribute({}, "OrigDegree"))
        return ReadFields(element, {
                                       {"OrigDegree", origRotation, kDegrees},
                                       {"OrigDegreeRandom", origRotationRandom, kDegrees},
                                       {"RotDegreeSpeed", spin, kDegrees},
                                       {"RotDegreeSpeedRandom", spinRandom, kDegrees},
                                   });
    // Older files give the range of the start and end angles instead. Reading the newer attributes marks them as known,
    // so that no warning calls them misspelled.
    for (const char *field : {"OrigDegreeRandom", "RotDegreeSpeed", "RotDegreeSpeedRandom"})
        element->HasAttribute({}, field);
    const auto angle = [&](std::string_view field) { return ReadField(element, field, 0.f, kDegrees); };
    const float minOrig = angle("MinOrigDegree"), maxOrig = angle("MaxOrigDegree");
    // The range covers the start angles as well as the end angles. The braces matter: given a
    // list, std::minmax returns copies, not references to temporaries that would be gone after
    // this line.
    const auto [low, high] = std::minmax({angle("MinEndDegree"), angle("MaxEndDegree"), minOrig, maxOrig});
    origRotation = (minOrig + maxOrig) / 2;
    origRotationRandom = std::abs(maxOrig - minOrig) / 2;
    // The spin leads from the middle of the start angles to the middle of the whole range. Start
    // angles of 10 to 30 and end angles of 50 to 110 degrees give a start of 20 +/- 10, and a spin
    // of 60 - 20 = 40 with a random part of (110 - 10) / 2 = 50, all stored in radians.
    spin = (low + high) / 2 - origRotation;
    spinRandom = (high - low) / 2;
}

// Must run after emissionType has been read. Only the shape and track types can fail; an empty
// bone list is accepted, and types that need no extra data return true at once.
bool EmitterData::LoadEmissionPoints(const XmlDoc &element) {
    const auto text = [&](std::string_view field, Rule rule = {}) {
        return ReadField<std::string>(element, field, {}, rule);
    };
    if (emissionType == kFromBones) {
        // The longer limit leaves room for many bones; other strings are cut at 259 characters by
        // default.
        bindBones = ParseBindBones(text("SelBindBonesIdx", Longest(1023)));
        bindBonesHead = ReadField(element, "BindBonesHead", false);
    } else if (emissionType == kFromShape) {
        shapeSamples = BuildShapeSamples(text("TrkShapeFile"), ReadField(element, "TrkShapeSample", 1));
        if (shapeSamples.points.empty()) common::LogError("particle.m_trk_sample_points is 0 in %s", name.c_str());
        return !shapeSamples.points.empty();
    } else if (emissionType == kFromTrack) {
        // The order is count, step, start and a flag for track order. Numbers that the file leaves
        // out keep these defaults, so "20,0.05" takes 20 points at steps of 0.05 from the start of
        // the track and emits from them at random.
        float numbers[] = {10, 0.1f, 0, 0};
        ReadFloatList(element, "TrkPoint", numbers);
        emitsInTrackOrder = numbers[3] >= 1;
        trackPoints =
            SampleTrackPoints(text("TrkShapeFile"), {.count = numbers[0], .step = numbers[1], .start = numbers[2]});
        if (trackPoints.positions.empty()) common::LogError("particle.m_trk_points_pos is 0 in %s", name.c_str());
        return !trackPoints.positions.empty();
    }
    return true;
}

} // namespace kivo::world
