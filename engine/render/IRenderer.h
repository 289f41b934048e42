#pragma once

#include "engine/common/memory/Held.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/kvimage/ImageFileType.h"
#include "engine/render/cache/EffectPreload.h"
#include "engine/render/capture/ScreenPixels.h"
#include "engine/render/effect/IParamValue.h"
#include "engine/render/resource/ITexture.h"
#include "engine/render/target/IRenderTarget.h"

#include <map>
#include <optional>
#include <span>

namespace kivo {
class SharedObject;
}
namespace kivo::common {
class AsyncData;
enum class AsyncPriority : int32_t;
} // namespace kivo::common
namespace kivo::device {
enum class DeviceKind : int32_t;
enum class PrimitiveType : uint32_t;
} // namespace kivo::device

namespace kivo::dyntex {
class IDataProvider;
}
namespace kivo::foundation {
enum class Encoding : int32_t;
}
namespace kivo::image {
class SurfaceData;
}
namespace kivo::utils {
class XmlDoc;
}

namespace kivo::render {

class ICameraBase;
class IDecal;
class IEffect;
class IExtTechnique;
class IFont;
class IInstanceInfo;
class IPlanarMirror;
class IPrimitives;
class ISerializer;
class IShaderMacro;
class IStatesCache;
class IVertexBuffer;
class IVertexFormat;
class IVertexPool;
class IVertexPoolDynamic;
struct TextBatch;
struct TextItem;
struct VertexFormatDesc;
enum class CapsCheck : int32_t;
enum class PrimitiveKind : uint32_t;
enum class SerializerKind : int32_t;
enum class SimpleColor : int32_t;
enum class SimplePosition : int32_t;
class ILightBase;
class ILightUsage;
class IMaterial;
class IMaterialGroup;
class IMaterialGroupData;
class IRenderCommand;
class IRenderContext;
class ISceneContext;
class ITechnique;
class ITextureGroup;
class ITextureShader;
enum class LightType : int32_t;

// How a scene context is drawn. Reports give the numbers.
enum class StepType : int32_t {
    Default = 0,   // as Forward
    Forward = 1,   // a view of the world, with its shadows, mirrors and extended techniques
    Base = 3,      // the layers from 24 to 151 and nothing else
    UI = 16,       // the layers from 216 to 247, over what is there and behind all post-processing
    GlowMask = 17, // clears the colours to 0
    Custom = 18,   // of AddCustomStep
};

// Who queues steps, in the order of a frame. Post-processing is for the first of them that draws a scene on the window:
// what the others draw there lies over a finished picture.
enum class FramePart { World, Scripts, Canvases, Ui };

// Draws straight through the device, in its turn among the frame's steps.
class ICustomStep {
public:
    virtual ~ICustomStep() = default;
    virtual void Render() = 0;
};

// Scripts know the numbers. Shaders get the first four as the macro KIVO_DEBUG_MODE.
enum class DebugMode : int32_t { None, Material, Lighting, Batching, Mipmaps };

enum class DebugReport : int32_t { Resources = 1, RenderSteps = 2 };

// The values that each shader macro may take.
using MacroDefinitions = std::map<std::string, std::vector<std::string>>;

// Red spots on black.
struct RandomTextureDesc {
    int32_t seed = 0;
    float detail = 0.5f; // times 32: the radius of a spot, in pixels
    image::PixelFormat format;
    int32_t width = 0, height = 0;
};

// Who may speak in place of a post-process stage's switch 1. Of both, the effects are heard.
enum class StageOverride {
    Scene,  // what its files say, until the switch is set
    Effects // that play
};

// Puts everything on the screen. Published as "IRenderer_1.49". Main thread only.
class IRenderer {
public:
    static IRenderer *&ServiceSlot() { return common::g_interfaces.renderer; }

    // --- The window

