#pragma once

#include "engine/utils/curves/PlayClock.h"
#include "engine/world2d/objects/ImageQuad2D.h"

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world2d {

// Shows its frames one after the other, once it has a frequency and is told to play. It takes its size from the first
// frame that it gets; one of another size costs a warning. An index that is no frame's is ignored, or means the end of
// the list where something is added.
class Sprite2D final : public ImageQuad2D {
public:
    explicit Sprite2D(const char *name);

    // Appends the file's frames, and takes its frequency and its looping. What fails is logged.
    void LoadFile(const char *path);

    // --- Frames

    uint32_t GetFrameCount() const { return uint32_t(frames_.size()); }
    render::ITexture *GetTexture(uint32_t index) const;
    void SetTexture(uint32_t index, render::ITexture &texture);
    void InsertTexture(uint32_t index, render::ITexture &texture);
    void DeleteTexture(uint32_t index);
    void BuildAlphaMap();
    // Of the first frame, whichever it shows: else one that plays would come before and behind its neighbours in turn.
    uint32_t GetBatchKey() const final { return frames_.empty() ? 0 : frames_.front()->GetAtlas().GetSerial(); }

    // --- Playing. Times are milliseconds

    // Both go back to frame 0, but the picture stays until the next frame is due.
    void Play() { isPlaying_ = true, current_ = 0; }
    void Stop() { isPlaying_ = false, current_ = 0; }
    void Suspend() { isPlaying_ = false; }
    void Resume() { isPlaying_ = true; }
    bool IsPlaying() const { return isPlaying_; }
    void SetFrame(uint32_t index);
    uint32_t GetFrame() const { return current_; }
    // Without it the last frame stays.
    void SetLoop(bool on) { loops_ = on; }
    bool GetLoop() const { return loops_; }
    // Frames a second, a finite number. 0 stops it; one below costs a warning and changes nothing.
    void SetFrequency(float frequency);
    float GetFrequency() const { return frequency_; }
    float GetDuration() const { return float(frames_.size()) * frameDuration_ * 0.001f; } // seconds
    // A finite time.
    void SetSinceLastFrame(float time) { sinceLastFrame_ = time; }
    float GetSinceLastFrame() const { return float(sinceLastFrame_); }
    // Of its clock, which runs on while it stands. No frames are passed.
    void SetCurrentTime(double time);
    double GetCurrentTime() const { return clock_.GetPosition(); }
    // Counts up in each update in which playing leaves that frame.
    uint32_t GetLeaveCount(uint32_t index) const { return index < leaveCounts_.size() ? leaveCounts_[index] : 0; }

    void Update() override;

private:
    ~Sprite2D() override;

    void AddFrames(const utils::XmlDoc &sequence);
    // False when it has another size.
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
