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

// An upload into a part of one level. Its size is that of the picture.
struct TextureUpdate {
    TextureType type = TextureType::Plain;
    uint32_t level = 0;
    uint32_t x = 0;
    uint32_t y = 0;
    uint32_t z = 0; // slice of a volume, layer of an array
    uint32_t face = 0;
    const image::SurfaceData *surface = nullptr; // for all types but Volume
    const image::VolumeData *volume = nullptr;
};

class TextureImpl : public KVResourceImpl {
public:
    static constexpr ResourceType kType = ResourceType::Texture;
    ResourceType GetType() const final { return kType; }
    uint32_t GetSize() const override; // all levels, sides and layers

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

    // Refuses, with an error in the log, what does not fit the texture.
    void Update(const TextureUpdate &update, bool discard);

    // Takes the shape of a dynamic texture, which is kept when the back end accepts it.
    bool AttachDynamicTexture(std::shared_ptr<dyntex::IDynamicTexture> texture);
    const std::shared_ptr<dyntex::IDynamicTexture> &GetDynamicTexture() const { return dynamicTexture_; }

protected:
    bool DoInitialize(ResourceUsage usage, const ResourceDesc &desc) final {
        TakeShape(std::get<TextureDesc>(desc));
        return DoInitialize(usage, std::get<TextureDesc>(desc));
    }
    // It has the description's shape by now; type Dynamic for levels that no texture has.
    virtual bool DoInitialize(ResourceUsage usage, const TextureDesc &desc) = 0;
    virtual bool InitFromDynamicTexture(const std::shared_ptr<dyntex::IDynamicTexture> &texture) = 0;
    // In place of Initialize, for a view of that texture's largest level.
    void TakeTopLevelShape(const TextureImpl &texture);

    // Everything is checked by now: the region lies in the level and the formats are the same.
    virtual void Update2D(uint32_t level, uint32_t x, uint32_t y, const image::SurfaceData &data, bool discard) = 0;
    virtual void Update3D(uint32_t level, uint32_t x, uint32_t y, uint32_t z, const image::VolumeData &data,
                          bool discard) = 0;
    virtual void UpdateCube(uint32_t level, uint32_t x, uint32_t y, uint32_t face, const image::SurfaceData &data,
                            bool discard) = 0;
    virtual void UpdateArray(uint32_t level, uint32_t x, uint32_t y, uint32_t index, const image::SurfaceData &data,
                             bool discard) = 0;

    // For a back end that can't have it just so.
    uint32_t levelCount_ = 1;
    image::PixelFormat format_;

private:
    void TakeShape(const TextureDesc &desc);

    TextureType type_ = TextureType::Plain;
    uint32_t width_ = 0, height_ = 0;
    uint32_t depth_ = 1; // slices of a volume
    uint32_t arraySize_ = 1;
    bool renderable_ = false;
    std::shared_ptr<dyntex::IDynamicTexture> dynamicTexture_;
};

} // namespace kivo::rm
