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

// How a scene context is drawn. These values appear in reports.
enum class StepType : int32_t {
    Default = 0,   // same as Forward
    Forward = 1,   // a view of the world, with its shadows, mirrors and extended techniques
    Base = 3,      // the layers from 24 to 151 and nothing else
    UI = 16,       // the layers from 216 to 247, over the existing picture and after all post-processing
    GlowMask = 17, // clears the colors to 0
    Custom = 18,   // see AddCustomStep
};

// The parts of a frame that queue steps, in this order. Only the first part that draws a scene to the window gets
// post-processing. The others draw over the finished picture.
enum class FramePart { World, Scripts, Canvases, Ui };

// Draws directly with the device, in order with the other steps of the frame.
class ICustomStep {
public:
    virtual ~ICustomStep() = default;
    virtual void Render() = 0;
};

// Scripts use these values. Shaders get the first four as the macro KIVO_DEBUG_MODE.
enum class DebugMode : int32_t { None, Material, Lighting, Batching, Mipmaps };

enum class DebugReport : int32_t { Resources = 1, RenderSteps = 2 };

// The values that each shader macro may take.
using MacroDefinitions = std::map<std::string, std::vector<std::string>>;

// Red spots on black.
struct RandomTextureDesc {
    int32_t seed = 0;
    float detail = 0.5f; // radius of a spot, in units of 32 pixels
    image::PixelFormat format;
    int32_t width = 0, height = 0;
};

// What can override switch 1 of a post-process stage. Effects take precedence over the scene.
enum class StageOverride {
    Scene,  // what the scene's files say, until the switch is set
    Effects // effects that are playing
};

// Draws everything on the screen. Published as "IRenderer_1.49". Main thread only.
class IRenderer {
public:
    static IRenderer *&ServiceSlot() { return common::g_interfaces.renderer; }

    // --- The window

    // Call once, with the game's window. Logs the reason and returns false if it cannot draw to that window.
    virtual bool Initialize(int32_t window, const DeviceMode &mode) = 0;
    // Call after Initialize. Reads the post-process configuration.
    virtual bool InitPostProcess() = 0;
    // Changes the mode, which includes a loss and reset of the device. Returns 0, or -1 if that fails. It then tries to
    // restore the old mode.
    virtual int32_t SetRenderMode(const DeviceMode &mode) = 0;
    // Both return the size of the current mode.
    virtual void GetBackBufferSize(int32_t &width, int32_t &height) const = 0;
    void GetViewportSize(int32_t &width, int32_t &height) const { GetBackBufferSize(width, height); }
    // The area of the window.
    virtual const Viewport &GetViewport() const = 0;
    // For scenes without a background color of their own.
    virtual void SetBackgroundColor(math3d::Color32 color) = 0;
    virtual void EnableDynamicResolution(bool on) = 0;
    virtual bool IsDynamicResolutionEnabled() const = 0;
    // The scale of dynamic resolution. Above 0, at most 1.
    virtual void SetResolutionScale(float scale) = 0;
    // Sets a fixed scale of the resolution. Any value except 1 switches dynamic resolution off.
    virtual bool SetRenderRate(float scale) = 0;
    virtual float GetRenderRate() const = 0;

    // --- Order in a frame: BeginFrame, queue steps and submit to them, Render, FinishFrame, EndRender

    // Both return false while the device is lost. The frame is then skipped.
    virtual bool BeginFrame() = 0;
    virtual bool Render() = 0;
    // Reports the frame's draw counts, even if it was not drawn.
    virtual void FinishFrame() = 0;
    // Does nothing, because showing a frame already waits for the display.
    virtual void WaitVSync() = 0;
    // Shows the frame.
    virtual void EndRender() = 0;
    // Call once per logic frame. Advances the clock, animated textures and materials.
    virtual void UpdateFrameTime() = 0;
    // Shows the memory texture, which contains the picture of a video camera, behind everything else in the window.
    // Returns whether it is on.
    virtual bool EnableVideoPrimitive(bool on) = 0;
    // The running time, in milliseconds.
    virtual double GetFrameTime() const = 0;

