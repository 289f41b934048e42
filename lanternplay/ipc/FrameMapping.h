#pragma once

#include "lanternplay/ipc/IPCService.h"
#include "platform/NamedEvent.h"
#include "platform/SharedBlock.h"

#include <memory>

// Player processes send frames to the library through a shared memory block, and only announce them through the pipes.
// A named event is the lock of the block; it is set while the block is not in use.
//
// Layout of the block:
//        0  10000, width, height: 32 bits each; followed by zeros
//     1024  pixels, 4 bytes each, row by row
namespace kivo::lanternplay {

// A shared block, which is mapped completely.
class FrameBlock {
public:
    static constexpr int32_t kMaxSide = 16384;

    // Both return null if the size is invalid, or if the block is too small for it.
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

// Sends frames. Used by player processes. Thread-safe.
class FrameWriter {
public:
    // Sends the name of the lock to the library.
    explicit FrameWriter(IPCService &pipes);
    // Drops the frame if the library keeps the lock for more than 20 ms. Hot path.
    void SendFrame(int32_t width, int32_t height, const void *pixels);
    // Cannot be undone. Removes all shared names of this process.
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

// Receives frames. Used by the library, on the thread that receives messages. Removes the shared name of each object as
// soon as it has opened it.
class FrameReader {
public:
    struct Frame {
        int32_t width = 0, height = 0;
        const void *pixels = nullptr; // null if there is no frame
    };

    // Handles any message. For IPCCMD_FRAME_READY, returns a copy of the frame, which is valid until the next call. If
    // the process keeps the lock for more than 200 ms, this is the previous frame. Hot path.
    Frame OnCommand(const IPCMessage &message);

private:
    void OpenLock(const std::string &name);
    void OpenFrameMapping(const std::string &name, int32_t width, int32_t height);
    Frame OnFrameReady();

    std::unique_ptr<platform::NamedEvent> lock_;
    std::unique_ptr<FrameBlock> block_; // only set if there is a lock
    std::vector<uint8_t> pixels_;
};

// Removes the remaining shared names of locks and blocks of this process.
void RemoveFrameNames(int process);

} // namespace kivo::lanternplay
