#pragma once

#include "engine/loading/SharedObject.h"
#include "engine/render/resource/ITexture.h"
#include "engine/utils/curves/KeyTimeList.h"
#include "engine/utils/curves/PlayClock.h"

namespace kivo::render {

// A sprite file, with the frames that all its textures share. Does not change after loading.
class TextureSpriteData final : public SharedObject {
public:
    struct Frame {
        TexturePtr texture; // null: the file has no picture for it
        math3d::Rect uv = kWholeTexture;
    };

    // The format and size of the request apply to the pictures of the frames.
    explicit TextureSpriteData(const TextureRequest &request) : SharedObject(ResType::Texture), request_(request) {}

    void Release() override;
    // Call at shutdown. Logs the files that are still in use.
    static void ReportLeaks();

    const std::vector<Frame> &GetFrames() const { return frames_; } // at least one
    const utils::KeyTimeList &GetKeys() const { return keys_; }     // start times of the frames, and the end
    bool IsSingleTexture() const { return isSingleTexture_; }
    TextureSize GetImageSize() const { return imageSize_; }

protected:
    int32_t Load() override;

private:
    Frame LoadFrame(std::string_view entry);
    std::string FindImage(std::string_view name) const;

    const TextureRequest request_;
    std::vector<Frame> frames_;
    utils::KeyTimeList keys_;
    bool isSingleTexture_ = true;
    TextureSize imageSize_; // the rectangles refer to this size
};

// Plays the frames of a sprite file with a clock of its own. The manager updates it in each frame, and destroys it. It
// cannot be locked and has no mask for clicks, because the pictures belong to the frames.
class TextureSprite final : public ITexture, public RefObject {
public:
    // Logs an error and returns null if the file is missing or has no frames.
    static TextureSprite *Load(const std::string &path, const TextureRequest &request);
    ~TextureSprite() override;

    void UpdateFrame();
    // Called when the manager ends. The last Release then destroys the sprite.
    void Abandon();

    void AddRef() override { RefObject::AddRef(); }
    void Release() override;
    TextureKind GetType() const override { return TextureKind::Sprite; }
    const char *GetName() const override { return data_.GetName().c_str(); }
    void SetId(const char *id) override { id_ = id; }
    const char *GetId() const override { return id_.c_str(); }
    TextureSize GetSize() const override;
    TextureSize GetSurfaceSize() const override;
    int32_t GetSurfaceMipLevels() const override;
    image::PixelFormat GetFormat() const override;
    int32_t GetBitsPerPixel() const override;
    bool IsPlain() const override { return true; }
    std::shared_ptr<rm::KVResource> GetDeviceTexture() const override;
    std::shared_ptr<rm::KVResource> GetAlphaDeviceTexture() const override;
    bool HasAlphaTexture() const override;
    TextureBase *GetTextureBase() override;
    void SetFrameMark(int32_t frame) override;

    bool CanLock() const override { return false; }
    bool Lock(LockedPixels &, bool, int32_t, int32_t, const math3d::IntRect *) override { return false; }
    void Unlock(int32_t, int32_t) override {}
    void GenerateMipmap() override {}
    void BuildAlphaMask() override {}
    bool HitTest(float u, float v) const override;
    void ApplyUVTransform(math3d::Matrix &transform) const override;

    int32_t GetFrameCount() const override { return int32_t(data_.GetFrames().size()); }
    float GetFrameTimeLength() const override { return float(data_.GetKeys().GetLength()); }
    bool IsSingleTexture() const override { return data_.IsSingleTexture(); }
    void GetFrame(int32_t index, TextureFrame &out) override;
    void GetCurrentFrame(TextureFrame &out) override { GetFrame(frame_, out); }
    float GetFrameAtTime(float time, TextureFrame &out) override;
    float GetNextFrameAtTime(float time, TextureFrame &out) override;

    void Play() override { clock_.Play(); }
    void Stop() override { clock_.Stop(); }
    bool IsPlaying() const override { return clock_.IsPlaying(); }
    void SetCurTime(float time) override;
    float GetCurTime() const override { return float(clock_.GetPosition()); }
    void SetSpeedRate(float rate) override { clock_.SetSpeed(rate); }
    float GetSpeedRate() const override { return clock_.GetSpeed(); }
    void SetReverse(bool reverse) override { clock_.reverse = reverse; }
    bool IsReverse() const override { return clock_.reverse; }
    void SetLoop(bool loop) override { clock_.loop = loop; }
    bool IsLoop() const override { return clock_.loop; }
    float GetTimeLength() const override { return float(clock_.GetLength()); }
    bool IsAtEnd() const override { return clock_.GetEvent() == utils::PlayClock::Event::RangeEnd; }
    bool HasJustEnded() const override;
    void AcknowledgeEnd() override { isEndAcknowledged_ = true; }
    void SetCurFrame(int32_t index) override;
    int32_t GetCurFrame() const override { return frame_; }
    bool GetUserFlag() const override { return userFlag_; }
    void SetUserFlag(bool flag) override { userFlag_ = flag; }

private:
    explicit TextureSprite(TextureSpriteData &data);

    const TextureSpriteData::Frame &GetShownFrame() const { return data_.GetFrames()[size_t(frame_)]; }
    int32_t FindFrame(float time, float &fraction) const;

    TextureSpriteData &data_; // with a reference
    utils::PlayClock clock_;
    std::string id_;
    int32_t frame_ = 0;
    std::atomic<bool> isAbandoned_ = false;
    bool isEndAcknowledged_ = false;
    bool userFlag_ = true;
};

} // namespace kivo::render
