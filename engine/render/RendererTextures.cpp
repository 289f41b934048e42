// The renderer's operations on textures.
#include "engine/render/Renderer.h"
#include "engine/render/resource/ITextureShader.h"
#include "engine/render/resource/TextureClip.h"
#include "engine/render/resource/TextureGroupMgr.h"
#include "engine/render/resource/TextureMgr.h"

namespace kivo::render {

TexturePtr Renderer::CreateTexture(const char *path, const TextureRequest &request, common::AsyncPriority priority,
                                   common::AsyncData **task) {
    return TextureMgr::Instance().CreateTexture(path, request, priority, task);
}

TexturePtr Renderer::CreateTextureClip(const char *path, const math3d::Rect &part) {
    return TextureClip::Create(TextureMgr::Instance().CreateTexture(path), part);
}

TexturePtr Renderer::CreateEmptyTexture(const char *name, const TextureRequest &request) {
    return TextureMgr::Instance().CreateEmptyTexture(name, request);
}

ITextureGroup *Renderer::LoadTextureGroup(const char *path) {
    return TextureGroupMgr::Instance().LoadTextureGroup(path);
}

ITexture *Renderer::GetDefaultTexture(uint32_t colour, TextureKind kind) {
    return TextureMgr::Instance().GetDefaultTexture(colour, kind);
}

std::unique_ptr<ITextureShader> Renderer::CreateTextureShader() { return render::CreateTextureShader(); }

void Renderer::ReloadTexture(const char *path) { TextureMgr::Instance().ReloadTexture(path); }

void Renderer::RefreshTextures() { TextureMgr::Instance().ReleaseUnused(); }

} // namespace kivo::render
