#include "platform/sound/Stream.h"

#include "platform/sound/OpenAl.h"

namespace platform::sound {

bool Stream::Reclaim(uint32_t source) {
    // A source that has run dry would start again with its old blocks, and treat new ones as played. So clear it.
    if (GetSourceInt(source, AL_SOURCE_STATE) == AL_STOPPED) {
        alSourceRewind(source);
        alSourcei(source, AL_BUFFER, 0);
        Drop(queued_);
    }
    DropPlayed(source);
    return !isExhausted_ && queued_ < kBlockCount;
}

void Stream::DropPlayed(uint32_t source) {
    std::array<ALuint, kBlockCount> played;
    const ALint count = GetSourceInt(source, AL_BUFFERS_PROCESSED);
    alSourceUnqueueBuffers(source, count, played.data());
    Drop(count);
}

void Stream::Drop(size_t count) {
    for (; count > 0; --count, --queued_) {
        droppedFrames_ += GetQueued(0).frames;
        first_ = (first_ + 1) % kBlockCount;
    }
    silenced_ = std::min(silenced_, queued_);
}

// Queues all blocks again, because the source cannot give back single blocks that are waiting.
void Stream::RequeueBlocks(uint32_t source) {
    alSourceRewind(source);
    alSourcei(source, AL_BUFFER, 0);
    for (size_t i = 0; i < queued_; ++i) {
        const ALuint id = GetQueued(i).samples.GetId();
        alSourceQueueBuffers(source, 1, &id);
    }
}

bool Stream::HasEnded(uint32_t source) const {
    return isExhausted_ && queued_ <= silenced_ + GetSourceInt(source, AL_BUFFERS_PROCESSED);
}

double Stream::GetPosition(uint32_t source) const {
    return double(droppedFrames_) + GetSourceInt(source, AL_SAMPLE_OFFSET);
}

bool Stream::GoTo(uint32_t source, double position) {
    const size_t had = queued_;
    while (queued_ > 0 && position >= double(droppedFrames_ + GetQueued(0).frames)) Drop(1);
    if (queued_ < had) RequeueBlocks(source);
    // Wait for half a queue. Otherwise, a slow file would never catch up.
    if (isExhausted_ ? queued_ == silenced_ : queued_ < kBlockCount / 2) return false;
    alSourcei(source, AL_SAMPLE_OFFSET, ALint(std::max(position - double(droppedFrames_), 0.0)));
    return true;
}

// A block never contains parts of two passes, so that a loop can end after any pass.
void Stream::Decode() {
    const size_t room = kBlockFrames * decoder_.GetMixedChannels();
    const bool isOpen = decoder_.GetFormat().IsValid() || Open() == Result::Ok;
    decodedCount_ = isOpen ? decoder_.Read({decoded_.data(), room}) : 0;
    decodedEndsLoop_ = decodedCount_ < room;
    const bool isPassEmpty = isAtStart_ && decodedCount_ == 0;
    if (decodedEndsLoop_) canContinue_ = !isPassEmpty && decoder_.Rewind();
    isAtStart_ = decodedEndsLoop_;
}

void Stream::Queue(uint32_t source) {
    if (!Reclaim(source)) return;
    if (decodedCount_ > 0) {
        Block &block = GetQueued(queued_++);
        block.frames = decodedCount_ / decoder_.GetMixedChannels();
        block.samples.Fill({decoded_.data(), decodedCount_}, decoder_.GetMixedChannels(), decoder_.GetFormat().rate);
        const ALuint id = block.samples.GetId();
        alSourceQueueBuffers(source, 1, &id);
    }
    if (queued_ > 0) GetQueued(queued_ - 1).endsLoop = decodedEndsLoop_;
    isExhausted_ = decodedEndsLoop_ && !(isLooped_ && canContinue_);
}

void Stream::EndLoop(uint32_t source) {
    isLooped_ = false;
    Reclaim(source);
    size_t kept = 0;
    while (kept < queued_ - silenced_ && !GetQueued(kept).endsLoop) ++kept;
    if (kept == queued_ - silenced_) return; // the end of this pass is not decoded yet
    isExhausted_ = true;
    // Silence the blocks after the end. To queue the others again while they are heard would cause a jump.
    silenced_ = queued_ - ++kept;
    for (; kept < queued_; ++kept) GetQueued(kept).samples.Silence();
}

} // namespace platform::sound
