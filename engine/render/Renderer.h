/*
 * Declares the one object through which the engine uses the renderer. Its life runs from SetConfig
 * through Initialize and the frames to Prerelease and Release, after which it can start again. In
 * a frame, steps are collected in steps_ from BeginFrame on, and Render ends that phase. Loss and
 * reset of the device arrive through the private callback interface and may come between frames,
 * so device objects held here have to be dropped or restored there. The remaining members are
 * mostly flags that the setters store and other parts of the module read.
 */
#pragma once

#include "engine/render/IDeviceCallback.h"
#include "engine/render/IRenderer.h"
#include "engine/utils/xml/XmlDoc.h"

#include <optional>

namespace kivo::render {

class SceneContext;
// The forward declarations are enough for the unique_ptr members below, as long as the constructor
// and the destructor are defined in a source file that includes the full types.
class StepQueue;
class VideoPrimitive;

// Controls the frame, and calls the managers of the render module in the right order at the start, on device loss, and
// at the end. Most other functions only forward to a manager. Each subject has a source file of its own.
class Renderer : public IRenderer, private IDeviceCallback {
public:
    // The same object for the whole process. The reference stays valid after Release, which
    // empties the renderer but doesn't destroy it.
    static Renderer &Instance();

    // --- Renderer.cpp: start, end and the window

    // Sets kivo.xml for the next Initialize.
    void SetConfig(const utils::XmlDoc &config) { config_ = config; }
    // Returns false if the renderer is already initialized, or if the device or the back buffer
    // can't be created. A renderWidth or renderHeight of 0 in `mode` is replaced by the window's
    // width or height.
    bool Initialize(int32_t window, const DeviceMode &mode) override;
    // First stage of the end, while the device still exists: flushes the render commands, saves
    // the recent effects, and lets effects, mirrors and texts prepare. It leaves the renderer
    // initialized, so Initialize still refuses to run until Release was called.
    void Prerelease();
    // Destroys the device. Initialize may be called again afterwards.
    void Release();

    // Returns 0 if the mode is active, otherwise -1. After -1 the old mode normally still applies,
    // either because the new one was refused before any change or because it was set again.
    // Callers should then ask GetBackBufferSize instead of relying on the size they requested.
    int32_t SetRenderMode(const DeviceMode &mode) override;
    // Reports the window size of the current device mode, not the size at which the scene is
    // rendered.
    void GetBackBufferSize(int32_t &width, int32_t &height) const override;
    const Viewport &GetViewport() const override;
    // Initialize sets this to 1 once the back buffer exists, so every start begins with the full
    // resolution.
    void SetResolutionScale(float scale) override;
    device::DeviceKind GetDeviceType() const override;
    // The text is fetched when the device is created, and again after each successful
    // SetRenderMode.
    const char *GetDeviceDescription() const override;

    // --- RendererFrame.cpp

    bool BeginFrame() override;
    // Ends the phase that BeginFrame opened, in which steps are queued.
    bool Render() override;
    void FinishFrame() override;
    // Does nothing in this class and returns at once, so callers can't use it to pace their
    // frames.
    void WaitVSync() override {}
    void EndRender() override;
    bool EnableVideoPrimitive(bool on) override;
    void UpdateFrameTime() override;
    double GetFrameTime() const override;
    int GetDrawCount(int kind) const override;

    void BeginFramePart(FramePart part) override;
    // `scene` and `commands` are bare pointers that carry no ownership. Whoever queues a step has
    // to keep both alive until the step has run.
    void AddRenderStep(StepType type, TargetId target, ISceneContext *scene,
                       const IRenderCommand *commands = nullptr) override;
    // Unlike the pointers of AddRenderStep, `step` is shared, so the caller may let go of it after
    // queueing. Without a target, the step draws into the back buffer.
    void AddCustomStep(std::shared_ptr<ICustomStep> step, TargetId target = kBackBuffer) override;
    void FlushQueuedDraws(const ISceneContext &scene) override;
    void SubmitRenderContext(IRenderContext &context) override;
    ISceneContext *GetCurrentSceneContext() const override;
    IRenderTarget *GetCurrentStepTarget() const override;
    StepType GetCurrentStepType() const override;
    bool GetCurrentTargetSize(int32_t &width, int32_t &height) const override;
    bool GetCurrentTargetScale(int32_t &width, int32_t &height, float &xRatio, float &yRatio) const override;

