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
    uint32_t firstVertex = 0; // with indices: the lowest that they reach
    uint32_t primitiveCount = 0;
    uint32_t vertexCount = 0; // that the indices reach; 0: all
    uint32_t startIndex = 0;
    int32_t baseVertex = 0; // added to every index

    bool operator==(const DrawRange &) const = default;
};

// Which of its primitives a source shall draw, with the pipeline and the states that the device has.
struct DrawRequest {
    std::span<const DrawRange> ranges; // of a vertex buffer
    std::span<const int32_t> indices;  // blocks of a pool, records of a dynamic pool
    IInstanceInfo *instances = nullptr;
    bool clone = false; // the device's last draw was this source's, with this pass: its streams may still serve
    // For the device's warnings; may be null.
    const common::SharedString *modelName = nullptr;
    const common::SharedString *materialName = nullptr;
};

// What a render context takes its vertices from: a vertex buffer, a pool or a dynamic pool.
class IVertexSource {
public:
    // Hot.
    virtual void Draw(const DrawRequest &request) = 0;

protected:
    ~IVertexSource() = default;
};

} // namespace kivo::render
