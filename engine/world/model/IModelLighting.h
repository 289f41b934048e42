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

// The part of a light map that belongs to a model, and how its texels are decoded.
struct LightMapRegion {
    math3d::Rect rect = {0, 0, 1, 1};
    int32_t encodeType = 0;
    math3d::Vector3 scale = {1, 1, 1};
};

// Spherical harmonics in the order that shaders expect: the factors of (x, y, z, 1) for red, green, and blue; the
// factors of (xy, yz, zz, zx) for each; the three factors of xx - yy; and a 1.
using SHCoefficients = std::array<float, 28>;

struct SHMainLight {
    math3d::Vector3 direction;
    math3d::Vector3 color;    // what remains for the ambient light
    math3d::Vector3 strength; // of the main light, as red, green, and blue
};

// The kinds of baked light that a model's materials need from the scene.
struct BakedLightNeeds {
    bool harmonics = false;    // from the point clouds
    bool ambientCube = false;  // from the map of dynamic GI
    bool lightsInCube = false; // the same, and the model's lights are added to the cube

    bool WantsCube() const { return ambientCube || lightsInCube; }
};

// Lighting of a model.
class IModelLighting {
public:
    static constexpr int32_t kAllChannels = -1;

    // Only lights that have at least one of these channel bits light the model. With UseNearestLight, the others are
    // not excluded, but come last.
    virtual void SetLightChannel(int32_t channels) = 0;
    virtual int32_t GetLightChannel() const = 0;
    // If on, the lights are sorted: directional lights first, then the others from near to far.
    virtual void UseNearestLight(bool use) = 0;
    virtual bool IsUseNearestLight() const = 0;

    // Each of these gives the model its own materials. Returns false if a material has no macros. For a single sub-mesh
    // and for RNM maps, the material must also declare the macros that are needed.
    virtual bool SetLightMap(render::ITexture *texture, const LightMapRegion &region) = 0;
    virtual bool SetSubmeshLightMap(render::ITexture *texture, const LightMapRegion &region, uint32_t submesh) = 0;
    // Three light maps for three directions, for materials with normal maps.
    virtual bool SetRNMLightMap(const std::array<render::ITexture *, 3> &textures, const math3d::Rect &rect) = 0;
    virtual bool SetLightMapFile(const char *path, const LightMapRegion &region) = 0;
    virtual bool SetSubmeshLightMapFile(const char *path, const LightMapRegion &region, uint32_t submesh) = 0;
    virtual bool SetRNMLightMapFiles(const std::array<const char *, 3> &paths, const math3d::Rect &rect) = 0;
    virtual void ClearLightMap() = 0;

    // These three are on the hot path. The cube contains the light from +x, -x, +y, -y, +z, and -z. In shaders it is
    // called DynamicGi.
    virtual BakedLightNeeds GetBakedLightNeeds() = 0;
    virtual void SetAmbientCube(const std::array<math3d::Vector3, 6> &cube) = 0;
    virtual void ClearAmbientCube() = 0;

    virtual void SetSHLighting(const SHCoefficients &coefficients) = 0;
    // True if SetSHLighting was called since the last AddMeshFile.
    virtual bool IsSHLightingSet() const = 0;
    virtual std::optional<SHMainLight> GetSHMainLight() const = 0;

protected:
    ~IModelLighting() = default;
};

} // namespace kivo::world
