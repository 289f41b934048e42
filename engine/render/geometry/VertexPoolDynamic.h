#pragma once

#include "engine/render/geometry/DrawRecord.h"
#include "engine/render/geometry/IVertexPoolDynamic.h"
#include "engine/render/geometry/StagedBuffer.h"

#include <string>

namespace kivo::render {

class VertexPoolDynamic final : public IVertexPoolDynamic {
public:
    VertexPoolDynamic(uint32_t vertexBytes, uint32_t indexCount, std::string_view name);

    void Release() override;
    int32_t AddDraw(uint32_t vertexCount, uint32_t primitiveCount, IVertexFormat &format,
                    device::PrimitiveType type) override;
    bool ExtendDraw(int32_t record, uint32_t vertexCount, uint32_t primitiveCount) override;
    int32_t AddDrawSharingVertices(int32_t record, uint32_t primitiveCount, device::PrimitiveType type) override;
    void *GetVertexPointer(int32_t record) override;
    uint16_t *GetIndexPointer(int32_t record) override;
    void Draw(const DrawRequest &request) override;

    // Removes all records. The buffers are reused in the next frame.
    void Reset();
    void CommitAllBuffers();
    void ReleaseDeviceBuffers();

    const std::string &GetName() const { return name_; }
    uint64_t GetVertexMemorySize() const { return vertices_.buffers.size() * uint64_t(vertices_.bufferSize); }

private:
    // Buffers of one size that are filled one after the other.
    struct Chain {
        // Null if `bytes` is larger than a buffer, or if memory runs out.
        std::byte *Take(uint64_t bytes);
        bool OpenNext();
        // Call after the upload. A mapped buffer takes no more data after that.
        void Close();
        // Marks the part of the open buffer that has been taken as used.
        void MarkUsed();

        const rm::ResourceType type;
        const uint32_t bufferSize; // bytes
        std::vector<std::unique_ptr<StagedBuffer>> buffers;
        size_t opened = 0;         // buffers used in this frame
        std::byte *next = nullptr; // free space in the last opened buffer
        std::byte *end = nullptr;
        // Whether new buffers are mapped. Only until the frame's commit, because later data is uploaded in small parts.
        bool maps = false;
    };
    struct Vertices {
        std::byte *data;
        VertexFormat *format;
        uint32_t count;
        uint32_t buffer;
    };
    struct Record {
        Vertices vertices;
        std::byte *indices;
        uint32_t primitiveCount;
        uint32_t indexBuffer : 24; // bit fields, because a frame writes a great many records
        device::PrimitiveType type : 8;
    };

    bool HasIndices() const { return indices_.bufferSize != 0; }
    bool Has(int32_t record) const { return uint32_t(record) < recordCount_; }
    bool MayWrite(int32_t record) const;
    uint64_t GetIndexBytes(device::PrimitiveType type, uint32_t primitiveCount) const;
    int32_t Append(Vertices vertices, uint32_t primitiveCount, device::PrimitiveType type);

    Chain vertices_;
    Chain indices_;
    std::vector<Record> records_; // the first recordCount_ are in use
    uint32_t recordCount_ = 0;
    uint32_t committedRecords_ = 0;
    DrawRecord record_;
    const std::string name_;
};

} // namespace kivo::render