    // Everything that is queued from now on belongs to this part. A frame begins with World.
    virtual void BeginFramePart(FramePart part) = 0;
    // Steps run in the order in which they are added. The last one is the current step. Copies the commands, but reads
    // the scene only when the frame is drawn. Logs an error and skips the step if the type or the target does not
    // exist.
    virtual void AddRenderStep(StepType type, TargetId target, ISceneContext *scene,
                               const IRenderCommand *commands = nullptr) = 0;
    // The step runs with the target bound, and is released afterwards. It does not become the current step.
    virtual void AddCustomStep(std::shared_ptr<ICustomStep> step, TargetId target = kBackBuffer) = 0;
    // Runs the queued steps now, if one of them draws this scene. Call before filling the scene again in the same
    // frame, and before changing its objects for another picture.
    virtual void FlushQueuedDraws(const ISceneContext &scene) = 0;
    // Adds to the scene context of the current step. Hot path.
    virtual void SubmitRenderContext(IRenderContext &context) = 0;
    // Queues a UI step with the screen texts.
    virtual void DrawTexts() = 0;
    // Information about the current step. Null, Default or false if there is none.
    virtual ISceneContext *GetCurrentSceneContext() const = 0;
    virtual IRenderTarget *GetCurrentStepTarget() const = 0;
    virtual StepType GetCurrentStepType() const = 0;
    virtual bool GetCurrentTargetSize(int32_t &width, int32_t &height) const = 0;
    // Also returns the ratios of the scaled size to that size.
    virtual bool GetCurrentTargetScale(int32_t &width, int32_t &height, float &xRatio, float &yRatio) const = 0;

    // --- Parts of frames. The caller owns them. They do not need a device

    virtual std::unique_ptr<IRenderContext> CreateRenderContext() = 0;
    // The clone has copies of the material and lights. All clones of a source share these copies, and each call updates
    // them.
    virtual std::unique_ptr<IRenderContext> CloneRenderContext(const IRenderContext &source) = 0;
    virtual std::unique_ptr<ISceneContext> CreateSceneContext() = 0;
    virtual common::Held<IRenderCommand> CreateRenderCommand() = 0;
    virtual std::unique_ptr<ICameraBase> CreateCamera() = 0;
    // Null if the type is unknown, or if there are already 65536 lights.
    virtual std::unique_ptr<ILightBase> CreateLight(LightType type) = 0;
    // Holds at most 20 lights, until its capacity is changed.
    virtual std::unique_ptr<ILightUsage> CreateLightUsage(int32_t capacity) = 0;
    // Applies to point lights that are created later.
    virtual void SetPointLightRef(const math3d::Color &color) = 0;

    // --- Targets. In arguments, the id 0 is the current target. As a result, 0 means that the target cannot be created

    // Draws into a surface of its own, which may be multisampled. Each step then copies it to the texture, if there is
    // one. An empty `colorFormat` is the device's default, an empty `depthFormat` means no depth buffer.
    virtual TargetId CreateTextureTarget(ITexture *texture, int32_t width, int32_t height,
                                         image::PixelFormat colorFormat, image::PixelFormat depthFormat,
                                         int32_t samples) = 0;
    // Draws into `texture`, or into `renderTexture`, which each step then copies to `texture`. Without a texture, this
    // is the back buffer with a viewport of its own.
    virtual TargetId CreateTextureTargetWithDepth(ITexture *texture, ITexture *renderTexture = nullptr,
                                                  image::PixelFormat depthFormat = {}, uint32_t cubeFace = 0) = 0;
    // Draws into four textures of the window's size at once.
    virtual TargetId CreateMultipleRenderTarget(image::PixelFormat colorFormat) = 0;
    // Has no surfaces until a depth buffer is set.
    virtual TargetId CreateNullRenderTarget(image::PixelFormat depthFormat) = 0;
    // Does not release the back buffer, or targets that belong to the renderer.
    virtual void ReleaseRenderTarget(TargetId id) = 0;
    virtual IRenderTarget *GetRenderTarget(TargetId id) const = 0;
    virtual bool HasRenderTarget(TargetId id) const = 0;
    // Sets the current target until the frame ends. Each frame begins with the back buffer. False if there is no such
    // target.
    virtual bool SetRenderTarget(TargetId id) = 0;
    // Sets the depth buffer of the target.
    virtual void AttachRenderTargetSurface(TargetId id, const std::shared_ptr<rm::KVResource> &surface) = 0;
    // Deprecated: only logs a warning.
    virtual void EnableRenderTargetSharingDS(TargetId id, bool on) = 0;

