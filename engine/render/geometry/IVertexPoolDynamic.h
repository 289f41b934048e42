#pragma once

#include "engine/device/DrawParam.h"
#include "engine/render/geometry/IVertexFormat.h"
#include "engine/render/resource/IVertexSource.h"

namespace kivo::render {

// Geometry for a single frame: particles, sprites, texts. Draw requests name the numbers of its records. The pool is
// empty again when the next frame begins. Main thread. Adding is a hot path, and allocates memory only while the pool
// grows.
//
//     const int32_t record = pool->AddDraw(4, 2, *format, PrimitiveType::TriangleList);
//     if (record >= 0) Fill(pool->GetVertexPointer(record), pool->GetIndexPointer(record));
class IVertexPoolDynamic : public IVertexSource {
public:
    // Deletes it.
    virtual void Release() = 0;

    // Allocates vertices, and indices if the pool has any. The format must have a single stream. Returns the number of
    // the record, or -1 if it does not fit into one of the pool's buffers.
    virtual int32_t AddDraw(uint32_t vertexCount, uint32_t primitiveCount, IVertexFormat &format,
                            device::PrimitiveType type) = 0;
    // Extends the last record, which must be a list, by more vertices and primitives. Returns false for any other
    // record, and if there is not enough space behind it.
    virtual bool ExtendDraw(int32_t record, uint32_t vertexCount, uint32_t primitiveCount) = 0;
    // Adds a record that draws the vertices of another record with its own indices. Returns -1 as AddDraw does, and if
    // there is no such record.
    virtual int32_t AddDrawSharingVertices(int32_t record, uint32_t primitiveCount, device::PrimitiveType type) = 0;

    // The memory of a record, to be filled before the frame is drawn. It does not move until the frame ends. Index 0 is
    // the record's first vertex. Null if there is no such record, if the pool has no indices, or if the memory already
    // belongs to the device again.
    virtual void *GetVertexPointer(int32_t record) = 0;
    virtual uint16_t *GetIndexPointer(int32_t record) = 0;

protected:
    ~IVertexPoolDynamic() = default;
};

} // namespace kivo::render
