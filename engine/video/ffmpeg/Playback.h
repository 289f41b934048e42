#pragma once

#include "engine/video/ffmpeg/AudioPlayback.h"
#include "engine/video/ffmpeg/VideoPlayback.h"
#include "platform/Worker.h"

namespace kivo::media {

// All that lives while one input is open, and the parse thread: it reads packets into the two queues, and carries out
// seeks, for which it stops the two decoding threads and starts them afresh. The decoder's thread calls.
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
    // The pictures follow the sound.
    void SkipAhead(double seconds) { audio_ ? audio_->SkipAhead(seconds) : timeline_.FallBack(-seconds); }

    const MediaInput &GetInput() const { return *input_; }
    Timeline &GetTimeline() { return timeline_; }
    const AudioPlayback *GetAudio() const { return audio_ ? &*audio_ : nullptr; }
    int GetAudioTrack() const { return audioTrack_; }
    void SetAudioTrack(int track) { audioTrack_ = track; }

    // Takes the place of one that still waits.
    void RequestSeek(Seek seek);
    // Until the newest request has been carried out, time, pictures and end are those of the old place.
    bool IsSeeking() const;
    bool HasSeekFailed() const { return hasSeekFailed_; }
    bool HasEnded() const { return (!video_ || video_->HasEnded()) && (!audio_ || audio_->HasEnded()); }

private:
    void Run(std::stop_token stop);
    bool CarryOut(const Seek &seek);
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

    mutable std::mutex mutex_; // of these four
    std::optional<Seek> seek_;
    bool isSeeking_ = false;
    bool resumesSound_ = false;     // once the seek is over: the output still has the old place
    std::stop_source interruption_; // ends the parse thread's wait; a new one after each seek

    Packet held_; // the parse thread's: read, and not yet queued
    platform::Worker thread_;
};

} // namespace kivo::media
