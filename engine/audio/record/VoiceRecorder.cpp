/*
 * Records from the microphone and feeds an encoder with mono blocks of the size it asks for. Init
 * creates the encoder and the buffer, Start begins recording into that buffer, and each Update
 * takes the new samples and encodes the full blocks. Stop discards both, so each recording needs a
 * new Init.
 */
#include "engine/audio/record/VoiceRecorder.h"

#include "engine/audio/Gain.h"
#include "engine/audio/IAudio.h"
#include "engine/audio/record/AudioEncoder.h"
#include "engine/common/log/LogPrint.h"
#include "platform/sound/System.h"

namespace kivo::audio {

using common::LogWarning;
using platform::sound::Result;
using platform::sound::System;

static constexpr uint32_t kBufferSeconds = 4;

// Returns the first obstacle found. The system must be tested for null before it is asked about
// drivers.
const char *VoiceRecorder::FindObstacle(int32_t channels, int32_t sampleRate) const {
    const System *system = service_.GetFModSystem();
    if (buffer_ || isRecording_) return "Voice recording has been initialized or started.";
    if (channels != 1 && channels != 2) return "Only 1 or 2 channel is supported for voice recording.";
    if (sampleRate < 1000 || sampleRate > 192000) return "Voice is recorded at sample rates from 1000 to 192000 only.";
    if (!system) return "FMod System not found for recording voice.";
    if (!system->HasRecordDriver()) return "Cannot find any record driver on this deface!";
    if (system->IsRecording()) return "Voice has already been recording!";
    return nullptr;
}

bool VoiceRecorder::Init(int32_t channels, int32_t sampleRate, const char *format) {
    if (const char *obstacle = FindObstacle(channels, sampleRate)) {
        LogWarning("%s", obstacle);
        return false;
    }
    // Kept in a local variable until its Init has succeeded, so that a failure leaves the recorder
    // unchanged.
    std::unique_ptr<IAudioEncoder> encoder = AudioEncoder::Create(format ? format : "");
    encoder->SetSampleRate(sampleRate);
    encoder->SetBitsPerSample(16);
    encoder->SetChannels(1); // the recorder only passes on the first channel
    if (!encoder->Init()) {
        LogWarning("Init %s audio encoder failed", encoder->GetName());
        return false;
    }
    encoder_ = std::move(encoder);
    // The rate has been checked, so the product cannot overflow: at most 4 * 192000 = 768000.
    buffer_.emplace(platform::sound::Format{sampleRate, channels}, kBufferSeconds * sampleRate);
    lastPosition_ = 0;
    chunk_.clear();
    return true;
}

bool VoiceRecorder::Start() {
    System *system = service_.GetFModSystem();
    if (isRecording_ || !system) return false;
    isRecording_ = true;
    // Without Init there is nothing to record into. The recorder still counts as recording, but
    // Update does nothing.
    if (!buffer_) return true;
    const Result result = system->RecordStart(*buffer_);
    // After a failure, isRecording_ stays set, so Init and Start are refused until Stop has
    // cleaned up.
    hasMicrophone_ = result == Result::Ok;
    if (!hasMicrophone_) LogWarning("Failed to start voice record %s", ErrorText(result));
    return hasMicrophone_;
}

void VoiceRecorder::Stop() {
    if (!std::exchange(isRecording_, false)) return;
    // If the start has failed, another recorder may be using the microphone.
    System *system = service_.GetFModSystem();
    // The exchange comes first, so the flag is cleared even if the system is gone.
    if (std::exchange(hasMicrophone_, false) && system) system->RecordStop();
    buffer_.reset();
    encoder_.reset();
}

void VoiceRecorder::Update() {
    if (!isRecording_ || !buffer_) return;
    buffer_->Read(lastPosition_, taken_);
    const size_t channels = buffer_->GetFormat().channels, frameSize = encoder_->GetFrameSize();
    // Takes the first sample of each group: in stereo, those at 0, 2, 4 and so on.
    for (size_t at = 0; at < taken_.size(); at += channels) {
        chunk_.push_back(taken_[at]);
        // An incomplete block waits for the next Update. With blocks of 1024, 1500 new samples
        // give one block and leave 476.
        if (chunk_.size() < frameSize) continue;
        ApplyGain(chunk_, gain_);
        encoder_->Encode(chunk_);
        chunk_.clear();
    }
}

} // namespace kivo::audio
