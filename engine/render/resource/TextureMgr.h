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

// Makes all textures, finds those again that there are, and destroys what nobody holds any more when it is told to.
// Textures may be asked for on the main thread and on the loader thread; everything else belongs to the main thread.
class TextureMgr {
public:
    static constexpr uint32_t kCheckerSize = 64;

    static TextureMgr &Instance();

    // With a new device, before the first texture.
    void Init();
    // Before the device goes. What is still held then is reported, and shows nothing from now on.
    void ReleaseAll();

    // --- Textures

    // From an image file (also .cube and .vol), a sprite file (.spr), or a clip as "group file|clip".
    // Without a priority the texture has been loaded when this returns. With one it may still have to be: then a task
    // comes with it, which loads it once the caller starts it, and which the caller releases.
    // A missing or broken file gives a texture that shows it, an empty name a white one. Null only for a clip or lookup
    // table that there is not.
    TexturePtr CreateTexture(const char *name, const TextureRequest &request = {}, common::AsyncPriority priority = {},
                             common::AsyncData **task = nullptr);
    // The same for the names that stand in groups and sprites. To them a clip is a lost texture, or a group could name
    // itself without end. Never null.
    TexturePtr CreateFileTexture(const char *name, const TextureRequest &request = {},
                                 common::AsyncPriority priority = {}, common::AsyncData **task = nullptr);
    // Named "<prefix_empty_tex_000000>". Normal textures and cubes; a format of 0 is the device's own with alpha.
    TexturePtr CreateEmptyTexture(const char *prefix, TextureRequest request);
    // With this picture, which nobody writes to any more: a lock for writing makes a copy. Null if the device refuses.
    TexturePtr CreateFilledTexture(const char *prefix, std::shared_ptr<image::SurfaceData> picture);
    TexturePtr CreateDynamicTexture(const std::shared_ptr<dyntex::IDataProvider> &provider);
    // A colour lookup volume from a picture of its slices.
    TexturePtr CreateLUT(const char *name, image::PixelFormat format);
    // Both are the manager's. The colour is 0xAARRGGBB, the kind Normal or Cube.
    ITexture *GetDefaultTexture(uint32_t colour, TextureKind kind);
    ITexture *GetEnvironmentTexture();
    // Sorted.
    std::vector<std::string> GetTextureNames();
    // 0 x 0 when it is missing or broken.
    TextureSize GetImageFileSize(const std::string &path) { return imageSizes_.Get(path, GetTextureSuffix()); }

    // Textures come from variants of their files where those exist: with the suffix ".ktx" and the appendix "_hd"
    // "a.png" may be "a_hd.ktx", "a_hd.png" or "a.ktx". Null for none.
    void SetTextureSuffix(const char *suffix);
    void SetTextureAppendix(const char *appendix);
    // DDS files that are read from now on lose so many of their largest levels; one always stays.
    void SetSkipLevel(uint32_t level) { skipLevel_ = level; }
    uint32_t GetSkipLevel() const { return skipLevel_; }
    std::string GetTextureSuffix() const;
    std::string ResolveTextureName(const std::string &name) const;

    // --- The life of textures

    // Reads the file again for all textures that come from it.
    void ReloadTexture(const char *path);
    // Once a frame, before anything is drawn. For half as long as the rest of the frame took it puts on the device what
    // the loader thread has read and may not put there.
    void UpdateFrame();
    // Round the draws of a frame: a texture whose turn has not come yet gets there as it is used.
    void SetDrawing(bool on) { isDrawing_ = on; }
    void UpdateFrameVideoMemory();
    // Destroys what nobody holds.
    void ReleaseUnused();
    // Only those that were made to be drawn into: they are large, and nobody can ask for them again.
    void ReleaseUnusedTargets();
    void OnDeviceLost();
    void RestoreDeviceTextures();
    void WriteReport(const utils::XmlDoc &parent);

    // --- For textures

    const std::shared_ptr<rm::KVResource> &GetCheckerTexture() const { return checker_; }
    static bool IsLoaderThread();
    // Whether the calling thread may use the device. The loader thread may only if it is configured so.
    static bool IsDeviceHere();
    // Whether it may also make textures there, beside a thread that draws. Not every driver bears that.
    bool MayFillTextures() const;
    // As Init has found the driver.
    void LetLoaderFillTextures(bool may) { loaderFillsTextures_ = may; }
    // Whether a frame is being drawn, by the thread that asks.
    bool IsDrawing() const { return MayFillTextures() && isDrawing_; }
    // Gives the work that was left for the texture its turn in UpdateFrame.
    void FinishLater(TextureBase &texture);

private:
    // A text that names the file and what else tells two textures of it apart.
    using Key = std::tuple<std::string, TextureUsage, TextureKind>;

    TextureMgr();
    ~TextureMgr() = delete; // lives as long as the process

    TexturePtr FindOrAdd(const std::string &path, const TextureRequest &request);
    TexturePtr CreateLost(const std::string &path);
    void FinishWork();
    void DestroyUnused(bool (*isMeant)(const TextureBase &));
    std::string MakeEmptyName(const char *prefix);
    TexturePtr AddGenerated(TextureBase *texture);
    TexturePtr CreateSprite(const std::string &path, const TextureRequest &request);
    TexturePtr MakeDefaultTexture(uint32_t colour, TextureKind kind);
    std::vector<TexturePtr> HoldAll();
    template <class Texture>
    static std::vector<Texture *> TakeUnused(std::vector<Texture *> &textures);

    common::CriticalSection texturesLock_; // guards what follows it. Nothing is loaded or destroyed under it
    std::map<Key, TextureBase *> textures_;
    std::vector<TextureBase *> strays_; // lost ones: nobody finds them any more, but somebody may hold them
    std::vector<TextureSprite *> sprites_;
    std::vector<std::weak_ptr<dyntex::IDynamicTexture>> dynamicTextures_;
    std::map<std::pair<TextureKind, uint32_t>, TexturePtr> defaults_; // by colour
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
    std::atomic<bool> loaderFillsTextures_ = true;
    mutable common::CriticalSection variantsLock_; // guards the two that follow
    std::string suffix_;
    std::string appendix_;
};

} // namespace kivo::render
