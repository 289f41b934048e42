#pragma once

#include "platform/Worker.h"
#include "platform/sound/Channel.h"
#include "platform/sound/Pace.h"
#include "platform/sound/Room.h"
#include "platform/sound/Sound.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <vector>

namespace platform::sound {

class Stream;

// The channels, each a source of the mixer, and the thread that decodes ahead for those that stream. Its lock is never
// held while a file is read, and the audio thread never takes it. A channel's end is noticed by whoever asks next.
// Until the mixer has started, a channel only remembers what it is to play, and how.
//
// What is started, held, let go and changed in pitch within one frame of the game happens at one sample: it waits for
// the frame's end, and what starts then also for the streams among it to have something to play.
//
// Nothing is cut off: the mixer glides to a new level within a block, so what is heard is turned down and rests, or
// goes away, a block later.
class ChannelTable {
public:
    struct Slot {
        uint32_t source = 0; // none before the mixer has started
        uint32_t generation = 0;
        uint64_t startOrder = 0; // from 1
        SoundPtr sound;          // none while the slot is free
        std::shared_ptr<Stream> stream;
        Playback playback;
        bool isHeld = false;
        uint64_t frame = 0; // the one in which it was last started, held or let go
        float pitch = 1;    // as the last frame has left it
        Pace pace;
        bool isRunning = false; // also while its stream has run dry
        bool isHushed = false;  // turned down to nothing, for as long as it is held
        bool isHeard = false;   // the last block that KeepPace knows of had something of it
        double place = 0;       // of a stream, where it is to be by now
    };

    ChannelTable(int count, const FileCallbacks &files, Mixer &mixer, Room &room)
        : files_(files), mixer_(mixer), room_(room), slots_(count), leaving_(count) {}
    ~ChannelTable();

    // Makes the sources, once the mixer has started, and plays what has waited for them.
    void Open();
    // There will be no mixer: nothing plays any more.
    void Refuse();
    // With no channel free it takes the least important one, and of those the softest, but spares the newest quarter,
    // and loops up to a half.
    Result Play(SoundPtr sound, const Playback &playback, Channel &channel);
    // Whether one is free, or plays something that is no more important.
    bool HasChannelFor(int priority);
    int CountPlaying();
    // Cheap when none of that has happened.
    void EndFrame();
    int GetSourceCount() const { return int(slots_.size() + leaving_.size()); }
    void StopGroup(const ChannelGroup &group);
    // Holds everything at once, also what begins meanwhile.
    void SetSuspended(bool isSuspended);
    void SetRolloff(float rolloff);
    void SetListener(const Listener &listener);

    bool StartFeeder();
    // For the audio thread, which waits for nothing here: another block has been mixed.
    void OnRendered();
    // What the feeder does once a block; without one, whoever renders calls it.
    void KeepUp(std::stop_token stop = {});

    // Runs the action under the lock, if the channel still plays.
    bool Use(const Channel &channel, auto action) {
        std::lock_guard lock(mutex_);
        Slot &slot = slots_[channel.slot_];
        if (slot.generation != channel.generation_ || !IsBusy(slot)) return false;
        action(slot);
        return true;
    }
    // Changes something that any channel may depend on.
    void ChangeAll(auto change) {
        std::lock_guard lock(mutex_);
        change();
        for (Slot &slot : slots_)
            if (slot.sound) ApplyLevels(slot);
    }

    // For those actions.
    uint64_t GetStartCount() const { return startCount_; }
    void ApplyLevels(Slot &slot);
    void ApplyPlace(Slot &slot);
    void EndWithRound(Slot &slot);
    void Free(Slot &slot);

private:
    struct Faded {
        SoundPtr sound;
        std::shared_ptr<Stream> stream;
    };
    // A source beyond those of the slots, with what it still plays at level 0.
    struct Leaving : Faded {
        uint32_t source = 0; // free while there is no sound
        uint64_t since = 0;  // the mixer's frames
    };

    bool IsBusy(Slot &slot);
    Slot &Take();
    void Begin(Slot &slot);
    bool IsHeld(const Slot &slot) const;
    static float GetGain(const Playback &playback);
    float GetLoudness(const Slot &slot) const;
    void ApplyGain(const Slot &slot);
    bool FadeAway(Slot &slot);
    void DropFaded();
    void DestroyFaded(std::unique_lock<std::mutex> &lock);
    void Rest(Slot &slot);
    uint64_t JoinFrame(const Slot &slot);
    void CloseFrame();
    bool IsReady(uint64_t frame) const;
    void Settle();
    void KeepPace();
    void FeedUntil(std::stop_token stop);
    bool FeedBlock(Slot &slot, std::unique_lock<std::mutex> &lock);

    const FileCallbacks files_;
    Mixer &mixer_; // held with the lock, and never the other way round
    Room &room_;
    uint32_t reverb_ = 0;
    bool isRefused_ = false, isSuspended_ = false;
    std::mutex mutex_;
    std::vector<Slot> slots_;
    std::vector<Leaving> leaving_; // one for each slot, and so enough: what is new there is not heard within the block
    std::vector<Faded> faded_;     // for the feeder to free, which takes up to 20 ms for a long sound
    uint64_t startCount_ = 0;
    float rolloff_ = 1;

    uint64_t frame_ = 1;
    bool isFrameOpen_ = false; // something waits for its end
    std::chrono::steady_clock::time_point firstJoined_, frameEnd_;
    uint64_t pacedFrames_ = 0; // the mixer's

    std::atomic<int> busyCount_ = 0; // with those that are leaving or have faded
    std::atomic<bool> isFeedingDue_ = false;
    std::condition_variable wake_;
    Worker feeder_;
};

} // namespace platform::sound
