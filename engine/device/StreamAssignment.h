#pragma once

#include "engine/device/VertexElements.h"

#include <array>
#include <memory>

namespace kivo::device {

inline constexpr uint32_t kStreamCount = 8;

// Assigns each element of a vertex to a stream and an offset. The device creates vertex formats from it.
class StreamAssignment {
public:
    struct Assign {
        uint16_t stream = 0;
        uint16_t offset = 0; // in bytes
        bool operator==(const Assign &) const = default;
    };
    struct Stream {
        uint32_t stride = 0;                  // bytes per vertex; 0: not in use
        bool instanceData = false;            // one entry per instance instead of per vertex; set by SetInstanceData
        std::vector<uint32_t> elementIndices; // sorted by offset
    };

    // Puts all elements in stream 0, one after another.
    explicit StreamAssignment(const VertexElements &elements);

    // Moves an element to the end of another stream, and closes the gap that it leaves. Returns false if the element or
    // the stream does not exist.
    bool SetStream(uint32_t element, uint32_t stream);
    // Moves several consecutive elements. Returns how many of them are now in the target stream.
    uint32_t MoveElements(uint32_t first, uint32_t count, uint32_t stream);
    void SetInstanceData(uint32_t stream, bool on) { streams_[stream].instanceData = on; }

    const VertexElements &GetElements() const { return elements_; }
    const Assign &GetAssign(uint32_t element) const { return assigns_[element]; }
    const Stream &GetStream(uint32_t stream) const { return streams_[stream]; }
    uint32_t GetUsedStreamCount() const;
    uint32_t GetVertexSize() const { return vertexSize_; }
    // Hash of the elements and their positions. Used to match vertex formats with shaders.
    uint32_t GetLayoutHash() const { return layoutHash_; }
    // Compares the elements and their positions, but not instanceData.
    bool operator==(const StreamAssignment &other) const {
        return elements_ == other.elements_ && assigns_ == other.assigns_;
    }

private:
    void Append(uint32_t element, uint32_t stream);
    void Remove(uint32_t element);
    void UpdateHash();

    VertexElements elements_;
    std::vector<Assign> assigns_;
    std::array<Stream, kStreamCount> streams_;
    uint32_t vertexSize_;
    uint32_t layoutHash_ = 0;
};

// Vertex layouts that are used throughout the engine. Colors are normalized bytes, everything else is floats. Pos has 3
// floats, Pos2 and Pos4 have 2 and 4, and PosTransformed is a position on the screen. Tex2 means two sets of texture
// coordinates.
using SharedAssignment = std::shared_ptr<const StreamAssignment>;
SharedAssignment GetPos2ColorTexStreamAssignment();
SharedAssignment GetPos2TexStreamAssignment();
SharedAssignment GetPosStreamAssignment();
SharedAssignment GetPosColorStreamAssignment();
SharedAssignment GetPosColorTexStreamAssignment();
SharedAssignment GetPosNormalStreamAssignment();
SharedAssignment GetPosNormalColorStreamAssignment();
SharedAssignment GetPosNormalColorTexStreamAssignment();
SharedAssignment GetPosNormalTexStreamAssignment();
SharedAssignment GetPosTangentBinormalNormalTexStreamAssignment();
SharedAssignment GetPosTexStreamAssignment();
SharedAssignment GetPosTex2StreamAssignment();
SharedAssignment GetPos4StreamAssignment();
SharedAssignment GetPos4ColorStreamAssignment();
SharedAssignment GetPosTransformedColorTexStreamAssignment();
SharedAssignment GetPosTransformedTexStreamAssignment();
// These have each element in its own stream.
SharedAssignment GetPosNormalSplitStreamAssignment();
SharedAssignment GetPosNormalColorSplitStreamAssignment();
SharedAssignment GetPosNormalColorTexSplitStreamAssignment();
SharedAssignment GetPosNormalTexSplitStreamAssignment();

} // namespace kivo::device
