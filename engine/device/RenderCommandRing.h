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
class RenderCommandRing {
public:
    static constexpr uint32_t kCapacity = 1 << 20; // bytes
    static constexpr uint32_t kAlignment = 16;
    static constexpr uint32_t kLargestCommand = 4096;

    RenderCommandRing();
    ~RenderCommandRing();

    // Until Open and after Close writers are turned away.
    void Open() { open_ = true; }
    void Close();
    // The reader: runs command after command until the ring is closed and empty.
    void Run();

private:
    friend class RenderCommandWriter;

    static constexpr uint32_t RoundUp(uint32_t size) { return (size + kAlignment - 1) & ~(kAlignment - 1); }
    bool RunNext();
    void Publish(uint32_t end);

    std::byte *const buffer_;
    std::mutex writers_;
    std::atomic<bool> open_ = false; // changes under writers_
    // Offsets into the buffer, its end included. The same ones mean that the ring is empty; the writer never fills it
    // so far that they meet. Each side goes from the end to the beginning only when it has work there.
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

    // Where the command is to be constructed; null when the ring is closed.
    void *GetMemory() const { return lock_ ? ring_.buffer_ + begin_ : nullptr; }
    // The command stands in its place and may run.
    void Commit();

private:
    void Reserve(uint32_t size);

    RenderCommandRing &ring_;
    std::unique_lock<std::mutex> lock_;
    uint32_t begin_ = 0;
    uint32_t end_ = 0;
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

// False, with the work untouched, when the ring is closed.
template <class Work>
bool Record(RenderCommandRing &ring, const char *name, Work &work) {
    using Command = WorkCommand<Work>;
    static_assert(sizeof(Command) <= RenderCommandRing::kLargestCommand);
    static_assert(alignof(Command) <= RenderCommandRing::kAlignment);
    RenderCommandWriter writer(ring, sizeof(Command));
    void *memory = writer.GetMemory();
    if (memory) new (memory) Command(name, std::move(work));
    return memory != nullptr;
}

} // namespace kivo::device
