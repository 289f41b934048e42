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

// A texture with pixels of its own: from an image file, empty, or from a video. The manager creates and destroys it.
//
// SharedObject::EnsureLoaded reads the file once, on the first thread that calls it. Other threads see nothing of the
// picture until that is done. After that, only the main thread may replace the picture, except for AddLevels, which
// works on any thread.
class TextureBase final : public ITexture, public SharedObject {
public:
    // `name` is a normalized file name. Names in angle brackets do not refer to a file.
    TextureBase(const std::string &name, const TextureRequest &request);
    ~TextureBase() override;
    using SharedObject::Destroy;

    // Call one of these instead of loading a file. False if the device fails.
    bool CreateEmpty();
    bool CreateFilled(TexturePixels::Pixels pixels);
    bool CreateDynamic(const std::shared_ptr<dyntex::IDataProvider> &provider);
    void SetFromDeviceTexture(std::shared_ptr<rm::KVResource> texture);
    // Shows a checkerboard, which means that the file is missing.
    void MakeLost();

    // From now on the file is read with all mip levels. If it has been loaded without them, AddLevels adds them, on any
    // thread. That keeps what was painted on the texture.
    void RequestAllLevels() { allLevelsRequested_ = true; }
    bool AreLevelsMissing() const {
        return allLevelsRequested_ && GetPicture()->smallerLevels == SmallerLevels::Missing;
    }
    void AddLevels();

    // Main thread only, after the texture was loaded. If the file cannot be read anymore, the old picture stays.
    void Reload();
    void ReleaseDeviceTexture();
    // Called when the manager ends. Existing references then have an empty texture.
    void Abandon();
    // Creates the device texture again, after the device was lost.
    void Restore();
    // DeferWork leaves work to the main thread. FinishDeferredWork does all of it, when the manager calls it, or before
    // the texture is drawn.
    void DeferWork(std::function<void()> work);
    void FinishDeferredWork() const;

    // False while the file is being read.
    bool IsReady() const { return isReady_.load(std::memory_order_acquire); }
    bool IsLost() const { return isLost_.load(std::memory_order_relaxed); }
    const TextureRequest &GetRequest() const { return request_; }
    bool AreAllLevelsRequested() const { return allLevelsRequested_; }
    bool HasGeneratedLevels() const { return GetPicture()->smallerLevels == SmallerLevels::Generated; }
    // The device textures for callers that requested a single level. They still contain the levels of the file itself.
    std::shared_ptr<rm::KVResource> GetTopLevel() const;
    std::shared_ptr<rm::KVResource> GetAlphaTopLevel() const;
    // The view of this texture for those callers.
    ITexture &GetTopLevelTexture() { return topLevelTexture_; }
    int32_t GetFrameMark() const { return frameMark_; }
    uint32_t GetMemorySize() const; // bytes on the device

    void AddRef() override { RefObject::AddRef(); }
    // Destroys the texture only after Abandon. Otherwise the manager's ReleaseUnused does that.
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
    // What the texture shows. After Publish, only the device textures change.
    struct Picture {
        rm::TextureDesc desc; // contains the file's levels until they are on the device
        std::shared_ptr<image::Pyramid> alphaLevels;
        std::shared_ptr<rm::KVResource> texture;
        std::shared_ptr<rm::KVResource> alphaTexture;
        std::shared_ptr<rm::KVResource> topLevel; // views without generated levels, if there are any
        std::shared_ptr<rm::KVResource> alphaTopLevel;
        std::string path; // of the file
        image::PixelFormat format;
        uint32_t width = 0; // on the device
        uint32_t height = 0;
        TextureSize fileSize; // including skipped levels; empty if not from a file
        int32_t mipLevels = 1;
        SmallerLevels smallerLevels = SmallerLevels::File; // generated levels are updated when the largest one changes
        bool hasAlphaTexture = false; // valid before it is on the device: materials need it when loading
        bool isLost = false;
        bool isShared = false; // other textures use the same device texture
    };

    // Never null. The caller's picture stays valid, even if the main thread publishes another one.
    std::shared_ptr<Picture> GetPicture() const;
    static const std::shared_ptr<Picture> &GetEmptyPicture();
    void Publish(Picture picture);
    // For a picture that is not from a file. False if the device fails.
    bool ShowGenerated(Picture picture);
    bool ReadFile(Picture &out) const;
    bool UploadToDevice(Picture &picture) const;
    // For a picture that the loader thread has read but may not put on the device. False if the device fails.
    bool CreateDeviceTexture();
    // Returns the picture for drawing. While a frame is being drawn, calls FinishDeferredWork first.
    std::shared_ptr<Picture> GetDrawnPicture() const;
    void ReplacePicture(const std::shared_ptr<Picture> &shown, const std::shared_ptr<Picture> &next);
    bool HasFile() const;
    bool CanWrite() const;
    int32_t GetFaceCount() const { return GetPicture()->desc.type == rm::TextureType::Cube ? 6 : 1; }
    math3d::IntRect GetLevelRect(int32_t level) const;
    TexturePixels::Pixels ReadPixels(TexturePixels::Subresource subresource) const;
    void Upload(const TexturePixels::Change &change);

    const TextureRequest request_;
    std::atomic<bool> allLevelsRequested_;
    TopLevelTexture topLevelTexture_{*this};
    std::atomic<bool> isReady_ = false; // it has a picture
    std::atomic<bool> isLost_ = false;  // copy of Picture::isLost, because effects read it for every particle
    mutable std::mutex pictureMutex_;   // guards only the picture's pointer and deferredWork_
    std::shared_ptr<Picture> picture_ = GetEmptyPicture();
    mutable std::vector<std::function<void()>> deferredWork_;
    std::atomic<bool> isAbandoned_ = false;
    std::string id_;
    int32_t frameMark_ = 0;
    HitMask hitMask_;
    TexturePixels pixels_;
    // Guards the device textures of a published picture. The main thread holds it to change them, uploads hold it to
    // read them.
    std::mutex deviceMutex_;
};

} // namespace kivo::render
