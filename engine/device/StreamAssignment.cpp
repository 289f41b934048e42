#include "engine/device/StreamAssignment.h"

#include "engine/common/Hash.h"

#include <algorithm>

namespace kivo::device {

StreamAssignment::StreamAssignment(const VertexElements &elements)
    : elements_(elements), assigns_(elements.GetCount()), vertexSize_(elements.GetVertexSize()) {
    for (uint32_t element = 0; element < elements_.GetCount(); ++element) Append(element, 0);
    UpdateHash();
}

uint32_t StreamAssignment::GetUsedStreamCount() const {
    return uint32_t(std::ranges::count_if(streams_, [](const Stream &stream) { return stream.stride != 0; }));
}

void StreamAssignment::Append(uint32_t element, uint32_t stream) {
    Stream &target = streams_[stream];
    assigns_[element] = {uint16_t(stream), uint16_t(target.stride)};
    target.stride += elements_[element].GetSize();
    target.elementIndices.push_back(element);
}

void StreamAssignment::Remove(uint32_t element) {
    Stream &stream = streams_[assigns_[element].stream];
    const uint32_t size = elements_[element].GetSize();
    auto next = stream.elementIndices.erase(std::ranges::find(stream.elementIndices, element));
    for (; next != stream.elementIndices.end(); ++next) assigns_[*next].offset -= uint16_t(size);
    stream.stride -= size;
}

bool StreamAssignment::SetStream(uint32_t element, uint32_t stream) {
    return element < elements_.GetCount() && MoveElements(element, 1, stream) == 1;
}

uint32_t StreamAssignment::MoveElements(uint32_t first, uint32_t count, uint32_t stream) {
    if (stream >= kStreamCount || first >= elements_.GetCount()) return 0;
    const uint32_t end = first + std::min(count, elements_.GetCount() - first);
    for (uint32_t element = first; element < end; ++element) {
        if (assigns_[element].stream == stream) continue;
        Remove(element);
        Append(element, stream);
    }
    UpdateHash();
    return end - first;
}

void StreamAssignment::UpdateHash() {
    std::vector<uint8_t> bytes; // big-endian, except for the element hash at the end
    for (const Assign &assign : assigns_)
        for (uint16_t word : {assign.stream, assign.offset}) {
            bytes.push_back(uint8_t(word >> 8));
            bytes.push_back(uint8_t(word));
        }
    const uint32_t elementHash = elements_.GetHash();
    for (uint32_t shift = 0; shift < 32; shift += 8) bytes.push_back(uint8_t(elementHash >> shift));
    layoutHash_ = common::HashBytes(bytes.data(), bytes.size());
}

// --- The shared layouts ---

namespace {

constexpr VertexElement Floats(Semantic semantic, uint32_t count) {
    return {semantic, ComponentType::Float, count, false, true};
}
constexpr VertexElement kPos = Floats(Semantic::Position, 3);
constexpr VertexElement kPos2 = Floats(Semantic::Position, 2);
constexpr VertexElement kPos4 = Floats(Semantic::Position, 4);
constexpr VertexElement kPosT = Floats(Semantic::PositionT, 3);
constexpr VertexElement kNormal = Floats(Semantic::Normal, 3);
constexpr VertexElement kTangent = Floats(Semantic::Tangent, 3);
constexpr VertexElement kBinormal = Floats(Semantic::Binormal, 3);
constexpr VertexElement kColor{Semantic::Color0, ComponentType::UByte, 4, true, true};
constexpr VertexElement kTex = Floats(Semantic::TexCoord0, 2);
constexpr VertexElement kTex1 = Floats(Semantic(uint32_t(Semantic::TexCoord0) + 1), 2);

SharedAssignment OneStream(std::initializer_list<VertexElement> list) {
    VertexElements elements;
    for (const VertexElement &element : list) elements.Add(element);
    return std::make_shared<StreamAssignment>(elements);
}

SharedAssignment Split(const SharedAssignment &layout) {
    auto split = std::make_shared<StreamAssignment>(*layout);
    for (uint32_t i = split->GetElements().GetCount(); i-- > 1;) split->SetStream(i, i);
    return split;
}

} // namespace

#define KIVO_LAYOUT(name, ...)                                                                                         \
    SharedAssignment Get##name##StreamAssignment() {                                                                   \
        static const SharedAssignment layout = __VA_ARGS__;                                                            \
        return layout;                                                                                                 \
    }

KIVO_LAYOUT(Pos2ColorTex, OneStream({kPos2, kColor, kTex}))
KIVO_LAYOUT(Pos2Tex, OneStream({kPos2, kTex}))
KIVO_LAYOUT(Pos, OneStream({kPos}))
KIVO_LAYOUT(PosColor, OneStream({kPos, kColor}))
KIVO_LAYOUT(PosColorTex, OneStream({kPos, kColor, kTex}))
KIVO_LAYOUT(PosNormal, OneStream({kPos, kNormal}))
KIVO_LAYOUT(PosNormalColor, OneStream({kPos, kNormal, kColor}))
KIVO_LAYOUT(PosNormalColorTex, OneStream({kPos, kNormal, kColor, kTex}))
KIVO_LAYOUT(PosNormalTex, OneStream({kPos, kNormal, kTex}))
KIVO_LAYOUT(PosTangentBinormalNormalTex, OneStream({kPos, kTangent, kBinormal, kNormal, kTex}))
KIVO_LAYOUT(PosTex, OneStream({kPos, kTex}))
KIVO_LAYOUT(PosTex2, OneStream({kPos, kTex, kTex1}))
KIVO_LAYOUT(Pos4, OneStream({kPos4}))
KIVO_LAYOUT(Pos4Color, OneStream({kPos4, kColor}))
KIVO_LAYOUT(PosTransformedColorTex, OneStream({kPosT, kColor, kTex}))
KIVO_LAYOUT(PosTransformedTex, OneStream({kPosT, kTex}))
KIVO_LAYOUT(PosNormalSplit, Split(GetPosNormalStreamAssignment()))
KIVO_LAYOUT(PosNormalColorSplit, Split(GetPosNormalColorStreamAssignment()))
KIVO_LAYOUT(PosNormalColorTexSplit, Split(GetPosNormalColorTexStreamAssignment()))
KIVO_LAYOUT(PosNormalTexSplit, Split(GetPosNormalTexStreamAssignment()))

#undef KIVO_LAYOUT

} // namespace kivo::device
