#include "engine/render/geometry/MaskLayout.h"

#include "engine/render/geometry/IPrimitives.h"

#include <utility>

namespace kivo::render {
namespace {

using device::ComponentType;
using device::Semantic;
using device::VertexElement;

constexpr VertexElement Floats(Semantic semantic, uint32_t count) {
    return {semantic, ComponentType::Float, count, false, true};
}
constexpr VertexElement Color(Semantic semantic) { return {semantic, ComponentType::UByte, 4, true, true}; }
constexpr VertexElement TexCoord(uint32_t set) { return Floats(Semantic(uint32_t(Semantic::TexCoord0) + set), 2); }

// In the order in which they are stored. The texture coordinates come last.
constexpr struct {
    VertexMask bit;
    VertexElement element;
    uint32_t MaskLayout::*offset;
} kParts[] = {
    {MaskPosition, Floats(Semantic::Position, 3), &MaskLayout::position},
    {MaskPositionT, Floats(Semantic::PositionT, 4), &MaskLayout::positionT},
    {MaskNormal, Floats(Semantic::Normal, 3), &MaskLayout::normal},
    {MaskColor, Color(Semantic::Color0), &MaskLayout::color},
    {MaskColor1, Color(Semantic::Color1), &MaskLayout::color1},
};

constexpr uint32_t kMaxSets = 8;
constexpr uint32_t CountSets(uint32_t mask) { return mask / MaskTexCoord & 15; }

} // namespace

MaskLayout::MaskLayout(uint32_t vertexMask) : mask(vertexMask) {
    for (const auto &part : kParts)
        if (mask & part.bit) this->*part.offset = std::exchange(stride, stride + part.element.GetSize());
    if (CountSets(mask)) texCoord = stride;
    stride += CountSets(mask) * TexCoord(0).GetSize();
}

device::SharedAssignment MakeAssignment(std::span<const MaskLayout> streams) {
    device::VertexElements elements;
    std::vector<uint32_t> streamOf; // by element
    uint32_t sets = 0;
    for (uint32_t stream = 0; stream < streams.size(); ++stream) {
        const uint32_t mask = streams[stream].mask;
        if (!streams[stream].stride || sets + CountSets(mask) > kMaxSets) return nullptr;
        for (const auto &part : kParts)
            if ((mask & part.bit) && !elements.Add(part.element)) return nullptr;
        for (uint32_t i = 0; i < CountSets(mask); ++i) elements.Add(TexCoord(sets++));
        streamOf.resize(elements.GetCount(), stream);
    }
    if (streamOf.empty()) return nullptr;
    auto layout = std::make_shared<device::StreamAssignment>(elements);
    for (uint32_t element = 0; element < streamOf.size(); ++element) layout->SetStream(element, streamOf[element]);
    return layout;
}

} // namespace kivo::render
