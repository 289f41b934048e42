#pragma once

#include <cstdint>

namespace kivo::audio {

class IAudioEncoder;

// Records the first channel of the microphone, and passes it to an encoder. Created by the audio service. Main thread
// only.
class IVoiceRecorder {
public:
    // `format` is "amr-wb" or "amr"; everything else means WAV. If it fails, logs a warning.
    virtual bool Init(int32_t channels, int32_t sampleRate, const char *format) = 0;
    // Stops and deletes the recorder.
    virtual void Release() = 0;
    virtual bool Start() = 0;
    // Deletes the encoder, and discards an incomplete block. Init can be called again.
    virtual void Stop() = 0;
    virtual bool IsRecording() const = 0;
    // Call once per frame. The buffer of the microphone holds four seconds.
    virtual void Update() = 0;
    virtual IAudioEncoder *GetEncoder() = 0; // only valid between Init and Stop
    virtual void SetGain(float gain) = 0;
    virtual float GetGain() const = 0;

protected:
    virtual ~IVoiceRecorder() = default;
};

} // namespace kivo::audio
