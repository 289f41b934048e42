#pragma once

#include "platform/sound/Result.h"
#include "platform/sound/Space.h"

#include <cstdint>

namespace platform::sound {

class ChannelTable;

// Channels whose volume, mute and pause are set together, and which can be stopped together. Groups form a tree, in
// which volumes multiply. Owned by the System. Only one thread at a time may change a group.
class ChannelGroup {
public:
    ChannelGroup(ChannelTable &table, const ChannelGroup *parent, bool hasReverb)
        : table_(table), parent_(parent), hasReverb_(hasReverb) {}

    Result SetVolume(float volume); // clamped to 0 to 1
    float GetVolume() const { return volume_; }
    void SetMute(bool isMute);
    // Pauses the sounds that are playing. Sounds that start later are heard, as in a pause menu.
    void SetPaused(bool isPaused);
    void Stop();

private:
    friend class ChannelTable;

    ChannelTable &table_;
    const ChannelGroup *const parent_;
    const bool hasReverb_;
    float volume_ = 1;
    bool isMute_ = false;
    uint64_t lastHeld_ = 0; // sounds with a startOrder up to this one are paused
};

// How a channel plays its sound.
struct Playback {
    static constexpr int kLowestPriority = 256;

    const ChannelGroup *group = nullptr; // null: without reverb, and no group affects its volume
    float volume = 1;
    float pitch = 1;    // factor for the sound's own frequency
    int priority = 128; // 0 is the most important
    bool isMute = false, isPaused = false;
    bool isOneShot = false; // even if the sound is a loop
    bool waits = false;     // only for loops: does not take a channel from another sound
    // For a 3D sound.
    Vector position, velocity;
    Distances distances;
};

// A handle for one playback of a sound: a slot and its generation. If that has ended, or another sound has taken the
// slot, all functions return InvalidHandle. Any thread, as long as the System exists.
class Channel {
public:
    Channel() = default;

    bool IsPlaying() const; // also while it is paused, or a loop without a channel
    Result Stop();
    Result EndLoop();
    Result SetPaused(bool isPaused);
    Result SetMute(bool isMute);
    Result SetVolume(float volume); // clamped to 0 to 1
    Result SetPitch(float pitch);
    Result SetFrequency(float frequency); // Hz; another way to set the pitch
    Result GetFrequency(float &frequency) const;
    Result SetPriority(int priority);
    // If `velocity` is null, the channel keeps its current one.
    Result Set3DAttributes(const Vector &position, const Vector *velocity);

private:
    friend class ChannelTable;

    template <class Action>
    Result Use(Action action) const;
    template <class Value>
    Result Set(Value Playback::*field, Value value);

    ChannelTable *table_ = nullptr;
    uint32_t slot_ = 0, generation_ = 0;
};

} // namespace platform::sound
