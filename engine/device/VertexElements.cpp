/*
 * Builds the element list of a vertex, with a bit mask beside it that lets Add refuse a repeated
 * semantic without a search. Size and hash are computed anew from the list at each call.
 */
#include "engine/device/VertexElements.h"

#include "engine/common/Hash.h"

namespace kivo::device {

const char *GetSemanticName(Semantic semantic) {
    // The order must match the values of Semantic, which are the indices: TexCoord0 is 11 and
    // gives "TEXCOORD0".
    static constexpr const char *kNames[] = {
        "POSITION",  "BLENDWEIGHT", "NORMAL",    "COLOR0",    "COLOR1",    "BLENDINDICES", "TANGENT",
        "BINORMAL",  "COLOR2",      "FOG",       "POSITIONT", "TEXCOORD0", "TEXCOORD1",    "TEXCOORD2",
        "TEXCOORD3", "TEXCOORD4",   "TEXCOORD5", "TEXCOORD6", "TEXCOORD7",
    };
    return uint32_t(semantic) < std::size(kNames) ? kNames[uint32_t(semantic)] : nullptr;
}

bool VertexElements::Add(VertexElement element) {
    const uint32_t bit = 1u << uint32_t(element.GetSemantic());
    if (semantics_ & bit) return false;
    semantics_ |= bit;
    elements_.push_back(element);
    return true;
}

int32_t VertexElements::Find(Semantic semantic) const {
    auto found = std::ranges::find(elements_, semantic, &VertexElement::GetSemantic);
    return found == elements_.end() ? -1 : int32_t(found - elements_.begin());
}

uint32_t VertexElements::GetVertexSize() const {
    uint32_t size = 0;
    for (const VertexElement &element : elements_) size += element.GetSize();
    return size;
}

uint32_t VertexElements::GetHash() const {
    // The bytes follow the list order, so the same elements in another order give other input.
    // Position with three floats is 0x0600 and adds 06, then 00, on any CPU.
    std::vector<uint8_t> bytes; // big-endian
    for (const VertexElement &element : elements_) {
        bytes.push_back(uint8_t(element.Word() >> 8));
        bytes.push_back(uint8_t(element.Word()));
    }
    return common::HashBytes(bytes.data(), bytes.size());
}

} // namespace kivo::device
