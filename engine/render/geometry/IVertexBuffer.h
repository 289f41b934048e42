#pragma once

#include "engine/device/DrawParam.h"
#include "engine/render/geometry/IVertexFormat.h"
#include "engine/render/resource/IVertexSource.h"

namespace kivo::render {

// Vertex streams and indices that its user has made on the device, tied to a format so that they can be drawn: a
// mesh. Drawn by ranges. Main thread.
class IVertexBuffer : public IVertexSource {
public:
    // Deletes it.
    virtual void Release() = 0;

    virtual void SetPrimitiveType(device::PrimitiveType type) = 0; // points at first
    virtual IVertexFormat *GetVertexFormat() const = 0;
    // Lets go of the streams that the new format lacks. Without a format nothing is drawn.
    virtual void SetVertexFormat(IVertexFormat *format) = 0;

    // `offset`: bytes to the first vertex. False, and unchanged, when the format has no such stream or element.
    virtual bool SetStream(uint32_t stream, std::shared_ptr<rm::KVResource> buffer, uint32_t offset = 0) = 0;
    virtual bool SetStreamBySemantic(device::Semantic semantic, std::shared_ptr<rm::KVResource> buffer,
                                     uint32_t offset = 0) = 0;
    virtual void SetIndexBuffer(std::shared_ptr<rm::KVResource> buffer) = 0;

protected:
    ~IVertexBuffer() = default;
};

} // namespace kivo::render
