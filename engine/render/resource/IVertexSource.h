#pragma once

#include <cstdint>
#include <span>

namespace kivo::common {
class SharedString;
}

namespace kivo::render {

class IInstanceInfo;

// Some of the primitives of a vertex buffer.
struct DrawRange {
    uint32_t firstVertex = 0; // with indices: the lowest vertex that they use
    uint32_t primitiveCount = 0;
    uint32_t vertexCount = 0; // vertices that the indices use; 0: all
    uint32_t startIndex = 0;
    int32_t baseVertex = 0; // added to every index

    bool operator==(const DrawRange &) const = default;
};

// Which primitives a source draws, with the pipeline and states that are set on the device.
struct DrawRequest {
    std::span<const DrawRange> ranges; // of a vertex buffer
    std::span<const int32_t> indices;  // blocks of a pool, records of a dynamic pool
    IInstanceInfo *instances = nullptr;
    bool clone = false; // the device's last draw was by this source in this pass, so its streams may still be bound
    // For the device's warnings. May be null.
    const common::SharedString *modelName = nullptr;
    const common::SharedString *materialName = nullptr;
};

// What a render context takes its vertices from: a vertex buffer, a pool or a dynamic pool.
class IVertexSource {
public:
    // Hot path.
    virtual void Draw(const DrawRequest &request) = 0;

protected:
    ~IVertexSource() = default;
};

} // namespace kivo::render
