#pragma once

#include "engine/video/IFrameDecoder.h"
#include "engine/video/ffmpeg/FFmpeg.h"
#include "engine/video/ffmpeg/MyIOContext.h"

#include <atomic>
#include <optional>
#include <vector>

struct AVFormatContext;

namespace kivo::media {

// An open file or address: its tracks, its length and its packets. Time stamps are those of the reference track, which
// is the video or else the first sound. One thread reads and seeks; any thread may ask.
class MediaInput {
public:
    static constexpr double kLongestGap = 10; // seconds. Beyond it the time stamps are damaged, or begin anew

    // Null when there is nothing to play, with an error in the log.
    static std::unique_ptr<MediaInput> OpenFile(const std::string &path, const DecoderOptions &options);
    static std::unique_ptr<MediaInput> OpenUrl(const std::string &address, const DecoderOptions &options);
    ~MediaInput();

    const Track *GetVideo() const { return video_ ? &*video_ : nullptr; }
    const std::vector<Track> &GetAudioTracks() const { return audio_; }
    const Track &GetReference() const { return video_ ? *video_ : audio_.front(); }
    int64_t GetStart() const { return start_; }
    bool IsBeginning(int64_t target) const { return target <= std::max<int64_t>(start_, 1); }
    int64_t GetDuration() const { return duration_; } // 0 when unknown
    // Whether a packet may tell that time (seconds) where another was due. A damaged one must not stop the film for
    // hours. Behind a long rest it lies beside pictures of its time.
    bool IsCredible(double told, double due) const;
    ReadProgress GetReadProgress() const { return {bytesRead_, newestRead_, hasReadFailed_}; }

    // Ends every read or seek that waits, and all later ones.
    void Abort() { isAborted_ = true; }
    // Reads a file without a length to its end, and goes back. An address is left alone: it may have no end.
    void FindDuration();
    // FFmpeg's result.
    int Read(AVPacket &packet);
    // To the key frame at or before it.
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
    std::unique_ptr<MyIOContext> file_; // null for an address
    AVFormatContext *format_ = nullptr;
    std::optional<Track> video_;
    std::vector<Track> audio_;
    int64_t start_ = 0;
    std::atomic<int64_t> duration_ = 0, bytesRead_ = 0, newestRead_ = 0;
    std::atomic<bool> hasReadFailed_ = false;
    bool hasBreaks_ = false; // time stamps may begin anew in the middle, as in a broadcast
};

} // namespace kivo::media
