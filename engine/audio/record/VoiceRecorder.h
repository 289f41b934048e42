/*
 * Holds the state of one voice recorder. Init creates buffer_ and encoder_ together and Stop drops
 * them together, so Update needs to test only one of them.
 */
#pragma once

#include "engine/audio/IAudioEncoder.h"
#include "engine/audio/IVoiceRecorder.h"
#include "platform/sound/RecordBuffer.h"

#include <memory>
#include <optional>

namespace kivo::audio {

class IAudio;

class VoiceRecorder final : public IVoiceRecorder {
public:
    explicit VoiceRecorder(IAudio &service) : service_(service) {}

    bool Init(int32_t channels, int32_t sampleRate, const char *format) override;
    // The object must have been created with new. The private destructor keeps others from
    // deleting it directly.
    void Release() override { delete this; }
    bool Start() override;
    void Stop() override;
    bool IsRecording() const override { return isRecording_; }
    void Update() override;
    // Null before Init and after Stop. The recorder keeps ownership, so do not use the pointer
    // after Stop.
    IAudioEncoder *GetEncoder() override { return encoder_.get(); }
    void SetGain(float gain) override { gain_ = gain; }
    float GetGain() const override { return gain_; }

private:
    ~VoiceRecorder() override { Stop(); }
    // Returns the reason why recording is not possible, or null if it is.
    const char *FindObstacle(int32_t channels, int32_t sampleRate) const;

    IAudio &service_;
    std::optional<platform::sound::RecordBuffer> buffer_;
    std::unique_ptr<IAudioEncoder> encoder_;
    uint32_t lastPosition_ = 0;
    bool isRecording_ = false, hasMicrophone_ = false;
    float gain_ = 1;
    // taken_ has the interleaved samples of the latest read, chunk_ the first channel of the block
    // being filled.
    std::vector<int16_t> taken_, chunk_;
};

} // namespace kivo::audio
