#pragma once

namespace kivo::voice {

class IVoiceRecognizer;

// The states of a playback, in the order in which they are reported. kPlayStopped is only reported if the playback is
// stopped before its end. If a message cannot be fetched or played, only the first and the last are reported.
enum PlayState : int { kPlayStarted, kPlayPlaying, kPlayStopped, kPlayEnded };
using PlayStateCallback = void (*)(int state, int voice);

// Records and plays voice messages, and provides speech recognizers. Published as "IVoice_1_0". Main thread only.
class IVoice {
public:
    // `kind` is "baidu", "ostrel" or "unknown". Null for any other kind. The service keeps one recognizer of each kind
    // until ReleaseRecognizers.
    virtual IVoiceRecognizer *GetRecognizer(const char *kind) = 0;
    // Ends all playbacks and waits for their threads. New playbacks fail after this.
    virtual void Prerelease() = 0;
    virtual void ReleaseRecognizers() = 0;

    // Only one recording at a time. `format` is "amr-wb" or "amr"; anything else means WAV.
    virtual bool StartRecording(const char *filename, const char *format, int channels, int sampleRate,
                                float amplifier) = 0;
    virtual void StopRecording() = 0;
    virtual bool IsRecording() const = 0;
    // Call once per frame. Writes what has been recorded, and reports the states of the playbacks to the callback.
    virtual void Update() = 0;

    // Plays an AMR file, which is given by its URL, its absolute path or the name of a resource. Returns immediately,
    // with an id from 1 on.
    virtual int PlayVoice(const char *path, float volume) = 0;
    virtual void StopVoice(int voice) = 0;
    virtual PlayStateCallback GetPlayStateCallback() const = 0; // null if there is none

protected:
    ~IVoice() = default;
};

} // namespace kivo::voice
