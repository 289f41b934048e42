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

    virtual uint32_t GetWidth() const = 0;
    virtual uint32_t GetHeight() const = 0;
    virtual uint32_t GetDepth() const = 0;
    virtual uint32_t GetArraySize() const = 0;
    virtual TextureType GetTextureType() const = 0;
    virtual uint32_t GetLevelCount() const = 0;
    virtual image::PixelFormat GetPixelFormat() const = 0;
    virtual bool IsRenderable() const = 0;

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
        return DoInitialize(usage, std::get<TextureDesc>(desc));
    }
    virtual bool DoInitialize(ResourceUsage usage, const TextureDesc &desc) = 0;
    virtual bool InitFromDynamicTexture(const std::shared_ptr<dyntex::IDynamicTexture> &texture) = 0;

    // Everything is checked by now: the region lies in the level and the formats are the same.
    virtual void Update2D(uint32_t level, uint32_t x, uint32_t y, const image::SurfaceData &data, bool discard) = 0;
    virtual void Update3D(uint32_t level, uint32_t x, uint32_t y, uint32_t z, const image::VolumeData &data,
                          bool discard) = 0;
    virtual void UpdateCube(uint32_t level, uint32_t x, uint32_t y, uint32_t face, const image::SurfaceData &data,
                            bool discard) = 0;
    virtual void UpdateArray(uint32_t level, uint32_t x, uint32_t y, uint32_t index, const image::SurfaceData &data,
                             bool discard) = 0;

private:
    std::shared_ptr<dyntex::IDynamicTexture> dynamicTexture_;
};

} // namespace kivo::rm
