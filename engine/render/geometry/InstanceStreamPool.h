#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

namespace kivo::render {

class StagedBuffer;

// Memory for the instance data of a frame, and the device buffers that it is uploaded to. Main thread.
class InstanceStreamPool {
public:
    struct Allocation {
        std::shared_ptr<StagedBuffer> block; // empty if the allocation failed
        uint32_t offset = 0;                 // bytes
    };

    static InstanceStreamPool &Instance();

    // Allocates less than 4 MiB. If `pooled`, the memory is a part of a shared block, valid until the next frame
    // begins; otherwise it is a block of its own. Hot path.
    Allocation Allocate(uint64_t bytes, bool pooled);

    void BeginFrame();
    // Uploads the blocks, and frees those that have not been needed lately. Called before the first render step, and
    // before the device is lost.
    void CommitAll();
    // Creates missing device buffers. Returns false if some are still missing.
    bool RecreateBuffers();
    void ReleaseAll();
    size_t GetBlockCount() const { return lists_[0].blocks.size() + lists_[1].blocks.size(); }

private:
    struct BlockList {
        uint32_t blockSize;
        std::vector<std::shared_ptr<StagedBuffer>> blocks;
        size_t needed = 0;       // blocks used in this frame so far
        size_t neededBefore = 0; // blocks used in the last frame
    };

    InstanceStreamPool() = default;
    ~InstanceStreamPool() = delete; // lives as long as the process

    std::array<BlockList, 2> lists_{{{512 << 10}, {4 << 20}}};
    // Whether new blocks are mapped. Only until the render steps begin, because each step commits what it writes.
    bool maps_ = false;
};

} // namespace kivo::render