    void SetBackgroundColor(math3d::Color32 color) override;
    // Clears the bound target, with the clear flags of the back buffer. False while the device is lost.
    bool ClearBackBuffer(math3d::Color32 color);
    void ResetDeviceStates() override;

    // --- RendererCapture.cpp

    bool SaveScreenToFile(const char *path, image::ImageFileType format, common::AsyncPriority priority,
                          common::AsyncData **task) override;
    bool SaveScreenToFileEx(const char *path, const ScreenRegion &region, image::ImageFileType format,
                            common::AsyncPriority priority, common::AsyncData **task) override;
    // `pixels` is shared, so that the array still exists if the capture finishes after the caller
    // has dropped it.
    bool SaveScreenToArray(std::shared_ptr<ScreenPixels> pixels, common::AsyncPriority priority,
                           common::AsyncData **task) override;
    // Captures of this kind that are still open at the end are dropped by Release, before the
    // managers and the device go.
    common::AsyncData *CreateCaptureToTexture(ITexture &texture) override;
    bool GetBackBuffer() override;
    // Decides what OnDeviceLost does with captures that are still waiting: with true they are
    // dropped before the managers give up their device objects, with false they stay. Off at
    // first.
    void SetDropCapturesOnDeviceLoss(bool on) override { dropsCaptures_ = on; }
    // Only stores the flag, which the code that captures or draws reads through the getter. It is
    // independent of SetActiveScreenOpaqueMap: switching one on or off leaves the other as it is.
    void SetCaptureScreenOpaqueMap(bool on) override { capturesOpaqueMap_ = on; }
    bool IsCaptureScreenOpaqueMap() const { return capturesOpaqueMap_; }
    void SetActiveScreenOpaqueMap(bool on) override { showsOpaqueMap_ = on; }
    bool IsActiveScreenOpaqueMap() const { return showsOpaqueMap_; }
    // Copies what has been drawn into the bound target so far. `texture` must be a TextureKind::Normal.
    bool CopyBackBufferToTexture(ITexture &texture);
    // The copy is then available from GetBackBufferCopy.
    bool CopyBackBuffer();
    // Null before the first copy, and after the device was lost.
    ITexture *GetBackBufferCopy() const { return backBufferCopy_.get(); }

    // --- RendererTexts.cpp

    std::shared_ptr<IFont> CreateFont(const char *name, const char *face, float size, bool antiAlias) override;
    std::shared_ptr<IFont> CreateFontByFilename(const char *name, const char *file, float size, bool antiAlias,
                                                const char *face) override;
    std::shared_ptr<IFont> SetFont(const char *name) override;
    void ReleaseFont(IFont *font) override;
    std::shared_ptr<TextItem> CreateText(std::string_view text, uint32_t color, float x, float y, bool visible,
                                         foundation::Encoding encoding) override;
    IFont &GetTextFont(TextItem &text) override;
    void DrawText(TextItem &text) override;
    void DrawTexts() override;
    void PushTextLayer(uint8_t layer) override;
    void PopTextLayer() override;
    void SetTextBatch(TextBatch *batch) override;

    // --- RendererTargets.cpp

