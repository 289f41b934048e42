#pragma once

#include "engine/rm/KVResourceImpl.h"

namespace kivo::dyntex {
class IDynamicTexture;
}
namespace kivo::image {
class SurfaceData;
class VolumeData;
} // namespace kivo::image

namespace kivo::rm {

// A write to part of one level. Its size is that of `surface` or `volume`.
struct TextureUpdate {
    TextureType type = TextureType::Plain;
    uint32_t level = 0;
    uint32_t x = 0;
    uint32_t y = 0;
    uint32_t z = 0; // slice of a volume, layer of an array
    uint32_t face = 0;
    const image::SurfaceData *surface = nullptr; // for all types except Volume
    const image::VolumeData *volume = nullptr;
};

class TextureImpl : public KVResourceImpl {
public:
    static constexpr ResourceType kType = ResourceType::Texture;
    ResourceType GetType() const final { return kType; }
    uint32_t GetSize() const override; // all levels, faces, and layers

    uint32_t GetWidth() const { return width_; }
    uint32_t GetHeight() const { return height_; }
    uint32_t GetDepth() const { return depth_; }
    uint32_t GetArraySize() const { return arraySize_; }
    TextureType GetTextureType() const { return type_; }
    uint32_t GetLevelCount() const { return levelCount_; }
    image::PixelFormat GetPixelFormat() const { return format_; }
    bool IsRenderable() const { return renderable_; }

    uint32_t GetLevelWidth(uint32_t level) const;
    uint32_t GetLevelHeight(uint32_t level) const;
    uint32_t GetLevelDepth(uint32_t level) const;

    // Logs an error and does nothing if the update does not match the texture.
    void Update(const TextureUpdate &update, bool discard);

    // Initializes this texture from a dynamic texture, and keeps a reference to it. Returns false if the back end does
    // not support it.
    bool AttachDynamicTexture(std::shared_ptr<dyntex::IDynamicTexture> texture);
    const std::shared_ptr<dyntex::IDynamicTexture> &GetDynamicTexture() const { return dynamicTexture_; }

protected:
    bool DoInitialize(ResourceUsage usage, const ResourceDesc &desc) final {
        SetShape(std::get<TextureDesc>(desc));
        return DoInitialize(usage, std::get<TextureDesc>(desc));
    }
    // Called after the members were set from `desc`. The type is Dynamic if `desc.levels` has a shape that textures do
    // not support.
    virtual bool DoInitialize(ResourceUsage usage, const TextureDesc &desc) = 0;
    virtual bool InitFromDynamicTexture(const std::shared_ptr<dyntex::IDynamicTexture> &texture) = 0;
    // Call instead of Initialize, for a view of the largest level of `texture`.
    void SetTopLevelShape(const TextureImpl &texture);

    // The arguments are valid: the region is inside the level, and the formats match.
    virtual void Update2D(uint32_t level, uint32_t x, uint32_t y, const image::SurfaceData &data, bool discard) = 0;
    virtual void Update3D(uint32_t level, uint32_t x, uint32_t y, uint32_t z, const image::VolumeData &data,
                          bool discard) = 0;
    virtual void UpdateCube(uint32_t level, uint32_t x, uint32_t y, uint32_t face, const image::SurfaceData &data,
                            bool discard) = 0;
    virtual void UpdateArray(uint32_t level, uint32_t x, uint32_t y, uint32_t index, const image::SurfaceData &data,
                             bool discard) = 0;

    // The back end changes these if it does not support the requested values.
    uint32_t levelCount_ = 1;
    image::PixelFormat format_;

private:
    void SetShape(const TextureDesc &desc);

    TextureType type_ = TextureType::Plain;
    uint32_t width_ = 0, height_ = 0;
    uint32_t depth_ = 1; // slices of a volume texture
    uint32_t arraySize_ = 1;
    bool renderable_ = false;
    std::shared_ptr<dyntex::IDynamicTexture> dynamicTexture_;
};

} // namespace kivo::rm
