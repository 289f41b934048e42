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

// A recorder, and the file that it fills. Its end leaves the file whole, with its true header. Main thread.
class Recording {
public:
    struct Settings {
        const char *format;
        int channels;
        int sampleRate;
        float amplifier;
    };

    // Null when it is refused; the file, if it could be made, stays.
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
