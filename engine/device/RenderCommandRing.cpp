#include "engine/device/RenderCommandRing.h"

#include <bit>

namespace kivo::device {

static_assert(sizeof(FSkipRenderCommand) <= RenderCommandRing::kAlignment, "fits into every gap at the end");
static_assert(std::has_single_bit(RenderCommandRing::kCapacity), "positions wrap where the buffer does");

RenderCommandRing::RenderCommandRing()
    : buffer_(static_cast<std::byte *>(operator new(kCapacity, std::align_val_t(kAlignment)))) {}
RenderCommandRing::~RenderCommandRing() { operator delete(buffer_, std::align_val_t(kAlignment)); }

void RenderCommandRing::Open() {
    std::lock_guard lock(writers_);
    open_ = true;
}

// Keep the lock until all commands have run. A writer that finds the ring closed runs its work immediately, and must
// not overtake recorded commands.
void RenderCommandRing::Close() {
    std::lock_guard lock(writers_);
    if (!std::exchange(open_, false)) return;
    auto close = [this] { closed_ = true; };
    using Command = WorkCommand<decltype(close)>;
    constexpr auto size = uint32_t(RoundUp(sizeof(Command)));
    new (Reserve(size)) Command("Close", std::move(close));
    end_ += size;
    WaitForSpace(kCapacity);
}

void RenderCommandRing::Run() {
    uint32_t read = read_;
    for (closed_ = false; !closed_;) {
        write_.wait(read);
        const uint32_t begin = read, write = write_;
        while (read != write && read - begin < kBatch) {
            auto *command = reinterpret_cast<FRenderCommand *>(At(read));
            read += uint32_t(RoundUp(command->Execute()));
            std::destroy_at(command);
        }
        read_ = read;
        read_.notify_one();
    }
}

void *RenderCommandRing::Reserve(uint32_t size) {
    if (const uint32_t tail = kCapacity - end_ % kCapacity; tail < size) {
        WaitForSpace(tail);
        new (At(end_)) FSkipRenderCommand(tail);
        end_ += tail;
    }
    WaitForSpace(size);
    return At(end_);
}

void RenderCommandRing::WaitForSpace(uint32_t size) {
    while (end_ - freed_ + size > kCapacity) {
        Publish();
        read_.wait(freed_);
        freed_ = read_;
    }
}

void RenderCommandRing::Publish() {
    if (published_ == end_) return;
    write_ = published_ = end_;
    write_.notify_one();
}

RenderCommandWriter::RenderCommandWriter(RenderCommandRing &ring, uint32_t size,
                                         RenderCommandRing::Submission submission)
    : ring_(ring), lock_(ring.writers_), size_(uint32_t(RenderCommandRing::RoundUp(size))), submission_(submission) {
    if (ring_.open_)
        memory_ = ring_.Reserve(size_);
    else
        lock_.unlock();
}

void RenderCommandWriter::Commit() {
    if (!lock_) return;
    ring_.end_ += size_;
    if (submission_ == RenderCommandRing::Submission::Immediate ||
        ring_.end_ - ring_.published_ >= RenderCommandRing::kBatch)
        ring_.Publish();
    lock_.unlock();
}

} // namespace kivo::device
