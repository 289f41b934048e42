#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
#include <new>
#include <type_traits>
#include <utility>

// The ring buffer for commands that wait for the render thread. See RenderThread.h for how to enqueue them.

namespace kivo::device {

class FRenderCommand {
public:
    virtual ~FRenderCommand() = default; // the ring owns the memory
    // Returns the size of the command in the ring, in bytes.
    virtual uint32_t Execute() = 0;
    virtual const char *GetName() const = 0; // for diagnostics
};

// Fills the end of the ring if the next command does not fit there.
class FSkipRenderCommand final : public FRenderCommand {
public:
    explicit FSkipRenderCommand(uint32_t size) : size_(size) {}
    uint32_t Execute() override { return size_; }
    const char *GetName() const override { return "FSkipRenderCommand"; }

private:
    const uint32_t size_;
};

// The recorded commands that have not run yet. Any thread can write, but only one thread reads.
//
// Waking the reader takes as long as recording a hundred draws. And if the reader follows the writer too closely, they
// compete for the same cache lines. So commands that no thread waits for are published in batches.
class RenderCommandRing {
public:
    static constexpr uint32_t kCapacity = 4 << 20; // in bytes; enough for a frame with 20,000 draws
    static constexpr uint32_t kAlignment = 16;
    static constexpr uint32_t kMaxCommandSize = 128 << 10;
    static constexpr uint32_t kBatch = 32 << 10;

    enum class Submission { Immediate, Batched /* or with the next immediate command */ };

    static constexpr size_t RoundUp(size_t size) { return (size + kAlignment - 1) & ~size_t(kAlignment - 1); }

    RenderCommandRing();
    ~RenderCommandRing();

    // Before Open and after Close, writers get no memory. While the ring is open, a thread must run Run.
    void Open();
    // Returns after all commands have run.
    void Close();
    // Called by the reader thread. Runs commands until the ring is closed.
    void Run();

private:
    friend class RenderCommandWriter;

    std::byte *At(uint32_t position) const { return buffer_ + position % kCapacity; }
    // Called by writers, which hold writers_.
    void *Reserve(uint32_t size);
    void WaitForSpace(uint32_t size);
    void Publish();

    // Positions count all bytes that were ever written. They wrap around at 32 bits.
    std::byte *const buffer_;
    alignas(64) std::mutex writers_; // guards the next four members
    bool open_ = false;
    uint32_t end_ = 0;       // end of the last command
    uint32_t published_ = 0; // last value of write_; freed_ is the last known value of read_
    uint32_t freed_ = 0;
    alignas(64) std::atomic<uint32_t> write_ = 0;
    alignas(64) std::atomic<uint32_t> read_ = 0;
    bool closed_ = false; // only used by the reader
};

// Memory for one command. Other writers wait until the command is committed. Hot path.
class RenderCommandWriter {
public:
    // Waits while the ring is full.
    RenderCommandWriter(RenderCommandRing &ring, uint32_t size, RenderCommandRing::Submission submission);
    ~RenderCommandWriter() { Commit(); }
    RenderCommandWriter(const RenderCommandWriter &) = delete;
    RenderCommandWriter &operator=(const RenderCommandWriter &) = delete;

    // Where to construct the command. Null if the ring is closed.
    void *GetMemory() const { return memory_; }
    // Call after the command was constructed. It may run from now on.
    void Commit();

private:
    RenderCommandRing &ring_;
    std::unique_lock<std::mutex> lock_;
    const uint32_t size_;
    const RenderCommandRing::Submission submission_;
    void *memory_ = nullptr;
};

template <class Work>
class WorkCommand final : public FRenderCommand {
public:
    WorkCommand(const char *name, Work &&work) : name_(name), work_(std::move(work)) {}
    uint32_t Execute() override {
        work_();
        return sizeof(*this);
    }
    const char *GetName() const override { return name_; }

private:
    const char *name_; // must be a string literal
    Work work_;
};

// A command that is followed by its data in the ring.
template <class Work>
class alignas(RenderCommandRing::kAlignment) DataCommand final : public FRenderCommand {
public:
    DataCommand(const char *name, uint32_t dataSize, Work &&work)
        : name_(name), dataSize_(dataSize), work_(std::move(work)) {}
    std::byte *GetData() { return reinterpret_cast<std::byte *>(this + 1); }
    uint32_t Execute() override {
        work_(GetData());
        return uint32_t(sizeof(*this)) + dataSize_;
    }
    const char *GetName() const override { return name_; }

private:
    const char *name_;
    const uint32_t dataSize_;
    Work work_;
};

// Returns false if the ring is closed; `work` is then unchanged.
template <class Work>
bool Record(RenderCommandRing &ring, const char *name, Work &work) {
    using Command = WorkCommand<Work>;
    static_assert(sizeof(Command) <= RenderCommandRing::kMaxCommandSize);
    static_assert(alignof(Command) <= RenderCommandRing::kAlignment);
    const RenderCommandWriter writer(ring, sizeof(Command), RenderCommandRing::Submission::Immediate);
    if (writer.GetMemory()) new (writer.GetMemory()) Command(name, std::move(work));
    return writer.GetMemory() != nullptr;
}

// Returns false if the ring is closed, or if the data is too large for it; `work` is then unchanged.
template <class Fill, class Work>
bool Record(RenderCommandRing &ring, const char *name, size_t dataSize, Fill &fill, Work &work) {
    using Command = DataCommand<Work>;
    if (sizeof(Command) + dataSize > RenderCommandRing::kMaxCommandSize) return false;
    const RenderCommandWriter writer(ring, uint32_t(sizeof(Command) + dataSize),
                                     RenderCommandRing::Submission::Batched);
    if (writer.GetMemory())
        fill((new (writer.GetMemory()) Command(name, uint32_t(dataSize), std::move(work)))->GetData());
    return writer.GetMemory() != nullptr;
}

} // namespace kivo::device
