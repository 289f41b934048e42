#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

namespace platform {

// A named block of memory that the programs of one user share; no other user may open it. It begins with zeros and is
// gone when its last holder closes it or dies: what a crashed run has left behind counts for nothing.
class SharedBlock {
public:
    // Views begin at multiples of this.
    static constexpr size_t kGranularity = 65536;

    SharedBlock() = default;
    ~SharedBlock() { Close(); }
    SharedBlock(const SharedBlock &) = delete;
    SharedBlock &operator=(const SharedBlock &) = delete;

    // Each wants a closed object. Creating a block that others hold already opens theirs, with the size it has.
    bool Create(const std::string &name, uint64_t size);
    bool Open(const std::string &name);
    void Close(); // views stay until they are unmapped

    bool IsOpen() const { return descriptor_ >= 0; }
    uint64_t Size() const { return size_; }

    // Null when the view would not lie inside the block.
    void *Map(uint64_t offset, size_t size);
    static void Unmap(void *view, size_t size);

private:
    enum class Attempt { Done, Failed, Again };
    Attempt TryOpen(bool create, uint64_t size);
    bool OpenOrCreate(const std::string &name, bool create, uint64_t size);

    std::string path_;
    int descriptor_ = -1;
    uint64_t size_ = 0;
};

} // namespace platform
