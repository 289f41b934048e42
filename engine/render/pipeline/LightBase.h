/*
 * Holds the state of one light: its shape, color, shadow settings and bake settings. Callers set
 * it through ILightBase, and ApplyLights reads it back to fill the shader records. That code casts
 * the lights of a usage straight to LightBase, so no other implementation of the interface may be
 * put into one. LightRegistry goes through the same class to refresh shadow maps and to clear the
 * prepared mark, which setters such as SetDiffuse clear too.
 */
#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Matrix.h"
#include "engine/render/pipeline/ILightBase.h"

#include <memory>

namespace kivo::render {

// Implements all three types of light. A copy has the same id and shares the shadow map.
class LightBase : public ILightBase {
public:
    LightBase(LightType type, int32_t id);
    // The copy takes over the prepared mark as well. It isn't entered in LightRegistry, so the
    // registry's ClearPrepared and UpdateShadowMaps don't reach it.
    LightBase(const LightBase &) = default;
    // Overwrites type_ and id_ too. A light made by LightRegistry must not be the target, because
    // its destructor frees the slot that GetId() names at that time.
    LightBase &operator=(const LightBase &) = default;
    ~LightBase() override;

    LightType GetType() const final { return type_; }
    int32_t GetId() const final { return id_; }
    void SetEnable(bool on) final { enabled_ = on; }
    bool IsEnabled() const final { return enabled_; }
    // An unlit light adds no color to the shader records, but a directional main light still
    // supplies its direction there, since shadows need it.
    void SetLitEnable(bool on) final { lit_ = on; }
    bool IsLitEnabled() const final { return lit_; }
    void SetFlags(int32_t flags) final { flags_ = flags; }
    int32_t GetFlags() const final { return flags_; }
    void SetLightChannel(int32_t channel) final { channel_ = channel; }
    int32_t GetLightChannel() const final { return channel_; }

    void SetPosition(const math3d::Vector3 &position) final;
    const math3d::Vector3 &GetPosition() const final { return position_; }
    void SetDirection(const math3d::Vector3 &direction) final;
    const math3d::Vector3 &GetDirection() const final { return direction_; }
    void SetRange(float range) final;
    float GetRange() const final { return range_; }
    void SetAttenuation(float constant, float linear, float quadratic) final;
    void GetAttenuation(float &constant, float &linear, float &quadratic) const final;
    void SetInnerConeAngle(float angle) final;
    float GetInnerConeAngle() const final { return innerCone_; }
    void SetOuterConeAngle(float angle) final;
    float GetOuterConeAngle() const final { return outerCone_; }

    void SetDiffuse(const math3d::Color &color) final { Change(diffuse_, color); }
    const math3d::Color &GetDiffuse() const final { return diffuse_; }
    void SetIntensity(float intensity) final { intensity_ = intensity; }
    float GetIntensity() const final { return intensity_; }
    // MakeRecord subtracts this from the diffuse color before it applies the intensity: diffuse
    // 0.8, reference 0.3 and intensity 2 give (0.8 - 0.3) * 2 = 1.
    void SetPointLightRef(const math3d::Color &color) final;
    const math3d::Color &GetPointLightRef() const final { return reference_; }
    void SetCutoffAndBias(const std::array<float, 4> &values) final { cutoffAndBias_ = values; }
    const std::array<float, 4> &GetCutoffAndBias() const final { return cutoffAndBias_; }
    void SetShaderParam(const std::array<float, 4> &values) final { Change(shaderParam_, values); }
    const std::array<float, 4> &GetShaderParam() const final { return shaderParam_; }

