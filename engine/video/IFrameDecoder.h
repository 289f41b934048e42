#pragma once

#include "engine/video/IAudioPlayer.h"
#include "engine/video/PictureShape.h"

#include <chrono>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace kivo::media {

// FFmpeg's values. Alpha is always 255.
enum class PictureFormat { BGR24 = 3, BGRA = 28 };

// A frame of a video, with the top row first. The pixels never change, and exist as long as any copy of the record.
struct FrameRecord {
    const uint8_t *data = nullptr;
    int linesize = 0; // bytes from one row to the next; may include padding
    int width = 0, height = 0;
    int sar_num = 1, sar_den = 1; // aspect ratio of a pixel; always square
    std::shared_ptr<const void> storage;

    // Copies the rows to `destination`, `pitch` bytes apart. Requires 4 bytes per pixel.
    void CopyRows(void *destination, ptrdiff_t pitch) const;
    // Returns the rows without padding. If they have padding, copies them to `room`.
    const uint8_t *PackRows(std::vector<uint8_t> &room) const;
};

class IFrameListener {
public:
    // The next frame has been decoded, and GetFrame returns it. Called in every Refresh until it is time to show it.
    virtual void OnFrameReady() = 0;
    // It is time to show the frame. Show it, and call ReleaseFrame.
    virtual void OnFrameDone() = 0;

protected:
    ~IFrameListener() = default;
};

class FrameDecoderListener {
public:
    // Arguments are timestamps, see TimestampToSeconds. Called after opening, after each seek (even if it has failed),
    // and for each frame. If there are no images, called regularly while the sound plays.
    virtual void OnProgress(int64_t /*start*/, int64_t /*current*/, int64_t /*end*/) {}
    // Close calls these two and OnClosed: first OnFileClosing if a file was open, then OnDecoderReset.
    virtual void OnDecoderReset() {}
    virtual void OnFileClosing() {}
    virtual void OnOpened() {}
    virtual void OnVolumeChanged(double /*volume*/) {}
    // Everything has been played. Called in every Refresh until a seek.
    virtual void OnEndOfStream() {}
    virtual void OnClosed() {}

protected:
    ~FrameDecoderListener() = default;
};

// How much has been read. Reading is ahead of playback.
struct ReadProgress {
    int64_t bytes = 0;      // size of all packets
    int64_t timestamp = 0;  // timestamp of the newest packet
    bool hasFailed = false; // the last read failed, and not because of the end of the input
};

// Plays one file or URL in real time, with three threads of its own (see docs/video.md). Only one thread at a time may
// call it. Listeners are only called from inside such a call, usually Refresh. They may call everything except Open and
// Close.
class IFrameDecoder {
public:
    virtual ~IFrameDecoder() = default;

    virtual void SetOutputPixelFormat(PictureFormat format) = 0; // call before StartPlaying
    // `path` is a file system path. The file cannot open other files or URLs.
    virtual bool Open(const std::string &path) = 0;
    virtual bool OpenUrl(const std::string &address) = 0;
    virtual void StartPlaying(bool paused) = 0;
    virtual bool TogglePause() = 0;            // returns false before StartPlaying
    virtual void SetVolume(double volume) = 0; // 0 to 1; other values are ignored
    // Seeks to the last key frame at or before this fraction of the length. While paused, shows its image.
    virtual void SeekToFraction(double fraction) = 0;
    // Continues from the current position with a new video decoder.
    virtual void ResetVideo() = 0;
    virtual void SetFrameListener(IFrameListener *listener) = 0;
    virtual void SetDecoderListener(FrameDecoderListener *listener) = 0;
    // Works between OnFrameReady and ReleaseFrame. Does not copy pixels.
    virtual bool GetFrame(FrameRecord *frame) = 0;
    virtual void ReleaseFrame() = 0;
    virtual void Close() = 0;
    virtual bool IsStarted() const = 0;
    virtual bool IsPaused() const = 0;
    virtual double GetVolume() const = 0;
    virtual double TimestampToSeconds(int64_t timestamp) const = 0;
    virtual ReadProgress GetReadProgress() const = 0;
    virtual int GetDroppedPictureCount() const = 0; // frames that were too late to be shown
    // Skips up to a second of what comes next, for a live stream that has fallen behind.
    virtual void SkipAhead(double seconds) = 0;
    virtual int GetAudioTrackCount() const = 0;
    virtual int GetCurrentAudioTrack() const = 0; // -1: no sound
    virtual void SetCurrentAudioTrack(int track) = 0;
    // Calls the listeners. Call it at least as often as there are frames. Never waits.
    virtual void Refresh() = 0;
};

struct DecoderOptions {
    std::function<double()> clock; // in seconds, thread-safe; default: the steady clock
    // Lets another thread cancel a waiting open or read, and all later ones.
    std::stop_token cancel;
    // The allowed protocols and formats for OpenUrl. FFmpeg's names, separated by commas ("http,tcp", "flv"). Empty:
    // all.
    std::string protocols, formats;
    std::chrono::microseconds timeout = std::chrono::seconds(5); // for a server that does not respond
    // If false, inputs also open without an audio device, and play silently.
    bool needsDevice = true;
};

// Loads FFmpeg. This takes as long as several frames, and happens on the first thread that calls it. Other threads wait
// until it is done.
void LoadFrameDecoder();
// If FFmpeg cannot be loaded, logs an error and returns null.
std::unique_ptr<IFrameDecoder> CreateFrameDecoder(std::unique_ptr<IAudioPlayer> output, DecoderOptions options = {});

} // namespace kivo::media
