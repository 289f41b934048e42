#pragma once

#include "engine/utils/curves/PlayClock.h"
#include "engine/world2d/objects/ImageQuad2D.h"

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world2d {

// Shows its frames one after the other, if it has a frequency and Play has been called. Its size is that of the first
// frame. Frames of another size log a warning. An invalid index is ignored, or means the end of the list when something
// is added.
class Sprite2D final : public ImageQuad2D {
public:
    explicit Sprite2D(const char *name);

    // Appends the frames of the file, and takes over its frequency and looping. Errors are logged.
    void LoadFile(const char *path);

    // --- Frames

    uint32_t GetFrameCount() const { return uint32_t(frames_.size()); }
    render::ITexture *GetTexture(uint32_t index) const;
    void SetTexture(uint32_t index, render::ITexture &texture);
    void InsertTexture(uint32_t index, render::ITexture &texture);
    void DeleteTexture(uint32_t index);
    void BuildAlphaMap();
    // Always that of the first frame. Otherwise a sprite that plays would keep changing places with its neighbors in
    // the drawing order.
    uint32_t GetBatchKey() const final { return frames_.empty() ? 0 : frames_.front()->GetAtlas().GetSerial(); }

    // --- Playing. Times are milliseconds

    // Both go back to frame 0, but the image only changes when the next frame is due.
    void Play() { isPlaying_ = true, current_ = 0; }
    void Stop() { isPlaying_ = false, current_ = 0; }
    void Suspend() { isPlaying_ = false; }
    void Resume() { isPlaying_ = true; }
    bool IsPlaying() const { return isPlaying_; }
    void SetFrame(uint32_t index);
    uint32_t GetFrame() const { return current_; }
    // Without looping, the last frame stays.
    void SetLoop(bool on) { loops_ = on; }
    bool GetLoop() const { return loops_; }
    // In frames per second. The number must be finite. 0 stops the sprite; a negative number logs a warning and changes
    // nothing.
    void SetFrequency(float frequency);
    float GetFrequency() const { return frequency_; }
    float GetDuration() const { return float(frames_.size()) * frameDuration_ * 0.001f; } // seconds
    // The time must be finite.
    void SetSinceLastFrame(float time) { sinceLastFrame_ = time; }
    float GetSinceLastFrame() const { return float(sinceLastFrame_); }
    // The time of the sprite's clock, which also runs while the sprite is stopped. Setting it does not skip any frames.
    void SetCurrentTime(double time);
    double GetCurrentTime() const { return clock_.GetPosition(); }
    // Increases in each update in which playing leaves this frame.
    uint32_t GetLeaveCount(uint32_t index) const { return index < leaveCounts_.size() ? leaveCounts_[index] : 0; }

    void Update() override;

private:
    ~Sprite2D() override;

    void AddFrames(const utils::XmlDoc &sequence);
    // Returns false if the texture has another size.
    bool AddFrame(uint32_t index, render::ITexture &texture);
    void Advance(double time);

    std::vector<render::TexturePtr> frames_;
    std::vector<uint32_t> leaveCounts_; // by index; never fewer than there are frames
    uint32_t current_ = 0;
    bool isPlaying_ = false, loops_ = true;
    float frequency_ = 0, frameDuration_ = 0;
    double sinceLastFrame_ = 0;
    double lastTime_ = -1;
    utils::PlayClock clock_;
};

} // namespace kivo::world2d
