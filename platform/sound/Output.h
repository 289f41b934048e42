#pragma once

#include "platform/Worker.h"

#include <atomic>
#include <cstdint>
#include <functional>
#include <mutex>
#include <semaphore>
#include <span>

union SDL_Event;

namespace platform::sound {

class RecordBuffer;

// The way out: SDL's default device, in the mixer's rate and channels. Without a sound card a thread takes its place,
// so that sounds still take their time; but a driver that SDL_AUDIODRIVER names is taken or nothing.
class Output {
public:
    static constexpr int kBufferCount = 2; // of the mixer's blocks, between it and the ear

    // Runs on the audio thread, and fills all the samples.
    using Source = std::function<void(std::span<int16_t>)>;

    explicit Output(Source source) : source_(std::move(source)) {}
    // What is heard fades first, which takes a block's time.
    ~Output();
    Output(const Output &) = delete;
    Output &operator=(const Output &) = delete;

    // Takes the driver.
    bool Open();
    // Has the device opened by a thread of its own, and returns at once; it asks the source a hundred times a second.
    // When it takes long to come, or there is none, time goes on unheard, and as fast. Any thread.
    void Start();
    // Once a frame: when devices have come or gone, output goes on at the default one.
    void FollowDevices();

    // The way in, through the same driver: its default microphone. These wait for the device.
    bool HasMicrophone();
    bool OpenMicrophone(RecordBuffer &buffer);
    void CloseMicrophone();
    bool IsMicrophoneOpen() const { return microphone_ != 0; } // does not wait

private:
    bool OpenDriver();
    bool OpenDevice();
    void CloseDriver();
    void BeginOpening();
    void TakeDefaultDevice();
    void PassTime(std::stop_token stop);
    void Play(std::span<int16_t> samples);
    void WaitForDevice();
    static int Watch(void *self, SDL_Event *event);

    const Source source_;
    uint32_t device_ = 0;
    std::atomic<uint32_t> microphone_ = 0;
    bool hasDriver_ = false;
    const char *driver_ = nullptr; // the name of one that has been heard
    std::atomic<bool> haveDevicesChanged_ = false;
    std::atomic<bool> isEnding_ = false;
    std::binary_semaphore hasFaded_{0};
    bool hasEnded_ = false; // the audio thread's

    std::mutex openerMutex_; // for the opener, which never takes it; while it works, all of the above is its own
    bool hasStarted_ = false;
    std::atomic<bool> isOpening_ = false;
    Worker unheard_; // asks the source in place of a device
    Worker opener_;
};

} // namespace platform::sound
