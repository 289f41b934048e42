#pragma once

#include "engine/audio/IVoiceRecorder.h"
#include "engine/audio/SoundTypes.h"
#include "engine/common/memory/Held.h"

#include <cstdio>
#include <memory>

namespace kivo::audio {
class IAudio;
}

namespace kivo::voice {

// A recorder, and the file to which it writes. The destructor completes the file, including its header. Main thread
// only.
class Recording {
public:
    struct Settings {
        const char *format;
        int channels;
        int sampleRate;
        float amplifier;
    };

    // Null if the recording cannot start. If the file has already been created, it is kept.
    static std::unique_ptr<Recording> Start(audio::IAudio *audio, const char *filename, const Settings &settings);
    ~Recording();

    void Update() { recorder_->Update(); }

private:
    explicit Recording(std::FILE *file) : file_(file) {}
    void WriteHeader(int32_t dataSize);

    std::FILE *const file_;
    common::Held<audio::IVoiceRecorder> recorder_;
};

} // namespace kivo::voice
