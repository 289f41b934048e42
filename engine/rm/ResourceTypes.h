#pragma once

#include "engine/kvimage/PixelFormat.h"

#include <cstdint>
#include <memory>
#include <variant>

namespace kivo::image {
class Pyramid;
}

namespace kivo::rm {

// Scripts know these numbers.
enum class ResourceType : int32_t { None, VertexBuffer, IndexBuffer, Texture, RenderSurface };
inline constexpr int kResourceTypeCount = 5;

// How the contents will be used: a hint that the back end may follow.
enum class ResourceUsage : int32_t { Default, Static, StaticRead, Dynamic, DynamicRead, Stream, StreamRead };

// The numbers appear in messages.
enum class ResourceState : uint32_t {
    Unknown,      // not initialised, or it failed
    Initializing, // DoInitialize is running
    Ready,
    Updating,    // locked for writing, or a command is running
    ReadingBack, // a reader is running
    Committed,   // used by a draw of a frame that is not yet done
    Released,    // the device object is gone
};

enum class IndexType : int32_t { Bits16 = 1, Bits32 = 2 };

enum class TextureType : int32_t {
    Plain, // 2D
    Cube,
    Volume,
    Array,   // of 2D pictures
    Dynamic, // fed by a dyntex::IDynamicTexture
};

// What a resource is made from; read during the creation only. Sizes in bytes or texels.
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
    bool mipmaps = false; // a full chain of levels
    image::PixelFormat format;
    bool renderable = false;
    std::shared_ptr<image::Pyramid> levels; // when given, everything else comes from it
};
struct RenderSurfaceDesc {
    uint32_t width = 0;
    uint32_t height = 0;
    image::PixelFormat format;
    uint32_t samples = 1; // below 2: no multisampling
};
// The alternatives stand in the order of ResourceType, after None.
using ResourceDesc = std::variant<VertexBufferDesc, IndexBufferDesc, TextureDesc, RenderSurfaceDesc>;
inline ResourceType TypeOf(const ResourceDesc &desc) { return ResourceType(desc.index() + 1); }

struct LockRange {
    uint32_t offset = 0; // bytes
    uint32_t size = 0;
};

// One write into a buffer.
struct BufferRange {
    uint32_t offset = 0; // bytes
    uint32_t size = 0;
    const void *data = nullptr; // null: the range is skipped
};

// How a write treats the copies of a resource and what they held.
struct WriteOptions {
    bool history = false; // the other copies receive this write too
    bool discard = false; // the old contents of the whole resource may go
};

} // namespace kivo::rm
