#pragma once

#include "platform/Worker.h"
#include "platform/sound/Channel.h"
#include "platform/sound/Room.h"
#include "platform/sound/Sound.h"

#include <deque>

namespace platform::sound {

class Output;
class RecordBuffer;

struct SystemSetup {
    int channelCount = 16;
    FileCallbacks files{};
    // False: no device is opened and no thread runs. Time passes as Render is called.
    bool hasOutput = true;
};

// The sound layer (docs/sound.md): libsndfile decodes, OpenAL Soft mixes, SDL carries the result out. One at a time in
// a process. Any thread may make and play sounds; all else is the main thread's.
class System {
public:
    static constexpr int kMostChannels = 4096;

    static uint32_t GetVersion();
    static Result Create(const SystemSetup &setup, std::unique_ptr<System> &system);
    ~System();

    // Once a frame.
    void Update();
    // What has been started, held and let go since the last one is heard from here on, together. While this does not
    // come it waits for a tenth of a second, and a click for less.
    void EndFrame();
    // Without an output: the next samples, in the mixer's rate and channels.
    void Render(std::span<int16_t> samples);
    // Time stands still for everything that plays, but for pushed streams.
    void SetSuspended(bool isSuspended);
    void GetBufferSize(uint32_t &frames, int &count) const;
    size_t GetMemorySize() const { return SampleBuffer::GetTotalSize(); }
    const FileCallbacks &GetFileCallbacks() const { return files_; }

    // Has the mixer and then the device started by threads of their own, and returns at once. The first sound does it
    // at the latest. What is to be played meanwhile begins when they are there. False when the mixer has failed.
    bool StartMixer();
    Result CreateSound(const FileSlice &file, SoundMode mode, SoundPtr &sound);
    Result CreateSound(std::span<const std::byte> samples, Format format, SoundPtr &sound);
    // The channel keeps the sound.
    Result PlaySound(SoundPtr sound, const Playback &playback, Channel &channel);
    // Whether a channel is free, or plays something that is no more important.
    bool HasChannelFor(int priority) const;
    int GetChannelsPlaying() const;
    // Reverbs colour only the channels of a group that has them.
    ChannelGroup &CreateChannelGroup(const ChannelGroup *parent, bool hasReverb);

    Result SetListener(const Listener &listener);
    const Listener &GetListener() const { return listener_; }
    Result SetSpace(const SpaceSettings &settings);
    const SpaceSettings &GetSpace() const { return space_; }
    Result SetGlobalReverb(int preset); // or kNoReverb
    std::shared_ptr<PlacedReverb> CreateReverb(int preset) { return room_.Place(preset); }

    // The default microphone, open for one recording at a time. The buffer lives until RecordStop.
    bool HasRecordDriver() const;
    bool IsRecording() const;
    Result RecordStart(RecordBuffer &buffer);
    void RecordStop();

private:
    explicit System(const FileCallbacks &files);
    void OpenMixer();
    void UpdateRoom();

    const FileCallbacks files_;
    Listener listener_;
    SpaceSettings space_;
    // Each stands on those before it.
    Mixer mixer_;
    std::once_flag start_;
    std::atomic<bool> hasFailed_ = false;
    Room room_;
    std::deque<ChannelGroup> groups_;
    std::unique_ptr<ChannelTable> channels_;
    std::unique_ptr<Output> output_;
    Worker starter_;
};

} // namespace platform::sound
