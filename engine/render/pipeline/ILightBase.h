#pragma once

#include "engine/math3d/Forward.h"

#include <array>
#include <cstdint>
#include <vector>

namespace kivo::render {

class IShadowMap;

// Scripts, scene files, and shaders use these values.
enum class LightType : int32_t { Point = 1, Spot = 2, Directional = 3 };

// The properties of one light. Setters do nothing if the light's type does not have the property. Main thread.
class ILightBase {
public:
    // Remove a light from all usages before it is destroyed.
    virtual ~ILightBase() = default;

    virtual LightType GetType() const = 0;
    // A small number, unique among the existing lights.
    virtual int32_t GetId() const = 0;
    virtual void SetEnable(bool on) = 0;
    virtual bool IsEnabled() const = 0;
    // If off, the light illuminates nothing, but may still cast shadows.
    virtual void SetLitEnable(bool on) = 0;
    virtual bool IsLitEnabled() const = 0;
    // Flags and channel are only stored here, for the light's owner.
    virtual void SetFlags(int32_t flags) = 0;
    virtual int32_t GetFlags() const = 0;
    virtual void SetLightChannel(int32_t channel) = 0;
    virtual int32_t GetLightChannel() const = 0;

    // --- Shape

    virtual void SetPosition(const math3d::Vector3 &position) = 0;
    virtual const math3d::Vector3 &GetPosition() const = 0;
    // The direction in which the light travels.
    virtual void SetDirection(const math3d::Vector3 &direction) = 0;
    virtual const math3d::Vector3 &GetDirection() const = 0;
    virtual void SetRange(float range) = 0;
    virtual float GetRange() const = 0;
    virtual void SetAttenuation(float constant, float linear, float quadratic) = 0;
    virtual void GetAttenuation(float &constant, float &linear, float &quadratic) const = 0;
    // Angles of a spot light's whole cone, in radians.
    virtual void SetInnerConeAngle(float angle) = 0;
    virtual float GetInnerConeAngle() const = 0;
    virtual void SetOuterConeAngle(float angle) = 0;
    virtual float GetOuterConeAngle() const = 0;

    // --- Values for shaders

    virtual void SetDiffuse(const math3d::Color &color) = 0;
    virtual const math3d::Color &GetDiffuse() const = 0;
    virtual void SetIntensity(float intensity) = 0;
    virtual float GetIntensity() const = 0;
    // Subtracted from the diffuse color of a point light.
    virtual void SetPointLightRef(const math3d::Color &color) = 0;
    virtual const math3d::Color &GetPointLightRef() const = 0;
    // The exponent of the cutoff, then three shadow biases.
    virtual void SetCutoffAndBias(const std::array<float, 4> &values) = 0;
    virtual const std::array<float, 4> &GetCutoffAndBias() const = 0;
    virtual void SetShaderParam(const std::array<float, 4> &values) = 0;
    virtual const std::array<float, 4> &GetShaderParam() const = 0;

    // --- Shadows

    // Returns false while the renderer's shadow maps are off; the setting takes effect when they are on. For a spot
    // light, returns true, but the light gets no shadow.
    virtual bool EnableShadow(bool on) = 0;
    virtual bool IsShadowEnabled() const = 0;
    virtual IShadowMap *GetShadowMap() const = 0; // null if there is none to draw
    virtual void SetLightMatrix0(const math3d::Matrix &viewProjection) = 0;
    virtual void SetLightMatrix1(const math3d::Matrix &inverseView) = 0;
    // Whether a point light also casts shadows of objects above it.
    virtual void SetShadowDuplex(bool on) = 0;
    virtual bool IsShadowDuplex() const = 0;
    // The darkness of the shadow, from 0 to 1.
    virtual void SetShadowAlpha(float alpha) = 0;
    virtual float GetShadowAlpha() const = 0;
    // Width and blur are only stored.
    virtual void SetShadowWidth(float width) = 0;
    virtual float GetShadowWidth() const = 0;
    virtual void SetShadowBlur(bool on) = 0;
    virtual bool IsShadowBlur() const = 0;
    // -1 changes nothing.
    virtual void SetShadowQuality(int32_t quality) = 0;
    virtual int32_t GetShadowQuality() const = 0;
    // Passed to shaders.
    virtual void SetShadowBlendAll(bool on) = 0;
    virtual bool IsShadowBlendAll() const = 0;
    // For a directional light: the sphere that the shadow map covers. Its center is `center` units in front of the
    // camera. If the radius is 0, the shadow map is fitted to the objects that cast shadows.
    virtual void SetShadowCasterInfo(float center, float radius) = 0;
    virtual void GetShadowCasterInfo(float &center, float &radius) const = 0;
    virtual void SetShadowDepthBias(float bias) = 0;
    virtual float GetShadowDepthBias() const = 0;

    // --- Only stored, for tools that bake light maps

    virtual void SetBakeColor(const math3d::Color &color) = 0;
    virtual const math3d::Color &GetBakeColor() const = 0;
    virtual void SetBakeIntensity(float intensity) = 0;
    virtual float GetBakeIntensity() const = 0;
    virtual void SetBakeRange(float range) = 0;
    virtual float GetBakeRange() const = 0;
    virtual void SetBakeCutoffPower(float power) = 0;
    virtual float GetBakeCutoffPower() const = 0;
    virtual void SetBakeCastShadow(bool on) = 0;
    virtual bool IsBakeCastShadow() const = 0;
};

// The lights that affect an object or a view. Does not own them. The first one is the main light, which may cast
// shadows.
class ILightUsage {
public:
    virtual ~ILightUsage() = default;

    // Returns false if the set is full. A light can be added twice.
    virtual bool AddLight(ILightBase *light) = 0;
    // Removes the first entry of the light. Returns false if there is none.
    virtual bool RemoveLight(const ILightBase *light) = 0;
    virtual void ClearLights() = 0;
    // Changing the capacity empties the set.
    virtual void SetCapacity(int32_t capacity) = 0;
    // Null past the end.
    virtual ILightBase *GetLight(uint32_t index) const = 0;
    virtual int32_t GetLightCount() const = 0;
};

// Indices of the lights in a usage that affect an object, the most important first.
using LightOrder = std::vector<uint32_t>;

} // namespace kivo::render
