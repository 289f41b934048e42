#include "platform/sound/Output.h"

#include "platform/sound/Mixer.h"
#include "platform/sound/RecordBuffer.h"

#include <SDL.h>
#include <dlfcn.h>
#include <unistd.h>

#include <array>
#include <bit>
#include <chrono>
#include <cstdlib>
#include <string_view>
#include <utility>

namespace platform::sound {

static void IgnoreAlsaError(const char *, int, const char *, int, const char *, ...) {}

// ALSA writes a screenful to standard error about every card that it does not find.
static void SilenceAlsa() {
    using SetHandler = int (*)(decltype(&IgnoreAlsaError));
    if (void *setHandler = dlsym(RTLD_DEFAULT, "snd_lib_error_set_handler"))
        reinterpret_cast<SetHandler>(setHandler)(IgnoreAlsaError);
}

// SDL frees what it keeps for a thread, such as its last error, only if it has started that thread itself.
static void CleanUpSdlAtThreadExit() {
    struct Cleaner {
        ~Cleaner() { SDL_TLSCleanup(); }
    };
    if (gettid() != getpid()) {
        thread_local const Cleaner cleaner;
    }
}

Output::~Output() {
    opener_ = {};
    silentOutput_ = {};
    isEnding_ = true;
    if (!device_ || hasFaded_.try_acquire_for(std::chrono::seconds(1))) {
        CloseDriver();
        return;
    }
    // The sound server does not respond, and closing would wait for it. The system closes the devices when the process
    // ends.
    SDL_DelEventWatch(Watch, this);
    for (const uint32_t device : {device_, microphone_.load()})
        SDL_PauseAudioDevice(device, 1); // it does not request any more samples
}

bool Output::Open() {
    CleanUpSdlAtThreadExit();
    const char *named = std::getenv("SDL_AUDIODRIVER");
    if (named && *named) return OpenDriver();
    SilenceAlsa();
    OpenDriver();
    return true;
}

void Output::Start() {
    std::lock_guard lock(openerMutex_);
    if (!std::exchange(hasStarted_, true)) BeginOpening();
}

void Output::UpdateDevice() {
    if (isOpening_ || !haveDevicesChanged_.exchange(false)) return;
    std::lock_guard lock(openerMutex_);
    if (hasStarted_) BeginOpening();
}

void Output::BeginOpening() {
    isOpening_ = true;
    opener_ = Worker([this](std::stop_token) {
        SwitchToDefaultDevice();
        isOpening_ = false;
    });
}

void Output::SwitchToDefaultDevice() {
    CleanUpSdlAtThreadExit();
    if (device_) {
        driver_ = SDL_GetCurrentAudioDriver();
        SDL_CloseAudioDevice(std::exchange(device_, 0));
    } else if (driver_ && !microphone_) { // the sound server has ended, and SDL does not look for a new one
        SDL_AudioInit(driver_);
        haveDevicesChanged_ = false;
    }
    // Sounds wait for a device that opens soon, so that their beginnings are heard.
    static constexpr std::chrono::milliseconds kTimeout(250);
    silentOutput_ = Worker([this](std::stop_token stop) {
        if (SleepFor(kTimeout, stop)) RunWithoutDevice(stop);
    });
    const bool isOpen = OpenDevice();
    silentOutput_ = {};
    if (isOpen)
        SDL_PauseAudioDevice(device_, 0);
    else
        silentOutput_ = Worker([this](std::stop_token stop) { RunWithoutDevice(stop); });
}

void Output::RunWithoutDevice(std::stop_token stop) {
    using namespace std::chrono;
    using Frames = duration<int64_t, std::ratio<1, Mixer::kRate>>;
    std::array<int16_t, Mixer::kBlockFrames * Mixer::kChannels> samples;
    static constexpr milliseconds kStandstill(500); // longer pauses are not made up for, as with a device
    auto start = steady_clock::now();
    for (Frames passed(0);; passed += Frames(Mixer::kBlockFrames)) {
        const nanoseconds left = start + duration_cast<nanoseconds>(passed) - steady_clock::now();
        if (left < -kStandstill) start -= left;
        if (!SleepFor(left, stop)) return;
        source_(samples);
        if (driver_ && !isOpening_ && passed >= seconds(2)) haveDevicesChanged_ = true; // so it is tried again
    }
}

void Output::Play(std::span<int16_t> samples) {
    if (hasEnded_) {
        std::ranges::fill(samples, int16_t(0));
        return;
    }
    hasEnded_ = isEnding_;
    source_(samples);
    if (!hasEnded_) return;
    const auto count = int64_t(samples.size());
    for (int64_t i = 0; i < count; ++i) samples[i] = int16_t(samples[i] * (count - 1 - i) / count);
    hasFaded_.release();
}

void Output::WaitForDevice() {
    Start();
    std::lock_guard lock(openerMutex_);
    opener_.Join();
}

// SDL_GetNumAudioDevices returns -1 if the driver cannot list its devices.
bool Output::OpenDriver() {
    hasDriver_ = SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
    if (hasDriver_ && SDL_GetNumAudioDevices(SDL_FALSE) != 0) {
        SDL_AddEventWatch(Watch, this);
        return true;
    }
    CloseDriver();
    return false;
}

// SDL's driver without output, for those who choose it. It sleeps for whole milliseconds, so its time runs too fast.
static bool IsDummyDriver() {
    const char *name = SDL_GetCurrentAudioDriver();
    return name && std::string_view(name) == "dummy";
}

bool Output::OpenDevice() {
    if (!hasDriver_ || IsDummyDriver()) return false;
    SDL_AudioSpec wanted{};
    wanted.freq = Mixer::kRate;
    wanted.format = AUDIO_S16SYS;
    wanted.channels = Mixer::kChannels;
    wanted.samples = Mixer::kBlockFrames;
    wanted.userdata = this;
    wanted.callback = [](void *self, Uint8 *bytes, int size) {
        static_cast<Output *>(self)->Play({reinterpret_cast<int16_t *>(bytes), size_t(size) / sizeof(int16_t)});
    };
    device_ = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0); // still paused
    return device_ != 0;
}

