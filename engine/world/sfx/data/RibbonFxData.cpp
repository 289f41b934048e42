/*
 * Fills four kinds of ribbon records from XML. Two of them share LeadingFxBaseData, which adds the
 * end position to the fields of drawn effects, while the two polytube records build on
 * GeometrySfxBaseData directly. Every loader calls its base first, reads its own fields and
 * returns true. The leading records then adjust what they read, so the stored values can differ
 * from those in the file.
 */
#include "engine/world/sfx/data/RibbonFxData.h"

#include "engine/world/sfx/data/Fields.h"

namespace kivo::world {

using namespace fields;
using utils::XmlDoc;

// Both derived loaders ignore the result, so a failure returned from here would have no effect
// unless they tested it.
bool LeadingFxBaseData::Load(const XmlDoc &element) {
    GeometrySfxBaseData::Load(element);
    ReadFields(element, {{"EndPos", endPos}, {"EndPosType", endPosType}, {"EndPosSfx", endPosSfx}});
    return true;
}

bool LeadingFxData::Load(const XmlDoc &element) {
    LeadingFxBaseData::Load(element);
    // The bounds of segCount admit -1, so code that uses it must be ready for a value that is not
    // a count.
    ReadFields(element, {
                            {"StartAngle", startAngle},
                            {"FaceCamera", faceCamera},
                            {"RotSpeed", rotSpeed},
                            {"TwistAngle", twistAngle, kDegrees},
                            {"PieceCount", pieceCount, Within(0, kMaxPieces)},
                            {"SegCount", segCount, Within(-1, kMaxSegments)},
                            {"Width", width},
                            {"TorquePercent", torquePercent},
                            {"TorqueInterval", torqueInterval},
                            {"UVSpeed", uvSpeed},
                            {"UVStartRandom", uvStartRandom},
                            {"TexStyle", texStyle},
                            {"TextureClockRotate", textureClockRotate},
                            {"SprRandom", sprRandom},
                            {"SprSpeed", sprSpeed},
                            {"ColorFrame", colorFrame},
                            {"LenUvScaleFrame", lenUvScaleFrame},
                        });
    // Overrides the file: with faceCamera set, both the start angle and the rotation speed are
    // zero. It must follow ReadFields, which would otherwise write the file's values over the
    // zeros.
    if (faceCamera) startAngle = rotSpeed = 0;
    return true;
}

bool LeadingExFxData::Load(const XmlDoc &element) {
    LeadingFxBaseData::Load(element);
    // The names are looked up as spelled here, "Ploy" included, so changing one would cut its
    // member off from existing files. The two leading angles have no kDegrees, because they are
    // compared and wrapped in degrees before the conversion below.
    ReadFields(element, {
                            {"PloyPerSecond", polyPerSecond, Within(0, kMaxRate)},
                            {"EmitAtBegin", emitAtBegin},
                            {"SmoothShutdown", smoothShutdown},
                            {"PloyMovement", polyMovement},
                            {"LeadingTrack", leadingTrack},
                            {"LeadingStartAngle", leadingStartAngle},
                            {"LeadingEndAngle", leadingEndAngle},
                            {"NoiseScale", noiseScale},
                            {"NoiseDensity", noiseDensity},
                            {"PloyLifeStart", polyLifeStart},
                            {"PloyLifeEnd", polyLifeEnd},
                            {"PloyStartTime", polyStartTime},
                            {"PloyEndTime", polyEndTime},
                            {"PloyMaxSize", polyMaxSize},
                            {"PloyMinSize", polyMinSize},
                            {"TrackMaxScale", trackMaxScale},
                            {"TrackMinScale", trackMinScale},
                            {"TrackMaxRepeat", trackMaxRepeat, Within(-kMaxRepeats, kMaxRepeats)},
                            {"TrackMinRepeat", trackMinRepeat, Within(-kMaxRepeats, kMaxRepeats)},
                            {"PloyMinLength", polyMinLength},
                            {"PloyMaxLength", polyMaxLength},
                            {"ShakeOffset", shakeOffset},
                            {"ShakeSmooth", shakeSmooth},
                            {"PloyCount", polyCount, Within(0, kMaxPoints)},
                            {"SprSpeed", sprSpeed},
                            {"TextureClockRotate", textureClockRotate},
                            {"TextureStyle", textureStyle},
                            {"LenUvScale", lenUvScale, Times(kUvUnit)},
                            {"ColorType", colorType},
                            {"ColorFrame", colorFrame},
                        });

    // Subtract whole turns from the start angle until it is not above the end angle.
    if (leadingStartAngle > leadingEndAngle) {
        // The rest is how far the start lies beyond the end once whole turns are removed. For a
        // start of 400 and an end of 30 it is 10, and the start becomes 30 + 10 - 360 = -320. For
        // 390 and 30 it is 0, and the start equals the end. Working in double loses less precision
        // in the difference.
        const double rest = std::fmod(double(leadingStartAngle) - leadingEndAngle, 360);
        leadingStartAngle = float(leadingEndAngle + (rest > 0 ? rest - 360 : 0));
    }
    constexpr float kRadiansPerDegree = 0.017453307f; // slightly too large, but existing files rely on it
    // Must come after the wrap, which counts a turn as 360.
    leadingStartAngle *= kRadiansPerDegree;
    leadingEndAngle *= kRadiansPerDegree;

    // Shrinks the two times in proportion so that together they fit into polyLifeStart: with a
    // life of 1, times of 1 and 3 become 0.25 and 0.75. The sum is taken once, before either
    // changes, so both get the same factor, and the test against 0 prevents a division by zero.
    if (const float fades = polyStartTime + polyEndTime; polyLifeStart < fades && fades > 0) {
        polyStartTime *= polyLifeStart / fades;
        polyEndTime *= polyLifeStart / fades;
    }
    // Puts a reversed pair in order, so that the range from minimum to maximum is not negative: a
    // maximum of 2 and a minimum of 5 trade places.
    if (trackMaxRepeat < trackMinRepeat) std::swap(trackMaxRepeat, trackMinRepeat);
    return true;
}

bool PolytubeFxData::Load(const XmlDoc &element) {
    GeometrySfxBaseData::Load(element);
    // The lower bound on nodeLen rules out negative lengths, while FLT_MAX sets no practical upper
    // limit.
    ReadFields(element, {
                            {"TrailWidth", trailWidth},
                            {"TrailLength", trailLength},
                            {"SectionLifespan", sectionLifespan},
                            {"Allignment", alignment},
                            {"TexStyle", texStyle},
                            {"ColorStyle", colorStyle},
                            {"ParentLevel", parentLevel},
                            {"NodeLen", nodeLen, Within(0, FLT_MAX)},
                            {"TextureClockRotate", textureClockRotate},
                            {"TextureFlip", textureFlip},
                            {"MidIntrpSum", midIntrpSum, Within(0, kMaxSamples)},
                            {"EarlierTime", earlierTime},
                            {"ShakeLife", shakeLife},
                            {"ShakeFreq", shakeFreq},
                            {"SprSpeedRate", sprSpeedRate},
                            {"IsSprBlend", isSprBlend},
                            {"WindStrength", windStrength},
                            {"ColorFrame", colorFrame},
                            {"DistFrame", distFrame},
                            {"LenUvScale", lenUvScale},
                        });
    return true;
}

bool PolytubeExFxData::Load(const XmlDoc &element) {
    GeometrySfxBaseData::Load(element);
    // This record looks for "Alignment" and the one above for "Allignment", so the two lists
    // cannot be merged even where their members match.
    ReadFields(element, {
                            {"ParentLevel", parentLevel},
                            {"SectionLifespan", sectionLifespan},
                            {"SectionMaxLen", sectionMaxLen},
                            {"Width", width},
                            {"Alignment", alignment},
                            {"TextureClockRotate", textureClockRotate},
                            {"TextureFlip", textureFlip},
                            {"TexStyle", texStyle},
                            {"SprSpeedRate", sprSpeedRate},
                            {"InertiaInit", inertiaInit},
                            {"SpeedFalloff", speedFalloff},
                            {"Centrifuge", centrifuge},
                            {"WindStrength", windStrength},
                            {"ColorStyle", colorStyle},
                            {"ColorFrame", colorFrame},
                            {"ShakeFreq", shakeFreq},
                            {"DistFrame", distFrame},
                            {"LenUvScale", lenUvScale},
                        });
    return true;
}

} // namespace kivo::world
