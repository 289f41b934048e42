/*
 * Turns a vertex layout into device declarations: a plain one, and variants that read extra
 * elements per instance next to the same vertices. The constructor fixes the layout, the stream
 * count and the usages; afterwards only the declarations change. GetDeclaration builds a variant
 * at its first request, using Extend and the variant's row of instance elements, and keeps it
 * until ReleaseDeclarations. A separate table converts Direct3D usage codes to semantics.
 */
#include "engine/render/geometry/VertexFormat.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"

namespace kivo::render {
namespace {

using device::ComponentType;
using device::Semantic;
using device::StreamAssignment;
using device::VertexElement;

struct InstanceElement {
    VertexElement element;
    uint32_t stream = kFirstInstanceStream;
};

constexpr InstanceElement Row(uint32_t set) {
    return {{Semantic(uint32_t(Semantic::TexCoord0) + set), ComponentType::Float, 4, false, false}};
}

constexpr InstanceElement kTransform[] = {Row(5), Row(6), Row(7)};
constexpr InstanceElement kLightMapped[] = {Row(3), Row(4), Row(5), Row(6), Row(7)};
constexpr InstanceElement kIndexed[] = {
    Row(3), Row(4), Row(5), Row(6), Row(7), {{Semantic::BlendIndices, ComponentType::Fixed, 1, false, false}}};
// The last element comes from a second instance stream, so Extend marks two streams as instance
// data for this variant.
constexpr InstanceElement kParticle[] = {
    Row(4), Row(5), Row(6), {{Semantic::TexCoord7, ComponentType::UByte, 4, false, false}, kFirstInstanceStream + 1}};
// Indexed by InstanceLayout.
constexpr std::span<const InstanceElement> kInstanceElements[] = {{},       kTransform, kLightMapped,
                                                                  kIndexed, {},         kParticle};

device::SharedAssignment Extend(const StreamAssignment &base, std::span<const InstanceElement> additions) {
    device::VertexElements elements = base.GetElements();
    // Gets an entry only for an element that Add accepts. The entries therefore match the elements
    // behind the base's own, which the last loop numbers from the base's element count upwards.
    std::vector<uint32_t> addedStreams;
    for (const InstanceElement &addition : additions)
        if (elements.Add(addition.element)) addedStreams.push_back(addition.stream);

    auto layout = std::make_shared<StreamAssignment>(elements);
    // Appends an element to its stream by assigning another stream first. This way the vertices keep their layout.
    auto append = [&](uint32_t element, uint32_t stream) {
        layout->SetStream(element, (stream + 1) % device::kStreamCount);
        layout->SetStream(element, stream);
    };
    for (uint32_t stream = 0; stream < device::kStreamCount; ++stream)
        for (uint32_t element : base.GetStream(stream).elementIndices) append(element, stream);
    uint32_t element = base.GetElements().GetCount();
    for (uint32_t stream : addedStreams) {
        append(element++, stream);
        layout->SetInstanceData(stream, true);
    }
    return layout;
}

} // namespace

VertexFormat::VertexFormat(const VertexFormatDesc &desc)
    : layout_(desc.userMemory ? std::make_shared<StreamAssignment>(device::VertexElements()) : desc.layout),
      indexed_(desc.indexed), userMemory_(desc.userMemory), userParams_(desc.userParams) {
    for (uint32_t stream = 0; stream < device::kStreamCount; ++stream) {
        // Ends up as the last stream with a stride, plus one, so gaps count too: strides of 12, 0
        // and 8 give 3 streams.
        if (layout_->GetStream(stream).stride) streamCount_ = stream + 1;
        usages_[stream] = stream < desc.streamUsages.size() ? desc.streamUsages[stream] : kDefaultStreamUsage;
    }
}

bool VertexFormat::Matches(const VertexFormatDesc &desc) const {
    // Comparing `userMemory` first also ensures that `desc.layout` is not read for a description
    // that uses user memory.
    if (userMemory_ != desc.userMemory || indexed_ != desc.indexed) return false;
    return userMemory_ ? userParams_ == desc.userParams : *layout_ == *desc.layout;
}

IVertexFormat::Element VertexFormat::GetElement(uint32_t index) const {
    if (index >= GetElementCount()) return {};
    return {layout_->GetAssign(index).offset, layout_->GetElements()[index].GetSize()};
}

const std::shared_ptr<device::IVertexFormat> &VertexFormat::GetDeclaration(InstanceLayout which) {
    static const std::shared_ptr<device::IVertexFormat> none;
    const bool plain = which == InstanceLayout::None;
    if (uint32_t(which) >= variants_.size()) return none;
    Variant &variant = variants_[uint32_t(which)];
    // The layout, not the declaration, tells whether the device was asked. A failed creation is
    // thus not repeated on every call, but only after ReleaseDeclarations.
    if (variant.layout) return variant.declaration;

    const std::span<const InstanceElement> additions = kInstanceElements[uint32_t(which)];
    device::KivoDevice *device = device::KivoDevice::Current();
    // Returns before the layout is set, so a request made without a device can still succeed
    // later. A variant without additions has no declaration, unless it is the plain one.
    if (!device || (!plain && additions.empty())) return none;
    variant.layout = plain ? layout_ : Extend(*layout_, additions);
    variant.declaration = device->CreateVertexFormat(*variant.layout);
    if (plain && !variant.declaration) common::LogError("VertexDeclaration create error");
    return variant.declaration;
}

// The index matters just for the rows with `counts`: usage 5 with index 3 gives TexCoord0 + 3,
// while usage 3 gives Normal for every index.
Semantic SemanticFromUsage(uint32_t usage, uint32_t index) {
    static constexpr struct {
        uint32_t usage;
        Semantic first;
        bool counts; // the index is added
    } kUsages[] = {
        {0, Semantic::Position}, {1, Semantic::BlendWeight},     {2, Semantic::BlendIndices},
        {3, Semantic::Normal},   {5, Semantic::TexCoord0, true}, {6, Semantic::Tangent},
        {7, Semantic::Binormal}, {9, Semantic::PositionT},       {10, Semantic::Color0, true},
    };
    for (const auto &row : kUsages)
        if (row.usage == usage) return Semantic(uint32_t(row.first) + (row.counts ? index : 0));
    common::LogError("Unknown Vertex Usage Element!");
    return Semantic::Position;
}

} // namespace kivo::render
