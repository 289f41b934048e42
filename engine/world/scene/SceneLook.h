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

// The look of a scene, apart from its objects: the environment, which can blend into another one, the sky, the
// background images, the shader macros of its models, and its post-process settings.
class SceneLook {
public:
    explicit SceneLook(Scene &scene);
    ~SceneLook();

    SceneEnvironment environment;

    void SetFog(const FogDesc &fog);
    void SetFogParams(const FogParams &params);
    // Call after the fog's mode has changed.
    void SelectFogShaders(int32_t modeBefore);
    void Blend(const utils::XmlDoc &target, const EnvBlendOptions &options);
    void EndBlend();
    void Step(double now);
    // Moves height fog along with the ground.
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
