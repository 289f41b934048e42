#pragma once

#include "engine/device/DrawParam.h"
#include "engine/render/resource/IVertexSource.h"

namespace kivo::render {

class InstanceInfo;
class VertexFormat;

// Sends the draws of a vertex container to the device. Call Begin, set the buffers, then call Draw any number of times.
// The device's draw parameters are kept between draws, so that unchanged values cost only a comparison and nothing is
// allocated. Hot path.
class DrawRecord {
public:
    // Returns false if nothing can be drawn: without a device or a vertex declaration, and for instances without
    // indices.
    bool Begin(VertexFormat &format, device::PrimitiveType type, bool indexed, const DrawRequest &request);
    // Ignored for a stream that the format does not use.
    void SetStream(uint32_t stream, const std::shared_ptr<rm::KVResource> &buffer, uint32_t offset = 0);
    void SetIndexBuffer(const std::shared_ptr<rm::KVResource> &buffer);
    // Also updates the frame's counters. Ignores a range without primitives.
    void Draw(const DrawRange &range, bool clone = false);

    void ReleaseBuffers();

private:
    void UseLayout(const device::StreamAssignment &layout);
    template <class Param>
    void Select(std::shared_ptr<Param> &param);
    void BindInstances(const InstanceInfo &instances);

    const device::StreamAssignment *layout_ = nullptr; // the layout that slots_ was made for
    std::shared_ptr<device::BufferSlots> slots_;
    // Created on first use.
    std::shared_ptr<device::DrawVerticeParam> plain_;
    std::shared_ptr<device::DrawIndiceParam> indexed_;
    std::shared_ptr<device::DrawIndiceInstanceParam> instanced_;
    std::shared_ptr<device::DrawParam> current_;        // one of the three
    device::DrawIndiceParam *currentIndexed_ = nullptr; // the same object, if it has indices
};

// Appends `next` to `range` and returns true, if both are lists and `next` begins where `range` ends.
bool JoinRanges(DrawRange &range, const DrawRange &next, device::PrimitiveType type, bool indexed);

} // namespace kivo::render
