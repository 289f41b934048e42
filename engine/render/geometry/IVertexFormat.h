#pragma once

#include "engine/device/StreamAssignment.h"

#include <span>

namespace kivo::device {
class IVertexFormat;
}

namespace kivo::render {

// Flags for the usage of a stream. Only kLateStream has an effect.
inline constexpr uint32_t kDefaultStreamUsage = 5;
// If stream 0 has this flag, a pool frees the space of its vertices at the start of each frame. Place them again after
// that.
inline constexpr uint32_t kLateStream = 8;

// The data that shaders get for each instance, besides the vertices. Effects and particle systems use these values.
enum class InstanceLayout : uint32_t {
    None = 0,
    Transform = 1,   // stream 4: TEXCOORD5 to 7, four floats each
    LightMapped = 2, // stream 4: TEXCOORD3 to 7, four floats each
    Indexed = 3,     // as LightMapped, and one fixed-point number as BLENDINDICES
    Particle = 5,    // stream 4: TEXCOORD4 to 6, four floats each; stream 5: four bytes as TEXCOORD7
};
inline constexpr uint32_t kFirstInstanceStream = 4;

// Only read while a format is created. Descriptions that differ only in `streamUsages` share one format.
struct VertexFormatDesc {
    device::SharedAssignment layout;
    bool indexed = false;                   // draws use an index buffer
    std::span<const uint32_t> streamUsages; // missing ones are kDefaultStreamUsage
    // For vertices in the caller's memory, which are no longer drawn. Such a format needs no layout; `userParams`
    // distinguishes it from others of its kind.
    bool userMemory = false;
    std::array<uint32_t, 2> userParams{};
};

// Describes the vertices of a mesh. The renderer keeps one object for each format until it shuts down, so formats can
// be compared by address.
class IVertexFormat {
public:
    struct Element {
        uint32_t offset = 0xffff; // bytes, in its stream
        uint32_t size = 0;
    };

    virtual uint32_t GetElementCount() const = 0;
    // Returns a default Element if there is no such element.
    virtual Element GetElement(uint32_t index) const = 0;
    virtual uint32_t GetStreamCount() const = 0;
    virtual uint32_t GetStreamStride(uint32_t stream) const = 0; // bytes; 0 if it is unused
    virtual uint32_t GetStreamUsage(uint32_t stream) const = 0;
    // Created on first use, on the main thread. Empty if the device refuses, or if `variant` is not a layout.
    virtual const std::shared_ptr<device::IVertexFormat> &GetDeclaration(InstanceLayout variant) = 0;

protected:
    ~IVertexFormat() = default;
};

} // namespace kivo::render
