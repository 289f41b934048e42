#include "engine/render/target/OwnedTarget.h"

#include "engine/render/resource/TextureMgr.h"
#include "engine/render/target/RenderTargetMgr.h"

namespace kivo::render {

void TargetReleaser::operator()(RenderTarget *target) const {
    RenderTargetMgr::Instance().ReleaseRenderTarget(target->GetId());
    TextureMgr::Instance().ReleaseUnusedTargets();
}

OwnedTarget Own(RenderTarget *target) {
    if (target) target->MarkInternal();
    return OwnedTarget(target);
}

TexturePtr MakeTargetTexture(const std::string &name, TextureSize size, image::PixelFormat format) {
    if (size.width <= 0 || size.height <= 0) return nullptr;
    TexturePtr texture = RenderTarget::MakeTexture(name.c_str(), size, format);
    if (texture) texture->SetId(name.c_str());
    return texture;
}

OwnedTarget MakeTextureTarget(const std::string &name, TextureSize size, image::PixelFormat format,
                              image::PixelFormat depthFormat) {
    const TexturePtr texture = MakeTargetTexture(name, size, format);
    if (!texture) return nullptr;
    return Own(RenderTargetMgr::Instance().CreateTextureTarget(name, texture.get(), nullptr, depthFormat));
}

} // namespace kivo::render
