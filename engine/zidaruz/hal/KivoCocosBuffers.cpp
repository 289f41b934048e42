#include "engine/zidaruz/hal/KivoCocosBuffers.h"

#include "engine/device/KivoDevice.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"

#include <cstring>

namespace kivo::zidaruz {

namespace hal = cocos2d::hal;

namespace {

std::shared_ptr<rm::KVResource> CreateDynamicBuffer(const rm::ResourceDesc &desc) {
    const device::KivoDevice &device = *device::KivoDevice::Current();
    return rm::ResourceManager::Instance().CreateResource(
        desc, {.usage = rm::ResourceUsage::Dynamic,
               .shadows = device.GetShadowCount(),
               .memoryCopy = device.NeedsMemoryCopy(rm::TypeOf(desc)) || !device.GetCaps().mappableBuffers});
}

// Unlike the engine's own layouts, these store colors as R, G, B, A on every device.
device::StreamAssignment MakeColoredLayout(uint32_t positionCount) {
    using device::ComponentType, device::Semantic;
    device::VertexElements elements;
    elements.Add({Semantic::Position, ComponentType::Float, positionCount, false, true});
    elements.Add({Semantic::Color0, ComponentType::UByte, 4, true, false});
    elements.Add({Semantic::TexCoord0, ComponentType::Float, 2, false, true});
    return device::StreamAssignment(elements);
}

const device::StreamAssignment &GetAssignment(hal::VertexLayout layout) {
    static const device::StreamAssignment flat = MakeColoredLayout(2), spatial = MakeColoredLayout(3);
    if (layout == hal::VertexLayout::POSITION3_TEXCOORD) return *device::GetPosTexStreamAssignment();
    return layout == hal::VertexLayout::POSITION2_COLOR_TEXCOORD ? flat : spatial;
}

} // namespace

// --- Buffers

template <class Interface>
KivoCocosBuffer<Interface>::KivoCocosBuffer(const void *initialData, int size) {
    if (size < 0) return;
    if constexpr (std::is_same_v<Interface, hal::VertexBuffer>)
        resource_ = CreateDynamicBuffer(rm::VertexBufferDesc{uint32_t(size), initialData});
    else
        resource_ = CreateDynamicBuffer(rm::IndexBufferDesc{rm::IndexType::Bits16, uint32_t(size), initialData});
}

template <class Interface>
void KivoCocosBuffer<Interface>::release() {
    unlock();
    resource_.reset();
}

template <class Interface>
void *KivoCocosBuffer<Interface>::getNativeHandle() {
    return resource_ ? &resource_->GetImpl() : nullptr;
}

template <class Interface>
bool KivoCocosBuffer<Interface>::update(int offset, int size, const void *data) {
    void *address;
    if (!data || !lock(offset, size, &address)) return false;
    std::memcpy(address, data, size_t(size));
    return unlock();
}

template <class Interface>
bool KivoCocosBuffer<Interface>::lock(int offset, int size, void **out) {
    *out = nullptr;
    if (!resource_ || locked_ || offset < 0 || size <= 0) return false;
    *out = resource_->Lock({uint32_t(offset), uint32_t(size)}, {.history = false, .discard = true});
    return locked_ = *out != nullptr;
}

template <class Interface>
bool KivoCocosBuffer<Interface>::unlock() {
    if (std::exchange(locked_, false)) resource_->Unlock();
    return true;
}

template class KivoCocosBuffer<hal::VertexBuffer>;
template class KivoCocosBuffer<hal::IndexBuffer>;

// --- Slots

KivoCocosBufferSlots::KivoCocosBufferSlots(hal::VertexLayout layout)
    : slots_(std::make_shared<device::BufferSlots>(GetAssignment(layout))),
      vertexFormat_(device::KivoDevice::Current()->CreateVertexFormat(GetAssignment(layout))) {}

bool KivoCocosBufferSlots::setVertexBuffer(int stream, const std::shared_ptr<hal::VertexBuffer> &buffer) {
    if (uint32_t(stream) >= device::kStreamCount) return false;
    return slots_->SetBuffer(uint32_t(stream),
                             buffer ? static_cast<KivoCocosVertexBuffer &>(*buffer).getResource() : nullptr);
}

int KivoCocosBufferSlots::getStreamCount() const { return int(slots_->GetUsedCount()); }

template <class Param>
Param &KivoCocosBufferSlots::reuse(std::shared_ptr<device::DrawParam> &param) const {
    if (param.use_count() != 1) [[unlikely]] {
        auto fresh = std::make_shared<Param>();
        fresh->format = vertexFormat_;
        fresh->slots = slots_;
        param = std::move(fresh);
    }
    return static_cast<Param &>(*param);
}

const std::shared_ptr<device::DrawParam> &KivoCocosBufferSlots::describeDraw(int startVertex) {
    reuse<device::DrawVerticeParam>(plainDraw_).baseVertex = startVertex;
    return plainDraw_;
}

const std::shared_ptr<device::DrawParam> &KivoCocosBufferSlots::describeDraw(const KivoCocosIndexBuffer &indices,
                                                                             int startIndex) {
    auto &param = reuse<device::DrawIndiceParam>(indexedDraw_);
    if (param.indexBuffer != indices.getResource()) param.indexBuffer = indices.getResource();
    param.startIndex = uint32_t(startIndex);
    return indexedDraw_;
}

} // namespace kivo::zidaruz
