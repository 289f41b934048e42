#pragma once

#include "engine/device/DrawParam.h"
#include "engine/render/geometry/IVertexFormat.h"
#include "engine/render/resource/IVertexSource.h"

namespace kivo::render {

// Geometry that lives for one frame: particles, sprites, texts. Drawn by the numbers of its records; empty again when
// the next frame begins. Main thread. Adding is hot, and allocates only while the pool grows.
//
//     const int32_t record = pool->AddDraw(4, 2, *format, PrimitiveType::TriangleList);
//     if (record >= 0) Fill(pool->GetVertexPointer(record), pool->GetIndexPointer(record));
class IVertexPoolDynamic : public IVertexSource {
public:
    // Deletes it.
    virtual void Release() = 0;

    // Room for the vertices of a format of one stream, and for the indices if the pool has any. Answers the record, or
    // -1 when that is more than one of the pool's buffers holds.
    virtual int32_t AddDraw(uint32_t vertexCount, uint32_t primitiveCount, IVertexFormat &format,
                            device::PrimitiveType type) = 0;
    // So much more for the last record, which is a list, right behind what it has. False for any other record, and when
    // its buffers are too full.
    virtual bool GrowDraw(int32_t record, uint32_t vertexCount, uint32_t primitiveCount) = 0;
    // Other indices over the vertices of a record; -1 also when there is no such record.
    virtual int32_t AddDrawSharingVertices(int32_t record, uint32_t primitiveCount, device::PrimitiveType type) = 0;

    // To be filled before the frame is drawn; they stay where they are until it ends. Index 0 is the record's first
    // vertex. Null when there is no such record, or the pool has no indices.
    virtual void *GetVertexPointer(int32_t record) = 0;
    virtual uint16_t *GetIndexPointer(int32_t record) = 0;

protected:
    ~IVertexPoolDynamic() = default;
};

} // namespace kivo::render
