#include "engine/render/geometry/StagedBuffer.h"

#include "engine/device/KivoDevice.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"
#include "engine/rm/UpdateCommand.h"

#include <utility>

namespace kivo::render {

rm::ResourceDesc DescribeBuffer(rm::ResourceType type, uint32_t size) {
    if (type == rm::ResourceType::VertexBuffer) return rm::VertexBufferDesc{.size = size};
    return rm::IndexBufferDesc{.size = size};
}

// calloc does not touch the pages until they are written, and returns null if a script asks for too much.
StagedBuffer::StagedBuffer(rm::ResourceType type, uint32_t size)
    : type_(type), data_(static_cast<std::byte *>(std::calloc(std::max(size, 1u), 1))), size_(data_ ? size : 0) {}

bool StagedBuffer::CreateDeviceBuffer() {
    const device::KivoDevice *device = device::KivoDevice::Current();
    if (!buffer_ && device && data_)
        buffer_ = rm::ResourceManager::Instance().CreateResource(
            DescribeBuffer(type_, size_), {.usage = rm::ResourceUsage::Dynamic, .shadows = device->GetShadowCount()});
    return buffer_ != nullptr;
}

// With a render thread or Direct3D, a lock returns a separate copy, and all of it would be uploaded. If the buffer has
// shadow copies that take turns, only an update switches to the next one; a lock would wait for the GPU.
void StagedBuffer::Map() {
    if (mapped_ || !buffer_ || buffer_->GetShadowCount() > 1 || buffer_->GetImpl().IsWriteRecorded()) return;
    const device::KivoDevice *device = device::KivoDevice::Current();
    if (device && device->GetDeviceKind() == device::DeviceKind::Direct3D9) return;
    mapped_ = static_cast<std::byte *>(buffer_->Lock({0, size_}, {.discard = true}));
    isMappingOpen_ = mapped_ != nullptr;
}

void StagedBuffer::Unmap() {
    if (std::exchange(isMappingOpen_, false)) buffer_->Unlock();
}

void StagedBuffer::ReleaseDeviceBuffer() {
    if (mapped_) Reset(); // its contents are lost
    buffer_.reset();
    Invalidate();
}

bool StagedBuffer::Send() {
    if (!buffer_) return false;
    if (mapped_) {
        Unmap();
        sent_ = used_;
        return true;
    }
    // If shadow copies take turns, the next one does not have the data that was uploaded before.
    const uint32_t first = buffer_->GetShadowCount() > 1 ? 0 : sent_;
    const rm::WriteOptions options{.discard = first == 0};
    if (type_ == rm::ResourceType::VertexBuffer)
        buffer_->Update(rm::UpdateVertexBufferCommand::Create(first, used_ - first, GetData() + first), options);
    else
        buffer_->Update(rm::UpdateIndexBufferCommand::Create(first, used_ - first, GetData() + first), options);
    sent_ = used_;
    return true;
}

} // namespace kivo::render
