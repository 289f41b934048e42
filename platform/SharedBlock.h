#pragma once

#include "platform/SystemName.h"

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace platform {

// A named block of memory that the programs of one user share; other users cannot open it. Initially zero. It is
// deleted when the last process that uses it closes it. If that process crashes, what it leaves behind is ignored. Safe
// in a crash handler.
class SharedBlock {
public:
    // Offsets of views are multiples of this.
    static constexpr size_t kGranularity = 65536;

    SharedBlock() = default;
    ~SharedBlock() { Close(); }
    SharedBlock(const SharedBlock &) = delete;
    SharedBlock &operator=(const SharedBlock &) = delete;

    // The object must be closed. If another process already has a block of that name, Create opens it with its existing
    // size, and CreateNew fails.
    bool Create(std::string_view name, uint64_t size) { return size && TryOpen(name, Mode::Create, size); }
    bool CreateNew(std::string_view name, uint64_t size) { return size && TryOpen(name, Mode::CreateNew, size); }
    bool Open(std::string_view name) { return TryOpen(name, Mode::Open, 0); }
    void Close(); // views stay until they are unmapped

    bool IsOpen() const { return descriptor_ >= 0; }
    uint64_t Size() const { return size_; }

    // Null if the range is not inside the block.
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
