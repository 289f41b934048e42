#pragma once

#include <cstdint>

// The player library, libLanternPlay.so, as its host sees it. It decodes nothing: for each play it starts a program
// from its own folder (docs/live-player.md).
namespace OSTREL_RUVO {

// The host's. All but Release come on a thread of the library, one at a time, and may call the player.
class LanternPlayCallback {
public:
    static constexpr int32_t kFailed = -1; // the video cannot be played, or its program has died

    // Rows from the top, of the bytes B, G, R, A. They last for the call.
    virtual void OnVideoFrame(int32_t width, int32_t height, const void *pixels) = 0;
    virtual void OnEvent(const char *json) = 0;
    // The play is over, and its program ends.
    virtual void OnError(int32_t code) = 0;
    // After all others, on the library's task thread.
    virtual void Release() = 0;

protected:
    ~LanternPlayCallback() = default;
};

// Any thread. A play is ignored while another goes on; a command does nothing without one, and waits for a program that
// is still starting.
class LanternPlay {
public:
    virtual void Play(int32_t file, const char *json) = 0;
    virtual void PlayVideoUrl(const char *url) = 0;
    virtual void PlayUrl(const char *playurl, const char *src, const char *vrn, const char *uid, const char *sid,
                         const char *vbrname) = 0;
    // Waits for a callback that is under way; no further one comes of that play.
    virtual void Stop() = 0;
    // A play that goes on keeps the player until it is over.
    virtual void Release() = 0;
    virtual void SendCommand(const char *command, const char *data) = 0;
    virtual void SetVolume(float value) = 0; // 0 to 1
    virtual void Seek(float value) = 0;      // a fraction of the length; two decimals of it arrive
    virtual void Pause() = 0;
    virtual void Resume() = 0;
    virtual void SetVbr(const char *name) = 0;
    virtual void Refresh() = 0;

protected:
    ~LanternPlay() = default;
};

// The library's one export. The player owns the callback, which may be null.
extern "C" [[gnu::visibility("default")]] LanternPlay *CreateLanternPlay(LanternPlayCallback *callback);

} // namespace OSTREL_RUVO
