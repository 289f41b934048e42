#pragma once

#include "engine/world/scene/ISceneLook.h"
#include "engine/world/scene/SceneEnvironment.h"

namespace kivo::world {

class EnvBlend;
class IModel;
class Scene;
class SceneBackground;
class ScenePostProcess;
class SkyBox;

// What a scene looks like apart from its objects: its light, air and weather, which may blend into others, its sky, the
// pictures behind all, the shader macros of its models, and what it asks of post-processing.
class SceneLook {
public:
    explicit SceneLook(Scene &scene);
    ~SceneLook();

    SceneEnvironment environment;

    void SetFog(const FogDesc &fog);
    void SetFogParams(const FogParams &params);
    // After the fog's mode has changed from that one.
    void SelectFogShaders(int32_t modeBefore);
    void Blend(const utils::XmlDoc &target, const EnvBlendOptions &options);
    void EndBlend();
    void Step(double now);
    // With the ground on which its fog lies.
    void Raise(float height);

    void SetMacros(std::span<const SceneMacro> macros);
    std::span<const SceneMacro> GetMacros() const { return macros_; }
    void ApplyMacros(IModel &model) const;

    bool SetSkyBox(const char *path);
    void RemoveSkyBox();
    SkyBox *GetSkyBox() const { return sky_.get(); }
    const char *GetSkyBoxFile() const;
    render::IMaterial *GetSkyMaterial(uint32_t submesh) const;

    SceneBackground &GetBackground() const { return *background_; }
    ScenePostProcess &GetPostProcess() const { return *postProcess_; }

private:
    Scene &scene_;
    std::vector<SceneMacro> macros_;
    std::unique_ptr<SkyBox> sky_;
    std::unique_ptr<SceneBackground> background_;
    std::unique_ptr<ScenePostProcess> postProcess_;
    std::unique_ptr<EnvBlend> blend_; // while one runs
};

} // namespace kivo::world
