#pragma once

#include "engine/audio/record/AudioEncoder.h"
#include "tests/support/SoundFiles.h"

namespace kivo::tests {

// Encodes the samples like a recording. `format` is any format of the encoders.
inline std::string Encode(const char *format, const WavFile &sound) {
    const auto encoder = audio::AudioEncoder::Create(format);
    std::string file(encoder->GetHeaderSize(), '\0');
    encoder->SetSampleRate(sound.rate);
    encoder->SetChannels(1);
    encoder->SetUserData(&file);
    encoder->SetCallback([](const void *data, int32_t size, int32_t, void *out, audio::IAudioEncoder *) {
        static_cast<std::string *>(out)->append(static_cast<const char *>(data), size);
        return 0;
    });
    encoder->Init();
    const size_t block = encoder->GetFrameSize();
    for (size_t at = 0; at + block <= sound.samples.size(); at += block) encoder->Encode({&sound.samples[at], block});
    encoder->WriteHeader(file.data(), int32_t(file.size()) - encoder->GetHeaderSize());
    return file;
}

} // namespace kivo::tests
