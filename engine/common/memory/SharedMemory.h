#pragma once

#include "platform/SharedBlock.h"

#include <cstdint>
#include <map>
#include <span>

namespace kivo::common {

// A named block of memory that processes of the same user share, for example to pass data to the crash reporter or to
// count running clients. It is accessed through views. Not thread-safe.
class SharedMemory {
public:
    SharedMemory() = default;
    ~SharedMemory() { Close(); }

    // With `openExisting`, opens a block that another process has created, and ignores the size. Otherwise creates the
    // block, or opens it with its existing size. Returns false if this object already has a block, or if the system
    // reports an error.
    bool Create(const char *name, bool openExisting, uint64_t size);
    void Close();

    // Returns the address of a part of the block. It is readable and writable until UnmapView or Close. Null if the
    // part exceeds the block.
    void *MapView(uint64_t offset, size_t size);
    void UnmapView(void *address); // other addresses are ignored

    uint64_t GetSize() const { return block_.Size(); } // 0 when closed

private:
    platform::SharedBlock block_;
    std::map<void *, std::span<std::byte>> views_; // mapped memory, by the address that MapView has returned
};

} // namespace kivo::common