    // Once, with the game's window. False, with the reason in the log, when it cannot be drawn on.
    virtual bool Initialize(int32_t window, const DeviceMode &mode) = 0;
    // After that: reads the post-process configuration.
    virtual bool InitPostProcess() = 0;
    // Another mode goes the whole road of the device's loss and reset. 0, or -1 with the old mode back if it can be.
    virtual int32_t SetRenderMode(const DeviceMode &mode) = 0;
    // Both give the size of the mode.
    virtual void GetBackBufferSize(int32_t &width, int32_t &height) const = 0;
    void GetViewportSize(int32_t &width, int32_t &height) const { GetBackBufferSize(width, height); }
    // The window.
    virtual const Viewport &GetViewport() const = 0;
    // Where no scene brings its own.
    virtual void SetBackgroundColor(math3d::Color32 color) = 0;
    virtual void EnableDynamicResolution(bool on) = 0;
    virtual bool IsDynamicResolutionEnabled() const = 0;
    // Of dynamic resolution; above 0, and 1 at most.
    virtual void SetResolutionScale(float scale) = 0;
    // A fixed scale of the resolution. Any but 1 switches dynamic resolution off.
    virtual bool SetRenderRate(float scale) = 0;
    virtual float GetRenderRate() const = 0;

    // --- A frame: BeginFrame, everybody queues steps and submits to them, Render, FinishFrame, EndRender

    // Both are false while the device is lost; the frame is left out then.
    virtual bool BeginFrame() = 0;
    virtual bool Render() = 0;
    // Hands out the frame's counts, also of one that was not drawn.
    virtual void FinishFrame() = 0;
    // Presenting waits for the display by itself, so this has nothing to do.
    virtual void WaitVSync() = 0;
    // Shows it.
    virtual void EndRender() = 0;
    // Once in each logic frame: moves the clock, animated textures and materials.
    virtual void UpdateFrameTime() = 0;
    // Shows the memory texture, a camera's picture, behind all else in the window. Answers whether it is on.
    virtual bool EnableVideoPrimitive(bool on) = 0;
    // The running time, in milliseconds.
    virtual double GetFrameTime() const = 0;

    // All that is queued from now on is that part's. A frame begins with the world.
    virtual void BeginFramePart(FramePart part) = 0;
    // Steps run in the order of their coming; the last is the current one. The commands are copied; the scene is
    // read when the frame is drawn. A type or target that there is not costs an error line, and the step is left out.
    virtual void AddRenderStep(StepType type, TargetId target, ISceneContext *scene,
                               const IRenderCommand *commands = nullptr) = 0;
    // With the target bound. It is let go of when it has run, and does not become the current step.
    virtual void AddCustomStep(std::shared_ptr<ICustomStep> step, TargetId target = kBackBuffer) = 0;
    // Runs the steps now, unless none of them has yet to draw this scene: before it is filled again in the same frame,
    // and before its objects change for another picture.
    virtual void DrawWaiting(const ISceneContext &scene) = 0;
    // To the current step's scene context. Hot.
    virtual void SubmitRenderContext(IRenderContext &context) = 0;
    // Queues a UI step with the texts of the screen.
    virtual void DrawTexts() = 0;
    // Of the current step: null, Default and false when there is none.
    virtual ISceneContext *GetCurrentSceneContext() const = 0;
    virtual IRenderTarget *GetCurrentStepTarget() const = 0;
    virtual StepType GetCurrentStepType() const = 0;
    virtual bool GetCurrentTargetSize(int32_t &width, int32_t &height) const = 0;
    // With the ratios of the scaled size to it.
    virtual bool GetCurrentTargetScale(int32_t &width, int32_t &height, float &xRatio, float &yRatio) const = 0;

    // --- What frames are made of. All of it is the caller's, and needs no device

