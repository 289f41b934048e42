#pragma once

#include "engine/common/memory/Held.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/kvimage/ImageFileType.h"
#include "engine/render/cache/EffectPreload.h"
#include "engine/render/resource/ITexture.h"
#include "engine/render/target/IRenderTarget.h"

#include <map>
#include <span>

namespace kivo {
class SharedObject;
}
namespace kivo::common {
class AsyncData;
enum class AsyncPriority : int32_t;
} // namespace kivo::common
namespace kivo::game {
struct RenderSettings;
}

namespace kivo::device {
enum class DeviceKind : int32_t;
}

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::render {

class ICameraBase;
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

// Puts everything on the screen. Published as "IRenderer_1.49". Main thread only.
class IRenderer {
public:
    static IRenderer *&ServiceSlot() { return common::g_interfaces.renderer; }

    // Once, with the game's window. False, with the reason in the log, when it cannot be drawn on.
    virtual bool Initialize(int32_t window, const game::RenderSettings &mode) = 0;
    // The window has another size, or shall have another form.
    virtual bool SetRenderMode(const game::RenderSettings &mode) = 0;

    // Both give the size of the mode.
    virtual void GetBackBufferSize(int32_t &width, int32_t &height) const = 0;
    void GetViewportSize(int32_t &width, int32_t &height) const { GetBackBufferSize(width, height); }
    // The window, with the scale of dynamic resolution.
    virtual const Viewport &GetViewport() const = 0;
    virtual void SetViewport(const Viewport &viewport) = 0;

    // --- A frame: BeginFrame, everybody queues steps and submits to them, Render, FinishFrame, EndRender

    // Both are false while the device is lost; the frame is left out then.
    virtual bool BeginFrame() = 0;
    virtual bool Render() = 0;
    // Shows it.
    virtual void EndRender() = 0;
    // Once in each logic frame: moves the clock, animated textures and materials.
    virtual void UpdateFrameTime() = 0;
    // The running time, in milliseconds.
    virtual double GetFrameTime() const = 0;

    // Steps run in the order of their coming; the last is the current one. Scene and commands are borrowed until the
    // frame has been drawn. A type or target that there is not costs an error line, and the step is left out.
    virtual void AddRenderStep(StepType type, TargetId target, ISceneContext *scene,
                               const IRenderCommand *commands = nullptr) = 0;
    // On the back buffer. It is let go of when it has run, and does not become the current step.
    virtual void AddCustomStep(std::shared_ptr<ICustomStep> step) = 0;
    // To the current step's scene context. Hot.
    virtual void SubmitRenderContext(IRenderContext &context) = 0;
    // Of the current step: null, Default and false when there is none.
    virtual ISceneContext *GetCurrentSceneContext() const = 0;
    virtual IRenderTarget *GetCurrentStepTarget() const = 0;
    virtual StepType GetCurrentStepType() const = 0;
    virtual bool GetCurrentTargetSize(int32_t &width, int32_t &height) const = 0;
    // With the ratios of the scaled size to it.
    virtual bool GetCurrentTargetScale(int32_t &width, int32_t &height, float &xRatio, float &yRatio) const = 0;

    // --- What frames are made of. All of it is the caller's, and needs no device

    virtual std::unique_ptr<IRenderContext> CreateRenderContext() = 0;
    virtual std::unique_ptr<ISceneContext> CreateSceneContext() = 0;
    virtual std::unique_ptr<ICameraBase> CreateCamera() = 0;
    // Null for a type that there is not, and while 65536 lights live.
    virtual std::unique_ptr<ILightBase> CreateLight(LightType type) = 0;
    // For 20 lights at most, until it is given another capacity.
    virtual std::unique_ptr<ILightUsage> CreateLightUsage(int32_t capacity) = 0;
    // For the point lights that are made from now on.
    virtual void SetPointLightRef(const math3d::Color &color) = 0;

    // --- Screenshots

    // A picture of the next frame that is shown, which the loader's thread writes. The path is the machine's. With
    // `task` comes one that tells how far it is, for the caller to release. False without a device.
    virtual bool SaveScreenToFile(const char *path, image::ImageFileType format, common::AsyncPriority priority,
                                  common::AsyncData **task) = 0;

    // --- Facts

    virtual device::DeviceKind GetDeviceType() const = 0;
    // Of the last frame, by one of four kinds of draws; 0 for any other.
    virtual int GetDrawCount(int kind) const = 0;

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
    // Only as A8R8G8B8, and of a million pixels at most.
    virtual TexturePtr CreateRandomTexture(const RandomTextureDesc &desc) = 0;
    // With a reference; null when the file is missing or broken.
    virtual ITextureGroup *LoadTextureGroup(const char *path) = 0;
    // The renderer's own, 2 x 2 pixels of one colour (0xAARRGGBB): a normal one or a cube.
    virtual ITexture *GetDefaultTexture(uint32_t colour, TextureKind kind) = 0;
    virtual std::unique_ptr<ITextureShader> CreateTextureShader() = 0;
    // For machines with little memory: DDS files that are read from now on lose so many of their largest levels.
    virtual void SetTextureSkipLevel(uint32_t level) = 0;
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
    // New data for every call: from a file, from a file's bytes, with clones of the other's materials, empty.
    virtual common::Held<IMaterialGroupData> LoadMaterialGroupData(const char *path) = 0;
    virtual common::Held<IMaterialGroupData> CreateMaterialGroupData(std::string_view bytes) = 0;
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
