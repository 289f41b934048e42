/*
 * Loads the record of particles driven by vector fields and voxels. Load reads the shared geometry
 * fields first, then the plain fields, the three strength curves, the voxel files and finally the
 * settings of voxels and sprites. Only the voxel step makes it return false, and the fields after
 * that step then keep their defaults. LoadVoxels combines up to three files: a texture, a
 * description and, if the description asks for it, a skin texture.
 */
#include "engine/world/sfx/data/GpuParticleSfxData.h"

#include "engine/common/log/LogPrint.h"
#include "engine/game/ResourceFiles.h"
#include "engine/render/resource/RealTexture.h"
#include "engine/world/sfx/data/Fields.h"

namespace kivo::world {

using namespace fields;
using common::g_interfaces;
using common::LogError;
using utils::XmlDoc;

namespace {

// Reads a curve. If there is none, an attribute of the same name gives a constant.
KeyCurve ReadStrength(const XmlDoc &element, std::string_view name, float fallback) {
    // The inner call reads the number and the outer one the curve, so a curve wins over a number.
    // With neither, "VectorFieldStrength" becomes a constant 1 and the other two a constant 0.
    return ReadField(element, name, ConstantCurve(ReadField(element, name, fallback)));
}

} // namespace

bool GpuParticleSfxData::Load(const XmlDoc &element) {
    GeometrySfxBaseData::Load(element);
    ReadFields(element, {
                            {"EmissionLifeSpan", emissionLifeSpan},
                            {"FPS", fps},
                            {"OnceEmit", onceEmit},
                            {"EmissionType", emissionType},
                            {"Radius", radius},
                            {"Height", height},
                            {"Thick", thick},
                            {"Inside", inside},
                            {"TrackActionType", trackActionType},
                            {"MinVelocity", minVelocity},
                            {"MaxVelocity", maxVelocity},
                            {"Acceleration", acceleration},
                            {"AcceleratrionDir", accelerationDir, kDirection},
                            {"VelocityFalloff", velocityFalloff},
                            {"MagnetPos", magnetPos},
                            {"OrbitorPos", orbitorPos},
                            {"VectorFieldType", vectorFieldType},
                            {"VectorFieldSize", vectorFieldSize},
                            {"RotateType", rotateType},
                            {"RotateSpeed", rotateSpeed},
                        });
    magnetStrength = ReadStrength(element, "MagnetStrength", 0);
    orbitorStrength = ReadStrength(element, "OrbitorStrength", 0);
    vectorFieldStrength = ReadStrength(element, "VectorFieldStrength", 1);
    // An empty path means that the record has no voxels, which is not an error.
    if (const auto path = ReadField<std::string>(element, "VoxelTexture"); !path.empty() && !LoadVoxels(path))
        return false;
    ReadFields(element, {
                            {"VoxelTexRatio", voxelTexRatio},
                            {"VoxelAffectMinLife", voxelAffectMinLife},
                            {"VoxelAffectMaxLife", voxelAffectMaxLife},
                            {"VoxelModelPos", voxelModelPos},
                            {"VoxelIndexMode", voxelIndexMode},
                            {"VoxelModelAniName", voxelModelAniName, Longest(63)},
                            {"VoxelModelAniTime", voxelModelAniTime},
                            {"MinSpriteLife", minSpriteLife},
                            {"MaxSpriteLife", maxSpriteLife},
                            {"SpriteShapeType", spriteShapeType},
                            {"MinSpriteSize", minSpriteSize},
                            {"MaxSpriteSize", maxSpriteSize},
                            {"SpriteWidth", spriteWidth},
                            {"SpriteHeight", spriteHeight},
                            {"ScaleFrame", scaleFrame},
                            {"ScreenAlphaDist", screenAlphaDist},
                            {"ColorFrame", colorFrame},
                        });
    return true;
}

// Returns false, which fails the whole record, only when the description cannot be opened or
// parsed. A missing voxel texture is logged but gives true, so the record still loads, with the
// other voxel members at their defaults.
bool GpuParticleSfxData::LoadVoxels(const std::string &path) {
    if (!(voxels.texture = render::LoadRealTexture(path.c_str()))) {
        LogError("Failed to load fx's voxel texture file %s!", path.c_str());
        return true;
    }
    // The suffix follows the full name, extension included: "a.tex" leads to "a.texinfo" here and
    // to "a.texskin" below.
    const std::string infoPath = path + "info";
    const game::FilePtr file = g_interfaces.resFileSystem->Open(infoPath);
    const XmlDoc info = game::ParseXmlDocument(file.get(), infoPath);
    if (!info) {
        // Tells a file that opened but gave no document from one that did not open.
        file ? LogError("voxel texture file read failed!") : LogError("voxel texture file info is not found!");
        return false;
    }
    ReadFields(info, {
                         {"Size", voxels.size},
                         {"Count", voxels.count},
                         {"UnitX", voxels.unit.x},
                         {"UnitY", voxels.unit.y},
                         {"UnitZ", voxels.unit.z},
                         {"HasSkin", voxels.hasSkin},
                     });
    // hasSkin stays true when the skin texture fails to load, and modelPath is then not read. Code
    // that needs the skin must therefore test the pointer and not the flag.
    if (voxels.hasSkin && (voxels.skin = render::LoadRealTexture((path + "skin").c_str())))
        ReadFields(info, {{"ModelPath", voxels.modelPath}});
    return true;
}

} // namespace kivo::world
