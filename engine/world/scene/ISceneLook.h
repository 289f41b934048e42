#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Vector.h"

#include <cstdint>
#include <span>
#include <string>

namespace kivo::render {
class IMaterial;
}
namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

class IMirror;
struct EnvBlendOptions;
struct FogDesc;
struct SceneEnvironment;

struct FogParams {
    int32_t type = 1, mode = 1;
    math3d::Color32 color;
    float start = 0, end = 1, density = 1;
    float custom0 = 0, custom1 = 0; // the heights between which height fog lies
    float shaderDensity = 1;
};

struct SceneMacro {
    std::string name, value;
};

// A scene's light and air, its sky, its mirrors and its plants.
class ISceneLook {
public:
    // --- Environment

    virtual SceneEnvironment &GetEnvironment() = 0;
    // From an environment element (docs/scene-files.md). The path is for messages. `withLights`: the lights that it
    // names are changed, too. Heights and boxes in it count from `place`.
    virtual void LoadEnv(const utils::XmlDoc &element, const char *path, bool withLights,
                         const math3d::Vector3 &place = {}) = 0;
    // Takes the place of a blend that runs.
    virtual void BlendEnv(const utils::XmlDoc &target, const EnvBlendOptions &options) = 0;
    // Switches the renderer's stages, and sets their parameters.
    virtual void LoadPostProcess(const char *path) = 0;
    // The renderer has made its stages anew, which then know nothing of what the scene's files ask for.
    virtual void RefreshPostProcess() = 0;
    virtual void SetAmbientColor(math3d::Color32 color) = 0;
    virtual math3d::Color32 GetAmbientColor() const = 0;
    virtual void SetFog(const FogDesc &fog) = 0;
    // All that these do not name becomes as in a new FogDesc.
    virtual void SetFogParams(const FogParams &params) = 0;
    virtual const FogDesc &GetFog() const = 0;
    virtual bool IsDefaultLightEnabled() const = 0;
    // Adds them to its own, or replaces their values. All its models get them, also those that come later.
    virtual void SetMacros(std::span<const SceneMacro> macros) = 0;
    virtual std::span<const SceneMacro> GetMacros() const = 0;
    // A model's file. The old sky goes even if the new one cannot be loaded; the empty path changes nothing.
    virtual bool SetSkyBox(const char *path) = 0;
    // Both are null without one.
    virtual const char *GetSkyBoxFile() const = 0;
    virtual render::IMaterial *GetSkyMaterial(uint32_t submesh) const = 0;
    // Two pictures behind all objects, and over the sky; `mix` goes from 0, the first, to 1.
    virtual bool SetBackground(const char *first, const char *second, float mix) = 0;
    virtual const char *GetBackgroundPath() const = 0;
    virtual void SetBackgroundVisible(bool visible) = 0;
    // Of all its scene nodes.
    virtual void ClearPointCloud() = 0;

    // --- Mirrors and plants, which come from its files. MirrorMgr tells of modes and culling

    // By "%08X-%08X-%08X-%08X", the identifier of its node. Null when there is none.
    virtual IMirror *FindMirror(const char *uuid) const = 0;
    virtual void EnableMirrorReflect(int mode) = 0;
    virtual int IsMirrorReflectEnabled() const = 0;
    virtual void SetMirrorCullCenter(const math3d::Vector3 &center) = 0;
    virtual const math3d::Vector3 &GetMirrorCullCenter() const = 0;
    virtual void SetMirrorCullRadius(float radius) = 0;
    virtual float GetMirrorCullRadius() const = 0;
    // Off in a new scene.
    virtual void EnableVegetation(bool enable) = 0;
    virtual bool IsVegetationEnabled() const = 0;

    // Scripts may ask for these; plants have one density.
    void SetVegetationDensity(float) {}
    float GetVegetationDensity() const { return 0; }

protected:
    ~ISceneLook() = default;
};

} // namespace kivo::world
