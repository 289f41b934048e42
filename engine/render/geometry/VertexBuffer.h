#pragma once

#include "engine/render/geometry/DrawRecord.h"
#include "engine/render/geometry/IVertexBuffer.h"

#include <string>

#include <optional>

namespace kivo::render {

class VertexBuffer final : public IVertexBuffer {
public:
    VertexBuffer(VertexFormat *format, std::string_view name);

    void Release() override;
    void SetPrimitiveType(device::PrimitiveType type) override;
    IVertexFormat *GetVertexFormat() const override;
    void SetVertexFormat(IVertexFormat *format) override;
    bool SetStream(uint32_t stream, std::shared_ptr<rm::KVResource> buffer, uint32_t offset) override;
    bool SetStreamBySemantic(device::Semantic semantic, std::shared_ptr<rm::KVResource> buffer,
                             uint32_t offset) override;
    void SetIndexBuffer(std::shared_ptr<rm::KVResource> buffer) override;
    // Draws adjacent ranges of a list with one call.
    void Draw(const DrawRequest &request) override;

    const std::string &GetName() const { return name_; }
    uint32_t GetLastDrawnFrame() const { return lastDrawnFrame_; } // VertexBufferMgr::GetFrame
    const rm::KVResource *GetStreamResource(uint32_t stream) const {
        return stream < streams_.size() ? streams_[stream].buffer.get() : nullptr;
    }
    const rm::KVResource *GetIndexResource() const { return indexBuffer_.get(); }
    // Releases all buffers and the format. Called before the device is destroyed.
    void ReleaseDeviceBuffers();

private:
    struct Stream {
        std::shared_ptr<rm::KVResource> buffer;
        uint32_t offset = 0;
    };

    VertexFormat *format_;
    device::PrimitiveType type_ = device::PrimitiveType::PointList;
    uint32_t lastDrawnFrame_ = 0;
    std::optional<int32_t> boundBase_; // base vertex of the last draw, if a clone may follow it
    std::vector<Stream> streams_;
    std::shared_ptr<rm::KVResource> indexBuffer_;
    DrawRecord record_;
    const std::string name_;
};

} // namespace kivo::render
