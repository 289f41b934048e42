/*
 * Reads a sprite's record in two steps. The plain fields come first, and then the flags that
 * depend on several of them are settled, so that the drawing code finds only combinations that can
 * work.
 */
#include "engine/world/sfx/data/SpriteFxData.h"

#include "engine/world/sfx/data/Fields.h"

namespace kivo::world {

using namespace fields;
using utils::XmlDoc;

// Opaque white at both ends of the life, as the initial value of colorFrame.
ColorKeyCurve SpriteFxData::White() {
    ColorKeyCurve curve;
    for (const float time : {0.f, 1.f}) curve.AddKey(time, 0xFFFFFFFF);
    return curve;
}

bool SpriteFxData::Load(const XmlDoc &element) {
    GeometrySfxBaseData::Load(element);
    // Both rotations end up in radians. DirectionRotate is in degrees, so 90 becomes about 1.571;
    // TextureClockRotate counts quarter turns, so 3 becomes about 4.712.
    ReadFields(element, {
                            {"DirType", dirType},
                            {"Direction", direction, kDirection},
                            {"DirectionRotate", directionRotate, Times(math3d::kPi * 0.005556f)},
                            {"Radius", radius},
                            {"SoftSprite", softSprite},
                            {"SprWorkMode", sprWorkMode},
                            {"SprSpeedRate", sprSpeedRate},
                            {"RandomStartSpr", randomStartSpr},
                            {"SprStartIdx", sprStartIdx},
                            {"IsSprBlend", isSprBlend},
                            {"TextureClockRotate", textureClockRotate, Times(0.5f * math3d::kPi)},
                            {"TextureFlip", textureFlip},
                            {"IsDecal", isDecal},
                            {"SmoothStartTime", smoothStartTime},
                            {"SmoothStopTime", smoothStopTime},
                            {"TextureRatio", textureRatio},
                            {"ColorFrame", colorFrame},
                            {"SmoothStartFrame", smoothStartFrame},
                            {"SmoothStopFrame", smoothStopFrame},
                        });
    // Must follow ReadFields, since the check needs the dirType from the file.
    softSprite = softSprite && CanBeSoft(dirType);
    isSprBlend = isSprBlend && HasFramesToBlend();
    // "RandomOrig" decides if it is present. Otherwise a decal falls back to "RandomOrigRotate",
    // and other sprites get false.
    randomOrigRotate = ReadField(element, "RandomOrig", isDecal && ReadField(element, "RandomOrigRotate", false));
    LoadOutline(element, outline);
    return true;
}

} // namespace kivo::world
