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
    // If false, no device is opened and no thread runs. Time passes only when Render is called.
    bool hasOutput = true;
};

// The sound layer (see docs/sound.md): libsndfile decodes, OpenAL Soft mixes, and SDL outputs the result. Only one per
// process at a time. Any thread may create and play sounds; everything else is for the main thread.
class System {
public:
    static constexpr int kMaxChannels = 4096;

    static uint32_t GetVersion();
    static Result Create(const SystemSetup &setup, std::unique_ptr<System> &system);
    ~System();

    // Call once per frame.
    void Update();
    // Ends a frame of the game. Everything that was started, paused and resumed in it takes effect now, at the same
    // time. If this call does not come, that happens after a tenth of a second, and for a click earlier.
    void EndFrame();
    // Only without an output: renders the next samples, with the mixer's rate and channels.
    void Render(std::span<int16_t> samples);
    // Pauses or resumes everything that plays, except PcmStreams.
    void SetSuspended(bool isSuspended);
    void GetBufferSize(uint32_t &frames, int &count) const;
    size_t GetMemorySize() const { return SampleBuffer::GetTotalSize(); }
    const FileCallbacks &GetFileCallbacks() const { return files_; }

    // Starts the mixer and then the device on separate threads, and returns immediately. The first sound calls this,
    // too. Sounds that are played in the meantime begin when both are ready. False if the mixer has failed.
    bool StartMixer();
    Result CreateSound(const FileSlice &file, SoundMode mode, SoundPtr &sound);
    Result CreateSound(std::span<const std::byte> samples, Format format, SoundPtr &sound);
    // The channel keeps a reference to the sound.
    Result PlaySound(SoundPtr sound, const Playback &playback, Channel &channel);
    // Whether a channel is free, or plays something that is not more important.
    bool HasChannelFor(int priority) const;
    int GetChannelsPlaying() const;
    // Reverbs only affect channels in groups with `hasReverb`.
    ChannelGroup &CreateChannelGroup(const ChannelGroup *parent, bool hasReverb);

    Result SetListener(const Listener &listener);
    const Listener &GetListener() const { return listener_; }
    Result SetSpace(const SpaceSettings &settings);
    const SpaceSettings &GetSpace() const { return space_; }
    Result SetGlobalReverb(int preset); // or kNoReverb
    std::shared_ptr<PlacedReverb> CreateReverb(int preset) { return room_.Place(preset); }

    // The default microphone, for one recording at a time. The buffer must exist until RecordStop.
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
    // Each of these members uses those above it.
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
