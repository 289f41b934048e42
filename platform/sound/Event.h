#pragma once

#include "platform/InputFile.h"
#include "platform/sound/Channel.h"
#include "platform/sound/ProjectFile.h"
#include "platform/sound/Sound.h"

// Main thread.
namespace platform::sound {

class System;

// An event or a cue of a loaded project. Its file is opened when it is first needed. One without a file is silent: it
// starts, has ended at once, and has every parameter.
class Event {
public:
    Event(System &system, ClipData data, const ChannelGroup &group, bool isStreamed)
        : system_(system), data_(std::move(data)), group_(group), isStreamed_(isStreamed) {}

    const ClipData &GetData() const { return data_; }
    bool IsSilent() const { return data_.file.name.empty(); }
    // For the instances to come.
    void SetDistances(Distances distances) { data_.distances = distances; }

    // The file as it is now, if that is known. What was read of another state is forgotten, and so is a failure.
    void Follow(const std::optional<FileIdentity> &file);
    // A failure is told once; from then on it is EventFailed, until Follow or FreeData forgets it.
    Result Load();
    int64_t GetLength(); // ms; -1 for a loop, 0 without a sound
    size_t GetMemorySize() const { return sizeof *this + (sound_ ? sound_->GetMemorySize() : 0); }
    // Unless a channel plays it.
    void FreeData();

private:
    friend class EventInstance;

    System &system_;
    ClipData data_;
    const ChannelGroup &group_;
    const bool isStreamed_;
    std::optional<FileIdentity> file_;
    SoundPtr sound_;
    Result failure_ = Result::Ok;
};

// An event with a volume, a place and parameters of its own, which last from one playing to the next. Its end stops it.
class EventInstance {
public:
    EventInstance(Event &event, bool isOneShot);
    ~EventInstance() { Stop(); }
    EventInstance(const EventInstance &) = delete;
    EventInstance &operator=(const EventInstance &) = delete;

    // Nothing happens to one that plays.
    Result Start();
    void Stop() { channel_.Stop(); }
    void KeyOff() { channel_.EndWithRound(); }
    bool IsPlaying() const { return channel_.IsPlaying(); }
    void SetPaused(bool isPaused);
    bool IsPaused() const { return playback_.isPaused; }

    Result SetVolume(float volume); // held within 0 to 1; the event's own comes on top
    float GetVolume() const { return volume_; }
    Result Set3DAttributes(const Vector &position, const Vector &velocity);
    // Null for a name that the event lacks.
    const ParameterData *FindParameter(std::string_view name) const;
    // Held within its range.
    Result SetParameter(std::string_view name, float value);

private:
    void ApplyLevels();

    Event &event_;
    Playback playback_;
    float volume_ = 1;
    std::vector<float> values_; // of the event's parameters
    Channel channel_;
};

} // namespace platform::sound
