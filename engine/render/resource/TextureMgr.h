#pragma once

#include "engine/common/CriticalSection.h"
#include "engine/framework/WorkQueue.h"
#include "engine/render/resource/ImageSizeCache.h"
#include "engine/render/resource/TextureBase.h"

#include <chrono>
#include <tuple>

namespace kivo::common {
class AsyncData;
enum class AsyncPriority : int32_t;
} // namespace kivo::common
namespace kivo::dyntex {
class IDynamicTexture;
}
namespace kivo::utils {
class XmlDoc;
}

namespace kivo::render {

class TextureSprite;

// Creates all textures, finds existing ones, and destroys unused ones when told to. Textures can be created on the main
// thread and on the loader thread. Everything else is for the main thread only.
class TextureMgr {
public:
    static constexpr uint32_t kCheckerSize = 64;

    static TextureMgr &Instance();

    // Call with a new device, before creating the first texture.
    void Init();
    // Call before the device is destroyed. Logs the textures that are still in use, which are empty from then on.
    void ReleaseAll();

    // --- Textures

    // Creates a texture from an image file (also .cube and .vol), a sprite file (.spr), or a clip ("group file|clip").
    // Without a priority, the texture is loaded when this returns. With a priority, it may not be loaded yet. In that
    // case `task` receives a task that loads it. The caller starts and releases that task.
    // Returns a checkerboard for a missing or broken file, and a white texture for an empty name. Null only for a
    // missing clip.
    TexturePtr CreateTexture(const char *name, const TextureRequest &request = {}, common::AsyncPriority priority = {},
                             common::AsyncData **task = nullptr);
    // Like CreateTexture, for names in group and sprite files. Clips count as missing here, otherwise a group could
    // refer to itself without end. Never null.
    TexturePtr CreateFileTexture(const char *name, const TextureRequest &request = {},
                                 common::AsyncPriority priority = {}, common::AsyncData **task = nullptr);
    // Creates a normal texture or a cube, named "<prefix_empty_tex_000000>". A format of 0 is the device's default with
    // alpha.
    TexturePtr CreateEmptyTexture(const char *prefix, TextureRequest request);
    // Creates a texture from a picture, which must not be written to afterwards. Lock makes a copy for writing. Null if
    // the device fails.
    TexturePtr CreateFilledTexture(const char *prefix, std::shared_ptr<image::SurfaceData> picture);
    TexturePtr CreateDynamicTexture(const std::shared_ptr<dyntex::IDataProvider> &provider);
    // Creates a volume that maps colors to colors, from a picture of its slices. Null if that fails.
    TexturePtr CreateLUT(const char *name, image::PixelFormat format);
    // The manager owns both. The color is 0xAARRGGBB, the kind Normal or Cube.
    ITexture *GetDefaultTexture(uint32_t color, TextureKind kind);
    ITexture *GetEnvironmentTexture();
    // Sorted.
    std::vector<std::string> GetTextureNames();
    // 0 x 0 if the file is missing or broken.
    TextureSize GetImageFileSize(const std::string &path) { return imageSizes_.Get(path, GetTextureSuffix()); }

    // If there are variants of a texture's file, they are used instead. With the suffix ".ktx" and the appendix "_hd"
    // these are "a_hd.ktx", "a_hd.png" and "a.ktx" for "a.png", in this order. Null means none.
    void SetTextureSuffix(const char *suffix);
    void SetTextureAppendix(const char *appendix);
    // Skips the `level` largest levels of DDS files that are read from now on. One level always stays.
    void SetSkipLevel(uint32_t level) { skipLevel_ = level; }
    uint32_t GetSkipLevel() const { return skipLevel_; }
    std::string GetTextureSuffix() const;
    std::string ResolveTextureName(const std::string &name) const;

    // --- Reload, update and release

    // Reads the file again for all textures that come from it.
    void ReloadTexture(const char *path);
    // Call once per frame, before drawing. Also puts textures on the device that the loader thread has read, but may
    // not create there. That takes at most half as long as the rest of the frame took.
    void UpdateFrame();
    // Set this while a frame is drawn. A texture that still waits for UpdateFrame is then put on the device when it is
    // used.
    void SetDrawing(bool on) { isDrawing_ = on; }
    void UpdateFrameVideoMemory();
    // Destroys all unused textures.
    void ReleaseUnused();
    // Destroys only unused render targets, because they are large and cannot be found by name again.
    void ReleaseUnusedTargets();
    void OnDeviceLost();
    void RestoreDeviceTextures();
    void WriteReport(const utils::XmlDoc &parent);

    // --- Called by textures

    const std::shared_ptr<rm::KVResource> &GetCheckerTexture() const { return checker_; }
    static bool IsLoaderThread();
    // True if the calling thread may use the device. For the loader thread that depends on the configuration.
    static bool CanUseDevice();
    // True if the calling thread may also create textures while another thread draws. Some drivers do not support that.
    bool CanCreateTextures() const;
    // Overrides what Init has found out about the driver.
    void SetLoaderCreatesTextures(bool may) { loaderCreatesTextures_ = may; }
    // True if the calling thread is drawing a frame.
    bool IsDrawing() const { return CanCreateTextures() && isDrawing_; }
    // Queues the texture, so that UpdateFrame calls its FinishDeferredWork.
    void DeferWork(TextureBase &texture);

private:
    // The text contains the file name, and the requested format and size.
    using Key = std::tuple<std::string, TextureUsage, TextureKind>;

    TextureMgr();
    ~TextureMgr() = delete; // lives as long as the process

    TexturePtr FindOrAdd(const std::string &path, const TextureRequest &request);
    TexturePtr CreateLost(const std::string &path);
    void FinishDeferredWork();
    void DestroyUnused(bool (*isMeant)(const TextureBase &));
    std::string MakeEmptyName(const char *prefix);
    TexturePtr AddGenerated(TextureBase *texture);
    TexturePtr CreateSprite(const std::string &path, const TextureRequest &request);
    TexturePtr MakeDefaultTexture(uint32_t color, TextureKind kind);
    std::vector<TexturePtr> HoldAll();
    template <class Texture>
    static std::vector<Texture *> TakeUnused(std::vector<Texture *> &textures);

    common::CriticalSection texturesLock_; // guards the members below; not held while loading or destroying
    std::map<Key, TextureBase *> textures_;
    std::vector<TextureBase *> strays_; // missing or replaced: cannot be found anymore, but may be in use
    std::vector<TextureSprite *> sprites_;
    std::vector<std::weak_ptr<dyntex::IDynamicTexture>> dynamicTextures_;
    std::map<std::pair<TextureKind, uint32_t>, TexturePtr> defaults_; // by color
    TexturePtr environment_;
    std::atomic<int32_t> emptyCount_ = 0;
    std::atomic<int32_t> dynamicCount_ = 0;

    framework::WorkQueue<TexturePtr> later_;
    std::chrono::steady_clock::time_point workEnd_ = std::chrono::steady_clock::now();
    bool isDrawing_ = false;

    std::shared_ptr<rm::KVResource> checker_;
    TextureBase &null_; // white
    ImageSizeCache imageSizes_;
    std::atomic<uint32_t> skipLevel_ = 0;
    std::atomic<bool> loaderCreatesTextures_ = true;
    mutable common::CriticalSection variantsLock_; // guards the two that follow
    std::string suffix_;
    std::string appendix_;
};

} // namespace kivo::render
