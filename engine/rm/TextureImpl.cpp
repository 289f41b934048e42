/*
 * Keeps the shape of a texture and checks updates before the back end sees them. SetShape is the
 * one place that fills the shape members, whether they come from a description, an image pyramid,
 * another texture or a dynamic texture. The level functions derive sizes from these members, and
 * GetSize and Update build on them. Update passes a valid request to the virtual function for its
 * texture type, and logs an error for any other.
 */
#include "engine/rm/TextureImpl.h"

#include "engine/kvdyntex/IDynamicTexture.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/VolumeData.h"
#include "engine/rm/ResourceLog.h"

#include <algorithm>

namespace kivo::rm {
namespace {

// Dynamic means that textures do not support this shape.
TextureType ToType(image::ImageShape shape) {
    switch (shape) {
    case image::ImageShape::Surface:
        return TextureType::Plain;
    case image::ImageShape::Cube:
        return TextureType::Cube;
    case image::ImageShape::Volume:
        return TextureType::Volume;
    case image::ImageShape::SurfaceArray:
        return TextureType::Array;
    default:
        return TextureType::Dynamic;
    }
}

// Halves once per level, rounding down, but never below 1: 300 gives 37 at level 3 and 1 at level
// 9. Shifting a 32-bit value by 32 or more is undefined, hence the check.
uint32_t LevelSize(uint32_t size, uint32_t level) { return level < 32 ? std::max(size >> level, 1u) : 1; }

// Returns whether `size` elements from `position` on are inside `whole`.
bool Fits(uint32_t position, uint32_t size, uint32_t whole) { return uint64_t(position) + size <= whole; }

} // namespace

void TextureImpl::SetShape(const TextureDesc &desc) {
    if (desc.levels) {
        const std::shared_ptr<image::Mipmap> top = desc.levels->GetLevel(0);
        // The nested call has no `levels`, so it takes the path below. An array's depth is thus
        // split into layers there.
        if (top)
            SetShape({.type = ToType(top->GetType()),
                      .width = top->GetWidth(),
                      .height = top->GetHeight(),
                      .depth = top->GetDepth(),
                      .format = top->GetPixelFormat()});
        else
            type_ = TextureType::Dynamic;
        // Must follow the nested call, which sets the count to 1. A pyramid with 3 levels whose
        // full chain has 9 gives 3.
        levelCount_ = std::min(desc.levels->GetLevelCount(), desc.levels->GetFullMipCount());
        return;
    }
    const bool isArray = desc.type == TextureType::Array;
    type_ = desc.type;
    width_ = desc.width;
    height_ = desc.height;
    // For arrays, `depth` is the number of layers: 8 becomes depth_ 1 and arraySize_ 8. The level
    // count below uses depth_, so layers do not lengthen the mip chain.
    depth_ = isArray ? 1 : desc.depth;
    arraySize_ = isArray ? desc.depth : 1;
    levelCount_ = desc.mipmaps ? image::GetMipLevelCount(width_, height_, depth_) : 1;
    format_ = desc.format;
    renderable_ = desc.renderable;
}

void TextureImpl::SetTopLevelShape(const TextureImpl &texture) {
    // Passes the layer count back as depth, because SetShape splits it again. `mipmaps` and
    // `renderable` stay false, so the view has one level and is not renderable.
    SetShape({.type = texture.type_,
              .width = texture.width_,
              .height = texture.height_,
              .depth = texture.type_ == TextureType::Array ? texture.arraySize_ : texture.depth_,
              .format = texture.format_});
}

uint32_t TextureImpl::GetLevelWidth(uint32_t level) const { return LevelSize(GetWidth(), level); }
uint32_t TextureImpl::GetLevelHeight(uint32_t level) const { return LevelSize(GetHeight(), level); }
uint32_t TextureImpl::GetLevelDepth(uint32_t level) const {
    // Only volumes lose slices from level to level: a depth of 16 is 4 at level 2.
    return GetTextureType() == TextureType::Volume ? LevelSize(GetDepth(), level) : GetDepth();
}

uint32_t TextureImpl::GetSize() const {
    const TextureType type = GetTextureType();
    const uint32_t pictures = type == TextureType::Cube ? 6 : type == TextureType::Array ? GetArraySize() : 1;
    uint32_t size = 0;
    for (uint32_t level = 0; level < GetLevelCount(); ++level)
        size += GetPixelFormat().GetVolumeDataSize(GetLevelWidth(level), GetLevelHeight(level),
                                                   LevelSize(GetDepth(), level), 0);
    // A 4x4 cube with 3 levels has 16 + 4 + 1 = 21 texels per face; at 4 unpadded bytes each, that
    // is 84 * 6 = 504 bytes.
    return size * pictures;
}

void TextureImpl::Update(const TextureUpdate &update, bool discard) {
    const TextureType type = GetTextureType();
    const bool isVolume = type == TextureType::Volume;
    if (IsRenderable()) return LogError("Renderalbe texture cannot be updated!");
    if (GetPixelFormat().IsCompressed()) return LogError("TextureImpl::Update: cannot update compress format");
    // Also makes sure that the pointer dereferenced below is set: `volume` for volumes, `surface`
    // for the other types.
    if (type != update.type || !(isVolume ? bool(update.volume) : bool(update.surface)))
        return LogError("TextureImpl::Update: Texture Type Mismatch");
    if (update.level >= GetLevelCount()) return LogError("TextureImpl::Update: Mipcount exceeds texture mip");

    auto hasFormat = [this](const auto &data) { return data.GetPixelFormat() == GetPixelFormat(); };
    auto isInside = [&](const auto &data) {
        // At level 2 of a texture 256 wide, 64 texels remain, so x 48 with width 16 just fits.
        // Fits adds in 64 bits, so a huge x cannot wrap around and pass.
        return Fits(update.x, data.GetWidth(), GetLevelWidth(update.level)) &&
               Fits(update.y, data.GetHeight(), GetLevelHeight(update.level));
    };
    switch (type) {
    case TextureType::Plain:
        if (!hasFormat(*update.surface)) return LogError("TextureImpl::Update: 2D format mismatch!");
        if (!isInside(*update.surface)) return LogError("TextureImpl::Update: 2D bounds exceeds!");
        return Update2D(update.level, update.x, update.y, *update.surface, discard);
    case TextureType::Cube:
        if (!hasFormat(*update.surface)) return LogError("TextureImpl::Update: Cube format mismatch!");
        if (!isInside(*update.surface) || update.face >= 6)
            return LogError("TextureImpl::Update: face bounds exceeds!");
        return UpdateCube(update.level, update.x, update.y, update.face, *update.surface, discard);
    case TextureType::Volume:
        if (!hasFormat(*update.volume)) return LogError("TextureImpl::Update: 3D format mismatch!");
        if (!isInside(*update.volume) || !Fits(update.z, update.volume->GetDepth(), GetLevelDepth(update.level)))
            return LogError("TextureImpl::Update: 3D bounds exceeds!");
        return Update3D(update.level, update.x, update.y, update.z, *update.volume, discard);
    case TextureType::Array:
        if (!hasFormat(*update.surface)) return LogError("TextureImpl::Update: 2DArray format mismatch!");
        // An update writes one layer, and the number of layers is the same at each level.
        if (update.z >= GetArraySize()) return LogError("TextureImpl::Update: 2D array index exceeds!");
        if (!isInside(*update.surface)) return LogError("TextureImpl::Update: 2D array exceeds!");
        return UpdateArray(update.level, update.x, update.y, update.z, *update.surface, discard);
    default:
        return LogError("GLES2Texture: Unknown UpdateCommand Type %d", int(type));
    }
}

bool TextureImpl::AttachDynamicTexture(std::shared_ptr<dyntex::IDynamicTexture> texture) {
    // The reference is kept only if the back end accepts the texture. On failure, one attached
    // earlier is dropped too.
    dynamicTexture_ = InitFromDynamicTexture(texture) ? std::move(texture) : nullptr;
    if (!dynamicTexture_) return false;
    const dyntex::IDataProvider &frames = *dynamicTexture_->GetDataProvider();
    // Runs after the back end's initialization, so the level count becomes 1 and the format that
    // of the frames.
    SetShape({.type = TextureType::Dynamic,
              .width = uint32_t(frames.GetWidth()),
              .height = uint32_t(frames.GetHeight()),
              .format = frames.GetPixelFormat()});
    return true;
}

} // namespace kivo::rm