    virtual std::unique_ptr<IRenderContext> CreateRenderContext() = 0;
    // With copies of its material and its lights, which all clones share and which each cloning brings up to date.
    virtual std::unique_ptr<IRenderContext> CloneRenderContext(const IRenderContext &source) = 0;
    virtual std::unique_ptr<ISceneContext> CreateSceneContext() = 0;
    virtual common::Held<IRenderCommand> CreateRenderCommand() = 0;
    virtual std::unique_ptr<ICameraBase> CreateCamera() = 0;
    // Null for a type that there is not, and while 65536 lights live.
    virtual std::unique_ptr<ILightBase> CreateLight(LightType type) = 0;
    // For 20 lights at most, until it is given another capacity.
    virtual std::unique_ptr<ILightUsage> CreateLightUsage(int32_t capacity) = 0;
    // For the point lights that are made from now on.
    virtual void SetPointLightRef(const math3d::Color &color) = 0;

    // --- Targets. Where an id is asked for, 0 is the current one. What can't be made has the id 0

    // Draws into a surface of its own, which may be multisampled; each step then copies it into the texture, if any.
    // Formats of 0 are the device's own for colours, and none for depth.
    virtual TargetId CreateTextureTarget(ITexture *texture, int32_t width, int32_t height,
                                         image::PixelFormat colorFormat, image::PixelFormat depthFormat,
                                         int32_t samples) = 0;
    // Draws into the texture, or into `renderTexture`, which each step then copies to it. Without a texture: the back
    // buffer with a viewport of its own.
    virtual TargetId CreateTextureTargetWithDepth(ITexture *texture, ITexture *renderTexture = nullptr,
                                                  image::PixelFormat depthFormat = {}, uint32_t cubeFace = 0) = 0;
    // Four textures of the window's size at once.
    virtual TargetId CreateMultipleRenderTarget(image::PixelFormat colorFormat) = 0;
    // Without surfaces until it is given a depth buffer.
    virtual TargetId CreateNullRenderTarget(image::PixelFormat depthFormat) = 0;
    // The back buffer stays, and so do the targets that the renderer has made for itself.
    virtual void ReleaseRenderTarget(TargetId id) = 0;
    virtual IRenderTarget *GetRenderTarget(TargetId id) const = 0;
    virtual bool HasRenderTarget(TargetId id) const = 0;
    // Until the frame ends; each begins with the back buffer. False for an id that no target has.
    virtual bool SetRenderTarget(TargetId id) = 0;
    // As its depth buffer.
    virtual void AttachRenderTargetSurface(TargetId id, const std::shared_ptr<rm::KVResource> &surface) = 0;
    // Only warns.
    virtual void EnableRenderTargetSharingDS(TargetId id, bool on) = 0;

    // --- Vertices. Buffers and pools end with their Release; names are for reports

    virtual IVertexFormat *GetVertexFormat(const VertexFormatDesc &desc) = 0;
    virtual IVertexBuffer *CreateVertexBuffer(IVertexFormat *format, std::string_view name) = 0;
    IVertexBuffer *CreateVertexBuffer(const VertexFormatDesc &desc, std::string_view name) {
        return CreateVertexBuffer(GetVertexFormat(desc), name);
    }
    // It grows by segments of so many vertices and primitives.
    virtual IVertexPool *CreateVertexPool(IVertexFormat *format, device::PrimitiveType type, uint32_t vertices,
                                          uint32_t primitives, std::string_view name) = 0;
    virtual IVertexPoolDynamic *CreateDynamicVertexPool(uint32_t vertexBytes, uint32_t indexCount,
                                                        std::string_view name) = 0;
    virtual IInstanceInfo *GetInstanceInfo(bool framePooled) = 0;
    // `mask` is of VertexMask.
    virtual IPrimitives *CreatePrimitives(PrimitiveKind kind, uint32_t mask) = 0;
    virtual void ReleasePrimitives(IPrimitives *primitives) = 0;

    // --- Techniques and states. The loader thread may ask for techniques, too

