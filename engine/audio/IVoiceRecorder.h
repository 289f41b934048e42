#pragma once

#include <cstdint>

namespace kivo::audio {

class IAudioEncoder;

// Feeds the microphone's first channel to an encoder. Made by the audio service. Main thread only.
class IVoiceRecorder {
public:
    // The format is "amr-wb", "amr" or, for anything else, WAV. A refusal is a warning in the log.
    virtual bool Init(int32_t channels, int32_t sampleRate, const char *format) = 0;
    // Stops and destroys the recorder.
    virtual void Release() = 0;
    virtual bool Start() = 0;
    // The encoder ends here, and a block that is not full is dropped. Init may follow.
    virtual void Stop() = 0;
    virtual bool IsRecording() const = 0;
    // Once a frame; the microphone's samples wait for four seconds.
    virtual void Update() = 0;
    virtual IAudioEncoder *GetEncoder() = 0; // from Init to Stop
    virtual void SetGain(float gain) = 0;
    virtual float GetGain() const = 0;

protected:
    virtual ~IVoiceRecorder() = default;
};

} // namespace kivo::audio
