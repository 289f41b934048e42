// The renderer's functions for textures.
#include "engine/render/Renderer.h"
#include "engine/render/pipeline/EngineParams.h"
#include "engine/render/resource/ITextureShader.h"
#include "engine/render/resource/PixelRows.h"
#include "engine/render/resource/TextureClip.h"
#include "engine/render/resource/TextureGroupMgr.h"
#include "engine/render/resource/TextureMgr.h"

namespace kivo::render {

TexturePtr Renderer::CreateTexture(const char *path, const TextureRequest &request, common::AsyncPriority priority,
                                   common::AsyncData **task) {
    return TextureMgr::Instance().CreateTexture(path, request, priority, task);
}

// Asks for one mip level, because smaller levels would blend pixels from outside `part` into its
// edges.
TexturePtr Renderer::CreateTextureClip(const char *path, const math3d::Rect &part) {
    return TextureClip::Create(TextureMgr::Instance().CreateTexture(path, {.mipLevels = 1}), part);
}

TexturePtr Renderer::CreateEmptyTexture(const char *name, const TextureRequest &request) {
    return TextureMgr::Instance().CreateEmptyTexture(name, request);
}

// The caller's reference to the picture is moved on to the texture manager, not copied.
TexturePtr Renderer::CreateFilledTexture(const char *name, std::shared_ptr<image::SurfaceData> picture) {
    return TextureMgr::Instance().CreateFilledTexture(name, std::move(picture));
}

ITextureGroup *Renderer::LoadTextureGroup(const char *path) {
    return TextureGroupMgr::Instance().LoadTextureGroup(path);
}

ITexture *Renderer::GetDefaultTexture(uint32_t color, TextureKind kind) {
    return TextureMgr::Instance().GetDefaultTexture(color, kind);
}

// As with CreateSerializer, the namespace keeps the member from calling itself.
std::unique_ptr<ITextureShader> Renderer::CreateTextureShader() { return render::CreateTextureShader(); }

TexturePtr Renderer::CreateDynamicTexture(const std::shared_ptr<dyntex::IDataProvider> &provider) {
    return TextureMgr::Instance().CreateDynamicTexture(provider);
}

// `pixels` must hold at least width times height values, so 640 by 480 needs 307200. Both factors
// are widened before they are multiplied, which keeps a large product from overflowing 32 bits.
// Bad input returns before the present texture is touched.
bool Renderer::UpdateTextureFromMemory(std::span<const uint32_t> pixels, int32_t width, int32_t height) {
    if (width <= 0 || height <= 0 || pixels.size() < size_t(width) * size_t(height)) return false;
    // The texture is reused as long as the size stays the same, so a steady stream of pictures
    // creates it once.
    if (!memoryTexture_ || memoryTexture_->GetSize() != TextureSize{width, height})
        memoryTexture_ = CreateTextureByFormat(width, height, {}, TextureUsage::Plain);
    // Set on each update, since the line above may have replaced the texture. It is a plain
    // pointer that owns nothing, and it becomes null when the creation failed, in which case the
    // result is false.
    g_frameParams.video = memoryTexture_.get();
    return memoryTexture_ && WritePixels(*memoryTexture_, pixels);
}

void Renderer::ReleaseMemoryTexture() {
    // Cleared before the reset, so that the frame parameters do not point to a texture that is
    // gone.
    g_frameParams.video = nullptr;
    memoryTexture_.reset();
}

void Renderer::SetTextureSuffix(const char *suffix) { TextureMgr::Instance().SetTextureSuffix(suffix); }

void Renderer::SetTextureAppendix(const char *appendix) { TextureMgr::Instance().SetTextureAppendix(appendix); }

std::vector<std::string> Renderer::GetTextureNames() const { return TextureMgr::Instance().GetTextureNames(); }

void Renderer::ReloadTexture(const char *path) { TextureMgr::Instance().ReloadTexture(path); }

// Releases unused textures and reloads none. ReloadTexture does that for a single path.
void Renderer::RefreshTextures() { TextureMgr::Instance().ReleaseUnused(); }

} // namespace kivo::render