    // "file::technique". A macro set gets the debug mode's macros. With `byLevel` the shader configuration may choose
    // another technique. What can't be loaded gives a null technique, which draws nothing.
    virtual common::Held<ITechnique> CreateTechniqueByName(std::string_view name, IShaderMacro *macros = nullptr,
                                                           bool byLevel = true) = 0;
    virtual common::Held<ITechnique> CreateTechniqueByFile(std::string_view path, std::string_view name,
                                                           IShaderMacro *macros = nullptr, bool byLevel = true) = 0;
    virtual common::Held<ITechnique> GetSimpleTechnique(SimplePosition position, SimpleColor color) = 0;
    // With a null name all of the effect's. It stays until the renderer ends.
    virtual bool PreloadTechnique(std::string_view path, const char *name) = 0;
    // Techniques that nobody holds are kept until the next purge, unless this is switched off.
    virtual void EnableTechniqueCache(bool on) = 0;
    virtual void PurgeUnusedTechniques() = 0;
    // Whoever asks for a technique of the effect from here on has its files read again. Those who hold one keep it as
    // it is. Main thread.
    virtual void ForgetEffect(std::string_view path) = 0;
    virtual common::Held<IEffect> CreateEffect(std::string_view path) = 0;
    virtual common::Held<IShaderMacro> CreateShaderMacro() = 0;
    virtual RuntimeParamValuePtr CreateRuntimeParamValue(ParamKey key, ParamValueType type, uint32_t count) = 0;
    // Null for a kind that there is not.
    virtual std::unique_ptr<ISerializer> CreateSerializer(SerializerKind kind) = 0;
    virtual IStatesCache &GetStatesCache() = 0;

    // `filesNameOwnLevel`: where the device allows it, a material file's technique is taken as it is written.
    virtual void SetShaderLevel(int32_t level, bool filesNameOwnLevel) = 0;
    virtual int32_t GetShaderLevel() const = 0;
    // The file that says which technique stands for which at each level; the empty path changes nothing.
    virtual void InitShaderConfig(const char *path) = 0;
    // False, with `out` unchanged, for a technique that it does not list.
    virtual bool GetShaderConfigValue(std::string_view technique, int32_t level, std::string &out) const = 0;

    // --- Shadows, extended techniques and post-processing

