/*
 * Provides the buffers, textures, surfaces and targets that RecordingDevice creates. Buffers hold
 * real bytes, and both ways to write to them, Update and a lock, pass through one private method
 * that checks the range and notes the write. Textures note their writes as text. Surfaces and
 * targets keep only descriptions and pointers.
 */
#pragma once

#include "engine/rm/BufferImpl.h"
#include "engine/rm/RenderSurfaceImpl.h"
#include "engine/rm/TextureImpl.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

// Resources of the recording device. They keep their contents in main memory, where tests can check them.

namespace kivo::tests {

// Set to false in tests that count allocations.
inline bool recordsBufferWrites = true;

// `Base` is rm::VertexBufferImpl or rm::IndexBufferImpl.
template <class Base, class Desc>
class RecordingBufferOf : public Base {
public:
    // Its length is the size of the buffer and the limit for writes. It is 0 before the
    // initialization and after the release.
    std::vector<uint8_t> bytes;
    // Offset and size of each write, with "lock " in front if it came through a lock. Refused
    // writes are listed too: 8 bytes at 12 in a buffer of 16 give "12+8 refused".
    std::vector<std::string> writes; // "16+4", "lock 0+16 discard"

    uint32_t GetSize() const override { return uint32_t(bytes.size()); }
    void Update(uint32_t offset, uint32_t size, const void *data, bool discard) override {
        // Nothing is copied if the range does not fit.
        if (void *place = Write("", {offset, size}, discard)) std::memcpy(place, data, size);
    }

protected:
    bool DoInitialize(rm::ResourceUsage, const Desc &desc) override {
        bytes.resize(desc.size);
        // Without initial data the buffer is filled with zeros, as resize has left it.
        if (desc.data) std::copy_n(static_cast<const uint8_t *>(desc.data), desc.size, bytes.begin());
        return true;
    }
    void DoRelease() override { bytes.clear(); }
    // The caller writes straight into `bytes`, so the pointer is valid only until the buffer is
    // released, and the text tells the range but not the contents.
    void *DoLockWrite(rm::LockRange range, bool discard) override { return Write("lock ", range, discard); }

private:
    void *Write(const char *kind, rm::LockRange range, bool discard) {
        // Adds in 64 bits, since a sum of 32 bits could wrap: 0xfffffff0 + 0x20 would become 0x10
        // and seem to fit.
        const bool fits = uint64_t(range.offset) + range.size <= bytes.size();
        // Building the text allocates memory, which is why it can be turned off. The range is
        // checked either way.
        if (recordsBufferWrites)
            writes.push_back(kind + std::to_string(range.offset) + "+" + std::to_string(range.size) +
                             (discard ? " discard" : "") + (fits ? "" : " refused"));
        return fits ? bytes.data() + range.offset : nullptr;
    }
};

using RecordingVertexBuffer = RecordingBufferOf<rm::VertexBufferImpl, rm::VertexBufferDesc>;

class RecordingIndexBuffer final : public RecordingBufferOf<rm::IndexBufferImpl, rm::IndexBufferDesc> {
public:
    rm::IndexType GetIndexType() const override { return type_; }

protected:
    bool DoInitialize(rm::ResourceUsage usage, const rm::IndexBufferDesc &desc) override {
        // Needed here because the base class does not know about index types.
        type_ = desc.type;
        return RecordingBufferOf::DoInitialize(usage, desc);
    }

private:
    rm::IndexType type_ = rm::IndexType::Bits16;
};

class RecordingTexture final : public rm::TextureImpl {
public:
    std::vector<std::string> writes;          // "2D level 0 at 1,2: 4x4", "cube level 1 at 0,0,5: 2x2"
    std::vector<uint8_t> lastBytes;           // the image that was written last, without padding between its rows
    const RecordingTexture *viewed = nullptr; // the texture whose largest level this one is a view of

    void InitTopLevelView(const RecordingTexture &texture) {
        // Does not keep the other texture alive, so it has to outlive the use of this pointer.
        viewed = &texture;
        SetTopLevelShape(texture);
    }

protected:
    // Takes the size from the base class and not from the description, so it has to be set there
    // before. A width or height of 0 fails.
    bool DoInitialize(rm::ResourceUsage, const rm::TextureDesc &) override { return GetWidth() && GetHeight(); }
    bool InitFromDynamicTexture(const std::shared_ptr<dyntex::IDynamicTexture> &texture) override;
    void DoRelease() override {}
    void Update2D(uint32_t level, uint32_t x, uint32_t y, const image::SurfaceData &data, bool discard) override;
    void Update3D(uint32_t level, uint32_t x, uint32_t y, uint32_t z, const image::VolumeData &data,
                  bool discard) override;
    void UpdateCube(uint32_t level, uint32_t x, uint32_t y, uint32_t face, const image::SurfaceData &data,
                    bool discard) override;
    void UpdateArray(uint32_t level, uint32_t x, uint32_t y, uint32_t index, const image::SurfaceData &data,
                     bool discard) override;
};

class RecordingSurface final : public rm::RenderSurfaceImpl {
public:
    RecordingSurface() = default;
    // Creates a view of a texture's level.
    RecordingSurface(const rm::TextureImpl &texture, uint32_t level) {
        // Copies what it needs and keeps no link to the texture.
        desc_ = {texture.GetLevelWidth(level), texture.GetLevelHeight(level), texture.GetPixelFormat()};
    }

    // Changed only by tests.
    bool systemProvided = false;

    bool IsSystemProvided() const override { return systemProvided; }

protected:
    bool DoInitialize(rm::ResourceUsage, const rm::RenderSurfaceDesc &) override { return true; }
    void DoRelease() override {}
};

class RecordingTarget final : public rm::RenderTargetImpl {
public:
    // None of these surfaces is owned by the target.
    std::vector<rm::RenderSurfaceImpl *> colors;
    rm::RenderSurfaceImpl *depth = nullptr;
    rm::RenderSurfaceImpl *stencil = nullptr;

    bool Initialize(std::span<rm::RenderSurfaceImpl *const> colorSurfaces, rm::RenderSurfaceImpl *depthSurface,
                    rm::RenderSurfaceImpl *stencilSurface) override {
        // The span belongs to the caller, so the pointers are copied.
        colors.assign(colorSurfaces.begin(), colorSurfaces.end());
        depth = depthSurface;
        stencil = stencilSurface;
        // A target needs at least one surface, but a depth or stencil surface alone is enough.
        return !colors.empty() || depth || stencil;
    }
};

} // namespace kivo::tests
