#pragma once

#include "platform/InputFile.h"
#include "platform/sound/Channel.h"
#include "platform/sound/ProjectFile.h"
#include "platform/sound/Sound.h"

// Main thread.
namespace platform::sound {

class System;

// An event or a cue of a loaded project. Its file is opened when it is first needed. An event without a file is silent:
// it can be started, ends immediately, and accepts every parameter.
class Event {
public:
    Event(System &system, ClipData data, const ChannelGroup &group, bool isStreamed)
        : system_(system), data_(std::move(data)), group_(group), isStreamed_(isStreamed) {}

    const ClipData &GetData() const { return data_; }
    bool IsSilent() const { return data_.file.name.empty(); }
    // Only affects instances that are created later.
    void SetDistances(Distances distances) { data_.distances = distances; }

    // Call with the current identity of the file, if it is known. If the file has changed, drops what was read of it,
    // and forgets an earlier failure.
    void InvalidateIfChanged(const std::optional<FileIdentity> &file);
    // Returns the reason for a failure only once. After that it returns EventFailed, until InvalidateIfChanged or
    // FreeData resets that.
    Result Load();
    int64_t GetLength(); // ms; -1 for a loop, 0 without a sound
    size_t GetMemorySize() const { return sizeof *this + (sound_ ? sound_->GetMemorySize() : 0); }
    // Releases the sound, unless a channel is playing it.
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

// An event with its own volume, position and parameters, which are kept from one playback to the next. The destructor
// stops it.
class EventInstance {
public:
    EventInstance(Event &event, bool isOneShot);
    ~EventInstance() { Stop(); }
    EventInstance(const EventInstance &) = delete;
    EventInstance &operator=(const EventInstance &) = delete;

    // Does nothing if it is already playing. For `waits`, see Playback.
    Result Start(bool waits = false);
    void Stop() { channel_.Stop(); }
    void KeyOff() { channel_.EndLoop(); }
    bool IsPlaying() const { return channel_.IsPlaying(); }
    void SetPaused(bool isPaused);
    bool IsPaused() const { return playback_.isPaused; }

    Result SetVolume(float volume); // clamped to 0 to 1, and multiplied by the event's own
    float GetVolume() const { return volume_; }
    Result Set3DAttributes(const Vector &position, const Vector &velocity);
    // Null if the event has no parameter of that name.
    const ParameterData *FindParameter(std::string_view name) const;
    // Clamps the value to the parameter's range.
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
