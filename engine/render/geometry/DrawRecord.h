#pragma once

#include "engine/device/DrawParam.h"
#include "engine/render/resource/IVertexSource.h"

namespace kivo::render {

class InstanceInfo;
class VertexFormat;

// The way of every vertex container to the device: Begin, its buffers, then any number of draws. It keeps the device's
// records from draw to draw, so that what is unchanged costs a comparison and nothing is allocated. Hot.
class DrawRecord {
public:
    // False when nothing can be drawn: without a device or a declaration, or instances without indices.
    bool Begin(VertexFormat &format, device::PrimitiveType type, bool indexed, const DrawRequest &request);
    // Ignored for a stream that the format does not use.
    void SetStream(uint32_t stream, const std::shared_ptr<rm::KVResource> &buffer, uint32_t offset = 0);
    void SetIndexBuffer(const std::shared_ptr<rm::KVResource> &buffer);
    // Counts it for the frame; a range without primitives is no draw.
    void Draw(const DrawRange &range, bool clone = false);

    void ReleaseBuffers();

private:
    void UseLayout(const device::StreamAssignment &layout);
    template <class Param>
    void Select(std::shared_ptr<Param> &param);
    void BindInstances(const InstanceInfo &instances);

    const device::StreamAssignment *layout_ = nullptr; // that slots_ is made for
    std::shared_ptr<device::BufferSlots> slots_;
    // Each is made when it is first needed.
    std::shared_ptr<device::DrawVerticeParam> plain_;
    std::shared_ptr<device::DrawIndiceParam> indexed_;
    std::shared_ptr<device::DrawIndiceInstanceParam> instanced_;
    std::shared_ptr<device::DrawParam> current_;        // one of the three
    device::DrawIndiceParam *currentIndexed_ = nullptr; // the same, if it has indices
};

// Makes `range` take `next` in, if both are lists and that one begins where this one ends.
bool JoinRanges(DrawRange &range, const DrawRange &next, device::PrimitiveType type, bool indexed);

} // namespace kivo::render
