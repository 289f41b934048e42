#pragma once

#include "engine/math3d/Rect.h"
#include "engine/math3d/Vector.h"

#include <array>
#include <cstdint>
#include <optional>

namespace kivo::render {
class ITexture;
}

namespace kivo::world {

// Where a model lies on a light map, and how its texels are read.
struct LightMapPlace {
    math3d::Rect rect = {0, 0, 1, 1};
    int32_t encodeType = 0;
    math3d::Vector3 scale = {1, 1, 1};
};

// Spherical harmonics as shaders take them. Red, green and blue each have the factors of (x, y, z, 1); then each has
// those of (xy, yz, zz, zx); then come the three factors of xx - yy, and a 1.
using SHCoefficients = std::array<float, 28>;

struct SHMainLight {
    math3d::Vector3 direction;
    math3d::Vector3 color;    // that remains for the ambient light
    math3d::Vector3 strength; // of the light itself, as red, green and blue
};

// What a model's materials ask of the light that is baked into its scene.
struct BakedLightNeeds {
    bool harmonics = false;    // from the point clouds
    bool ambientCube = false;  // from the map of dynamic GI
    bool lightsInCube = false; // the same, and its lights are added there

    bool WantsCube() const { return ambientCube || lightsInCube; }
};

// The light that a model gets.
class IModelLighting {
public:
    static constexpr int32_t kAllChannels = -1;

    // It takes the lights whose channels have a bit in common with these.
    virtual void SetLightChannel(int32_t channels) = 0;
    virtual int32_t GetLightChannel() const = 0;
    // On: directional lights first, then the others from near to far.
    virtual void UseNearestLight(bool use) = 0;
    virtual bool IsUseNearestLight() const = 0;

    // Each gives the model materials of its own, and is false when one of them has no macros, or not those needed.
    virtual bool SetLightMap(render::ITexture *texture, const LightMapPlace &place) = 0;
    virtual bool SetSubmeshLightMap(render::ITexture *texture, const LightMapPlace &place, uint32_t submesh) = 0;
    // One for each of three directions, under a normal map.
    virtual bool SetRNMLightMap(const std::array<render::ITexture *, 3> &textures, const math3d::Rect &rect) = 0;
    virtual bool SetLightMapFile(const char *path, const LightMapPlace &place) = 0;
    virtual bool SetSubmeshLightMapFile(const char *path, const LightMapPlace &place, uint32_t submesh) = 0;
    virtual bool SetRNMLightMapFiles(const std::array<const char *, 3> &paths, const math3d::Rect &rect) = 0;
    virtual void ClearLightMap() = 0;

    // These three are hot. The cube is the shaders' DynamicGi: the light from +x, -x, +y, -y, +z and -z.
    virtual BakedLightNeeds GetBakedLightNeeds() = 0;
    virtual void SetAmbientCube(const std::array<math3d::Vector3, 6> &cube) = 0;
    virtual void ClearAmbientCube() = 0;

    virtual void SetSHLighting(const SHCoefficients &coefficients) = 0;
    // Since the last mesh file was added.
    virtual bool IsSHLightingSet() const = 0;
    virtual std::optional<SHMainLight> GetSHMainLight() const = 0;

protected:
    ~IModelLighting() = default;
};

} // namespace kivo::world
