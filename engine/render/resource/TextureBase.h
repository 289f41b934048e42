#pragma once

#include "engine/loading/SharedObject.h"
#include "engine/render/resource/HitMask.h"
#include "engine/render/resource/TextureFile.h"
#include "engine/render/resource/TexturePixels.h"
#include "engine/render/resource/TopLevelTexture.h"
#include "engine/rm/ResourceTypes.h"

#include <functional>
#include <mutex>

namespace kivo::dyntex {
class IDataProvider;
}

namespace kivo::render {

// A texture of its own: from an image file, empty, or fed by a video. The manager makes and destroys it.
//
// SharedObject::EnsureLoaded reads the file, once, on whichever thread comes first. Until that has ended nobody else
// sees anything of it; afterwards the picture belongs to the main thread. AddLevels alone may bring another one from
// any thread.
class TextureBase final : public ITexture, public SharedObject {
public:
    // The name of a file is normalised. Names in angle brackets belong to no file.
    TextureBase(const std::string &name, const TextureRequest &request);
    ~TextureBase() override;
    using SharedObject::Destroy;

    // Each of these gives a new texture its picture, in place of a file. False when the device refuses.
    bool CreateEmpty();
    bool CreateFilled(TexturePixels::Pixels pixels);
    bool CreateDynamic(const std::shared_ptr<dyntex::IDataProvider> &provider);
    void SetFromDeviceTexture(std::shared_ptr<rm::KVResource> texture);
    // Shows that the file is missing.
    void MakeLost();

    // From now on a file's picture comes with all levels. One that is loaded already gets them by AddLevels, on any
    // thread, with all that was painted on it.
    void WantAllLevels() { wantsAllLevels_ = true; }
    bool LacksLevels() const { return wantsAllLevels_ && GetPicture()->smallerLevels == SmallerLevels::Missing; }
    void AddLevels();

    // Main thread, for a texture that has its picture. A file that can't be read any more leaves the old one.
    void Reload();
    void ReleaseDeviceTexture();
    // The manager goes: whoever still holds the texture keeps an empty one.
    void Abandon();
    // After the device has lost it.
    void Restore();
    // Leaves work to the main thread, which does all of it when the manager says so, or before it draws the texture.
    void FinishLater(std::function<void()> work);
    void FinishWork() const;

    // False while the file is being read.
    bool IsReady() const { return isReady_.load(std::memory_order_acquire); }
    bool IsLost() const { return isLost_.load(std::memory_order_relaxed); }
    const TextureRequest &GetRequest() const { return request_; }
    bool WantsAllLevels() const { return wantsAllLevels_; }
    bool HasMadeLevels() const { return GetPicture()->smallerLevels == SmallerLevels::Made; }
    // The device textures for those who want one level. They read a file's own levels all the same.
    std::shared_ptr<rm::KVResource> GetTopLevel() const;
    std::shared_ptr<rm::KVResource> GetAlphaTopLevel() const;
    // This texture for them.
    ITexture &GetTopLevelTexture() { return topLevelTexture_; }
    int32_t GetFrameMark() const { return frameMark_; }
    uint32_t GetMemorySize() const; // bytes on the device