    bool EnableShadow(bool on) final;
    // Creates or releases the shadow map. The light has one while both its own switch and the renderer's are on.
    void UpdateShadowMap();
    // Tells only the light's own switch. It can be true while GetShadowMap() is null, because the
    // renderer's switch counts too.
    bool IsShadowEnabled() const final { return shadow_.enabled; }
    // The pointer is borrowed from shadow_.map. Whether it is null also decides if a point light
    // at index 0 becomes the main light.
    IShadowMap *GetShadowMap() const final { return shadow_.map.get(); }
    void SetShadowMap(std::shared_ptr<IShadowMap> map) { shadow_.map = std::move(map); }
    // Matrix 0 is the view-projection matrix and matrix 1 the inverse view matrix. Both go to the
    // shaders for the first light of a usage, with or without a shadow map.
    void SetLightMatrix0(const math3d::Matrix &viewProjection) final { shadow_.viewProjection = viewProjection; }
    const math3d::Matrix &GetLightMatrix0() const { return shadow_.viewProjection; }
    void SetLightMatrix1(const math3d::Matrix &inverseView) final { shadow_.inverseView = inverseView; }
    const math3d::Matrix &GetLightMatrix1() const { return shadow_.inverseView; }
    void SetShadowDuplex(bool on) final { shadow_.duplex = on; }
    bool IsShadowDuplex() const final { return shadow_.duplex; }
    void SetShadowAlpha(float alpha) final { shadow_.alpha = alpha; }
    float GetShadowAlpha() const final { return shadow_.alpha; }
    void SetShadowWidth(float width) final { shadow_.width = width; }
    float GetShadowWidth() const final { return shadow_.width; }
    void SetShadowBlur(bool on) final { shadow_.blur = on; }
    bool IsShadowBlur() const final { return shadow_.blur; }
    void SetShadowQuality(int32_t quality) final;
    int32_t GetShadowQuality() const final { return shadow_.quality; }
    void SetShadowBlendAll(bool on) final { shadow_.blendAll = on; }
    bool IsShadowBlendAll() const final { return shadow_.blendAll; }
    void SetShadowCasterInfo(float center, float radius) final;
    void GetShadowCasterInfo(float &center, float &radius) const final;
    void SetShadowDepthBias(float bias) final { shadow_.depthBias = bias; }
    float GetShadowDepthBias() const final { return shadow_.depthBias; }

    // The bake values are kept apart from the realtime ones; ApplyLights reads none of them.
    void SetBakeColor(const math3d::Color &color) final { bake_.color = color; }
    const math3d::Color &GetBakeColor() const final { return bake_.color; }
    void SetBakeIntensity(float intensity) final { bake_.intensity = intensity; }
    float GetBakeIntensity() const final { return bake_.intensity; }
    void SetBakeRange(float range) final { bake_.range = range; }
    float GetBakeRange() const final { return bake_.range; }
    void SetBakeCutoffPower(float power) final { bake_.cutoffPower = power; }
    float GetBakeCutoffPower() const final { return bake_.cutoffPower; }
    void SetBakeCastShadow(bool on) final { bake_.castsShadow = on; }
    bool IsBakeCastShadow() const final { return bake_.castsShadow; }

    // For code that keeps data derived from the light. The mark is cleared when the light's position, shape, or color
    // changes, and when the device is lost.
    void MarkPrepared() { prepared_ = true; }
    void ClearPrepared() { prepared_ = false; }
    bool IsPrepared() const { return prepared_; }

private:
    void DropShadowMap();
    // Clears the mark even if the new value equals the old one, so setting the same color again
    // still makes derived data count as stale.
    template <class Value>
    void Change(Value &field, const Value &value) {
        field = value;
        prepared_ = false;
    }

    LightType type_;
    int32_t id_;
    bool enabled_ = true, lit_ = true, prepared_ = false;
    int32_t flags_ = 1, channel_ = -1;

    math3d::Color diffuse_, reference_;
    float intensity_ = 1;
    std::array<float, 4> shaderParam_{}, cutoffAndBias_{1, 0, 0, 0};
    math3d::Vector3 position_, direction_{0, -1, 0}, attenuation_;
    float range_ = 0, innerCone_ = 0, outerCone_ = 0;

    // Copies of a light share only the map. The matrices and settings are separate values, so a
    // later change to the original doesn't show in a copy.
    struct {
        std::shared_ptr<IShadowMap> map;
        math3d::Matrix viewProjection, inverseView;
        bool enabled = false, duplex = false, blur = false, blendAll = false;
        float alpha = 1, depthBias = 0.001f, width = 0.2f, casterCenter = 330, casterRadius = 300;
        int32_t quality = -1;
    } shadow_;
    struct {
        math3d::Color color;
        float intensity = 1, range = 0, cutoffPower = 1;
        bool castsShadow = true;
    } bake_;
};

} // namespace kivo::render