    // --- Vertices. Release destroys buffers and pools. Names appear in reports

    virtual IVertexFormat *GetVertexFormat(const VertexFormatDesc &desc) = 0;
    virtual IVertexBuffer *CreateVertexBuffer(IVertexFormat *format, std::string_view name) = 0;
    IVertexBuffer *CreateVertexBuffer(const VertexFormatDesc &desc, std::string_view name) {
        return CreateVertexBuffer(GetVertexFormat(desc), name);
    }
    // The pool grows in segments of this many vertices and primitives.
    virtual IVertexPool *CreateVertexPool(IVertexFormat *format, device::PrimitiveType type, uint32_t vertices,
                                          uint32_t primitives, std::string_view name) = 0;
    virtual IVertexPoolDynamic *CreateDynamicVertexPool(uint32_t vertexBytes, uint32_t indexCount,
                                                        std::string_view name) = 0;
    virtual IInstanceInfo *GetInstanceInfo(bool framePooled) = 0;
    // `mask` consists of VertexMask bits.
    virtual IPrimitives *CreatePrimitives(PrimitiveKind kind, uint32_t mask) = 0;
    virtual void ReleasePrimitives(IPrimitives *primitives) = 0;

    // --- Techniques and states. The loader thread may also create techniques

    // `name` is "file::technique". Adds the macros of the debug mode to `macros`. With `byLevel`, the shader
    // configuration may choose another technique. If it cannot be loaded, returns a null technique, which draws
    // nothing.
    virtual common::Held<ITechnique> CreateTechniqueByName(std::string_view name, IShaderMacro *macros = nullptr,
                                                           bool byLevel = true) = 0;
    virtual common::Held<ITechnique> CreateTechniqueByFile(std::string_view path, std::string_view name,
                                                           IShaderMacro *macros = nullptr, bool byLevel = true) = 0;
    virtual common::Held<ITechnique> GetSimpleTechnique(SimplePosition position, SimpleColor color) = 0;
    // Loads a technique, or all techniques of the effect if the name is null. They stay loaded until the renderer ends.
    virtual bool PreloadTechnique(std::string_view path, const char *name) = 0;
    // Unused techniques are kept until the next purge, unless this is switched off.
    virtual void EnableTechniqueCache(bool on) = 0;
    virtual void PurgeUnusedTechniques() = 0;
    // The next technique that is created from this effect reads its files again. Existing techniques do not change.
    // Main thread only.
    virtual void InvalidateEffect(std::string_view path) = 0;
    virtual common::Held<IEffect> CreateEffect(std::string_view path) = 0;
    virtual common::Held<IShaderMacro> CreateShaderMacro() = 0;
    virtual RuntimeParamValuePtr CreateRuntimeParamValue(ParamKey key, ParamValueType type, uint32_t count) = 0;
    // Null if the kind is unknown.
    virtual std::unique_ptr<ISerializer> CreateSerializer(SerializerKind kind) = 0;
    virtual IStatesCache &GetStatesCache() = 0;

    // With `keepFileTechniques`, the level does not change the techniques of material files, on devices that support
    // this.
    virtual void SetShaderLevel(int32_t level, bool keepFileTechniques) = 0;
    virtual int32_t GetShaderLevel() const = 0;
    // Loads the file that maps each technique to its replacement at each level. An empty path changes nothing.
    virtual void InitShaderConfig(const char *path) = 0;
    // If the file does not list the technique, returns false and does not change `out`.
    virtual bool GetShaderConfigValue(std::string_view technique, int32_t level, std::string &out) const = 0;

    // --- Shadows, extended techniques and post-processing