    virtual void EnableShadowMap(bool on) = 0;
    virtual bool IsShadowMapEnabled() const = 0;
    // What receivers set SHADOW_MAP_ENABLE_DEPTH_TEX and SHADOW_MAP_ESM to. Neither changes after the start.
    virtual bool IsDepthShadowEnabled() const = 0;
    virtual bool IsESMEnabled() const = 0;
    // Moves the MaterialEpoch on.
    virtual void EnableDeferredLighting(bool on) = 0;
    virtual bool IsDeferredLightingEnabled() const = 0;
    // For IRenderContext::SetEffectTechnique: the material's technique and macros in "x_deferred.fx", where its own
    // file is "x.fx". Null while deferred lighting is off, and when the material has no such twin.
    virtual common::Held<ITechnique> CreateDeferredTechnique(const IMaterial &material) = 0;
    virtual void ReloadDeferredShader() = 0;
    // Null for a kind that there is not, and for one that fails or is refused.
    virtual IExtTechnique *GetExtTechnique(int32_t kind, CapsCheck check) = 0;
    virtual std::unique_ptr<IPlanarMirror> CreatePlanarMirror() = 0;
    // The caller's, to be destroyed before the renderer ends.
    virtual std::unique_ptr<IDecal> CreateDecal(ITexture *texture) = 0;
    // Whether decals may go by the scene's depth, with shader\decal.fx.
    virtual bool IsPixelDecalSupported() const { return false; }
    // The renderer's own: a round black blot that fades towards its rim. Null when the device refuses it.
    virtual ITexture *GetDecalFalloffTexture() = 0;
    virtual void SetEnableSmoothOutlineDepthTest(bool on) = 0;
    virtual bool EnablePostProcess(bool on) = 0;
    // Releases all stages and reads the configuration again.
    virtual bool ReloadPostProcess() = 0;
    // False, and null, for a stage that there is not. The material of one of its commands is borrowed.
    virtual bool IsSupportPostProcess(std::string_view stage) const = 0;
    virtual IMaterial *GetPostProcessMaterial(std::string_view stage, int32_t command) const = 0;
    virtual int32_t GetPostProcessMaterialCount(std::string_view stage) const = 0;
    // Whether both of its switches are on.
    virtual bool QueryPostProcess(std::string_view stage) const = 0;
    // What is drawn into a target that is a container, in this frame; null for any other.
    virtual ISceneContext *GetPostProcessSceneContext(std::string_view target) const = 0;
    // Lends the pipeline a target under a name. False for an id that no target has.
    virtual bool InsertPostProcessTarget(std::string_view name, TargetId id) = 0;
    virtual bool RemovePostProcessTarget(std::string_view name) = 0;
    // What is drawn after the post-processing is tested against the scene's depth.
    virtual void SetDrawPostPPStageWithSceneDepth(bool on) = 0;
    // Pixels of the window that the stage "area_blur" works on.
    virtual void AddBlurArea(int32_t left, int32_t right, int32_t top, int32_t bottom) = 0;
    virtual void ClearBlurArea() = 0;
    // A stage runs while both of its switches, 0 and 1, are on.
    virtual void SetPostProcessActive(std::string_view stage, bool on, int32_t index) = 0;
    // Speaks in place of switch 1, which stays as it is; with nullopt no longer.
    virtual void OverridePostProcess(std::string_view stage, StageOverride by, std::optional<bool> on) = 0;
    // The first copies the window after the opaque layers of each main view; the second gives shaders that copy.
    virtual void SetCaptureScreenOpaqueMap(bool on) = 0;
    virtual void SetActiveScreenOpaqueMap(bool on) = 0;
    bool IsSoftParticleSupported() const { return false; }

    // --- Screenshots: of the next frame that is shown

    // The loader's thread writes these three. With `task` comes one that tells how far it is, for the caller to
    // release. A path is the machine's. False without a device.
    virtual bool SaveScreenToFileEx(const char *path, const ScreenRegion &region, image::ImageFileType format,
                                    common::AsyncPriority priority, common::AsyncData **task) = 0;
    virtual bool SaveScreenToFile(const char *path, image::ImageFileType format, common::AsyncPriority priority,
                                  common::AsyncData **task) = 0;
    virtual bool SaveScreenToArray(std::shared_ptr<ScreenPixels> pixels, common::AsyncPriority priority,
                                   common::AsyncData **task) = 0;
    // A task for the caller to start and to release. Each frame serves one.
    virtual common::AsyncData *CreateCaptureToTexture(ITexture &texture) = 0;
    // There is no waiting for a picture: an error in the log, and false.
    virtual bool GetBackBuffer() = 0;
    // Whether those that wait for the loader's thread fail when the device is lost. Off: their pixels need no device.
    virtual void SetDropCapturesOnDeviceLoss(bool on) = 0;

    // --- Fonts and texts (font/IFont.h, font/TextItem.h)