void Output::CloseDriver() {
    if (!std::exchange(hasDriver_, false)) return;
    SDL_DelEventWatch(Watch, this);
    SDL_CloseAudioDevice(microphone_);
    microphone_ = 0;
    if (device_) SDL_CloseAudioDevice(std::exchange(device_, 0));
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

// SDL may have a driver even if there is no sound card, so check the device.
bool Output::HasMicrophone() {
    WaitForDevice();
    return (device_ || IsDummyDriver()) && SDL_GetNumAudioDevices(SDL_TRUE) != 0;
}

bool Output::OpenMicrophone(RecordBuffer &buffer) {
    if (microphone_ || !HasMicrophone()) return false;
    SDL_AudioSpec wanted{};
    wanted.freq = buffer.GetFormat().rate;
    wanted.format = AUDIO_S16SYS;
    wanted.channels = Uint8(buffer.GetFormat().channels);
    wanted.samples = Uint16(std::bit_ceil(unsigned(wanted.freq) / 100)); // 10 to 20 ms
    wanted.userdata = &buffer;
    wanted.callback = [](void *ring, Uint8 *bytes, int size) {
        static_cast<RecordBuffer *>(ring)->Write({reinterpret_cast<int16_t *>(bytes), size_t(size) / sizeof(int16_t)});
    };
    microphone_ = SDL_OpenAudioDevice(nullptr, SDL_TRUE, &wanted, nullptr, 0);
    if (microphone_) SDL_PauseAudioDevice(microphone_, 0);
    return microphone_ != 0;
}

void Output::CloseMicrophone() {
    if (!microphone_) return;
    WaitForDevice();
    SDL_CloseAudioDevice(microphone_.exchange(0));
}

// Called on any thread.
int Output::Watch(void *self, SDL_Event *event) {
    const bool isChange = event->type == SDL_AUDIODEVICEADDED || event->type == SDL_AUDIODEVICEREMOVED;
    if (isChange && !event->adevice.iscapture) static_cast<Output *>(self)->haveDevicesChanged_ = true;
    return 0;
}

} // namespace platform::sound
