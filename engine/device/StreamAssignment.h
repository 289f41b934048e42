#pragma once

#include "engine/device/VertexElements.h"

#include <array>
#include <memory>

namespace kivo::device {

inline constexpr uint32_t kStreamCount = 8;

// Where each element of a vertex lies: its stream and its offset there. The device makes vertex formats from it.
class StreamAssignment {
public:
    struct Assign {
        uint16_t stream = 0;
        uint16_t offset = 0; // bytes
        bool operator==(const Assign &) const = default;
    };
    struct Stream {
        uint32_t stride = 0;                  // bytes a vertex; 0: not in use
        bool instanceData = false;            // one entry an instance, not a vertex; for the user to set
        std::vector<uint32_t> elementIndices; // in the order of their offsets
    };

    // Everything in stream 0, one after the other.
    explicit StreamAssignment(const VertexElements &elements);

    // Moves an element to the end of another stream; what lay behind it moves up. False when there is no such element
    // or stream.
    bool SetStream(uint32_t element, uint32_t stream);
    // The same for neighbours; answers how many elements lie in the target stream now.
    uint32_t MoveElements(uint32_t first, uint32_t count, uint32_t stream);
    void SetInstanceData(uint32_t stream, bool on) { streams_[stream].instanceData = on; }

    const VertexElements &GetElements() const { return elements_; }
    const Assign &GetAssign(uint32_t element) const { return assigns_[element]; }
    const Stream &GetStream(uint32_t stream) const { return streams_[stream]; }
    uint32_t GetUsedStreamCount() const;
    uint32_t GetVertexSize() const { return vertexSize_; }
    // Of the elements and their places; vertex formats and shaders are matched by it.
    uint32_t GetLayoutHash() const { return layoutHash_; }
    // The same elements at the same places.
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

// The layouts that the engine shares. Colours are normalised bytes, everything else floats.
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
// Each element in a stream of its own.
SharedAssignment GetPosNormalSplitStreamAssignment();
SharedAssignment GetPosNormalColorSplitStreamAssignment();
SharedAssignment GetPosNormalColorTexSplitStreamAssignment();
SharedAssignment GetPosNormalTexSplitStreamAssignment();

} // namespace kivo::device