    virtual void EnableShadowMap(bool on) = 0;
    virtual bool IsShadowMapEnabled() const = 0;
    // The values for SHADOW_MAP_ENABLE_DEPTH_TEX and SHADOW_MAP_ESM in materials that receive shadows. They do not
    // change after the start.
    virtual bool IsDepthShadowEnabled() const = 0;
    virtual bool IsESMEnabled() const = 0;
    // Advances MaterialEpoch.
    virtual void EnableDeferredLighting(bool on) = 0;
    virtual bool IsDeferredLightingEnabled() const = 0;
    // For IRenderContext::SetEffectTechnique. If the material's effect is "x.fx", returns the same technique with the
    // same macros from "x_deferred.fx". Null if there is none, and while deferred lighting is off.
    virtual common::Held<ITechnique> CreateDeferredTechnique(const IMaterial &material) = 0;
    virtual void ReloadDeferredShader() = 0;
    // Null if the kind is unknown, or if the technique fails or is refused.
    virtual IExtTechnique *GetExtTechnique(int32_t kind, CapsCheck check) = 0;
    virtual std::unique_ptr<IPlanarMirror> CreatePlanarMirror() = 0;
    // The caller owns the decal, and must destroy it before the renderer ends.
    virtual std::unique_ptr<IDecal> CreateDecal(ITexture *texture) = 0;
    // True if decals can use the scene's depth, with shader\decal.fx.
    virtual bool IsPixelDecalSupported() const { return false; }
    // A round black spot that fades toward its edge. The renderer owns it. Null if the device fails.
    virtual ITexture *GetDecalFalloffTexture() = 0;
    virtual void SetEnableSmoothOutlineDepthTest(bool on) = 0;
    virtual bool EnablePostProcess(bool on) = 0;
    // Releases all stages and reads the configuration again.
    virtual bool ReloadPostProcess() = 0;
    // False, null or 0 if there is no such stage. The stage owns its materials.
    virtual bool IsSupportPostProcess(std::string_view stage) const = 0;
    virtual IMaterial *GetPostProcessMaterial(std::string_view stage, int32_t command) const = 0;
    virtual int32_t GetPostProcessMaterialCount(std::string_view stage) const = 0;
    // True if both switches of the stage are on.
    virtual bool QueryPostProcess(std::string_view stage) const = 0;
    // What is added to this context is drawn into the target in this frame. Null if the target is not a container.
    virtual ISceneContext *GetPostProcessSceneContext(std::string_view target) const = 0;
    // Lets the pipeline use a target under this name. False if there is no such target.
    virtual bool InsertPostProcessTarget(std::string_view name, TargetId id) = 0;
    virtual bool RemovePostProcessTarget(std::string_view name) = 0;
    // If on, what is drawn after post-processing is tested against the scene's depth.
    virtual void SetDrawPostPPStageWithSceneDepth(bool on) = 0;
    // The areas of the window that the stage "area_blur" blurs, in pixels.
    virtual void AddBlurArea(int32_t left, int32_t right, int32_t top, int32_t bottom) = 0;
    virtual void ClearBlurArea() = 0;
    // A stage runs while both of its switches, 0 and 1, are on.
    virtual void SetPostProcessActive(std::string_view stage, bool on, int32_t index) = 0;
    // Overrides switch 1, which keeps its value. An empty `on` ends that.
    virtual void OverridePostProcess(std::string_view stage, StageOverride by, std::optional<bool> on) = 0;
    // The first one switches on a copy of the window after the opaque layers of each main view. The second one passes
    // that copy to shaders.
    virtual void SetCaptureScreenOpaqueMap(bool on) = 0;
    virtual void SetActiveScreenOpaqueMap(bool on) = 0;
    bool IsSoftParticleSupported() const { return false; }

    // --- Screenshots of the next frame that is shown

    // The loader thread writes the results of these three. Unless `task` is null, it receives a task that reports the
    // progress, which the caller releases. `path` is a path on the machine, not a resource. False without a device.
    virtual bool SaveScreenToFileEx(const char *path, const ScreenRegion &region, image::ImageFileType format,
                                    common::AsyncPriority priority, common::AsyncData **task) = 0;
    virtual bool SaveScreenToFile(const char *path, image::ImageFileType format, common::AsyncPriority priority,
                                  common::AsyncData **task) = 0;
    virtual bool SaveScreenToArray(std::shared_ptr<ScreenPixels> pixels, common::AsyncPriority priority,
                                   common::AsyncData **task) = 0;
    // Returns a task that the caller starts and releases. Each frame serves one of them.
    virtual common::AsyncData *CreateCaptureToTexture(ITexture &texture) = 0;
    // Not supported: logs an error and returns false.
    virtual bool GetBackBuffer() = 0;
    // If on, pictures that wait for the loader thread fail when the device is lost. Off by default, because their
    // pixels do not need the device.
    virtual void SetDropCapturesOnDeviceLoss(bool on) = 0;

    // --- Fonts and texts (font/IFont.h, font/TextItem.h)

