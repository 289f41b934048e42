#pragma once

#include "platform/sound/Decoder.h"
#include "platform/sound/Mixer.h"

namespace platform::sound {

// One playback of a streamed sound: a decoder, and the blocks that are queued at a source of the mixer. Decode runs on
// the feeder thread without a lock. Everything else is called with the channel table's lock.
class Stream {
public:
    static constexpr size_t kBlockFrames = 4096, kBlockCount = 8;
    static constexpr size_t kQueueFrames = kBlockFrames * kBlockCount; // 0.7 s at the mixer's rate

    Stream(const FileCallbacks &callbacks, const FileSlice &file, bool is3D, bool isLooped)
        : file_(file), decoder_(callbacks, is3D, isLooped), isLooped_(isLooped) {}
    // Optional: otherwise, Decode opens the file.
    Result Open() { return decoder_.Open(file_, true); }

    // Removes played blocks from the queue. True if there is room for another block, and more to decode.
    bool Reclaim(uint32_t source);
    // Reads and decodes the next block of the file, which Queue then passes to the source.
    void Decode();
    void Queue(uint32_t source);
    // Ends a loop after the current pass. Call while the mixer is held.
    void EndLoop(uint32_t source);

    // Positions are in frames since the start, across all passes of a loop. Call GetPosition only while the source is
    // playing.
    double GetPosition(uint32_t source) const;
    // Call before playing the source. Skips everything before the position. False if the position has not been decoded
    // yet.
    bool GoTo(uint32_t source, double position);

    // Whether everything has been heard.
    bool HasEnded(uint32_t source) const;
    // Whether there is enough to start with. If it started with a single block, it would run dry at the feeder's first
    // delay.
    bool IsPrimed() const { return queued_ == kBlockCount || (isExhausted_ && queued_ > 0); }
    bool IsExhausted() const { return isExhausted_; }

private:
    struct Block {
        SampleBuffer samples;
        size_t frames = 0;
        bool endsLoop = false;
    };
    Block &GetQueued(size_t index) { return blocks_[(first_ + index) % kBlockCount]; }
    void DropPlayed(uint32_t source);
    void Drop(size_t count);
    void RequeueBlocks(uint32_t source);

    // For the feeder thread only.
    const FileSlice file_;
    Decoder decoder_;
    std::array<int16_t, kBlockFrames * 2> decoded_;
    size_t decodedCount_ = 0;
    bool decodedEndsLoop_ = false, canContinue_ = true, isAtStart_ = true;

    std::array<Block, kBlockCount> blocks_; // a ring buffer
    size_t first_ = 0, queued_ = 0;
    size_t silenced_ = 0;        // the last blocks of the queue, if they come after the end
    uint64_t droppedFrames_ = 0; // frames before the queue
    bool isLooped_, isExhausted_ = false;
};

} // namespace platform::sound
