#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

namespace kivo::device {

// The meaning of a vertex element for shaders.
enum class Semantic : uint32_t {
    Position,
    BlendWeight,
    Normal,
    Color0,
    Color1,
    BlendIndices,
    Tangent,
    Binormal,
    Color2,
    Fog,
    PositionT,
    TexCoord0, // up to 7
    TexCoord7 = TexCoord0 + 7,
};
// Returns a name such as "POSITION" or "TEXCOORD0", or null for an invalid value.
const char *GetSemanticName(Semantic semantic);

enum class ComponentType : uint32_t { Float, Short, UShort, Byte, UByte, Fixed /* 32 bits, 16.16 on OpenGL */ };

// An element of a vertex, packed into 16 bits. The layout hash is computed from them.
//
//   bits 0-4    semantic
//   bits 5-8    component type
//   bits 9-11   number of components, 1 to 4
//   bit 12      integers are normalized
//   bit 13      a color in the device's byte order (only for color semantics)
class VertexElement {
public:
    constexpr VertexElement(Semantic semantic, ComponentType type, uint32_t count, bool normalized, bool packedColor)
        : word_(uint16_t(uint32_t(semantic) | uint32_t(type) << 5 | std::min(count, 4u) << 9 |
                         uint32_t(normalized) << 12 | uint32_t(packedColor) << 13)) {}

    constexpr uint16_t Word() const { return word_; }
    constexpr Semantic GetSemantic() const { return Semantic(word_ & 31); }
    constexpr ComponentType GetType() const { return ComponentType(word_ >> 5 & 15); }
    constexpr uint32_t GetCount() const { return word_ >> 9 & 7; }
    constexpr bool IsNormalized() const { return word_ >> 12 & 1; }
    constexpr bool IsPackedColor() const { return word_ >> 13 & 1; }
    constexpr uint32_t GetSize() const { // in bytes
        constexpr uint8_t sizes[16] = {4, 2, 2, 1, 1, 4};
        return GetCount() * sizes[uint32_t(GetType())];
    }
    constexpr bool operator==(const VertexElement &) const = default;

private:
    uint16_t word_;
};

// The elements of a vertex, in order. Each semantic occurs at most once.
class VertexElements {
public:
    // Returns false and changes nothing if the semantic already exists.
    bool Add(VertexElement element);

    uint32_t GetCount() const { return uint32_t(elements_.size()); }
    const VertexElement &operator[](uint32_t index) const { return elements_[index]; }
    int32_t Find(Semantic semantic) const; // -1 if not found
    uint32_t GetVertexSize() const;
    uint32_t GetHash() const;
    bool operator==(const VertexElements &) const = default;

private:
    std::vector<VertexElement> elements_;
    uint32_t semantics_ = 0; // one bit for each semantic
};

} // namespace kivo::device