    // Both give the font of that name if there is one. Sizes are points; `face` says which of a file's faces.
    virtual std::shared_ptr<IFont> CreateFont(const char *name, const char *face, float size, bool antiAlias) = 0;
    virtual std::shared_ptr<IFont> CreateFontByFilename(const char *name, const char *file, float size, bool antiAlias,
                                                        const char *face) = 0;
    // Gives the font of that name; for null, and for a name that none has, the default font.
    virtual std::shared_ptr<IFont> SetFont(const char *name) = 0;
    // Its name is free again, and whoever still holds it has a font without glyphs.
    virtual void ReleaseFont(IFont *font) = 0;
    // DrawTexts shows it for as long as it is held.
    virtual std::shared_ptr<TextItem> CreateText(std::string_view text, uint32_t color, float x, float y, bool visible,
                                                 foundation::Encoding encoding) = 0;
    // What it is drawn with.
    virtual IFont &GetTextFont(TextItem &text) = 0;
    // Into the current step. Its layer becomes the current one, without a flush.
    virtual void DrawText(TextItem &text) = 0;
    // Whoever lets a font draw does so between these two, each of which submits the glyphs so far to the current step.
    // Only one former sort layer is remembered.
    virtual void PushTextLayer(uint8_t layer) = 0;
    virtual void PopTextLayer() = 0;
    // Between these two, fonts write into the caller's batch, and nothing of that is drawn.
    virtual void SetTextBatch(TextBatch *batch) = 0;
    void ResetTextBatch() { SetTextBatch(nullptr); }

    // --- Facts and debugging

    virtual const char *GetDeviceDescription() const = 0;
    virtual device::DeviceKind GetDeviceType() const = 0;
    // Of the last frame, by one of four kinds of draws; 0 for any other.
    virtual int GetDrawCount(int kind) const = 0;
    // Another number is kept and changes nothing.
    virtual void SetDebugMode(DebugMode mode) = 0;
    virtual DebugMode GetDebugMode() const = 0;
    virtual void SetDeferredStaticLightDebug(bool on) = 0;
    virtual bool IsDeferredStaticLightDebug() const = 0;
    // Makes the document anew, with the root "Kivo". The steps are those of the frame that followed the last request
    // for them, and none at the first. False, with the document as it was, for a kind that there is not.
    virtual bool OutputDebugStatus(utils::XmlDoc &document, DebugReport kind) = 0;
    // After somebody has gone round the device.
    virtual void ResetDeviceStates() = 0;
    // The game's own.
    virtual void SetUserValue(int32_t value) = 0;
    virtual int32_t GetUserValue() const = 0;

    // --- Textures. The loader thread may ask for them, too

    // From an image file, a sprite file (.spr), or a clip as "group file|clip". Without a priority the texture has been
    // loaded when this returns. With one it may still have to be: then a task comes with it, which loads it once the
    // caller starts it, and which the caller releases.
    // A missing or broken file gives a texture that shows it, an empty path a white one; null only for a missing clip.
    virtual TexturePtr CreateTexture(const char *path, const TextureRequest &request = {},
                                     common::AsyncPriority priority = {}, common::AsyncData **task = nullptr) = 0;
    // A rectangle of such a texture, in texture coordinates.
    virtual TexturePtr CreateTextureClip(const char *path, const math3d::Rect &part) = 0;
    // For somebody to write or draw to. The name tells its user in reports; the size has to be given, and a format of 0
    // is the device's own with alpha. Null when the device refuses.
    virtual TexturePtr CreateEmptyTexture(const char *name, const TextureRequest &request) = 0;
    // With this picture, which nobody writes to any more: it is shared, never copied. Also on the loader thread.
    virtual TexturePtr CreateFilledTexture(const char *name, std::shared_ptr<image::SurfaceData> picture) = 0;
    // It shows the provider's frames. Null when the device can't.
    virtual TexturePtr CreateDynamicTexture(const std::shared_ptr<dyntex::IDataProvider> &provider) = 0;
    // The shaders' VideoTexture, from rows of pixels in the device's own format, which are copied. False for too few.
    virtual bool UpdateTextureFromMemory(std::span<const uint32_t> pixels, int32_t width, int32_t height) = 0;
    virtual void ReleaseMemoryTexture() = 0;
    // Only as A8R8G8B8, and of a million pixels at most.
    virtual TexturePtr CreateRandomTexture(const RandomTextureDesc &desc) = 0;
    TexturePtr CreateTextureByFormat(int32_t width, int32_t height, image::PixelFormat format, TextureUsage usage,
                                     int32_t mipLevels = 1, TextureKind kind = TextureKind::Normal) {
        return CreateEmptyTexture("", {format, width, height, usage, mipLevels, kind});
    }
    // With a reference; null when the file is missing or broken.
    virtual ITextureGroup *LoadTextureGroup(const char *path) = 0;
    // The renderer's own, 2 x 2 pixels of one colour (0xAARRGGBB): a normal one or a cube.
    virtual ITexture *GetDefaultTexture(uint32_t colour, TextureKind kind) = 0;
    virtual std::unique_ptr<ITextureShader> CreateTextureShader() = 0;
    // For machines with little memory: DDS files that are read from now on lose so many of their largest levels.
    virtual void SetTextureSkipLevel(uint32_t level) = 0;
    // Files that are read from now on are looked for with this extension first, and with this text before it.
    virtual void SetTextureSuffix(const char *suffix) = 0;
    virtual void SetTextureAppendix(const char *appendix) = 0;
    // Of all textures that there are, sorted.
    virtual std::vector<std::string> GetTextureNames() const = 0;
    // Reads a file again for everybody who shows it.
    virtual void ReloadTexture(const char *path) = 0;
    // Drops the textures that nobody holds any more.
    virtual void RefreshTextures() = 0;

