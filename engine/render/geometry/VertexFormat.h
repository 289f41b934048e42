#pragma once

#include "engine/render/geometry/IVertexFormat.h"

namespace kivo::render {

// A vertex layout with the device's declarations for it: one without instances, and one for each InstanceLayout.
class VertexFormat final : public IVertexFormat {
public:
    explicit VertexFormat(const VertexFormatDesc &desc);

    uint32_t GetElementCount() const override { return layout_->GetElements().GetCount(); }
    Element GetElement(uint32_t index) const override;
    uint32_t GetStreamCount() const override { return streamCount_; }
    uint32_t GetStreamStride(uint32_t stream) const override {
        return stream < device::kStreamCount ? layout_->GetStream(stream).stride : 0;
    }
    uint32_t GetStreamUsage(uint32_t stream) const override {
        return stream < streamCount_ ? usages_[stream] : kDefaultStreamUsage;
    }
    const std::shared_ptr<device::IVertexFormat> &GetDeclaration(InstanceLayout variant) override;

    void ReleaseDeclarations() { variants_ = {}; }
    bool Matches(const VertexFormatDesc &desc) const;
    bool IsIndexed() const { return indexed_; }
    bool IsUserMemory() const { return userMemory_; }
    bool IsLate(uint32_t stream) const { return GetStreamUsage(stream) & kLateStream; }
    const device::StreamAssignment &GetLayout() const { return *layout_; }
    // Only for a variant whose declaration exists.
    const device::StreamAssignment &GetLayout(InstanceLayout variant) const {
        return *variants_[uint32_t(variant)].layout;
    }

private:
    struct Variant {
        device::SharedAssignment layout; // set once the declaration has been requested
        std::shared_ptr<device::IVertexFormat> declaration;
    };

    const device::SharedAssignment layout_; // without elements for user memory
    const bool indexed_;
    const bool userMemory_;
    const std::array<uint32_t, 2> userParams_;
    uint32_t streamCount_ = 0; // up to the last one in use
    std::array<uint32_t, device::kStreamCount> usages_;
    std::array<Variant, uint32_t(InstanceLayout::Particle) + 1> variants_;
};

// Converts the usage code and index of a Direct3D vertex declaration. Returns Position and logs an error if the engine
// has no semantic for the usage.
device::Semantic SemanticFromUsage(uint32_t usage, uint32_t index);

} // namespace kivo::render
