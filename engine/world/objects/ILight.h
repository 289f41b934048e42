#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Vector.h"
#include "engine/render/pipeline/ILightBase.h"
#include "engine/world/space/IVisibleObject.h"

#include <string>

namespace kivo::world {

using render::LightType;

// The bits of a light's usage, as scene files store them. A local light is not global (see SetGlobal), and an unlit one
// illuminates nothing, but may still cast shadows.
struct LightUse {
    static constexpr int32_t kRealtime = 0x1, kStatic = 0x2, kLocal = 0x4, kShadow = 0x8, kUnlit = 0x10;
    static constexpr int32_t kDeferredShadow = 0x20;
};

// The main values of a light, as stored in scene files.
struct LightInfo {
    std::string name; // its first 16 characters
    LightType type = LightType::Point;
    bool enabled = true;
    int32_t usage = LightUse::kRealtime;
    math3d::Vector3 position; // relative to the parent
    math3d::Vector3 direction;
    float range = 0;
    float attenuation[3] = {};            // constant, linear, quadratic
    float innerAngle = 0, outerAngle = 0; // degrees
};

// Connects a render light to the scene graph. The light is at its node's position, and shines along the node's z axis.
class ILight : public IVisibleObject {
public:
    using Four = std::array<float, 4>;

    virtual render::ILightBase &GetRenderLight() const = 0;

    // Rotates the node. Ignores a zero vector.
    virtual void SetDirection(const math3d::Vector3 &direction) = 0;
    virtual void GetWorldDir(math3d::Vector3 &out) const = 0;
    virtual void SetUsage(int32_t flags) = 0;
    // Whether the light affects the whole scene. Otherwise scene queries find it only within its range.
    virtual void SetGlobal(bool global) = 0;
    virtual void SetRange(float range) = 0;
    // The engine only stores the priority.
    virtual void SetPriority(int32_t priority) = 0;
    virtual int32_t GetPriority() const = 0;
    // Lights with shadows come before all others.
    virtual int32_t GetEffectivePriority() const = 0;
    // While a fade runs, the color is only stored as the target.
    virtual void SetDiffuse(const math3d::Color &color) = 0;
    virtual const math3d::Color &GetDiffuse() const = 0;
    // SetLightInfo ignores the name and the type. Both functions skip values that the type of light does not have.
    virtual void SetLightInfo(const LightInfo &info) = 0;
    virtual void GetLightInfo(LightInfo &info) const = 0;

    virtual void SetShadowMapEnable(bool on) = 0;
    virtual void SetDeferedShadowEnable(bool on) = 0;
    virtual bool IsDeferedShadowEnable() const = 0;
    virtual void SetDeferedLitEnable(bool on) = 0;
    virtual bool IsDeferedLitEnable() const = 0;
    // These four return false if the light has never had a shadow map. Values that are set are kept until it gets one.
    virtual bool SetLispsmEnable(bool on) = 0;
    virtual bool GetLispsmEnable(bool &on) const = 0;
    virtual bool SetLispsmRate(float rate) = 0;
    virtual bool GetLispsmRate(float &rate) const = 0;
    virtual void SetBakeBindRealtime(bool on) = 0;
    virtual bool GetBakeBindRealtime() const = 0;

    // Object groups of its scene that the light does not affect.
    virtual void SetUnlitGroups(const GroupMask &groups) = 0;
    virtual const GroupMask &GetUnlitGroups() const = 0;
    virtual bool SetGroupLit(const char *group, bool lit) = 0;

    // Everything below forwards to the render light. See ILightBase.

    LightType GetType() const { return GetRenderLight().GetType(); }
    int32_t GetIndex() const { return GetRenderLight().GetId(); }
    const math3d::Vector3 &GetDirection() const { return GetRenderLight().GetDirection(); }
    int32_t GetUsage() const { return GetRenderLight().GetFlags(); }
    bool IsGlobal() const { return !(GetUsage() & LightUse::kLocal); }
    bool IsShadowEnabled() const { return GetUsage() & LightUse::kShadow; }
    bool IsLit() const { return !(GetUsage() & LightUse::kUnlit); }
    void SetEnable(bool on) { GetRenderLight().SetEnable(on); }
    bool IsEnable() const { return GetRenderLight().IsEnabled(); }
    float GetRange() const { return GetRenderLight().GetRange(); }
    void SetAttenuation(float constant, float linear, float quadratic) {
        GetRenderLight().SetAttenuation(constant, linear, quadratic);
    }
    void SetInnerConeAngle(float radians) { GetRenderLight().SetInnerConeAngle(radians); }
    void SetOuterConeAngle(float radians) { GetRenderLight().SetOuterConeAngle(radians); }
    void SetIntensity(float intensity) { GetRenderLight().SetIntensity(intensity); }
    float GetIntensity() const { return GetRenderLight().GetIntensity(); }
    void SetPointLightRef(const math3d::Color &color) { GetRenderLight().SetPointLightRef(color); }
    const math3d::Color &GetPointLightRef() const { return GetRenderLight().GetPointLightRef(); }
    void SetLightChannel(int32_t channel) { GetRenderLight().SetLightChannel(channel); }
    int32_t GetLightChannel() const { return GetRenderLight().GetLightChannel(); }

