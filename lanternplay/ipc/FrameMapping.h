#pragma once

#include "lanternplay/ipc/IPCService.h"
#include "platform/NamedEvent.h"
#include "platform/SharedBlock.h"

#include <memory>

// Frames go from a player program to the library through a shared block, and the pipes only announce them. An event
// that is set while nobody uses the block is its lock.
//
//        0  10000, width, height: 32 bits each; then zeros
//     1024  the pixels, 4 bytes each, row after row
namespace kivo::lanternplay {

// One block, mapped whole.
class FrameBlock {
public:
    static constexpr int32_t kLargestSide = 16384;

    // Null for an impossible size, and for a block that does not hold it.
    static std::unique_ptr<FrameBlock> Create(const std::string &name, int32_t width, int32_t height);
    static std::unique_ptr<FrameBlock> Open(const std::string &name, int32_t width, int32_t height);
    ~FrameBlock();

    int32_t GetWidth() const { return width_; }
    int32_t GetHeight() const { return height_; }
    std::span<uint8_t> GetPixels() const { return {view_ + kHeaderSize, size_ - kHeaderSize}; }

private:
    static constexpr size_t kHeaderSize = 1024;
    static std::unique_ptr<FrameBlock> Prepare(int32_t width, int32_t height);
    FrameBlock(int32_t width, int32_t height);
    bool Map();

    const int32_t width_, height_;
    const size_t size_;
    platform::SharedBlock block_;
    uint8_t *view_ = nullptr;
};

// The program's side. Any thread.
class FrameWriter {
public:
    // Tells the library of the lock.
    explicit FrameWriter(IPCService &pipes);
    // Hot. Dropped when the library keeps the lock for 20 ms.
    void SendFrame(int32_t width, int32_t height, const void *pixels);
    // For good. No name of this program's stays.
    void Close();

private:
    void OpenFrameMapping(int32_t width, int32_t height);
    void CloseFrameMapping();

    IPCService &pipes_;
    platform::NamedEvent lock_;
    std::mutex mutex_;
    std::unique_ptr<FrameBlock> block_;
    bool isClosed_ = false;
};

// The library's side, on the thread that receives. It takes each name away as soon as it holds the object.
class FrameReader {
public:
    struct Frame {
        int32_t width = 0, height = 0;
        const void *pixels = nullptr; // null for none
    };

    // Hot. Any message; for IPCCMD_FRAME_READY it answers a copy that lasts until the next one. That is the frame
    // before when the program keeps the lock for 200 ms.
    Frame OnCommand(const IPCMessage &message);

private:
    void OpenLock(const std::string &name);
    void OpenFrameMapping(const std::string &name, int32_t width, int32_t height);
    Frame OnFrameReady();

    std::unique_ptr<platform::NamedEvent> lock_;
    std::unique_ptr<FrameBlock> block_; // only with a lock
    std::vector<uint8_t> pixels_;
};

// Whatever lock and block of that program still have a name.
void RemoveFrameNames(int process);

} // namespace kivo::lanternplay
