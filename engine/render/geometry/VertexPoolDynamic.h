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
    int32_t AddDrawSharingVertices(int32_t record, uint32_t primitiveCount, device::PrimitiveType type) override;
    void *GetVertexPointer(int32_t record) override;
    uint16_t *GetIndexPointer(int32_t record) override;
    void Draw(const DrawRequest &request) override;

    // No records; the buffers stay for the next frame.
    void Reset();
    void CommitAllBuffers();
    void ReleaseDeviceBuffers();

    const std::string &GetName() const { return name_; }
    uint64_t GetVertexMemorySize() const { return vertices_.buffers.size() * uint64_t(vertices_.bufferSize); }

private:
    struct Place {
        uint32_t buffer = 0;
        uint32_t offset = 0; // bytes
    };
    // Buffers of one size that are filled one after the other.
    struct Chain {
        // False when the heap has no more.
        bool Take(uint32_t bytes, Place &out);
        std::byte *GetData(Place place) const { return buffers[place.buffer]->GetData() + place.offset; }

        const rm::ResourceType type;
        const uint32_t bufferSize; // bytes
        std::vector<std::unique_ptr<StagedBuffer>> buffers;
        uint32_t current = 0;
    };
    struct Record {
        VertexFormat *format;
        Place vertices;
        Place indices;
        uint32_t vertexCount;
        uint32_t primitiveCount;
        device::PrimitiveType type;
    };

    bool HasIndices() const { return indices_.bufferSize != 0; }
    bool Has(int32_t record) const { return uint32_t(record) < records_.size(); }
    uint64_t GetIndexBytes(const Record &record) const;
    int32_t Append(Record &record);

    Chain vertices_;
    Chain indices_;
    std::vector<Record> records_;
    size_t committedRecords_ = 0;
    DrawRecord record_;
    const std::string name_;
};

} // namespace kivo::render
