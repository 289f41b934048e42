#pragma once

#include "engine/common/SharedString.h"
#include "engine/common/module/IBase.h"
#include "engine/device/StreamAssignment.h"

namespace kivo::rm {
class IndexBufferImpl;
class KVResource;
class VertexBufferImpl;
} // namespace kivo::rm

namespace kivo::device {

class IVertexFormat;

enum class PrimitiveType : uint32_t { PointList, LineList, LineStrip, TriangleList, TriangleStrip, TriangleFan };
// Vertices, or indices, that so many primitives take.
uint32_t GetPrimitiveVertexCount(PrimitiveType type, uint32_t primitiveCount);

// The vertex buffers of a draw, one for each stream that the layout uses.
class BufferSlots : public foundation::Implements<BufferSlots> {
public:
    static constexpr uint32_t kTypeId = 1014;
    static constexpr const char *kTypeName = "BufferSlots";

    struct Slot {
        bool used = false;   // the layout has elements in this stream
        uint32_t offset = 0; // bytes to the first vertex
        uint32_t stride = 0;
        std::shared_ptr<rm::KVResource> buffer;
        rm::VertexBufferImpl *impl = nullptr; // of this frame, once Prepare has run
    };

    explicit BufferSlots(const StreamAssignment &assignment);

    // False when the layout does not use the stream.
    bool SetBuffer(uint32_t stream, std::shared_ptr<rm::KVResource> buffer, uint32_t offset = 0);
    void ClearBuffers();
    const Slot &GetSlot(uint32_t stream) const { return slots_[stream]; }
    uint32_t GetUsedCount() const { return usedCount_; }
    uint32_t GetVertexSize() const { return vertexSize_; }
    // Whole vertices in the buffer behind the slot's offset; for a buffer of `byteSize`, or of its real size when that
    // is 0.
    uint32_t GetVertexCount(uint32_t stream, uint32_t byteSize = 0) const;

    // Commits the buffers for the frame that is being recorded. Hot.
    void Prepare();

private:
    uint32_t vertexSize_;
    uint32_t usedCount_ = 0;
    std::array<Slot, kStreamCount> slots_;
};

// All that the device needs for one draw call. Filled and drawn on the thread that draws; may be drawn again and again.
// The device tells the kinds apart by their type ids.
class DrawParam : public foundation::Implements<DrawParam> {
public:
    static constexpr uint32_t kTypeId = 1009;
    static constexpr const char *kTypeName = "DrawParam";

    // Lets go of the format and the buffers.
    virtual void Reset();
    // Of the same kind, with buffer slots of its own over the same buffers.
    virtual std::shared_ptr<DrawParam> Clone() const = 0;
    // Looks up the device objects of the buffers for this frame; the device calls it before every draw. Hot.
    virtual void Prepare() = 0;

    std::shared_ptr<IVertexFormat> format;
    PrimitiveType primitiveType = PrimitiveType::TriangleList;
    uint32_t primitiveCount = 0;
    int32_t baseVertex = 0; // the first vertex, or what is added to every index
    // Whose draw it is, for the device's warnings.
    common::SharedString modelName = NoName();
    common::SharedString materialName = NoName();

private:
    static const common::SharedString &NoName();
};

class DrawVerticeParam : public foundation::Implements<DrawVerticeParam, DrawParam> {
public:
    static constexpr uint32_t kTypeId = 1010;
    static constexpr const char *kTypeName = "DrawVerticeParam";

    DrawVerticeParam() = default;
    // Over the same buffer slots.
    DrawVerticeParam(const DrawVerticeParam &) = default;
    DrawVerticeParam &operator=(const DrawVerticeParam &) = default;

    void Reset() override;
    std::shared_ptr<DrawParam> Clone() const override;
    void Prepare() override;

    std::shared_ptr<BufferSlots> slots;
};

class DrawIndiceParam : public foundation::Implements<DrawIndiceParam, DrawVerticeParam> {
public:
    static constexpr uint32_t kTypeId = 1012;
    static constexpr const char *kTypeName = "DrawIndiceParam";

    DrawIndiceParam() = default;
    DrawIndiceParam(const DrawIndiceParam &) = default;
    DrawIndiceParam &operator=(const DrawIndiceParam &) = default;
    // The same draw without the names; an indexed one gives its indices too.
    explicit DrawIndiceParam(const DrawVerticeParam &other);

    void Reset() override;
    std::shared_ptr<DrawParam> Clone() const override;
    void Prepare() override;

    std::shared_ptr<rm::KVResource> indexBuffer;
    rm::IndexBufferImpl *indexImpl = nullptr; // of this frame, once Prepare has run
    uint32_t minIndex = 0;                    // the vertices that the indices reach
    uint32_t vertexCount = 0;                 // 0: all in the streams
    uint32_t startIndex = 0;
};

class DrawIndiceInstanceParam : public foundation::Implements<DrawIndiceInstanceParam, DrawIndiceParam> {
public:
    static constexpr uint32_t kTypeId = 1050;
    static constexpr const char *kTypeName = "DrawIndiceInstanceParam";

    explicit DrawIndiceInstanceParam(const DrawIndiceParam &other) { DrawIndiceParam::operator=(other); }
    DrawIndiceInstanceParam(const DrawIndiceInstanceParam &) = default;

    std::shared_ptr<DrawParam> Clone() const override;

    uint32_t instanceCount = 0; // nothing is drawn without instances
};

} // namespace kivo::device
