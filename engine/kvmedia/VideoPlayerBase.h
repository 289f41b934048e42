#pragma once

#include "engine/kvmedia/MediaEvents.h"
#include "engine/video/IFrameDecoder.h"
#include "platform/Window.h"

namespace kivo::media {

// Plays a file, and posts media events. A derived class shows the pictures. Times are in milliseconds from the start of
// the file. Main thread only.
class VideoPlayerBase : private FrameDecoderListener, private IFrameListener {
public:
    using DecoderFactory = std::function<std::unique_ptr<IFrameDecoder>()>;

    // The first Open creates the decoder, and may have to wait until its library is loaded.
    explicit VideoPlayerBase(DecoderFactory createDecoder);
    virtual ~VideoPlayerBase();

    PlayerId GetId() const { return id_; }

    bool Open(const std::string &path);
    void Prepare() { Post(MEDIA_EVENT_VIDEOPLAYER_PREPARED); }
    // Continues after a pause. Starts from the beginning after the end or a Stop.
    void Start();
    void PrepareAndStart();
    void Pause();
    void Stop();
    void SeekTo(int32_t time);
    // Closes the file, but keeps the position and the duration.
    void Reset();
    void SetVolume(float left, float right);
    void SetLooping(bool isLooping) { isLooping_ = isLooping; }

    bool IsLooping() const { return isLooping_; }
    bool IsPlaying() const { return decoder_ && decoder_->IsStarted() && !decoder_->IsPaused(); } // also after the end
    int32_t GetCurrentPosition() const { return position_; }
    int32_t GetDuration() const { return duration_; }
    platform::Size GetVideoSize() const { return {shown_.width, shown_.height}; } // 0 x 0 before the first picture

    // Called in every pass in which the message loop is idle.
    virtual void Render() {
        if (decoder_) decoder_->Refresh();
    }

protected:
    // Called when there is a new picture to show. After Reset it has no pixels.
    virtual void OnFrameRenderingData(const FrameRecord &frame) = 0;
    const FrameRecord &GetShownFrame() const { return shown_; }
    void Post(MediaEventKind kind, int32_t first = 0, int32_t second = 0) const;

private:
    void OnProgress(int64_t start, int64_t current, int64_t end) override;
    void OnOpened() override { Prepare(); }
    void OnEndOfStream() override;
    void OnFrameReady() override {} // it is not due yet
    void OnFrameDone() override;
    bool EnsureDecoder();
    void Rewind();
    void Resume();

    const PlayerId id_;
    const DecoderFactory createDecoder_;
    std::unique_ptr<IFrameDecoder> decoder_; // null before the first Open
    float volume_ = 1;
    FrameRecord shown_;
    int32_t duration_ = 0, position_ = 0;
    bool isSeekPending_ = false, isLooping_ = false;
    bool isCompleted_ = false; // the end has been reported, or the video was stopped
};

} // namespace kivo::media
