#pragma once

#include "engine/kvimage/PixelFormat.h"

#include <cstdint>
#include <memory>
#include <variant>

namespace kivo::image {
class Pyramid;
}

namespace kivo::rm {

// These values are used by scripts.
enum class ResourceType : int32_t { None, VertexBuffer, IndexBuffer, Texture, RenderSurface };
inline constexpr int kResourceTypeCount = 5;

// How the contents will be used. Only a hint for the back end.
enum class ResourceUsage : int32_t { Default, Static, StaticRead, Dynamic, DynamicRead, Stream, StreamRead };

// These values appear in log messages.
enum class ResourceState : uint32_t {
    Unknown,      // not initialized, or initialization failed
    Initializing, // DoInitialize is running
    Ready,
    Updating,    // locked for writing, or a command is running
    ReadingBack, // a callback is reading the contents
    Committed,   // used by a draw of an unfinished frame
    Released,    // the device object was released
};

enum class IndexType : int32_t { Bits16 = 1, Bits32 = 2 };

enum class TextureType : int32_t {
    Plain, // 2D
    Cube,
    Volume,
    Array,   // array of 2D images
    Dynamic, // shows the frames of a dyntex::IDynamicTexture
};

// Properties of a new resource. Only read while the resource is created. Sizes are in bytes or texels.
struct VertexBufferDesc {
    uint32_t size = 0;
    const void *data = nullptr; // `size` bytes, or null
};
struct IndexBufferDesc {
    IndexType type = IndexType::Bits16;
    uint32_t size = 0;
    const void *data = nullptr;
};
struct TextureDesc {
    TextureType type = TextureType::Plain;
    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t depth = 1;
    bool mipmaps = false; // whether to create all mip levels
    image::PixelFormat format;
    bool renderable = false;
    std::shared_ptr<image::Pyramid> levels; // if set, all other members are ignored
};
struct RenderSurfaceDesc {
    uint32_t width = 0;
    uint32_t height = 0;
    image::PixelFormat format;
    uint32_t samples = 1; // less than 2: no multisampling
};
// The types in ResourceDesc have the same order as in ResourceType, without None.
using ResourceDesc = std::variant<VertexBufferDesc, IndexBufferDesc, TextureDesc, RenderSurfaceDesc>;
inline ResourceType TypeOf(const ResourceDesc &desc) { return ResourceType(desc.index() + 1); }

struct LockRange {
    uint32_t offset = 0; // in bytes
    uint32_t size = 0;
};

// A write to part of a buffer.
struct BufferRange {
    uint32_t offset = 0; // in bytes
    uint32_t size = 0;
    const void *data = nullptr; // null: skip this range
};

// How a write affects the copies of a resource and their contents.
struct WriteOptions {
    bool history = false; // the other copies also receive this write
    bool discard = false; // the old contents of the whole resource may be lost
};

} // namespace kivo::rm
