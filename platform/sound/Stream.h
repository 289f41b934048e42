#pragma once

#include "platform/sound/Decoder.h"
#include "platform/sound/Mixer.h"

namespace platform::sound {

// One playing of a streamed sound: a decoder, and the blocks that wait at one of the mixer's sources. Decode runs on
// the feeder thread without a lock; all the rest is called under the channel table's.
class Stream {
public:
    static constexpr size_t kBlockFrames = 4096, kBlockCount = 8;
    static constexpr size_t kQueueFrames = kBlockFrames * kBlockCount; // 0.7 s at the mixer's rate

    Stream(const FileCallbacks &callbacks, bool is3D, bool isLooped)
        : decoder_(callbacks, is3D, isLooped), isLooped_(isLooped) {}
    Result Open(const FileSlice &file) { return decoder_.Open(file, true); }

    // Takes back what has been played. True when there is room for another block, and one to come.
    bool Reclaim(uint32_t source);
    // Reads the file: the next block, which Queue then hands to the source.
    void Decode();
    void Queue(uint32_t source);
    // No more rounds after the one that is being heard. While the mixer is held.
    void EndWithRound(uint32_t source);

    // In frames since the start, through all rounds. GetPlace is for a source that plays.
    double GetPlace(uint32_t source) const;
    // Before the source is played: what lies before that place is left out. False while it is still to be decoded.
    bool GoTo(uint32_t source, double place);

    // All has been heard.
    bool HasEnded(uint32_t source) const;
    // Enough to begin with: a start on one block would run dry at the feeder's first delay.
    bool IsPrimed() const { return queued_ == kBlockCount || (isExhausted_ && queued_ > 0); }
    bool IsExhausted() const { return isExhausted_; }

private:
    struct Block {
        SampleBuffer samples;
        size_t frames = 0;
        bool endsRound = false;
    };
    Block &GetQueued(size_t index) { return blocks_[(first_ + index) % kBlockCount]; }
    void DropPlayed(uint32_t source);
    void Drop(size_t count);
    void LayAnew(uint32_t source);

    // The feeder's.
    Decoder decoder_;
    std::array<int16_t, kBlockFrames * 2> decoded_;
    size_t decodedCount_ = 0;
    bool decodedEndsRound_ = false, canGoOn_ = true, isAtStart_ = true;

    std::array<Block, kBlockCount> blocks_; // a ring
    size_t first_ = 0, queued_ = 0;
    size_t silenced_ = 0;        // of those the last ones, which come after the end
    uint64_t droppedFrames_ = 0; // those before the queue
    bool isLooped_, isExhausted_ = false;
};

} // namespace platform::sound
