#pragma once

#include "platform/sound/Result.h"
#include "platform/sound/Space.h"

#include <cstdint>

namespace platform::sound {

class ChannelTable;

// Channels that are turned down, muted, held or stopped together. Groups form a tree, down which volumes multiply.
// Owned by the System. Changed by one thread at a time.
class ChannelGroup {
public:
    ChannelGroup(ChannelTable &table, const ChannelGroup *parent, bool hasReverb)
        : table_(table), parent_(parent), hasReverb_(hasReverb) {}

    Result SetVolume(float volume); // held within 0 to 1
    float GetVolume() const { return volume_; }
    void SetMute(bool isMute);
    // Holds what plays; what begins later is heard, as a pause menu's sounds are.
    void SetPaused(bool isPaused);
    void Stop();

private:
    friend class ChannelTable;

    ChannelTable &table_;
    const ChannelGroup *const parent_;
    const bool hasReverb_;
    float volume_ = 1;
    bool isMute_ = false;
    uint64_t lastHeld_ = 0; // the starts up to this one are held
};

// How a channel plays its sound.
struct Playback {
    static constexpr int kLowestPriority = 256;

    const ChannelGroup *group = nullptr; // without one it is dry, and nothing turns it down
    float volume = 1;
    float pitch = 1;    // times the sound's own frequency
    int priority = 128; // 0 is the most important
    bool isMute = false, isPaused = false;
    bool isOneShot = false; // even if the sound is a loop
    // For a 3D sound.
    Vector position, velocity;
    Distances distances;
};

// A handle on one playing of a sound: a slot and its generation. Once that has ended, or the slot was taken for another
// sound, everything answers InvalidHandle. Any thread, for as long as the System lives.
class Channel {
public:
    Channel() = default;

    bool IsPlaying() const; // also while it is paused
    Result Stop();
    Result EndWithRound();
    Result SetPaused(bool isPaused);
    Result SetMute(bool isMute);
    Result SetVolume(float volume); // held within 0 to 1
    Result SetPitch(float pitch);
    Result SetFrequency(float frequency); // Hz; the same as a pitch
    Result GetFrequency(float &frequency) const;
    Result SetPriority(int priority);
    // Without a velocity that stays as it is.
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
