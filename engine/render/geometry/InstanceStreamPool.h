#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

namespace kivo::render {

class StagedBuffer;

// The memory in which the instances of a frame are written, and the device buffers that it goes to. Main thread.
class InstanceStreamPool {
public:
    struct Allocation {
        std::shared_ptr<StagedBuffer> block; // empty: refused
        uint32_t offset = 0;                 // bytes
    };

    static InstanceStreamPool &Instance();

    // Less than 4 MiB. Pooled: a part of a shared block, until the next frame begins; else a block of its own. Hot.
    Allocation Allocate(uint64_t bytes, bool pooled);

    void BeginFrame();
    // Before the first render step, and before the device is lost: uploads the blocks, and drops those that have not
    // been needed lately.
    void CommitAll();
    // Makes the device buffers that are missing; false when some still are.
    bool RecreateBuffers();
    void ReleaseAll();
    size_t GetBlockCount() const { return lists_[0].blocks.size() + lists_[1].blocks.size(); }

private:
    struct BlockList {
        uint32_t blockSize;
        std::vector<std::shared_ptr<StagedBuffer>> blocks;
        size_t needed = 0;       // blocks, in this frame so far
        size_t neededBefore = 0; // in the whole of the last one
    };

    InstanceStreamPool() = default;
    ~InstanceStreamPool() = delete; // lives as long as the process

    std::array<BlockList, 2> lists_{{{512 << 10}, {4 << 20}}};
    bool maps_ = false; // until the render steps begin, for each of them commits what it writes
};

} // namespace kivo::render
