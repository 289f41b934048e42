#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
#include <new>
#include <type_traits>
#include <utility>

// Work for the render thread, which runs it in the order it was given in:
//
//     EnqueueRenderCommand("DeleteObject", [name] { g_gl.DeleteFramebuffers(1, &name); });
//
// A command owns what it uses: values and shared pointers. Commands stand in a ring and cost no allocation.

namespace kivo::device {

class FRenderCommand {
public:
    virtual ~FRenderCommand() = default; // the memory belongs to the ring
    // Answers the bytes that the command takes there.
    virtual uint32_t Execute() = 0;
    virtual const char *GetName() const = 0; // for diagnostics
};

// Fills the end of the ring when a command does not fit there.
class FSkipRenderCommand final : public FRenderCommand {
public:
    explicit FSkipRenderCommand(uint32_t size) : size_(size) {}
    uint32_t Execute() override { return size_; }
    const char *GetName() const override { return "FSkipRenderCommand"; }

private:
    const uint32_t size_;
};

// The commands that are recorded and not yet run. Any thread may write, one reads.
class RenderCommandRing {
public:
    static constexpr uint32_t kCapacity = 1 << 20; // bytes
    static constexpr uint32_t kAlignment = 16;
    static constexpr uint32_t kLargestCommand = 4096;

    static RenderCommandRing &Instance();

    RenderCommandRing();
    ~RenderCommandRing();

    // For the reader: runs the next command and frees its place. False when there is none.
    bool RunNext();
    // For the reader: returns when there is a command.
    void WaitForCommand();

private:
    friend class RenderCommandWriter;

    static constexpr uint32_t RoundUp(uint32_t size) { return (size + kAlignment - 1) & ~(kAlignment - 1); }

    std::byte *const buffer_;
    std::mutex writers_;
    // Offsets into the buffer, up to and including its end: equal ones mean that the ring is empty, and a full ring
    // never has them equal.
    alignas(64) std::atomic<uint32_t> write_ = 0;
    alignas(64) std::atomic<uint32_t> read_ = 0;
};

// Room for one command. Other writers wait until it is committed.
class RenderCommandWriter {
public:
    // Waits while the ring is full.
    RenderCommandWriter(RenderCommandRing &ring, uint32_t size);
    ~RenderCommandWriter() { Commit(); }
    RenderCommandWriter(const RenderCommandWriter &) = delete;
    RenderCommandWriter &operator=(const RenderCommandWriter &) = delete;

    void *GetMemory() const { return ring_.buffer_ + begin_; }
    // The command stands in its place and may run.
    void Commit();

private:
    void Reserve(uint32_t size);

    RenderCommandRing &ring_;
    std::unique_lock<std::mutex> lock_;
    uint32_t begin_ = 0;
    uint32_t end_ = 0;
};

// --- The render thread ---

// False when the thread cannot be started: commands then run at once, as without it.
bool SetRenderThreadEnabled(bool enable);
// Runs what is recorded, then ends the thread.
void StopRenderThread();
// Whether commands of the calling thread are recorded. If not, they run at once: there is no render thread, or this is
// it.
bool IsRecordingCommands();
// Returns when everything that was recorded before has run.
void FlushRenderCommands();

// Counts marks that the render thread has not reached yet.
class FRenderCommandFence {
public:
    void BeginFence();
    // Until at most `target` marks are left.
    void Wait(uint32_t target = 0);

private:
    std::atomic<uint32_t> left_ = 0;
};

template <class Work>
class WorkCommand final : public FRenderCommand {
public:
    WorkCommand(const char *name, Work work) : name_(name), work_(std::move(work)) {}
    uint32_t Execute() override {
        work_();
        return sizeof(*this);
    }
    const char *GetName() const override { return name_; }

private:
    const char *name_; // a literal
    Work work_;
};

// Records the work, or runs it at once.
template <class Work>
void EnqueueRenderCommand(const char *name, Work work) {
    if (!IsRecordingCommands()) {
        work();
        return;
    }
    using Command = WorkCommand<Work>;
    static_assert(sizeof(Command) <= RenderCommandRing::kLargestCommand);
    static_assert(alignof(Command) <= RenderCommandRing::kAlignment);
    RenderCommandWriter writer(RenderCommandRing::Instance(), sizeof(Command));
    new (writer.GetMemory()) Command(name, std::move(work));
}

} // namespace kivo::device
