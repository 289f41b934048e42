#pragma once

#include "engine/video/ffmpeg/AudioPlayback.h"
#include "engine/video/ffmpeg/VideoPlayback.h"
#include "platform/Worker.h"

namespace kivo::media {

// Everything that exists while an input is open, including the parse thread. This thread reads packets into the two
// queues. For a seek, it stops the two decoding threads and starts them again. All functions are called by the owner of
// the decoder.
class Playback {
public:
    struct Seek {
        int64_t target = 0;
        bool reopensVideo = false;
    };

    Playback(std::unique_ptr<MediaInput> input, IAudioPlayer &output, std::function<double()> clock);
    ~Playback();

    bool OpenCodecs(bool needsDevice);
    void Start(PictureFormat format);
    bool IsStarted() const { return thread_.IsStarted(); }
    void SetPaused(bool isPaused);
    // Skips part of the sound, and the images follow.
    void SkipAhead(double seconds) { audio_ ? audio_->SkipAhead(seconds) : timeline_.Delay(-seconds); }

    const MediaInput &GetInput() const { return *input_; }
    Timeline &GetTimeline() { return timeline_; }
    const AudioPlayback *GetAudio() const { return audio_ ? &*audio_ : nullptr; }
    int GetAudioTrack() const { return audioTrack_; }
    void SetAudioTrack(int track) { audioTrack_ = track; }

    // Replaces a request that is still waiting.
    void RequestSeek(Seek seek);
    // While this is true, the time, the images, and the end still refer to the old position.
    bool IsSeeking() const;
    bool HasSeekFailed() const { return hasSeekFailed_; }
    bool HasEnded() const { return (!video_ || video_->HasEnded()) && (!audio_ || audio_->HasEnded()); }

private:
    void Run(std::stop_token stop);
    bool PerformSeek(const Seek &seek);
    void StartDecoding(int64_t position);
    void Feed(std::stop_token interruption);
    PacketQueue *FindQueue(const AVPacket &packet);

    const std::unique_ptr<MediaInput> input_;
    Timeline timeline_;
    std::optional<VideoPlayback> video_;
    std::optional<AudioPlayback> audio_;
    PictureFormat format_{};
    std::atomic<int> audioTrack_;
    std::atomic<bool> hasSeekFailed_ = false;

    mutable std::mutex mutex_; // protects the next four members
    std::optional<Seek> seek_;
    bool isSeeking_ = false;
    // Resume after the seek, because the output still contains sound from the old position.
    bool resumesSound_ = false;
    std::stop_source interruption_; // interrupts the parse thread; replaced after each seek

    Packet held_; // only used by the parse thread: a packet that is not in a queue yet
    platform::Worker thread_;
};

} // namespace kivo::media
