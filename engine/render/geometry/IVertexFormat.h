#pragma once

#include "engine/device/StreamAssignment.h"

#include <span>

namespace kivo::device {
class IVertexFormat;
}

namespace kivo::render {

// How a stream is used, as bits. Only one has a meaning.
inline constexpr uint32_t kDefaultStreamUsage = 5;
inline constexpr uint32_t kLateStream = 8; // in stream 0: a pool's blocks are placed anew in every frame

// What the shaders get for each instance, beside the vertices. Effects and particle systems know the numbers.
enum class InstanceLayout : uint32_t {
    None = 0,
    Transform = 1,   // stream 4: TEXCOORD5 to 7, four floats each
    LightMapped = 2, // stream 4: TEXCOORD3 to 7, four floats each
    Indexed = 3,     // the same, and one fixed-point number as BLENDINDICES
    Particle = 5,    // stream 4: TEXCOORD4 to 6, four floats each; stream 5: four bytes as TEXCOORD7
};
inline constexpr uint32_t kFirstInstanceStream = 4;

// Read while the format is made. Those that differ only in their usages are one format.
struct VertexFormatDesc {
    device::SharedAssignment layout;
    bool indexed = false;                   // its draws have indices
    std::span<const uint32_t> streamUsages; // the default for the streams behind its end
    // For vertices in the caller's memory, which are no longer drawn. Such a format needs no layout; these two words
    // tell it from the others.
    bool userMemory = false;
    std::array<uint32_t, 2> userParams{};
};

// What a vertex is made of. The renderer keeps one object for each format until it ends, so compare their addresses.
class IVertexFormat {
public:
    struct Element {
        uint32_t offset = 0xffff; // bytes, in its stream
        uint32_t size = 0;
    };

    virtual uint32_t GetElementCount() const = 0;
    // The defaults when there is no such element.
    virtual Element GetElement(uint32_t index) const = 0;
    virtual uint32_t GetStreamCount() const = 0;
    virtual uint32_t GetStreamStride(uint32_t stream) const = 0; // bytes; 0: not in use
    virtual uint32_t GetStreamUsage(uint32_t stream) const = 0;
    // Made at the first request, on the main thread. Empty when the device refuses, and for a number that is no layout.
    virtual const std::shared_ptr<device::IVertexFormat> &GetDeclaration(InstanceLayout variant) = 0;

protected:
    ~IVertexFormat() = default;
};

} // namespace kivo::render
