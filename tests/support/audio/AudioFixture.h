#pragma once

#include "engine/audio/Audio.h"
#include "engine/utils/Utils.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/Eventually.h"
#include "tests/support/FakeGame.h"
#include "tests/support/ResourceFolder.h"
#include "tests/support/SoundFiles.h"
#include "tests/support/audio/RecordedSound.h"

namespace kivo::tests {

// What the audio service needs: a resource folder, the utilities, and a log.
class AudioEnvironment {
public:
    AudioEnvironment() {
        common::g_interfaces.utils = &utils::Utils::Instance();
        common::g_interfaces.frameClock = &clock_;
        log.Clear();
    }
    ~AudioEnvironment() { common::g_interfaces = before_; }

    CapturedLog log;
    ResourceFolder folder;

private:
    const common::GlobalInterfaces before_ = common::g_interfaces;
    FakeGame clock_;
};

// The real audio service without a device. Time only passes in RenderSound, with the precision of a sample.
class OfflineAudio : public AudioEnvironment {
public:
    explicit OfflineAudio(int maxSounds = 16) { audio.Init(maxSounds); }

    // Runs one frame of the game that lasts `seconds`, and returns its sound.
    RecordedSound RenderSound(double seconds) {
        audio.Update();
        RecordedSound recorded{std::vector<int16_t>(size_t(std::lround(seconds * 48000)) * 2)};
        audio.GetFModSystem()->Render(recorded.samples);
        return recorded;
    }
    // Waits until the mixer has faded to the new levels, and returns the sound after that.
    RecordedSound RenderSettledSound() {
        RenderSound(0.02);
        return RenderSound(0.1);
    }

    audio::Audio audio{false};
};

// Sets SDL's sound driver as long as the object exists; null lets SDL choose. "disk" writes the sound to heard.raw in
// the current folder, and reads spoken.raw as its microphone.
class SoundDriver {
public:
    explicit SoundDriver(const char *name) {
        if (const char *before = std::getenv(kVariable)) before_ = before;
        name ? setenv(kVariable, name, 1) : unsetenv(kVariable);
        setenv("SDL_DISKAUDIOFILE", "heard.raw", 1);
        setenv("SDL_DISKAUDIOFILEIN", "spoken.raw", 1);
    }
    ~SoundDriver() { setenv(kVariable, before_.c_str(), 1); }

private:
    static constexpr const char *kVariable = "SDL_AUDIODRIVER";
    std::string before_;
};

} // namespace kivo::tests
