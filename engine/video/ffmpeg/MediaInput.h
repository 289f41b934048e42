#pragma once

#include "engine/video/IFrameDecoder.h"
#include "engine/video/ffmpeg/FFmpeg.h"
#include "engine/video/ffmpeg/MyIOContext.h"

#include <atomic>
#include <optional>
#include <vector>

struct AVFormatContext;

namespace kivo::media {

// An open file or URL, with its tracks, length, and packets. Timestamps are those of the reference track: the video, or
// the first audio track if there is no video. Only one thread may read and seek; the other functions are thread-safe.
class MediaInput {
public:
    // In seconds. Larger gaps mean that the timestamps are damaged or start again.
    static constexpr double kMaxGap = 10;

    // Both return null and log an error if there is nothing to play.
    static std::unique_ptr<MediaInput> OpenFile(const std::string &path, const DecoderOptions &options);
    static std::unique_ptr<MediaInput> OpenUrl(const std::string &address, const DecoderOptions &options);
    ~MediaInput();

    const Track *GetVideo() const { return video_ ? &*video_ : nullptr; }
    const std::vector<Track> &GetAudioTracks() const { return audio_; }
    const Track &GetReference() const { return video_ ? *video_ : audio_.front(); }
    int64_t GetStart() const { return start_; }
    bool IsBeginning(int64_t target) const { return target <= std::max<int64_t>(start_, 1); }
    int64_t GetDuration() const { return duration_; } // 0: unknown
    // Returns whether a packet can have this timestamp if `due` was expected. Both are in seconds. Damaged
    // timestamps must not stop the video for hours. But after a long gap in the sound, the timestamp is correct if it
    // is close to those of the images.
    bool IsPlausible(double timestamp, double due) const;
    ReadProgress GetReadProgress() const { return {bytesRead_, newestRead_, hasReadFailed_}; }

    // Cancels every waiting read or seek, and all later ones.
    void Abort() { isAborted_ = true; }
    // If a file does not contain its length, reads it to the end and goes back. Does nothing for URLs, which may be
    // endless.
    void FindDuration();
    // Returns FFmpeg's result.
    int Read(AVPacket &packet);
    // Seeks to the last key frame at or before `target`.
    bool SeekTo(int64_t target);

private:
    explicit MediaInput(const DecoderOptions &options);
    bool Open(const std::string &name, AVDictionary *settings);
    bool FindTracks();
    void FindTimes();
    bool IsAborted() const { return isAborted_ || cancel_.stop_requested(); }
    bool SeekByTime(int64_t target);
    bool SeekToByte(int64_t position);
    int64_t FindKeyFrame(int64_t target);
    int64_t ScanForKeyFrame(int64_t target);

    const std::stop_token cancel_;
    std::atomic<bool> isAborted_ = false;
    std::unique_ptr<MyIOContext> file_; // null for a URL
    AVFormatContext *format_ = nullptr;
    std::optional<Track> video_;
    std::vector<Track> audio_;
    int64_t start_ = 0;
    std::atomic<int64_t> duration_ = 0, bytesRead_ = 0, newestRead_ = 0;
    std::atomic<bool> hasReadFailed_ = false;
    bool hasDiscontinuities_ = false; // timestamps may start again in the middle, as in a TV broadcast
};

} // namespace kivo::media