    TargetId CreateTextureTarget(ITexture *texture, int32_t width, int32_t height, image::PixelFormat colorFormat,
                                 image::PixelFormat depthFormat, int32_t samples) override;
    TargetId CreateTextureTargetWithDepth(ITexture *texture, ITexture *renderTexture = nullptr,
                                          image::PixelFormat depthFormat = {}, uint32_t cubeFace = 0) override;
    TargetId CreateMultipleRenderTarget(image::PixelFormat colorFormat) override;
    TargetId CreateNullRenderTarget(image::PixelFormat depthFormat) override;
    // Not marked as an override like the functions around it, so it is called on Renderer itself.
    TargetId CreateShadowMapRenderTarget(image::PixelFormat depthFormat);
    void ReleaseRenderTarget(TargetId id) override;
    IRenderTarget *GetRenderTarget(TargetId id) const override;
    bool HasRenderTarget(TargetId id) const override;
    bool SetRenderTarget(TargetId id) override;
    void AttachRenderTargetSurface(TargetId id, const std::shared_ptr<rm::KVResource> &surface) override;
    void EnableRenderTargetSharingDS(TargetId id, bool on) override;
    // The part of the target that is drawn to. Empty if there is no such target.
    std::optional<Viewport> FindTargetViewport(TargetId id) const;

    // --- RendererScenes.cpp: parts of scenes, shadows and extended techniques

    std::unique_ptr<IRenderContext> CreateRenderContext() override;
    std::unique_ptr<IRenderContext> CloneRenderContext(const IRenderContext &source) override;
    std::unique_ptr<ISceneContext> CreateSceneContext() override;
    common::Held<IRenderCommand> CreateRenderCommand() override;
    std::unique_ptr<ICameraBase> CreateCamera() override;
    std::unique_ptr<ILightBase> CreateLight(LightType type) override;
    std::unique_ptr<ILightUsage> CreateLightUsage(int32_t capacity) override;
    void SetPointLightRef(const math3d::Color &color) override;

    IVertexFormat *GetVertexFormat(const VertexFormatDesc &desc) override;
    using IRenderer::CreateVertexBuffer;
    // This override would hide the other overloads of the name in IRenderer. The using declaration
    // above keeps them callable on a Renderer.
    IVertexBuffer *CreateVertexBuffer(IVertexFormat *format, std::string_view name) override;
    IVertexPool *CreateVertexPool(IVertexFormat *format, device::PrimitiveType type, uint32_t vertices,
                                  uint32_t primitives, std::string_view name) override;
    IVertexPoolDynamic *CreateDynamicVertexPool(uint32_t vertexBytes, uint32_t indexCount,
                                                std::string_view name) override;
    IInstanceInfo *GetInstanceInfo(bool framePooled) override;
    // The result is a bare pointer to an object of PrimitivesMgr. Give it back with
    // ReleasePrimitives and don't delete it. Release destroys all that are left, so no such
    // pointer may be used after it.
    IPrimitives *CreatePrimitives(PrimitiveKind kind, uint32_t mask) override;
    void ReleasePrimitives(IPrimitives *primitives) override;

    // The start value comes from the setting EnableShadowMap; this changes it while the renderer
    // runs.
    void EnableShadowMap(bool on) override;
    bool IsShadowMapEnabled() const override;
    bool IsDepthShadowEnabled() const override;
    // Last link of a chain: at the start, ESM is requested only if depth shadows are on, and these
    // only if shadow maps are on. The device also has to support depth textures for the second and
    // float textures for the third.
    bool IsESMEnabled() const override;
    void EnableDeferredLighting(bool on) override;
    common::Held<ITechnique> CreateDeferredTechnique(const IMaterial &material) override;
    bool IsDeferredLightingEnabled() const override;
    std::unique_ptr<IPlanarMirror> CreatePlanarMirror() override;
    std::unique_ptr<IDecal> CreateDecal(ITexture *texture) override;
    ITexture *GetDecalFalloffTexture() override;
    IExtTechnique *GetExtTechnique(int32_t kind, CapsCheck check) override;
    void ReloadDeferredShader() override;
    // Only stores the flag. The depth test is on until someone switches it off.
    void SetEnableSmoothOutlineDepthTest(bool on) override { testsOutlineDepth_ = on; }
    bool IsSmoothOutlineDepthTest() const { return testsOutlineDepth_; }

    // --- RendererPostProcess.cpp

