#include "platform/sound/Output.h"

#include "platform/sound/Mixer.h"
#include "platform/sound/RecordBuffer.h"

#include <SDL.h>
#include <dlfcn.h>
#include <unistd.h>

#include <bit>
#include <cstdlib>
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
static void CleanUpWithThread() {
    struct Cleaner {
        ~Cleaner() { SDL_TLSCleanup(); }
    };
    if (gettid() != getpid()) {
        thread_local const Cleaner cleaner;
    }
}

Output::~Output() { CloseDriver(); }

static bool IsDriverNamed() {
    const char *name = std::getenv("SDL_AUDIODRIVER");
    return name && *name;
}

bool Output::Open() {
    CleanUpWithThread();
    if (IsDriverNamed()) return OpenDriver();
    SilenceAlsa();
    return OpenDriver() || OpenStandIn();
}

bool Output::Start() {
    std::lock_guard lock(deviceMutex_);
    if (device_) return true;
    CleanUpWithThread();
    return OpenDevice() || (!IsDriverNamed() && OpenDeviceOfStandIn());
}

void Output::FollowDevices() {
    if (!haveDevicesChanged_.exchange(false)) return;
    std::lock_guard lock(deviceMutex_);
    if (!device_) return;
    SDL_CloseAudioDevice(std::exchange(device_, 0));
    if (!OpenDevice()) OpenDeviceOfStandIn();
}

bool Output::OpenDeviceOfStandIn() {
    CloseDriver();
    return OpenStandIn() && OpenDevice();
}

// One that cannot list its devices answers -1.
bool Output::OpenDriver() {
    hasDriver_ = SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
    if (hasDriver_ && SDL_GetNumAudioDevices(SDL_FALSE) != 0) {
        SDL_AddEventWatch(Watch, this);
        return true;
    }
    CloseDriver();
    return false;
}

bool Output::OpenStandIn() {
    SDL_SetHintWithPriority(SDL_HINT_AUDIODRIVER, "dummy", SDL_HINT_OVERRIDE);
    isStandIn_ = OpenDriver();
    SDL_ResetHint(SDL_HINT_AUDIODRIVER);
    return isStandIn_;
}

bool Output::OpenDevice() {
    SDL_AudioSpec wanted{};
    wanted.freq = Mixer::kRate;
    wanted.format = AUDIO_S16SYS;
    wanted.channels = Mixer::kChannels;
    wanted.samples = Mixer::kBlockFrames;
    wanted.userdata = this;
    wanted.callback = [](void *self, Uint8 *bytes, int size) {
        static_cast<Output *>(self)->source_({reinterpret_cast<int16_t *>(bytes), size_t(size) / sizeof(int16_t)});
    };
    device_ = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
    if (device_) SDL_PauseAudioDevice(device_, 0);
    return device_ != 0;
}

void Output::CloseDriver() {
    if (!std::exchange(hasDriver_, false)) return;
    CloseMicrophone();
    SDL_DelEventWatch(Watch, this);
    if (device_) SDL_CloseAudioDevice(std::exchange(device_, 0));
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

// Without a sound card the driver may still be SDL's first choice: only the device tells.
bool Output::HasMicrophone() { return Start() && !isStandIn_ && SDL_GetNumAudioDevices(SDL_TRUE) != 0; }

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
    if (microphone_) SDL_CloseAudioDevice(std::exchange(microphone_, 0));
}

// On whichever thread notices it.
int Output::Watch(void *self, SDL_Event *event) {
    const bool isChange = event->type == SDL_AUDIODEVICEADDED || event->type == SDL_AUDIODEVICEREMOVED;
    if (isChange && !event->adevice.iscapture) static_cast<Output *>(self)->haveDevicesChanged_ = true;
    return 0;
}

} // namespace platform::sound
