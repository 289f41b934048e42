#pragma once

#include "engine/render/IRenderer.h"

#include <memory>

namespace kivo::device {
class KivoDevice;
}

namespace kivo::render {

class ChartOverlay;
class TurningCube;

class Renderer : public IRenderer {
public:
    static Renderer &Instance();

    bool Initialize(int32_t window, const game::RenderSettings &mode) override;
    bool SetRenderMode(const game::RenderSettings &mode) override;
    bool BeginFrame() override;
    bool Render() override;
    void EndRender() override;
    void GetBackBufferSize(int32_t &width, int32_t &height) const override;
    const Viewport &GetViewport() const override;
    void SetViewport(const Viewport &viewport) override;
    void UpdateFrameTime() override;
    double GetFrameTime() const override { return runningTime_; }
    void AddRenderStep(StepType, TargetId, ISceneContext *, const IRenderCommand *) override {}
    void AddCustomStep(std::shared_ptr<ICustomStep>) override {}
    void SubmitRenderContext(IRenderContext &) override {}
    ISceneContext *GetCurrentSceneContext() const override { return nullptr; }
    IRenderTarget *GetCurrentStepTarget() const override { return nullptr; }
    StepType GetCurrentStepType() const override { return StepType::Default; }
    bool GetCurrentTargetSize(int32_t &, int32_t &) const override { return false; }
    bool GetCurrentTargetScale(int32_t &, int32_t &, float &, float &) const override { return false; }
    // Null when there is no such target.
    const Viewport *FindTargetViewport(TargetId id) const;

    std::unique_ptr<IRenderContext> CreateRenderContext() override;
    std::unique_ptr<ISceneContext> CreateSceneContext() override;
    std::unique_ptr<ICameraBase> CreateCamera() override;
    std::unique_ptr<ILightBase> CreateLight(LightType type) override;
    std::unique_ptr<ILightUsage> CreateLightUsage(int32_t capacity) override;
    void SetPointLightRef(const math3d::Color &color) override;

    bool SaveScreenToFile(const char *path, image::ImageFileType format, common::AsyncPriority priority,
                          common::AsyncData **task) override;
    device::DeviceKind GetDeviceType() const override;
    // Nothing draws by kinds yet.
    int GetDrawCount(int) const override { return 0; }
    TexturePtr CreateTexture(const char *path, const TextureRequest &request, common::AsyncPriority priority,
                             common::AsyncData **task) override;
    TexturePtr CreateTextureClip(const char *path, const math3d::Rect &part) override;
    TexturePtr CreateEmptyTexture(const char *name, const TextureRequest &request) override;
    ITextureGroup *LoadTextureGroup(const char *path) override;
    ITexture *GetDefaultTexture(uint32_t colour, TextureKind kind) override;
    std::unique_ptr<ITextureShader> CreateTextureShader() override;
    void ReloadTexture(const char *path) override;
    void RefreshTextures() override;

    // RendererMaterials.cpp
    common::Held<IMaterial> LoadMaterial(const char *path) override;
    common::Held<IMaterial> CreateMaterialFromTechnique(ITechnique &technique) override;
    common::Held<IMaterial> CloneMaterial(const IMaterial &material) override;
    common::Held<IMaterialGroup> CreateMaterialGroup() override;
    common::Held<IMaterialGroupData> LoadMaterialGroupData(const char *path) override;
    common::Held<IMaterialGroupData> CreateMaterialGroupData(std::string_view bytes) override;
    common::Held<IMaterialGroupData> CloneMaterialGroupData(const IMaterialGroupData &data) override;
    common::Held<IMaterialGroupData> CreateEmptyMaterialGroupData() override;
    common::Held<IMaterial> AddRefMaterial(SharedObject *resource) override;
    common::Held<IMaterialGroupData> AddRefMaterialGroupData(SharedObject *resource) override;
    common::Held<ITextureGroup> AddRefTextureGroup(SharedObject *resource) override;
    void SetEffectParser(const std::string &key, const std::string &value) override;
    bool CreateEffectCache(const char *macroFile, const char *folder, const char *list, int32_t number) override;
    bool CreateEffectCacheWithMacros(const MacroDefinitions &macros, const char *folder, const char *list,
                                     int32_t number) override;
    bool PreloadEffectCache(std::span<const EffectPreloadEntry> entries) override;
    EffectPreloadProgress GetPreloadEffectCacheProgress() const override;
    void DeleteEffectCacheFiles() override;
    TexturePtr CreateRandomTexture(const RandomTextureDesc &desc) override;
    void SetTextureSkipLevel(uint32_t level) override;
    bool GetTextureSkipLock() const { return textureSkipLock_; }

    // The device goes. Initialize may follow.
    void Release();

protected:
    Renderer();
    virtual ~Renderer();

    bool textureSkipLock_ = false; // for a renderer that needs all levels

private:
    // After the techniques have been started, and before they are released.
    void StartMaterials(const utils::XmlDoc &config);
    void ReleaseMaterials();

    double runningTime_ = 0;
    std::unique_ptr<device::KivoDevice> device_;
    std::unique_ptr<TurningCube> cube_; // what there is to see without a world
    std::unique_ptr<ChartOverlay> charts_;
};

} // namespace kivo::render
