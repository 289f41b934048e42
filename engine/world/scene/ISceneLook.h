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

// Environment, sky, mirrors, and vegetation of a scene.
class ISceneLook {
public:
    // --- Environment

    virtual SceneEnvironment &GetEnvironment() = 0;
    // Loads an environment element (see docs/scene-files.md). `path` is only used for messages. With `withLights`, also
    // changes the lights that the element names. Heights and boxes in the element are relative to `position`.
    virtual void LoadEnv(const utils::XmlDoc &element, const char *path, bool withLights,
                         const math3d::Vector3 &position = {}) = 0;
    // Replaces a blend that is still running.
    virtual void BlendEnv(const utils::XmlDoc &target, const EnvBlendOptions &options) = 0;
    // The file switches post-process stages on and off, and sets their parameters.
    virtual void LoadPostProcess(const char *path) = 0;
    // Call when the renderer has created new post-process stages. They do not have the settings of the scene's files
    // yet.
    virtual void RefreshPostProcess() = 0;
    virtual void SetAmbientColor(math3d::Color32 color) = 0;
    virtual math3d::Color32 GetAmbientColor() const = 0;
    virtual void SetFog(const FogDesc &fog) = 0;
    // Everything that FogParams does not contain gets the defaults of FogDesc.
    virtual void SetFogParams(const FogParams &params) = 0;
    virtual const FogDesc &GetFog() const = 0;
    virtual bool IsDefaultLightEnabled() const = 0;
    // Adds shader macros to those of the scene, or changes their values. They apply to all models of the scene,
    // including those that are added later.
    virtual void SetMacros(std::span<const SceneMacro> macros) = 0;
    virtual std::span<const SceneMacro> GetMacros() const = 0;
    // `path` is a model file. The old sky is removed even if the new one cannot be loaded. An empty path changes
    // nothing.
    virtual bool SetSkyBox(const char *path) = 0;
    // Both return null if there is no sky.
    virtual const char *GetSkyBoxFile() const = 0;
    virtual render::IMaterial *GetSkyMaterial(uint32_t submesh) const = 0;
    // Shows a mix of two images behind all objects, but in front of the sky. `mix` goes from 0 (the first image) to 1
    // (the second).
    virtual bool SetBackground(const char *first, const char *second, float mix) = 0;
    virtual const char *GetBackgroundPath() const = 0;
    virtual void SetBackgroundVisible(bool visible) = 0;
    // Removes the point clouds of all scene nodes.
    virtual void ClearPointCloud() = 0;

    // --- Mirrors and vegetation, which come from the scene's files. For modes and culling, see MirrorMgr

    // `uuid` is the identifier of the mirror's node, in the format "%08X-%08X-%08X-%08X". Returns null if there is no
    // such mirror.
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

    // These only exist for scripts. The density of plants cannot be changed.
    void SetVegetationDensity(float) {}
    float GetVegetationDensity() const { return 0; }

protected:
    ~ISceneLook() = default;
};

} // namespace kivo::world