    // Both return the existing font of that name, if there is one. Sizes are in points. `face` selects a face of the
    // file.
    virtual std::shared_ptr<IFont> CreateFont(const char *name, const char *face, float size, bool antiAlias) = 0;
    virtual std::shared_ptr<IFont> CreateFontByFilename(const char *name, const char *file, float size, bool antiAlias,
                                                        const char *face) = 0;
    // Returns the font of that name, or the default font if there is none or `name` is null.
    virtual std::shared_ptr<IFont> SetFont(const char *name) = 0;
    // The font's name can be used again. Existing references have a font without glyphs.
    virtual void ReleaseFont(IFont *font) = 0;
    // DrawTexts shows the text as long as there is a reference to it.
    virtual std::shared_ptr<TextItem> CreateText(std::string_view text, uint32_t color, float x, float y, bool visible,
                                                 foundation::Encoding encoding) = 0;
    // The font that the text is drawn with.
    virtual IFont &GetTextFont(TextItem &text) = 0;
    // Draws into the current step. The text's layer becomes the current layer, without a flush.
    virtual void DrawText(TextItem &text) = 0;
    // Call these before and after drawing with a font. Both submit the glyphs so far to the current step. PopTextLayer
    // restores the layer before the last PushTextLayer, and only that one is remembered.
    virtual void PushTextLayer(uint8_t layer) = 0;
    virtual void PopTextLayer() = 0;
    // Between these two calls, fonts write to the caller's batch, and draw nothing.
    virtual void SetTextBatch(TextBatch *batch) = 0;
    void ResetTextBatch() { SetTextBatch(nullptr); }

    // --- Information and debugging

    virtual const char *GetDeviceDescription() const = 0;
    virtual device::DeviceKind GetDeviceType() const = 0;
    // Number of draws of one kind in the last frame. There are four kinds; returns 0 for any other.
    virtual int GetDrawCount(int kind) const = 0;
    // Any other number is stored, but has no effect.
    virtual void SetDebugMode(DebugMode mode) = 0;
    virtual DebugMode GetDebugMode() const = 0;
    virtual void SetDeferredStaticLightDebug(bool on) = 0;
    virtual bool IsDeferredStaticLightDebug() const = 0;
    // Replaces the contents of the document. Its root is "Kivo". Render steps are recorded in the frame after a
    // request, and returned by the next request, so the first one returns none. If the kind is unknown, returns false
    // and does not change the document.
    virtual bool OutputDebugStatus(utils::XmlDoc &document, DebugReport kind) = 0;
    // Call after other code has used the graphics API directly.
    virtual void ResetDeviceStates() = 0;
    // Stored for the game. The renderer does not use it.
    virtual void SetUserValue(int32_t value) = 0;
    virtual int32_t GetUserValue() const = 0;

    // --- Textures. The loader thread may also create them