    // --- Materials. The loader thread may ask for them, too. What fails gives null, with the reason in the log

    // One file is one material, shared by all who ask.
    virtual common::Held<IMaterial> LoadMaterial(const char *path) = 0;
    virtual common::Held<IMaterial> CreateMaterialFromTechnique(ITechnique &technique) = 0;
    virtual common::Held<IMaterial> CloneMaterial(const IMaterial &material) = 0;
    virtual common::Held<IMaterialGroup> CreateMaterialGroup() = 0;
    // New data for every call: from a file, from the bytes of the file at `path`, with clones of the other's materials,
    // empty.
    virtual common::Held<IMaterialGroupData> LoadMaterialGroupData(const char *path) = 0;
    virtual common::Held<IMaterialGroupData> CreateMaterialGroupData(std::string_view bytes, const char *path) = 0;
    virtual common::Held<IMaterialGroupData> CloneMaterialGroupData(const IMaterialGroupData &data) = 0;
    virtual common::Held<IMaterialGroupData> CreateEmptyMaterialGroupData() = 0;
    // What the loader has brought, as what it is. Null for another kind, and until it has been loaded.
    virtual common::Held<IMaterial> AddRefMaterial(SharedObject *resource) = 0;
    virtual common::Held<IMaterialGroupData> AddRefMaterialGroupData(SharedObject *resource) = 0;
    virtual common::Held<ITextureGroup> AddRefTextureGroup(SharedObject *resource) = 0;
    // Material files that name the technique `key` get the technique `value` from now on; an empty value ends that.
    virtual void SetEffectParser(const std::string &key, const std::string &value) = 0;

    // --- The effect cache

    // Both replace the macro definitions, and build with them the variants of the effects in the list: of all, or with
    // a number from 1 on of that one. "cache_identity" goes into the folder. Paths lie under the resource root.
    virtual bool CreateEffectCache(const char *macroFile, const char *folder, const char *list, int32_t number) = 0;
    virtual bool CreateEffectCacheWithMacros(const MacroDefinitions &macros, const char *folder, const char *list,
                                             int32_t number) = 0;
    // Builds the variants on the loader thread. False without render/EffectCacheBehavior, and while a preload runs.
    virtual bool PreloadEffectCache(std::span<const EffectPreloadEntry> entries) = 0;
    virtual EffectPreloadProgress GetPreloadEffectCacheProgress() const = 0;
    virtual void DeleteEffectCacheFiles() = 0;

protected:
    ~IRenderer() = default;
};

} // namespace kivo::render
