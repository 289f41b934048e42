#pragma once

#include "uikit/hal/Buffers.h"

namespace kivo::device {
class BufferSlots;
class DrawParam;
class IVertexFormat;
} // namespace kivo::device
namespace kivo::rm {
class KVResource;
}

namespace kivo::zidaruz {

// A dynamic buffer of the device that implements one of the kit's two buffer interfaces. Invalid if the device refuses
// it.
template <class Interface>
class KivoCocosBuffer final : public Interface {
public:
    KivoCocosBuffer(const void *initialData, int size);
    ~KivoCocosBuffer() override { unlock(); }

    const std::shared_ptr<rm::KVResource> &getResource() const { return resource_; }

    void release() override;
    bool isValid() const override { return resource_ != nullptr; }
    void *getNativeHandle() override;
    bool update(int offset, int size, const void *data) override;
    bool lock(int offset, int size, void **out) override;
    bool unlock() override;

private:
    std::shared_ptr<rm::KVResource> resource_;
    bool locked_ = false;
};

using KivoCocosVertexBuffer = KivoCocosBuffer<cocos2d::hal::VertexBuffer>;
using KivoCocosIndexBuffer = KivoCocosBuffer<cocos2d::hal::IndexBuffer>;

// The device's streams and vertex format for one of the UI's layouts.
class KivoCocosBufferSlots final : public cocos2d::hal::BufferSlots {
public:
    explicit KivoCocosBufferSlots(cocos2d::hal::VertexLayout layout);

    bool setVertexBuffer(int stream, const std::shared_ptr<cocos2d::hal::VertexBuffer> &buffer) override;
    int getStreamCount() const override;

    // Returns the parameters of a draw call, without its primitives. Valid until the next call. Hot path: uses the last
    // object again unless the device still holds it.
    const std::shared_ptr<device::DrawParam> &describeDraw(int startVertex);
    const std::shared_ptr<device::DrawParam> &describeDraw(const KivoCocosIndexBuffer &indices, int startIndex);

private:
    template <class Param>
    Param &reuse(std::shared_ptr<device::DrawParam> &param) const;

    std::shared_ptr<device::BufferSlots> slots_;
    std::shared_ptr<device::IVertexFormat> vertexFormat_; // empty when the device refuses the layout
    std::shared_ptr<device::DrawParam> plainDraw_;
    std::shared_ptr<device::DrawParam> indexedDraw_;
};

} // namespace kivo::zidaruz