    // Creates a texture from an image file, a sprite file (.spr), or a clip ("group file|clip"). Without a priority, it
    // is loaded when this returns. With a priority, it may not be loaded yet. In that case `task` receives a task that
    // loads it. The caller starts and releases that task.
    // Returns a checkerboard for a missing or broken file, and a white texture for an empty path. Null only for a
    // missing clip.
    virtual TexturePtr CreateTexture(const char *path, const TextureRequest &request = {},
                                     common::AsyncPriority priority = {}, common::AsyncData **task = nullptr) = 0;
    // Creates a texture that shows a rectangle of another one. `part` is in texture coordinates.
    virtual TexturePtr CreateTextureClip(const char *path, const math3d::Rect &part) = 0;
    // Creates a texture to write to or draw into. The name appears in reports. The size is required. An empty format is
    // the device's default with alpha. Null if the device fails.
    virtual TexturePtr CreateEmptyTexture(const char *name, const TextureRequest &request) = 0;
    // Creates a texture from a picture, which must not be written to afterwards, because it is shared, not copied. Also
    // works on the loader thread.
    virtual TexturePtr CreateFilledTexture(const char *name, std::shared_ptr<image::SurfaceData> picture) = 0;
    // Creates a texture that shows the provider's frames. Null if the device fails.
    virtual TexturePtr CreateDynamicTexture(const std::shared_ptr<dyntex::IDataProvider> &provider) = 0;
    // Sets the VideoTexture of shaders. Copies the pixels, which must have the device's format. False if there are too
    // few.
    virtual bool UpdateTextureFromMemory(std::span<const uint32_t> pixels, int32_t width, int32_t height) = 0;
    virtual void ReleaseMemoryTexture() = 0;
    // The format must be A8R8G8B8, and the size at most a million pixels.
    virtual TexturePtr CreateRandomTexture(const RandomTextureDesc &desc) = 0;
    TexturePtr CreateTextureByFormat(int32_t width, int32_t height, image::PixelFormat format, TextureUsage usage,
                                     int32_t mipLevels = 1, TextureKind kind = TextureKind::Normal) {
        return CreateEmptyTexture("", {format, width, height, usage, mipLevels, kind});
    }
    // Returns a new reference. Null if the file is missing or broken.
    virtual ITextureGroup *LoadTextureGroup(const char *path) = 0;
    // A texture of 2 x 2 pixels in one color (0xAARRGGBB), normal or a cube. The renderer owns it.
    virtual ITexture *GetDefaultTexture(uint32_t color, TextureKind kind) = 0;
    virtual std::unique_ptr<ITextureShader> CreateTextureShader() = 0;
    // For machines with little memory: skips the `level` largest levels of DDS files that are read from now on.
    virtual void SetTextureSkipLevel(uint32_t level) = 0;
    // From now on, variants of a texture's file are used if they exist: with this suffix in place of the extension, and
    // with this appendix before it.
    virtual void SetTextureSuffix(const char *suffix) = 0;
    virtual void SetTextureAppendix(const char *appendix) = 0;
    // The names of all textures, sorted.
    virtual std::vector<std::string> GetTextureNames() const = 0;
    // Reads the file again, for all textures that use it.
    virtual void ReloadTexture(const char *path) = 0;
    // Releases all unused textures.
    virtual void RefreshTextures() = 0;

    // --- Materials. The loader thread may also create them. If that fails, these log the reason and return null

    // Each file is loaded once, and all callers share the material.
    virtual common::Held<IMaterial> LoadMaterial(const char *path) = 0;
    virtual common::Held<IMaterial> CreateMaterialFromTechnique(ITechnique &technique) = 0;
    virtual common::Held<IMaterial> CloneMaterial(const IMaterial &material) = 0;
    virtual common::Held<IMaterialGroup> CreateMaterialGroup() = 0;
    // Each call creates new data: from a file, from the contents of the file at `path`, from other data with cloned
    // materials, or empty.
    virtual common::Held<IMaterialGroupData> LoadMaterialGroupData(const char *path) = 0;
    virtual common::Held<IMaterialGroupData> CreateMaterialGroupData(std::string_view bytes, const char *path) = 0;
    virtual common::Held<IMaterialGroupData> CloneMaterialGroupData(const IMaterialGroupData &data) = 0;
    virtual common::Held<IMaterialGroupData> CreateEmptyMaterialGroupData() = 0;
    // Casts a resource from the loader to its type, and returns a reference. Null if it has another type, or is not
    // loaded yet.
    virtual common::Held<IMaterial> AddRefMaterial(SharedObject *resource) = 0;
    virtual common::Held<IMaterialGroupData> AddRefMaterialGroupData(SharedObject *resource) = 0;
    virtual common::Held<ITextureGroup> AddRefTextureGroup(SharedObject *resource) = 0;
    // From now on, material files that use the technique `key` get the technique `value`. An empty value ends that.
    virtual void SetEffectParser(const std::string &key, const std::string &value) = 0;

    // --- The effect cache

    // Both replace the macro definitions, and build the variants of the effects in the list with them. `number` selects
    // one effect of the list, from 1 on; 0 means all. Writes "cache_identity" to the folder. Paths are below the
    // resource root.
    virtual bool CreateEffectCache(const char *macroFile, const char *folder, const char *list, int32_t number) = 0;
    virtual bool CreateEffectCacheWithMacros(const MacroDefinitions &macros, const char *folder, const char *list,
                                             int32_t number) = 0;
    // Builds the variants on the loader thread. False without render/EffectCacheBehavior, and while another preload is
    // running.
    virtual bool PreloadEffectCache(std::span<const EffectPreloadEntry> entries) = 0;
    virtual EffectPreloadProgress GetPreloadEffectCacheProgress() const = 0;
    virtual void DeleteEffectCacheFiles() = 0;

protected:
    ~IRenderer() = default;
};

} // namespace kivo::render
