#pragma once

#include "engine/render/target/RenderTargetMgr.h"

// The kinds of render targets. Only for RenderTargetMgr; see its functions for what each kind is for.

namespace kivo::render {

class RenderTargetBackBuffer final : public RenderTarget {
public:
    RenderTargetBackBuffer(std::string_view name, TargetId id);
    bool IsBackBuffer() const override { return true; }

private:
    bool CreateDeviceObjects() override;
    const char *GetTypeName() const override { return "BACKBUFFER"; }
};

class RenderTargetTexture final : public RenderTarget {
public:
    RenderTargetTexture(std::string_view name, TargetId id, ITexture *destination, ITexture *texture,
                        image::PixelFormat depthFormat, uint32_t face);
    ITexture *GetTexture(uint32_t index) const override { return index ? nullptr : texture_.get(); }

private:
    bool HasOwnColor() const override { return true; }
    bool CreateColorSurfaces() override;
    const char *GetTypeName() const override { return "TEXTURE"; }
    ITexture *GetResolveTexture() const override { return destination_ == texture_ ? nullptr : destination_.get(); }
    uint32_t GetFace() const override { return face_; }
    void WriteReport(const utils::XmlDoc &entry) const override;

    const TexturePtr texture_; // the one that is drawn into
    const TexturePtr destination_;
    const uint32_t face_;
};

class RenderTargetSurface final : public RenderTarget {
public:
    RenderTargetSurface(std::string_view name, TargetId id, const SurfaceTargetDesc &desc);

private:
    bool HasOwnColor() const override { return true; }
    bool CreateColorSurfaces() override;
    const char *GetTypeName() const override { return "SURFACE"; }
    ITexture *GetResolveTexture() const override { return resolveTexture_.get(); }

    const TexturePtr resolveTexture_;
    const SurfaceTargetDesc desc_;
};

class MultipleRenderTarget final : public RenderTarget {
public:
    MultipleRenderTarget(std::string_view name, TargetId id, image::PixelFormat format, TextureSize size)
        : RenderTarget(name, id, {}), format_(format), size_(size) {}
    ITexture *GetTexture(uint32_t index) const override {
        return index < textures_.size() ? textures_[index].get() : nullptr;
    }

private:
    bool HasOwnColor() const override { return true; }
    bool CreateColorSurfaces() override;
    void ReleaseDeviceObjects() override;
    const char *GetTypeName() const override { return "MULTIPLE"; }

    const image::PixelFormat format_;
    const TextureSize size_; // empty: the window's
    std::array<TexturePtr, 4> textures_;
};

class NULLRenderTarget final : public RenderTarget {
public:
    NULLRenderTarget(std::string_view name, TargetId id, image::PixelFormat depthFormat)
        : RenderTarget(name, id, depthFormat) {}

private:
    const char *GetTypeName() const override { return "null_target"; }
};

class ShadowMapRenderTarget final : public RenderTarget {
public:
    ShadowMapRenderTarget(std::string_view name, TargetId id, image::PixelFormat depthFormat)
        : RenderTarget(name, id, depthFormat) {}

private:
    void ReleaseDeviceObjects() override;
    const char *GetTypeName() const override { return "shadowmap_target"; }
};

} // namespace kivo::render
