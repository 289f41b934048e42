#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
#include <new>
#include <type_traits>
#include <utility>

// The ring in which render commands wait for their thread. How they get there: RenderThread.h.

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
//
// Waking the reader costs as much as recording a hundred draws, and a reader on the writer's heels takes its cache
// lines away. So commands that nobody waits for are handed over in batches.
class RenderCommandRing {
public:
    static constexpr uint32_t kCapacity = 4 << 20; // bytes: a frame of 20,000 draws
    static constexpr uint32_t kAlignment = 16;
    static constexpr uint32_t kLargestCommand = 128 << 10;
    static constexpr uint32_t kBatch = 32 << 10;

    enum class Handover { AtOnce, InBatch /* or with the next command that goes at once */ };

    static constexpr size_t RoundUp(size_t size) { return (size + kAlignment - 1) & ~size_t(kAlignment - 1); }

    RenderCommandRing();
    ~RenderCommandRing();

    // Until Open and after Close writers are turned away. An open ring has a reader.
    void Open();
    // Returns when all commands have run.
    void Close();
    // The reader: runs command after command until the ring is closed.
    void Run();

private:
    friend class RenderCommandWriter;

    std::byte *At(uint32_t position) const { return buffer_ + position % kCapacity; }
    // These are the writer's, under its lock.
    void *Reserve(uint32_t size);
    void AwaitRoom(uint32_t size);
    void Publish();

    // Positions count all bytes that there ever were, and wrap.
    std::byte *const buffer_;
    alignas(64) std::mutex writers_; // guards the four below
    bool open_ = false;
    uint32_t end_ = 0;       // of the last command
    uint32_t published_ = 0; // write_ and read_ as the writers last saw them
    uint32_t freed_ = 0;
    alignas(64) std::atomic<uint32_t> write_ = 0;
    alignas(64) std::atomic<uint32_t> read_ = 0;
    bool closed_ = false; // the reader's
};

// Room for one command. Other writers wait until it is committed. Hot.
class RenderCommandWriter {
public:
    // Waits while the ring is full.
    RenderCommandWriter(RenderCommandRing &ring, uint32_t size, RenderCommandRing::Handover handover);
    ~RenderCommandWriter() { Commit(); }
    RenderCommandWriter(const RenderCommandWriter &) = delete;
    RenderCommandWriter &operator=(const RenderCommandWriter &) = delete;

    // Where the command is to be constructed; null when the ring is closed.
    void *GetMemory() const { return memory_; }
    // The command stands in its place and may run.
    void Commit();

private:
    RenderCommandRing &ring_;
    std::unique_lock<std::mutex> lock_;
    const uint32_t size_;
    const RenderCommandRing::Handover handover_;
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
    const char *name_; // a literal
    Work work_;
};

// One whose data stands behind it in the ring.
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

// False, with the work untouched, when the ring is closed.
template <class Work>
bool Record(RenderCommandRing &ring, const char *name, Work &work) {
    using Command = WorkCommand<Work>;
    static_assert(sizeof(Command) <= RenderCommandRing::kLargestCommand);
    static_assert(alignof(Command) <= RenderCommandRing::kAlignment);
    const RenderCommandWriter writer(ring, sizeof(Command), RenderCommandRing::Handover::AtOnce);
    if (writer.GetMemory()) new (writer.GetMemory()) Command(name, std::move(work));
    return writer.GetMemory() != nullptr;
}

// Likewise, and when the data is too large for the ring.
template <class Fill, class Work>
bool Record(RenderCommandRing &ring, const char *name, size_t dataSize, Fill &fill, Work &work) {
    using Command = DataCommand<Work>;
    if (sizeof(Command) + dataSize > RenderCommandRing::kLargestCommand) return false;
    const RenderCommandWriter writer(ring, uint32_t(sizeof(Command) + dataSize), RenderCommandRing::Handover::InBatch);
    if (writer.GetMemory())
        fill((new (writer.GetMemory()) Command(name, uint32_t(dataSize), std::move(work)))->GetData());
    return writer.GetMemory() != nullptr;
}

} // namespace kivo::device
