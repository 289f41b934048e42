/*
 * Loads four kinds of emitter records, whose particles are quads, models, whole effects or
 * ribbons. Each loader runs EmitterData::Load first and gives up if it fails, then reads its own
 * fields. The quad record goes on to derive its final values in a fixed order, since later steps
 * use flags that earlier ones corrected. The model and effect records fail when the thing they
 * emit cannot be loaded, except for a model record with hookAsParticle set.
 */
#include "engine/world/sfx/data/ParticleFxData.h"

#include "engine/common/log/LogPrint.h"
#include "engine/world/sfx/SfxDataMgr.h"
#include "engine/world/sfx/data/Fields.h"
#include "engine/world/sfx/data/ModelFxData.h"

namespace kivo::world {

using namespace fields;
using common::LogError;
using utils::XmlDoc;

bool ParticlePolyFxData::Load(const XmlDoc &element) {
    if (!EmitterData::Load(element)) return false;
    ReadFields(element, {
                            {"TrackCacheType", trackCacheType},
                            {"UpdateRadius", updateRadius},
                            {"MinRadius", minRadius},
                            {"MaxRadius", maxRadius},
                            {"SprWorkMode", sprWorkMode},
                            {"SprSpeedRate", sprSpeedRate},
                            {"IsSprBlend", isSprBlend},
                            {"SprStartRandom", sprStartRandom},
                            {"SprStartIdx", sprStartIdx},
                            {"SoftSprite", softSprite},
                            {"ParticleDir", particleDir},
                            {"DirType", dirType},
                            {"TextureFlip", textureFlip},
                            {"TextureClockRotate", textureClockRotate},
                            {"ColorFrame", colorFrame},
                            {"ColorFramePar", colorFramePar},
                            {"SpriteScaleFrame", spriteScaleFrame, kNeeded},
                            {"SpriteHeightFrame", spriteHeightFrame},
                            {"ScaleStyle", scaleStyle},
                        });
    if (!HasSheet()) sprWorkMode = 2;
    // What the file asks for is kept only if it can be done: blending needs a sheet of more than
    // one frame, and softness needs dirType 0 and support by the renderer. turnsToFlip below
    // depends on the corrected flags.
    isSprBlend = isSprBlend && HasFramesToBlend();
    softSprite = softSprite && CanBeSoft(dirType);

    const bool turnsToFlip = isSprBlend || softSprite || alongMoveDir || (texture && texture->GetFrameCount() > 64);
    // Adds a half turn, which is two quarter turns, then drops the fraction and any full turn: 3
    // becomes 5 and then 1, and 1.5 becomes 3.
    if (textureFlip && turnsToFlip) textureClockRotate = std::fmod(std::trunc(textureClockRotate + 2), 4.f);
    rotationSign = dirType > 1 ? -1 : 1;
    // From here on the angle is in radians, so the step in quarter turns must come first. One
    // quarter turn with dirType 2 gives about -1.571.
    textureClockRotate *= 0.5f * math3d::kPi * rotationSign;

    // The attribute holds either a number or the word "FloatKeyFrame", which means that the curve
    // is in "HWRatioFrame". A number becomes a single key at 0, and a missing one counts as 1.
    if (ReadField<std::string>(element, "HWRatio") == "FloatKeyFrame")
        ReadFields(element, {{"HWRatioFrame", hwRatio}});
    else
        hwRatio.AddKey(0, ReadField(element, "HWRatio", 1.f));
    sizeRatio = scaleStyle == 1 ? spriteHeightFrame : hwRatio;
    LoadOutline(element, outline);
    // Must follow the choice of sizeRatio, from which the curves are built.
    curves.Init(*this);
    return true;
}

bool ParticleModelFxData::Load(const XmlDoc &element) {
    if (!EmitterData::Load(element)) return false;
    // Read ahead of the other fields, because the rule for "AlphaFrame" depends on both values.
    // With the defaults, mode 2 and no shader control, the curve is needed; with mode 3 it is not.
    ReadFields(element, {{"TransparentMode", transparentMode}, {"ShaderCtrlEnable", shaderCtrlEnable}});
    const bool isBlended = transparentMode == 2 || transparentMode > 3; // see render::TransparentMode
    ReadFields(element, {
                            {"ModelName", modelName},
                            {"HookAsParticle", hookAsParticle},
                            {"ParticleAnimate", particleAnimate},
                            {"MinModelSize", minModelSize},
                            {"MaxModelSize", maxModelSize},
                            {"SpinAxis", spinAxis, kDirection},
                            {"InitRotation", initRotation},
                            {"AlphaFrame", alphaFrame, isBlended && !shaderCtrlEnable ? kNeeded : Rule()},
                        });
    // With hookAsParticle the mesh stays null and an empty modelName is accepted.
    if (!hookAsParticle && !(mesh = LoadSfxMesh(modelName))) {
        modelName.empty() ? LogError("Paraticle's ModelName is empty!")
                          : LogError("Paraticle's mesh file %s is not found!", modelName.c_str());
        return false;
    }
    ReadFields(element, {
                            {"PostProcessKind", postProcessKind},
                            {"ModelPostProcessComponent", modelPostProcessComponent},
                        });
    return true;
}

bool ParticleResData::Load(const XmlDoc &element) {
    if (!EmitterData::Load(element)) return false;
    ReadFields(element, {
                            {"MinScale", minScale},
                            {"MaxScale", maxScale},
                            {"SfxName", sfxName},
                            {"SpinAxis", spinAxis, kDirection},
                            {"InitRotation", initRotation},
                        });
    if (sfxName.empty())
        LogError("res paraticle is empty!");
    else if (!(file = SfxDataMgr::Instance().Load(sfxName.c_str())))
        LogError("res paraticle file %s is not found!", sfxName.c_str());
    return file != nullptr;
}

bool ParticlePolyTubeFxData::Load(const XmlDoc &element) {
    if (!EmitterData::Load(element)) return false;
    // Here textureClockRotate is stored as read, whereas the quad record turns it into radians.
    ReadFields(element, {
                            {"Steps", steps, Within(0, kMaxSteps)},
                            {"StepFrameCount", stepFrameCount},
                            {"MinRadius", minRadius},
                            {"MaxRadius", maxRadius},
                            {"ScaleStyle", scaleStyle},
                            {"WidthScaleFrame", widthScaleFrame},
                            {"DirType", dirType},
                            {"PolytubeDir", polytubeDir, kDirection},
                            {"ColorFrame", colorFrame},
                            {"TextClockRotate", textureClockRotate},
                            {"SprSpeedRate", sprSpeedRate},
                            {"SprWorkMode", sprWorkMode},
                        });
    return true;
}

} // namespace kivo::world
