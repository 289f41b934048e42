#pragma once

#include "platform/Worker.h"
#include "platform/sound/Channel.h"
#include "platform/sound/PlaybackSpeed.h"
#include "platform/sound/Room.h"
#include "platform/sound/Sound.h"

#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <vector>

namespace platform::sound {

class Stream;

// The channels, each with a source of the mixer, and the feeder thread, which decodes ahead for streams. The lock is
// never held while a file is read, and the audio thread never takes it. That a channel has ended is noticed by the next
// call that needs to know. Before the mixer has started, a channel only stores what to play, and how.
//
// Sounds that are started, paused, resumed or changed in pitch within one frame of the game change at the same sample.
// So these changes wait for the end of the frame, and starts also wait until the streams among them have something to
// play.
//
// No sound is cut off. The mixer fades to a new level within a block, so an audible sound is first set to level 0, and
// paused or removed a block later.
//
// A loop that loses its channel keeps its slot and continues silently, until ChooseLoop gives it another channel.
class ChannelTable {
public:
    struct Slot {
        uint32_t index = 0;
        uint32_t source = 0; // 0 before the mixer has started, and while the slot has no channel
        uint32_t generation = 0;
        uint64_t startOrder = 0; // from 1
        SoundPtr sound;          // null while the slot is free
        std::shared_ptr<Stream> stream;
        Playback playback;
        bool isHeld = false;
        uint64_t frame = 0; // frame in which it was last started, paused or resumed
        float pitch = 1;    // at the end of the last frame
        PlaybackSpeed playbackSpeed;
        bool isRunning = false;  // also while its stream has run dry
        bool isFadedOut = false; // at level 0 while it is paused
        bool isAudible = false;  // audible in the last block that SyncWithMixer knows of
        double position = 0;     // where the sound should be now, in frames
    };

    ChannelTable(int count, const FileCallbacks &files, Mixer &mixer, Room &room)
        : files_(files), mixer_(mixer), room_(room), fadingSources_(count) {
        while (count-- > 0) channels_.push_back(&AddSlot());
    }
    ~ChannelTable();

    // Creates the sources, and plays the sounds that have waited for them. Call when the mixer has started.
    void Open();
    // Call if the mixer could not start. Then nothing plays anymore.
    void OnMixerFailed();
    // If no channel is free, takes the least important one. Of several, takes the softest, but spares the newest
    // quarter of the channels, and loops as long as they use no more than half of them.
    Result Play(SoundPtr sound, const Playback &playback, Channel &channel);
    // Whether a channel is free, or plays something that is not more important.
    bool HasChannelFor(int priority);
    int CountPlaying(); // without loops that have no channel
    // Gives a free channel to the most important loop that has none, or the channel of a loop that is less important or
    // softer. Call once per frame. Changes only one loop, so that a teleport does not open many files at once.
    void ChooseLoop();
    // Ends the frame of the game, see above. Cheap if there were no such changes.
    void EndFrame();
    int GetSourceCount() const { return int(channels_.size() + fadingSources_.size()); }
    void StopGroup(const ChannelGroup &group);
    // Pauses everything immediately, including sounds that start in the meantime.
    void SetSuspended(bool isSuspended);
    void SetRolloff(float rolloff);
    void SetListener(const Listener &listener);

    bool StartFeeder();
    // Called on the audio thread after each mixed block. Does not wait for anything.
    void OnRendered();
    // The feeder's work for each block. If there is no feeder, call it before rendering a block.
    void FeedStreams(std::stop_token stop = {});

    // Runs the action under the lock, if the channel still plays.
    bool Use(const Channel &channel, auto action) {
        std::lock_guard lock(mutex_);
        Slot &slot = slots_[channel.slot_];
        if (slot.generation != channel.generation_ || !IsBusy(slot)) return false;
        action(slot);
        return true;
    }
    // Makes a change that may affect all channels.
    void ChangeAll(auto change) {
        std::lock_guard lock(mutex_);
        change();
        for (Slot &slot : slots_)
            if (slot.sound) ApplyLevels(slot);
    }

    // Only for these actions.
    uint64_t GetStartCount() const { return startCount_; }
    void ApplyLevels(Slot &slot);
    void ApplyPosition(Slot &slot);
    void EndLoop(Slot &slot);
    void Free(Slot &slot);

private:
    struct Faded {
        SoundPtr sound;
        std::shared_ptr<Stream> stream;
    };
    // An additional source, on which a sound fades out after it has left its slot.
    struct FadingSource : Faded {
        uint32_t source = 0; // free while there is no sound
        uint64_t since = 0;  // the mixer's frame at which it left
    };

    bool IsBusy(Slot &slot);
    bool IsWaiting(const Slot &slot) const { return slot.sound && !slot.source && channels_[0]->source; }
    Slot &AddSlot() { return slots_.emplace_back(Slot{.index = uint32_t(slots_.size())}); }
    Slot &Take(bool waits);
    void PassChannel(Slot *&channel, Slot &next);
    void Begin(Slot &slot);
    bool IsHeld(const Slot &slot) const;
    static float GetGain(const Playback &playback);
    float GetLoudness(const Slot &slot) const;
    void ApplyGain(const Slot &slot);
    bool FadeOut(Slot &slot);
    void DropFaded();
    void DestroyFaded(std::unique_lock<std::mutex> &lock);
    void PauseSlot(Slot &slot);
    uint64_t JoinFrame(const Slot &slot);
    void CloseFrame();
    bool IsReady(uint64_t frame) const;
    void ApplyFrameChanges();
    void SyncWithMixer();
    void RunFeeder(std::stop_token stop);
    bool FeedBlock(Slot &slot, std::unique_lock<std::mutex> &lock);

    const FileCallbacks files_;
    Mixer &mixer_; // held after taking the lock, never before
    Room &room_;
    uint32_t reverb_ = 0;
    bool isRefused_ = false, isSuspended_ = false;
    std::mutex mutex_;
    std::deque<Slot> slots_;
    std::vector<Slot *> channels_; // the slots with a channel. The others are free, or loops that wait for one
    // One per slot is enough: a slot's next sound is not heard within the same block.
    std::vector<FadingSource> fadingSources_;
    std::vector<Faded> faded_; // the feeder frees them, which takes up to 20 ms for a long sound
    uint64_t startCount_ = 0;
    float rolloff_ = 1;

    uint64_t frame_ = 1;
    bool isFrameOpen_ = false; // there are changes that wait for its end
    std::chrono::steady_clock::time_point firstJoined_, frameEnd_;
    uint64_t pacedFrames_ = 0; // frames of the mixer that SyncWithMixer has seen

    std::atomic<int> busyCount_ = 0; // channels, including sounds that still fade out or are not freed yet
    std::atomic<bool> isFeedingDue_ = false;
    std::condition_variable wake_;
    Worker feeder_;
};

} // namespace platform::sound