    void AddRef() override { RefObject::AddRef(); }
    // Destroys only what the manager has let go; all else waits for its ReleaseUnused.
    void Release() override;
    TextureKind GetType() const override { return IsLost() ? TextureKind::Lost : request_.kind; }
    const char *GetName() const override { return SharedObject::GetName().c_str(); }
    void SetId(const char *id) override { id_ = id; }
    const char *GetId() const override { return id_.c_str(); }
    TextureSize GetSize() const override;
    TextureSize GetSurfaceSize() const override;
    int32_t GetSurfaceMipLevels() const override { return GetPicture()->mipLevels; }
    image::PixelFormat GetFormat() const override { return GetPicture()->format; }
    int32_t GetBitsPerPixel() const override;
    bool IsPlain() const override;
    std::shared_ptr<rm::KVResource> GetDeviceTexture() const override { return GetDrawnPicture()->texture; }
    std::shared_ptr<rm::KVResource> GetAlphaDeviceTexture() const override { return GetDrawnPicture()->alphaTexture; }
    bool HasAlphaTexture() const override { return GetPicture()->hasAlphaTexture; }
    TextureBase *GetTextureBase() override { return this; }
    void SetFrameMark(int32_t frame) override { frameMark_ = frame; }
    bool CanLock() const override { return IsPlain() && CanWrite(); }
    bool Lock(LockedPixels &out, bool read, int32_t level, int32_t face, const math3d::IntRect *rect) override;
    void Unlock(int32_t level, int32_t face) override;
    void GenerateMipmap() override;
    void BuildAlphaMask() override;
    bool HitTest(float u, float v) const override { return hitMask_.Test(u, v); }

protected:
    int32_t Load() override;

private:
    // What there is to see. Once published only the device textures come and go.
    struct Picture {
        rm::TextureDesc desc; // with the levels of a file until they are on the device
        std::shared_ptr<image::Pyramid> alphaLevels;
        std::shared_ptr<rm::KVResource> texture;
        std::shared_ptr<rm::KVResource> alphaTexture;
        std::shared_ptr<rm::KVResource> topLevel; // views of both, where the smaller levels were made
        std::shared_ptr<rm::KVResource> alphaTopLevel;
        std::string path; // of the file
        image::PixelFormat format;
        uint32_t width = 0; // on the device
        uint32_t height = 0;
        TextureSize fileSize; // with what is skipped of it; none for all else
        int32_t mipLevels = 1;
        SmallerLevels smallerLevels = SmallerLevels::File; // those that were made follow the largest
        bool hasAlphaTexture = false; // also before it is on the device: materials ask while they are loaded
        bool isLost = false;
        bool isBorrowed = false; // others show the same device texture
    };

    // Never null. Whoever reads one keeps it, whatever the main thread publishes meanwhile.
    std::shared_ptr<Picture> GetPicture() const;
    static const std::shared_ptr<Picture> &GetNoPicture();
    void Publish(Picture picture);
    // For a picture that was made here. False when the device refuses.
    bool ShowGenerated(Picture picture);
    bool ReadFile(Picture &out) const;
    bool PutOnDevice(Picture &picture) const;
    // For what the loader thread has read but may not put on the device. False when the device refuses.
    bool CreateDeviceTexture();
    // With all that was left to do, if this frame already draws it.
    std::shared_ptr<Picture> GetDrawnPicture() const;
    void ShowInstead(const std::shared_ptr<Picture> &shown, const std::shared_ptr<Picture> &next);
    bool HasFile() const;
    bool CanWrite() const;
    int32_t GetFaceCount() const { return GetPicture()->desc.type == rm::TextureType::Cube ? 6 : 1; }
    math3d::IntRect GetLevelRect(int32_t level) const;
    TexturePixels::Pixels ReadPixels(TexturePixels::Place place) const;
    void Upload(const TexturePixels::Change &change);

    const TextureRequest request_;
    std::atomic<bool> wantsAllLevels_;
    TopLevelTexture topLevelTexture_{*this};
    std::atomic<bool> isReady_ = false; // it has a picture
    std::atomic<bool> isLost_ = false;  // as the picture says: effects ask for every particle
    mutable std::mutex pictureMutex_;   // for the pointer and the list alone
    std::shared_ptr<Picture> picture_ = GetNoPicture();
    mutable std::vector<std::function<void()>> leftWork_;
    std::atomic<bool> isAbandoned_ = false;
    std::string id_;
    int32_t frameMark_ = 0;
    HitMask hitMask_;
    TexturePixels pixels_;
    // For a published picture's device textures: the main thread changes them under it, uploads look under it.
    std::mutex deviceMutex_;
};

} // namespace kivo::render
