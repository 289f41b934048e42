#pragma once

#include "engine/render/resource/ITexture.h"
#include "engine/world/IWorld.h"

namespace kivo::world {

// Starts, updates and stops everything in the module. The settings that scripts change are in WorldState.h.
class World : public IWorld {
public:
    static World &Instance();

    // Null keeps the defaults. Init switches off what the device does not support.
    void ReadSettings(const utils::XmlDoc *config);
    // Releases every scene and object. Init can be called again afterwards.
    void Shutdown();

    // Stays off on a device with too few shader constants for the bones.
    void EnableGpuSkin(bool enable);
    // Switches the renderer's shadow maps, and updates the shaders of models that receive shadows.
    void EnableShadowMap(bool enable);
    // One white pixel, for draws that need some texture. Null before Init.
    render::ITexture *GetSharedTexture() const { return sharedTexture_.get(); }

    bool Init(int frameRate) override;
    void SetFrameTime(float) override {}
    void Update(float milliseconds) override;
    void Render(float milliseconds) override;
    void ClearGarbage() override;

    IScene *CreateScene(const math3d::Vector3 &halfSize) override;
    bool SetActiveScene(IScene *scene) override;
    IScene *GetActiveScene() const override;
    int GetSceneCount() const override;
    IScene *FindScene(int serial) const override;
    ILight *CreateLight(render::LightType type) override;
    ILight *CreateLightFromFile(const char *path) override;
    IDecalObject *CreateDecal(render::ITexture *texture) override;
    ISpaceNode *LoadObjectGroup(const char *path) override;
    ISpeaker *CreateSpeaker(const char *name, bool isCue, uint32_t soundFlags, bool standalone) override;
    IAreaReverb *CreateAreaReverb(const char *preset) override;
    IModel *CreateModel(const char *path) override;
    ISfxBase *CreateSfx(const char *path) override;
    IMirror *CreateMirror() override;
    bool ReloadSfxTechnique() override;
    common::Held<ITrack> CreateTrack(TrackType type) override;
    common::Held<ITrack> LoadTrack(const char *path) override;

    IWorldController &GetWorldController() override;
    bool IsShadowMapShaderEnabled() const override;
    void ShowSceneDetail(bool show) override;
    bool IsSceneDetailShown() const override;
    void SetVegHitterEnable(bool enable) override;
    bool GetVegHitterEnable() const override;
    void SetResourceReplacement(uint32_t typeId, const char *path) override;
    void SetNodeMoveCallback(void (*callback)(ISpaceNode &node)) override;
    int GetTotalParticleCount() const override;
    int GetRenderParticleCount() const override;
    void OutputDebugStatus(const utils::XmlDoc &element, int flags) override;

protected:
    World() = default;
    ~World() = default;

private:
    size_t startedKinds_ = 0;
    render::TexturePtr sharedTexture_;
};

} // namespace kivo::world
