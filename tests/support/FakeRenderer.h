#pragma once

#include "engine/render/IRenderer.h"
#include "engine/render/resource/ITextureShader.h"

namespace kivo::tests {

// A renderer that draws nothing and has no textures, for code that wants one. A test overrides what it looks at.
class FakeRenderer : public render::IRenderer {
public:
    bool Initialize(int32_t, const game::RenderSettings &) override { return true; }
    bool SetRenderMode(const game::RenderSettings &) override { return true; }
    bool BeginFrame() override { return true; }
    void Render() override {}
    void EndRender() override {}
    bool SaveScreenToFile(const char *, image::ImageFileType, common::AsyncPriority, common::AsyncData **) override {
        return false;
    }
    device::DeviceKind GetDeviceType() const override { return {}; }
    int GetDrawCount(int) const override { return 0; }
    render::TexturePtr CreateTexture(const char *, const render::TextureRequest &, common::AsyncPriority,
                                     common::AsyncData **) override {
        return nullptr;
    }
    render::TexturePtr CreateTextureClip(const char *, const math3d::Rect &) override { return nullptr; }
    render::TexturePtr CreateEmptyTexture(const char *, const render::TextureRequest &) override { return nullptr; }
    render::ITextureGroup *LoadTextureGroup(const char *) override { return nullptr; }
    render::ITexture *GetDefaultTexture(uint32_t, render::TextureKind) override { return nullptr; }
    std::unique_ptr<render::ITextureShader> CreateTextureShader() override { return nullptr; }
    void ReloadTexture(const char *) override {}
    void RefreshTextures() override {}
};

} // namespace kivo::tests
