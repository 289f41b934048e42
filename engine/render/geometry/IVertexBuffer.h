#pragma once

#include "engine/device/DrawParam.h"
#include "engine/render/geometry/IVertexFormat.h"
#include "engine/render/resource/IVertexSource.h"

namespace kivo::render {

// A mesh: vertex streams and indices that the user has created on the device, with the format to draw them. Draw
// requests name ranges. Main thread.
class IVertexBuffer : public IVertexSource {
public:
    // Deletes it.
    virtual void Release() = 0;

    virtual void SetPrimitiveType(device::PrimitiveType type) = 0; // default: points
    virtual IVertexFormat *GetVertexFormat() const = 0;
    // Releases the streams that the new format does not have. Without a format, nothing is drawn.
    virtual void SetVertexFormat(IVertexFormat *format) = 0;

    // `offset` is the position of the first vertex, in bytes. Returns false and changes nothing if the format has no
    // such stream or element.
    virtual bool SetStream(uint32_t stream, std::shared_ptr<rm::KVResource> buffer, uint32_t offset = 0) = 0;
    virtual bool SetStreamBySemantic(device::Semantic semantic, std::shared_ptr<rm::KVResource> buffer,
                                     uint32_t offset = 0) = 0;
    virtual void SetIndexBuffer(std::shared_ptr<rm::KVResource> buffer) = 0;

protected:
    ~IVertexBuffer() = default;
};

} // namespace kivo::render
