#pragma once

#include "platform/SystemName.h"

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace platform {

// A named block of memory that the programs of one user share; no other user may open it. It begins with zeros and is
// gone when its last holder closes it or dies: what a crashed run has left behind counts for nothing. Works in a crash
// handler.
class SharedBlock {
public:
    // Views begin at multiples of this.
    static constexpr size_t kGranularity = 65536;

    SharedBlock() = default;
    ~SharedBlock() { Close(); }
    SharedBlock(const SharedBlock &) = delete;
    SharedBlock &operator=(const SharedBlock &) = delete;

    // Each wants a closed object. Creating a block that others hold already opens theirs, with the size it has; a new
    // one is refused then.
    bool Create(std::string_view name, uint64_t size) { return size && TryOpen(name, Mode::Create, size); }
    bool CreateNew(std::string_view name, uint64_t size) { return size && TryOpen(name, Mode::CreateNew, size); }
    bool Open(std::string_view name) { return TryOpen(name, Mode::Open, 0); }
    void Close(); // views stay until they are unmapped

    bool IsOpen() const { return descriptor_ >= 0; }
    uint64_t Size() const { return size_; }

    // Null when the view would not lie inside the block.
    void *Map(uint64_t offset, size_t size);
    static void Unmap(void *view, size_t size);

private:
    enum class Mode { Open, Create, CreateNew };
    enum class Attempt { Done, Failed, Again };
    bool TryOpen(std::string_view name, Mode mode, uint64_t size);
    Attempt TryOnce(Mode mode, uint64_t size);

    SystemName name_;
    int descriptor_ = -1;
    uint64_t size_ = 0;
};

} // namespace platform