    // The cut-off power, then the shadow bias as y, x, z.
    void SetCustomAttr(const Four &values) { GetRenderLight().SetCutoffAndBias(values); }
    const Four &GetCustomAttr() const { return GetRenderLight().GetCutoffAndBias(); }
    void SetCutoffPower(float power) {
        const Four &now = GetCustomAttr();
        SetCustomAttr({power, now[1], now[2], now[3]});
    }
    float GetCutoffPower() const { return GetCustomAttr()[0]; }
    void SetShadowBias(const math3d::Vector3 &bias) { SetCustomAttr({GetCutoffPower(), bias.y, bias.x, bias.z}); }
    math3d::Vector3 GetShadowBias() const { return {GetCustomAttr()[2], GetCustomAttr()[1], GetCustomAttr()[3]}; }
    // For the game's own shaders.
    void SetCustomAttr2(const Four &values) { GetRenderLight().SetShaderParam(values); }
    const Four &GetCustomAttr2() const { return GetRenderLight().GetShaderParam(); }

    void SetShadowDuplex(bool on) { GetRenderLight().SetShadowDuplex(on); }
    bool IsShadowDuplex() const { return GetRenderLight().IsShadowDuplex(); }
    void SetShadowAlpha(float alpha) { GetRenderLight().SetShadowAlpha(alpha); }
    float GetShadowAlpha() const { return GetRenderLight().GetShadowAlpha(); }
    void SetShadowWidth(float width) { GetRenderLight().SetShadowWidth(width); }
    float GetShadowWidth() const { return GetRenderLight().GetShadowWidth(); }
    void SetShadowBlur(bool on) { GetRenderLight().SetShadowBlur(on); }
    bool IsShadowBlur() const { return GetRenderLight().IsShadowBlur(); }
    void SetShadowQuality(int32_t quality) { GetRenderLight().SetShadowQuality(quality); }
    int32_t GetShadowQuality() const { return GetRenderLight().GetShadowQuality(); }
    void SetShadowDepthBias(float bias) { GetRenderLight().SetShadowDepthBias(bias); }
    float GetShadowDepthBias() const { return GetRenderLight().GetShadowDepthBias(); }
    void SetShadowCasterInfo(float center, float radius) { GetRenderLight().SetShadowCasterInfo(center, radius); }
    void GetShadowCasterInfo(float &center, float &radius) const {
        GetRenderLight().GetShadowCasterInfo(center, radius);
    }
    void SetShadowBlendAll(bool on) { GetRenderLight().SetShadowBlendAll(on); }
    bool IsShadowBlendAll() const { return GetRenderLight().IsShadowBlendAll(); }

    void SetBakeColor(const math3d::Color &color) { GetRenderLight().SetBakeColor(color); }
    const math3d::Color &GetBakeColor() const { return GetRenderLight().GetBakeColor(); }
    void SetBakeIntensity(float intensity) { GetRenderLight().SetBakeIntensity(intensity); }
    float GetBakeIntensity() const { return GetRenderLight().GetBakeIntensity(); }
    void SetBakeRange(float range) { GetRenderLight().SetBakeRange(range); }
    float GetBakeRange() const { return GetRenderLight().GetBakeRange(); }
    void SetBakeCutoffPower(float power) { GetRenderLight().SetBakeCutoffPower(power); }
    float GetBakeCutoffPower() const { return GetRenderLight().GetBakeCutoffPower(); }
    void SetBakeCastShadow(bool on) { GetRenderLight().SetBakeCastShadow(on); }
    bool GetBakeCastShadow() const { return GetRenderLight().IsBakeCastShadow(); }
};

} // namespace kivo::world
