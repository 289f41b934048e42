#pragma once

#include <cstdint>

// The interface of the player library, libLanternPlay.so. The library does not decode videos itself. For each playback
// it starts a program from its own folder (see docs/live-player.md).
namespace OSTREL_RUVO {

// Implemented by the host. All functions except Release are called on a thread of the library, one at a time. They may
// call the player.
class LanternPlayCallback {
public:
    static constexpr int32_t kFailed = -1; // the video cannot be played, or its process has crashed

    // `pixels` is only valid during the call. The top row comes first, with the bytes B, G, R, A for each pixel.
    virtual void OnVideoFrame(int32_t width, int32_t height, const void *pixels) = 0;
    virtual void OnEvent(const char *json) = 0;
    // Playback has ended, and its process exits.
    virtual void OnError(int32_t code) = 0;
    // Called last, on the library's task thread.
    virtual void Release() = 0;

protected:
    ~LanternPlayCallback() = default;
};

// Thread-safe. Play functions do nothing while something is playing. Commands do nothing while nothing is playing. If
// the process is still starting, commands are sent later.
class LanternPlay {
public:
    virtual void Play(int32_t file, const char *json) = 0;
    virtual void PlayVideoUrl(const char *url) = 0;
    virtual void PlayUrl(const char *playurl, const char *src, const char *vrn, const char *uid, const char *sid,
                         const char *vbrname) = 0;
    // Waits for a running callback. Afterwards there are no more callbacks for this playback.
    virtual void Stop() = 0;
    // If something is playing, the player is deleted when playback has ended.
    virtual void Release() = 0;
    virtual void SendCommand(const char *command, const char *data) = 0;
    virtual void SetVolume(float value) = 0; // 0 to 1
    virtual void Seek(float value) = 0;      // fraction of the length, rounded to two decimals
    virtual void Pause() = 0;
    virtual void Resume() = 0;
    virtual void SetVbr(const char *name) = 0;
    virtual void Refresh() = 0;

protected:
    ~LanternPlay() = default;
};

// The only function that the library exports. The player takes ownership of the callback, which may be null.
extern "C" [[gnu::visibility("default")]] LanternPlay *CreateLanternPlay(LanternPlayCallback *callback);

} // namespace OSTREL_RUVO
