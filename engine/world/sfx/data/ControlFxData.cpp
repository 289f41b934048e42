#include "engine/world/sfx/data/ControlFxData.h"

#include "engine/render/IRenderer.h"
#include "engine/world/sfx/data/Fields.h"

namespace kivo::world {

using namespace fields;
using utils::XmlDoc;

bool CameraShakeSfxData::Load(const XmlDoc &element) {
    SfxBaseData::Load(element);
    ReadFields(element, {
                            {"MoveDirection", moveDirection},
                            {"MoveSpace", moveSpace},
                            {"MoveDuration", moveDuration},
                            {"Frequency", frequency},
                            {"ShakeType", shakeType},
                            {"IsAttenuated", isAttenuated},
                            {"Attenuation", attenuation},
                            {"AtteType", atteType},
                            {"TrackName", trackName},
                            {"DistFrame", distFrame},
                            {"CustomAtteFrame", customAtteFrame},
                            {"FovScaleFrame", fovScaleFrame},
                            {"LockDistFrame", lockDistFrame},
                        });
    return true;
}

bool LensFlareSfxData::Load(const XmlDoc &element) {
    SfxBaseData::Load(element);
    ReadFields(element, {{"WorldBias", worldBias}, {"StrengthFrame", strengthFrame}, {"ColorFrame", colorFrame}});
    return true;
}

bool SpeedFxData::Load(const XmlDoc &element) {
    SfxBaseData::Load(element);
    ReadFields(element, {{"GlobalCtrl", globalCtrl}, {"SpeedRateFrame", speedRateFrame}});
    return true;
}

bool MtlCtrlFxData::Load(const XmlDoc &element) {
    SfxBaseData::Load(element);
    ReadFields(element, {
                            {"EnableModelCtrl", enableModelCtrl},
                            {"EnableGlowCtrl", enableGlowCtrl},
                            {"EnableHaloCtrl", enableHaloCtrl},
                            {"SwitchEffect", switchEffect},
                            {"DecalTech", decalTech, kAnyLength},
                            {"UseSrcColor", useSrcColor},
                            {"TransparentMode", transparentMode},
                            {"ColorFrame", colorFrame},
                            {"HaloColorFrame", haloColorFrame},
                            {"GlowColorFrame", glowColorFrame},
                            {"GlownessFrame", glownessFrame},
                        });
    return true;
}

bool ShaderCtrlFxData::Load(const XmlDoc &element) {
    SfxBaseData::Load(element);
    ReadFields(element, {
                            {"TransparentMode", transparentMode},
                            {"IsParamRestore", isParamRestore},
                            {"PostProcessKind", postProcessKind},
                            {"PostProcessActiveCtrl", postProcessActiveCtrl},
                            {"PostProcessAffectChild", postProcessAffectChild},
                            {"AlphaAffectSubsfx", alphaAffectSubsfx},
                            {"DecalTech", decalTech, kAnyLength},
                            {"ShaderComponent", shaderComponent},
                            {"ModelPostProcessComponent", modelPostProcessComponent},
                            {"SmoothShutdownTime", smoothShutdownTime},
                        });
    if (!decalTech.empty()) technique = common::g_interfaces.renderer->CreateTechniqueByName(decalTech);
    if (smoothShutdownTime > 0)
        ReadFields(element, {{"ShaderSmoothComponent", shaderSmoothComponent},
                             {"PostProcessSmoothComponent", postProcessSmoothComponent}});
    return true;
}

bool PostProcessFxData::Load(const XmlDoc &element) {
    SfxBaseData::Load(element);
    ReadFields(element, {{"PostProcessName", postProcessName, kAnyLength}, {"ShaderComponent", shaderComponent}});
    if (postProcessName == "rayflare") renderLevel = SfxLevel::kHigh;
    return true;
}

bool LightingFxData::Load(const XmlDoc &element) {
    SfxBaseData::Load(element);
    ReadFields(element, {{"Att0", attenuation.x}, {"Att1", attenuation.y}, {"Att2", attenuation.z}});
    ReadFields(element, {
                            {"LightColor", lightColor},
                            {"LightAmbient", lightAmbient},
                            {"LightSpecular", lightSpecular},
                            {"LightRange", lightRange},
                            {"Attenuation", attenuation},
                            {"CutoffPower", cutoffPower},
                            {"ShadowWidth", shadowWidth},
                            {"ShadowQuality", shadowQuality},
                            {"CastShadow", castShadow},
                            {"ShadowBias", shadowBias},
                            {"ShadowDepthBias", shadowDepthBias},
                            {"Intensity", intensity, kNeeded},
                            {"ShadowAlpha", shadowAlpha},
                        });
    return true;
}

} // namespace kivo::world
