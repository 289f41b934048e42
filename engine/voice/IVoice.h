#pragma once

namespace kivo::voice {

class IVoiceRecognizer;

// What a playback tells, in this order. One that cannot be fetched or played has only the first and the last.
enum PlayState : int { kPlayStarted, kPlayPlaying, kPlayStopped, kPlayEnded };
using PlayStateCallback = void (*)(int state, int voice);

// Records and plays voice messages, and hands out speech recognisers. Published as "IVoice_1_0". Main thread only.
class IVoice {
public:
    // "baidu", "ostrel" or "unknown"; null for any other kind. The service keeps one of each until ReleaseRecognizers.
    virtual IVoiceRecognizer *GetRecognizer(const char *kind) = 0;
    // Ends all playbacks and waits for their threads; later ones fail.
    virtual void Prerelease() = 0;
    virtual void ReleaseRecognizers() = 0;

    // One at a time. The format is "amr-wb", "amr" or, for anything else, WAV.
    virtual bool StartRecording(const char *filename, const char *format, int channels, int sampleRate,
                                float amplifier) = 0;
    virtual void StopRecording() = 0;
    virtual bool IsRecording() const = 0;
    // Once a frame: writes what has been recorded, and tells the callback how the playbacks have fared.
    virtual void Update() = 0;

    // An AMR file, by its address, its absolute path or as a resource. Answers at once, with an id from 1 on.
    virtual int PlayVoice(const char *path, float volume) = 0;
    virtual void StopVoice(int voice) = 0;
    virtual PlayStateCallback GetPlayStateCallback() const = 0; // null: nobody listens

protected:
    ~IVoice() = default;
};

} // namespace kivo::voice