    bool InitPostProcess() override;
    void EnableDynamicResolution(bool on) override;
    bool IsDynamicResolutionEnabled() const override;
    bool SetRenderRate(float scale) override;
    float GetRenderRate() const override;
    bool EnablePostProcess(bool on) override;
    bool ReloadPostProcess() override;
    bool IsSupportPostProcess(std::string_view stage) const override;
    IMaterial *GetPostProcessMaterial(std::string_view stage, int32_t command) const override;
    bool InsertPostProcessTarget(std::string_view name, TargetId id) override;
    bool RemovePostProcessTarget(std::string_view name) override;
    void SetDrawPostPPStageWithSceneDepth(bool on) override;
    void AddBlurArea(int32_t left, int32_t right, int32_t top, int32_t bottom) override;
    void ClearBlurArea() override;
    void SetPostProcessActive(std::string_view stage, bool on, int32_t index) override;
    // `on` has three states: true, false and empty. Code that passes it along must not turn an
    // empty value into false.
    void OverridePostProcess(std::string_view stage, StageOverride by, std::optional<bool> on) override;
    bool QueryPostProcess(std::string_view stage) const override;
    int32_t GetPostProcessMaterialCount(std::string_view stage) const override;
    ISceneContext *GetPostProcessSceneContext(std::string_view target) const override;
    // Resolves the multisampled post-process target "Redirect" once per frame, or again with `force`.
    void Redirect(bool force);

    // --- RendererTechniques.cpp

    common::Held<ITechnique> CreateTechniqueByName(std::string_view name, IShaderMacro *macros = nullptr,
                                                   bool byLevel = true) override;
    common::Held<ITechnique> CreateTechniqueByFile(std::string_view path, std::string_view name,
                                                   IShaderMacro *macros = nullptr, bool byLevel = true) override;
    common::Held<ITechnique> GetSimpleTechnique(SimplePosition position, SimpleColor color) override;
    bool PreloadTechnique(std::string_view path, const char *name) override;
    void EnableTechniqueCache(bool on) override;
    void PurgeUnusedTechniques() override;
    void InvalidateEffect(std::string_view path) override;
    common::Held<IEffect> CreateEffect(std::string_view path) override;
    common::Held<IShaderMacro> CreateShaderMacro() override;
    RuntimeParamValuePtr CreateRuntimeParamValue(ParamKey key, ParamValueType type, uint32_t count) override;
    std::unique_ptr<ISerializer> CreateSerializer(SerializerKind kind) override;
    IStatesCache &GetStatesCache() override;
    void SetShaderLevel(int32_t level, bool keepFileTechniques) override;
    int32_t GetShaderLevel() const override;
    void InitShaderConfig(const char *path) override;
    bool GetShaderConfigValue(std::string_view technique, int32_t level, std::string &out) const override;

    // --- RendererDebug.cpp

    void SetDebugMode(DebugMode mode) override;
    // The mode is kept as an atomic in g_renderSwitches, because the loader thread reads it too
    // while the main thread may change it.
    DebugMode GetDebugMode() const override;
    void SetDeferredStaticLightDebug(bool on) override;
    bool IsDeferredStaticLightDebug() const override;
    // Sets the macros of both debug modes, and returns whether one of these is on. If `macros` is null, only returns
    // false. Thread-safe.
    static bool SetDebugMacros(IShaderMacro *macros);
    bool OutputDebugStatus(utils::XmlDoc &document, DebugReport kind) override;
    // Kept for the caller and returned unchanged by GetUserValue; 0 until it is set.
    void SetUserValue(int32_t value) override { userValue_ = value; }
    int32_t GetUserValue() const override { return userValue_; }

    // --- RendererTextures.cpp

