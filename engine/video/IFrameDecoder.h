#pragma once

#include "engine/video/IAudioPlayer.h"
#include "engine/video/PictureShape.h"

#include <chrono>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace kivo::media {

// By FFmpeg's numbers. Alpha is always 255.
enum class PictureFormat { BGR24 = 3, BGRA = 28 };

// One picture, rows from the top. Its pixels never change, and last as long as any copy of the record.
struct FrameRecord {
    const uint8_t *data = nullptr;
    int linesize = 0; // bytes from row to row; may be more than a row needs
    int width = 0, height = 0;
    int sar_num = 1, sar_den = 1; // the shape of a pixel: square
    std::shared_ptr<const void> storage;

    // For four bytes a pixel: the rows, `pitch` bytes apart.
    void CopyRows(void *destination, ptrdiff_t pitch) const;
    // The same without gaps: its own pixels, or where they have some, a copy in `room`.
    const uint8_t *PackRows(std::vector<uint8_t> &room) const;
};

class IFrameListener {
public:
    // GetFrame has the next picture. Comes in every Refresh until that picture is due.
    virtual void OnFrameReady() = 0;
    // Its time has come: show it, and call ReleaseFrame.
    virtual void OnFrameDone() = 0;

protected:
    ~IFrameListener() = default;
};

class FrameDecoderListener {
public:
    // Time stamps, for TimestampToSeconds. After the open, after each seek (also one that has failed), and for each
    // picture or, without pictures, as the sound goes on.
    virtual void OnProgress(int64_t /*start*/, int64_t /*current*/, int64_t /*end*/) {}
    virtual void OnDecoderReset() {}
    virtual void OnFileClosing() {}
    virtual void OnOpened() {}
    virtual void OnVolumeChanged(double /*volume*/) {}
    // All has been seen and heard. Comes in every Refresh until a seek.
    virtual void OnEndOfStream() {}
    virtual void OnClosed() {}

protected:
    ~FrameDecoderListener() = default;
};

// How far the reading has come. It runs ahead of what is shown.
struct ReadProgress {
    int64_t bytes = 0;      // of all packets
    int64_t timestamp = 0;  // of the newest
    bool hasFailed = false; // the last read has met an error, not the input's end
};

// Plays one file or address in real time, on three threads of its own (docs/video.md). One thread at a time calls it,
// and the listeners hear only from inside such a call, mostly Refresh. They may call anything but Open and Close.
class IFrameDecoder {
public:
    virtual ~IFrameDecoder() = default;

    virtual void SetOutputPixelFormat(PictureFormat format) = 0; // before StartPlaying
    // A path of the machine. The file opens no further file or address.
    virtual bool Open(const std::string &path) = 0;
    virtual bool OpenUrl(const std::string &address) = 0;
    virtual void StartPlaying(bool paused) = 0;
    virtual bool TogglePause() = 0;            // false before StartPlaying
    virtual void SetVolume(double volume) = 0; // 0 to 1; others are ignored
    // To the key frame at or before that part of the length. While paused, its picture shows.
    virtual void SeekToFraction(double fraction) = 0;
    // Goes on from the current position with a new video decoder.
    virtual void ResetVideo() = 0;
    virtual void SetFrameListener(IFrameListener *listener) = 0;
    virtual void SetDecoderListener(FrameDecoderListener *listener) = 0;
    // From OnFrameReady until ReleaseFrame. Copies no pixels.
    virtual bool GetFrame(FrameRecord *frame) = 0;
    virtual void ReleaseFrame() = 0;
    virtual void Close() = 0;
    virtual bool IsStarted() const = 0;
    virtual bool IsPaused() const = 0;
    virtual double GetVolume() const = 0;
    virtual double TimestampToSeconds(int64_t timestamp) const = 0;
    virtual ReadProgress GetReadProgress() const = 0;
    virtual int GetDroppedPictureCount() const = 0; // those that came too late to be shown
    // Leaves out so much of what comes next, up to a second: for a live stream that has fallen behind.
    virtual void SkipAhead(double seconds) = 0;
    virtual int GetAudioTrackCount() const = 0;
    virtual int GetCurrentAudioTrack() const = 0; // -1 without sound
    virtual void SetCurrentAudioTrack(int track) = 0;
    // Hands over what is due; call it at least as often as pictures come. Never waits.
    virtual void Refresh() = 0;
};

struct DecoderOptions {
    std::function<double()> clock; // seconds, for any thread; the steady clock when empty
    // Lets another thread end an open or a read that waits, and all later ones.
    std::stop_token cancel;
    // For OpenUrl: what it may use, by FFmpeg's names with commas between ("http,tcp"; "flv"). Empty: everything.
    std::string protocols, formats;
    std::chrono::microseconds timeout = std::chrono::seconds(5); // of a silent peer
    bool needsDevice = true; // else an input whose sound finds none opens all the same, and plays silently
};

// Loads FFmpeg, which takes some frames' time, on whichever thread comes first. Others wait for that.
void LoadFrameDecoder();
// Null, with an error in the log, when FFmpeg does not load.
std::unique_ptr<IFrameDecoder> CreateFrameDecoder(std::unique_ptr<IAudioPlayer> output, DecoderOptions options = {});

} // namespace kivo::media
