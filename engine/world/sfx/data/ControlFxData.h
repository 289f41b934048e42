/*
 * Plain data records for effects such as camera shake, lens flare, speed, material and shader
 * control, post-processing and lighting. Each hands its SfxType to SfxBaseData and overrides a
 * private Load, so loading goes through the base class, while the settings themselves are public
 * members. The member initializers are the defaults of a freshly built record. The records also
 * differ in IsControl: some return a fixed true, the camera shake decides by one of its settings,
 * and the others keep the answer of the base class.
 */
#pragma once

#include "engine/render/effect/ITechnique.h"
#include "engine/world/sfx/data/SfxBaseData.h"
#include "engine/world/sfx/data/SfxShaderComponent.h"

namespace kivo::world {

class CameraShakeSfxData final : public SfxBaseData {
public:
    // Any other value means noise, and so does a track type whose track is missing.
    enum class Type : int32_t { Noise = 0, Sine = 1, TrackFile = 2, ZoomOnly = 3, OwnTrack = 4, Custom = 5 };
    enum class Space : int32_t { World = 0, Camera = 1, Group = 2 };

    CameraShakeSfxData() : SfxBaseData(SfxType::CameraShake) {}
    // The answer depends on a loaded setting, so it is final only after Load. A shake without
    // attenuation counts as a control, an attenuated one does not.
    bool IsControl() const override { return !isAttenuated; }

    math3d::Vector3 moveDirection; // for Type::Sine
    Space moveSpace = Space::World;
    float moveDuration = 0.1f; // also the life span, except for ZoomOnly
    // Changing moveDuration alone also changes the speed: at frequency 1, going from 0.1 to 0.05
    // halves the time of one oscillation.
    float frequency = 1;       // oscillations per moveDuration
    Type shakeType = Type::Sine;
    bool isAttenuated = false;
    // With these defaults the factor is 2 at distance 0, about 1.79 at 10 and about 0.18 at 100.
    // The three terms are a divisor, so their sum must not be 0.
    math3d::Vector3 attenuation = {0.5f, 0.001f, 0.0005f}; // factor at distance d: 1 / (x + y*d + z*d*d)
    int32_t atteType = 0;                                  // not 0: use customAtteFrame instead
    std::string trackName;
    KeyCurve distFrame; // the amplitude
    KeyCurve customAtteFrame;
    KeyCurve fovScaleFrame;
    KeyCurve lockDistFrame; // unused

private:
    bool Load(const utils::XmlDoc &element) override;
};

class LensFlareSfxData final : public SfxBaseData {
public:
    LensFlareSfxData() : SfxBaseData(SfxType::LensFlare) {}

    float worldBias = 0; // towards the camera
    KeyCurve strengthFrame;
    ColorKeyCurve colorFrame;

private:
    bool Load(const utils::XmlDoc &element) override;
};

class SpeedFxData final : public SfxBaseData {
public:
    SpeedFxData() : SfxBaseData(SfxType::SpeedRate) {}
    bool IsControl() const override { return true; }

    bool globalCtrl = true;
    KeyCurve speedRateFrame;

private:
    bool Load(const utils::XmlDoc &element) override;
};

class MtlCtrlFxData final : public SfxBaseData {
public:
    MtlCtrlFxData() : SfxBaseData(SfxType::MtlCtrl) {}
    bool IsControl() const override { return true; }

    // Of these three switches only the one for the model starts on; glow and halo have to be asked
    // for.
    bool enableModelCtrl = true;
    bool enableGlowCtrl = false;
    bool enableHaloCtrl = false;
    bool switchEffect = false;
    std::string decalTech;
    bool useSrcColor = false;
    int32_t transparentMode = 0;
    ColorKeyCurve colorFrame;
    ColorKeyCurve haloColorFrame;
    ColorKeyCurve glowColorFrame;
    KeyCurve glownessFrame;

private:
    bool Load(const utils::XmlDoc &element) override;
};

class ShaderCtrlFxData final : public SfxBaseData {
public:
    ShaderCtrlFxData() : SfxBaseData(SfxType::ShaderCtrl) {}
    bool IsControl() const override { return true; }

    int32_t transparentMode = 0;
    bool isParamRestore = true;
    int32_t postProcessKind = 0;
    bool postProcessActiveCtrl = true;
    bool postProcessAffectChild = false;
    bool alphaAffectSubsfx = false;
    std::string decalTech;
    SfxShaderComponent shaderComponent;
    SfxShaderComponent modelPostProcessComponent;
    // At 0, the default, the two smooth components below are not in use.
    float smoothShutdownTime = 0;
    SfxShaderComponent shaderSmoothComponent; // this and the next: only with smoothShutdownTime
    SfxShaderComponent postProcessSmoothComponent;
    render::TechniquePtr technique; // named by decalTech, or null

private:
    bool Load(const utils::XmlDoc &element) override;
};

class PostProcessFxData final : public SfxBaseData {
public:
    PostProcessFxData() : SfxBaseData(SfxType::PostProcess) {}
    bool IsControl() const override { return true; }

    std::string postProcessName;
    SfxShaderComponent shaderComponent;

private:
    bool Load(const utils::XmlDoc &element) override;
};

class LightingFxData final : public SfxBaseData {
public:
    LightingFxData() : SfxBaseData(SfxType::Light) {}

    // These four curves start as constants, so a light that sets none of them is gray with a range
    // of 200. In contrast, intensity and shadowAlpha start without keys.
    ColorKeyCurve lightColor = ConstantCurve<math3d::Color32>(0xFF888888);
    ColorKeyCurve lightAmbient = ConstantCurve<math3d::Color32>(0);
    ColorKeyCurve lightSpecular = ConstantCurve<math3d::Color32>(0);
    KeyCurve lightRange = ConstantCurve(200.f);
    math3d::Vector3 attenuation = {1, 0.02f, 0};
    float cutoffPower = 1;
    float shadowWidth = 0;
    int32_t shadowQuality = 0;
    bool castShadow = false;
    float shadowBias = 0;
    float shadowDepthBias = 0.001f;
    KeyCurve intensity;
    KeyCurve shadowAlpha;

private:
    bool Load(const utils::XmlDoc &element) override;
};

} // namespace kivo::world
