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
// Returns the number of vertices, or indices, for `primitiveCount` primitives.
uint32_t GetPrimitiveVertexCount(PrimitiveType type, uint32_t primitiveCount);

// The vertex buffers of a draw call, one for each stream of the vertex layout.
class BufferSlots : public foundation::Implements<BufferSlots> {
public:
    static constexpr uint32_t kTypeId = 1014;
    static constexpr const char *kTypeName = "BufferSlots";

    struct Slot {
        bool used = false;   // the vertex layout has elements in this stream
        uint32_t offset = 0; // in bytes, to the first vertex
        uint32_t stride = 0;
        std::shared_ptr<rm::KVResource> buffer;
        rm::VertexBufferImpl *impl = nullptr; // set by Prepare, valid for this frame
    };

    explicit BufferSlots(const StreamAssignment &assignment);

    // Returns false if the vertex layout does not use the stream.
    bool SetBuffer(uint32_t stream, std::shared_ptr<rm::KVResource> buffer, uint32_t offset = 0);
    void ClearBuffers();
    const Slot &GetSlot(uint32_t stream) const { return slots_[stream]; }
    uint32_t GetUsedCount() const { return usedCount_; }
    uint32_t GetVertexSize() const { return vertexSize_; }
    // Returns the number of complete vertices after the slot's offset. If `byteSize` is 0, uses the actual size of the
    // buffer.
    uint32_t GetVertexCount(uint32_t stream, uint32_t byteSize = 0) const;

    // Commits the buffers for the frame that is being recorded. Hot path.
    void Prepare();

private:
    uint32_t vertexSize_;
    uint32_t usedCount_ = 0;
    std::array<Slot, kStreamCount> slots_;
};

// Everything that the device needs for one draw call. Can be drawn any number of times. Use it only on the thread that
// draws. The device distinguishes the subclasses by their type ids.
class DrawParam : public foundation::Implements<DrawParam> {
public:
    static constexpr uint32_t kTypeId = 1009;
    static constexpr const char *kTypeName = "DrawParam";

    // Releases the format and the buffers.
    virtual void Reset();
    // Returns an object of the same class. It has its own buffer slots, with the same buffers.
    virtual std::shared_ptr<DrawParam> Clone() const = 0;
    // Looks up the device objects of the buffers for this frame. The device calls it before every draw. Hot path.
    virtual void Prepare() = 0;

    std::shared_ptr<IVertexFormat> format;
    PrimitiveType primitiveType = PrimitiveType::TriangleList;
    uint32_t primitiveCount = 0;
    int32_t baseVertex = 0; // first vertex, or offset that is added to every index
    // Names for the device's warnings.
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
    // Copies share the buffer slots.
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
    // Copies everything except the names. If `other` is a DrawIndiceParam, also copies the indices.
    explicit DrawIndiceParam(const DrawVerticeParam &other);

    void Reset() override;
    std::shared_ptr<DrawParam> Clone() const override;
    void Prepare() override;

    std::shared_ptr<rm::KVResource> indexBuffer;
    rm::IndexBufferImpl *indexImpl = nullptr; // set by Prepare, valid for this frame
    uint32_t minIndex = 0;                    // lowest vertex that the indices use
    uint32_t vertexCount = 0;                 // number of vertices from there on; 0: all in the streams
    uint32_t startIndex = 0;
};

class DrawIndiceInstanceParam : public foundation::Implements<DrawIndiceInstanceParam, DrawIndiceParam> {
public:
    static constexpr uint32_t kTypeId = 1050;
    static constexpr const char *kTypeName = "DrawIndiceInstanceParam";

    explicit DrawIndiceInstanceParam(const DrawIndiceParam &other) { DrawIndiceParam::operator=(other); }
    DrawIndiceInstanceParam(const DrawIndiceInstanceParam &) = default;

    std::shared_ptr<DrawParam> Clone() const override;

    uint32_t instanceCount = 0; // 0: draws nothing
};

} // namespace kivo::device
