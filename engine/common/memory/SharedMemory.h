#pragma once

#include "platform/SharedBlock.h"

#include <cstdint>
#include <map>
#include <span>

namespace kivo::common {

// A named block of memory that programs of one user share, used through views of it: the hand-over to the crash
// reporter, the count of running copies. One thread at a time.
class SharedMemory {
public:
    SharedMemory() = default;
    ~SharedMemory() { Close(); }

    // False when a block is held already or the system refuses.
    bool Create(const char *name, bool openExisting, uint64_t size);
    void Close();

    // The address of the offset, readable and writable until UnmapView of the same address or Close. Null when the
    // view would not lie inside the block.
    void *MapView(uint64_t offset, size_t size);
    void UnmapView(void *address); // any other address is ignored

    uint64_t GetSize() const { return block_.Size(); } // 0 when closed

private:
    platform::SharedBlock block_;
    std::map<void *, std::span<std::byte>> views_; // what is mapped, by the address that was handed out
};

} // namespace kivo::common