    TexturePtr CreateTexture(const char *path, const TextureRequest &request = {}, common::AsyncPriority priority = {},
                             common::AsyncData **task = nullptr) override;
    TexturePtr CreateTextureClip(const char *path, const math3d::Rect &part) override;
    TexturePtr CreateEmptyTexture(const char *name, const TextureRequest &request) override;
    TexturePtr CreateFilledTexture(const char *name, std::shared_ptr<image::SurfaceData> picture) override;
    ITextureGroup *LoadTextureGroup(const char *path) override;
    ITexture *GetDefaultTexture(uint32_t color, TextureKind kind) override;
    std::unique_ptr<ITextureShader> CreateTextureShader() override;
    TexturePtr CreateDynamicTexture(const std::shared_ptr<dyntex::IDataProvider> &provider) override;
    // The span doesn't own the pixels, so the caller's memory has to stay valid during the call.
    bool UpdateTextureFromMemory(std::span<const uint32_t> pixels, int32_t width, int32_t height) override;
    // Also called by Release, before the texture manager ends, so the texture doesn't outlast its
    // manager's cleanup.
    void ReleaseMemoryTexture() override;
    // At the start, the setting TextureSuffix goes to the texture manager in the same way, but
    // only if it isn't empty. The same is true of the appendix below.
    void SetTextureSuffix(const char *suffix) override;
    void SetTextureAppendix(const char *appendix) override;
    std::vector<std::string> GetTextureNames() const override;
    void ReloadTexture(const char *path) override;
    void RefreshTextures() override;

    // --- RendererMaterials.cpp

    common::Held<IMaterial> LoadMaterial(const char *path) override;
    common::Held<IMaterial> CreateMaterialFromTechnique(ITechnique &technique) override;
    common::Held<IMaterial> CloneMaterial(const IMaterial &material) override;
    common::Held<IMaterialGroup> CreateMaterialGroup() override;
    common::Held<IMaterialGroupData> LoadMaterialGroupData(const char *path) override;
    common::Held<IMaterialGroupData> CreateMaterialGroupData(std::string_view bytes, const char *path) override;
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

protected:
    // Protected rather than private, so that a derived renderer is possible, which can replace
    // RunRenderSteps.
    Renderer();
    // Protected, so that outside code can't delete the shared object through a Renderer pointer.
    ~Renderer() override;

    // Runs the steps that are queued and not drawn yet.
    virtual void RunRenderSteps();

private:
    // Called by the device service through the callback interface. It gives up the device objects
    // in reverse table order, so that users let go before the managers they depend on, and drops
    // the back buffer copy last.
    void OnDeviceLost() override;
    // Counterpart of OnDeviceLost: restores in table order, then fits the viewport and the back
    // buffer to the mode that the device now has.
    void OnDeviceReset() override;
    bool IsDeviceReady();
    void DrawQueue();
    void WriteStepReport();
    // Lets callers pass kNoTarget for "the current target". Example: while currentTarget_ is
    // kBackBuffer, kNoTarget gives kBackBuffer; any other id comes back unchanged, without a check
    // that such a target exists.
    TargetId Resolve(TargetId id) const { return id == kNoTarget ? currentTarget_ : id; }

    // The whole document; Initialize takes its child "render" and empties this member once it has
    // succeeded.
    utils::XmlDoc config_;
    // True from the end of a successful Initialize until Release. Prerelease doesn't change it.
    bool initialized_ = false;
    // Never left null by the constructor or Release: the first creates the queue, the second
    // replaces it with an empty one.
    std::unique_ptr<StepQueue> steps_;
    // The target that Resolve puts in place of kNoTarget.
    TargetId currentTarget_ = kBackBuffer;
    bool isQueueing_ = false; // between BeginFrame and Render
    bool redirectPending_ = false;
    bool testsOutlineDepth_ = true;

    bool dropsCaptures_ = false;
    bool capturesOpaqueMap_ = false;
    bool showsOpaqueMap_ = false;
    // Holds a device texture, so OnDeviceLost has to reset it, as does Release. Users must expect
    // null.
    TexturePtr backBufferCopy_;
    // Unlike the copy above, this is not reset when the device is lost, only by
    // ReleaseMemoryTexture.
    TexturePtr memoryTexture_;
    // Release clears this before it destroys video_, so the flag never asks for a primitive that
    // is already gone.
    bool showsVideo_ = false;
    std::unique_ptr<VideoPrimitive> video_;

    bool wantsStepReport_ = false;
    // Prerelease clears it, so a report from before the end isn't carried into the next start.
    std::string stepReport_;       // XML; empty before the first report
    bool textureSkipLock_ = false; // for a renderer that needs all mip levels
    int32_t userValue_ = 0;
};

} // namespace kivo::render
