#include "engine/device/RenderCommandRing.h"

#include <algorithm>

namespace kivo::device {

static_assert(sizeof(FSkipRenderCommand) <= RenderCommandRing::kAlignment, "fits into every gap at the end");

RenderCommandRing::RenderCommandRing()
    : buffer_(static_cast<std::byte *>(operator new(kCapacity, std::align_val_t(kAlignment)))) {}
RenderCommandRing::~RenderCommandRing() { operator delete(buffer_, std::align_val_t(kAlignment)); }

void RenderCommandRing::Close() {
    RenderCommandWriter writer(*this, sizeof(FSkipRenderCommand));
    if (!writer.GetMemory()) return;
    open_ = false;
    new (writer.GetMemory()) FSkipRenderCommand(sizeof(FSkipRenderCommand)); // wakes the reader
}

void RenderCommandRing::Run() {
    for (;;) {
        while (RunNext()) {
        }
        if (!open_) return;
        write_.wait(read_.load(std::memory_order_relaxed), std::memory_order_acquire);
    }
}

void RenderCommandRing::Publish(uint32_t end) {
    write_.store(end, std::memory_order_release);
    write_.notify_one();
}

bool RenderCommandRing::RunNext() {
    const uint32_t write = write_.load(std::memory_order_acquire);
    uint32_t read = read_.load(std::memory_order_relaxed);
    if (read == write) return false;
    if (read == kCapacity) read = 0;
    auto *command = reinterpret_cast<FRenderCommand *>(buffer_ + read);
    const uint32_t size = command->Execute();
    std::destroy_at(command);
    read_.store(read + RoundUp(size), std::memory_order_release);
    read_.notify_one();
    return true;
}

RenderCommandWriter::RenderCommandWriter(RenderCommandRing &ring, uint32_t size) : ring_(ring), lock_(ring.writers_) {
    if (!ring_.open_) {
        lock_.unlock();
        return;
    }
    Reserve(size);
    if (end_ - begin_ >= size) return;
    new (ring_.buffer_ + begin_) FSkipRenderCommand(end_ - begin_);
    ring_.Publish(end_);
    Reserve(size);
}

void RenderCommandWriter::Reserve(uint32_t size) {
    const uint32_t write = ring_.write_.load(std::memory_order_relaxed);
    begin_ = write == RenderCommandRing::kCapacity ? 0 : write;
    end_ = std::min(begin_ + RenderCommandRing::RoundUp(size), RenderCommandRing::kCapacity);
    // A reader that stands at the old position has nothing left to run. Anywhere else in the range, its end included,
    // it has still to run what lies there.
    for (uint32_t read;
         (read = ring_.read_.load(std::memory_order_acquire)) != write && begin_ <= read && read <= end_;)
        ring_.read_.wait(read, std::memory_order_acquire);
}

void RenderCommandWriter::Commit() {
    if (!lock_) return;
    ring_.Publish(end_);
    lock_.unlock();
}

} // namespace kivo::device
