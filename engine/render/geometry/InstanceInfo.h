#pragma once

#include "engine/render/geometry/IInstanceInfo.h"
#include "engine/render/geometry/InstanceStreamPool.h"

namespace kivo::rm {
class KVResource;
}

namespace kivo::render {

class InstanceInfo final : public IInstanceInfo {
public:
    explicit InstanceInfo(bool framePooled) : framePooled_(framePooled) {}

    void SetLayoutVariant(InstanceLayout variant) override { variant_ = variant; }
    InstanceLayout GetLayoutVariant() const override { return variant_; }
    void *AddStream(uint32_t stream, uint32_t stride, uint32_t count) override;
    bool SetInstanceCount(uint32_t count) override;
    uint32_t GetInstanceCount() const override { return count_; }
    void Commit() override;
    void Release() override;
    void Reset() override;

    // Number of instances that fit into every stream.
    uint32_t GetCapacity() const;
    // Return an empty pointer and 0, respectively, for a stream that was not added.
    const std::shared_ptr<rm::KVResource> &GetStreamBuffer(uint32_t stream) const;
    uint32_t GetStreamOffset(uint32_t stream) const { return streams_[stream].allocation.offset; }
    // Uploads what has been added since the last commit. Called before a draw.
    void Flush() const;

private:
    struct Stream {
        InstanceStreamPool::Allocation allocation;
        uint32_t capacity = 0;
    };

    const bool framePooled_;
    InstanceLayout variant_ = InstanceLayout::None;
    uint32_t count_ = 0;
    std::array<Stream, device::kStreamCount> streams_;
};

} // namespace kivo::render
