#pragma once

#include "engine/math3d/Vector.h"
#include "engine/render/pipeline/ILightBase.h"

#include <cmath>

namespace kivo::render {

// The cone of a spot light for GetCone in the shaders' lib/shading.inc. `direction` is the direction of the light, in
// the space that the shader uses. The light's angles are those of the whole cone, from side to side.
inline std::array<float, 4> GetSpotCone(const ILightBase &light, const math3d::Vector3 &direction) {
    const float inner = std::cos(light.GetInnerConeAngle() / 2), outer = std::cos(light.GetOuterConeAngle() / 2);
    const float slope = 1 / std::max(inner - outer, 0.001f);
    const float scale = slope / std::sqrt(std::max(direction.Dot(direction), 1e-20f));
    return {direction.x * scale, direction.y * scale, direction.z * scale, -outer * slope};
}

} // namespace kivo::render
