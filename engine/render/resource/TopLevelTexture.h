#pragma once

#include "engine/render/resource/TextureView.h"

namespace kivo::render {

// The view of a texture for callers that requested a single mip level. It hides the levels that were generated for
// others, and does not let them be locked. It is a member of its texture, and shares the texture's reference count.
class TopLevelTexture final : public TextureView {
public:
    explicit TopLevelTexture(TextureBase &texture);

    void AddRef() override { texture_.AddRef(); }
    void Release() override { texture_.Release(); }
    TextureKind GetType() const override { return texture_.GetType(); }
    const char *GetName() const override { return texture_.GetName(); }
    void SetId(const char *id) override { texture_.SetId(id); }
    const char *GetId() const override { return texture_.GetId(); }
    TextureSize GetSize() const override { return texture_.GetSize(); }

    int32_t GetSurfaceMipLevels() const override;
    std::shared_ptr<rm::KVResource> GetDeviceTexture() const override;
    std::shared_ptr<rm::KVResource> GetAlphaDeviceTexture() const override;
    ITexture &WithAllLevels() override;

    bool CanLock() const override { return texture_.CanLock(); }
    bool Lock(LockedPixels &out, bool read, int32_t level, int32_t face, const math3d::IntRect *rect) override {
        return level < GetSurfaceMipLevels() && texture_.Lock(out, read, level, face, rect);
    }
    void GenerateMipmap() override { texture_.GenerateMipmap(); }
    bool HitTest(float u, float v) const override { return texture_.HitTest(u, v); }

private:
    const TextureBase &base_;
};

} // namespace kivo::render
