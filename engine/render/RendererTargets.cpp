// The renderer's functions for targets.
#include "engine/common/log/LogPrint.h"
#include "engine/render/Renderer.h"
#include "engine/render/postprocess/PostProcessPipeline.h"
#include "engine/render/target/RenderTargetMgr.h"

namespace kivo::render {

namespace {

RenderTargetMgr &Targets() { return RenderTargetMgr::Instance(); }

// Turns a null target into kNoTarget, so the Create functions below report a failed creation
// through the id alone.
TargetId IdOf(const RenderTarget *target) { return target ? target->GetId() : kNoTarget; }

// The texture's id is preferred, its name is used when the id is an empty string, and a null
// texture gets a fixed name. The first character of the id is read without a check, so GetId must
// not return null.
const char *NameAfter(const ITexture *texture) {
    return !texture ? "texture_target" : *texture->GetId() ? texture->GetId() : texture->GetName();
}

} // namespace

TargetId Renderer::CreateTextureTarget(ITexture *texture, int32_t width, int32_t height, image::PixelFormat colorFormat,
                                       image::PixelFormat depthFormat, int32_t samples) {
    // The sizes are signed here but unsigned in the description below, where -1 would turn into
    // 4294967295. A negative sample count is raised to 0 for the same reason.
    if (width <= 0 || height <= 0) return kNoTarget;
    return IdOf(
        Targets().CreateSurfaceTarget(NameAfter(texture), {texture, uint32_t(width), uint32_t(height), colorFormat,
                                                           depthFormat, uint32_t(std::max(samples, 0))}));
}

TargetId Renderer::CreateTextureTargetWithDepth(ITexture *texture, ITexture *renderTexture,
                                                image::PixelFormat depthFormat, uint32_t cubeFace) {
    return IdOf(Targets().CreateTextureTarget(NameAfter(texture), texture, renderTexture, depthFormat, cubeFace));
}

TargetId Renderer::CreateMultipleRenderTarget(image::PixelFormat colorFormat) {
    return IdOf(Targets().CreateMultipleTarget("mrt_target", colorFormat));
}

TargetId Renderer::CreateNullRenderTarget(image::PixelFormat depthFormat) {
    return IdOf(Targets().CreateNullTarget("null_render_target", depthFormat));
}

TargetId Renderer::CreateShadowMapRenderTarget(image::PixelFormat depthFormat) {
    return IdOf(Targets().CreateShadowMapTarget("shadowmap_render_target", depthFormat));
}

// Ids that name no target, the back buffer and internal targets are left alone. The post-process
// pipeline comes first because it is given a reference to the target, which has to be valid during
// that call.
void Renderer::ReleaseRenderTarget(TargetId id) {
    const RenderTarget *target = Targets().GetRenderTarget(id);
    if (id == kBackBuffer || !target || target->IsInternal()) return;
    PostProcessPipeline::Instance().RemoveExternalTarget(*target);
    Targets().ReleaseRenderTarget(id);
    // Without this, currentTarget_ would keep the id of a target that has just been released.
    if (id == currentTarget_) currentTarget_ = kBackBuffer;
}

// Goes through Resolve first, whereas HasRenderTarget looks the id up exactly as given.
IRenderTarget *Renderer::GetRenderTarget(TargetId id) const { return Targets().GetRenderTarget(Resolve(id)); }

bool Renderer::HasRenderTarget(TargetId id) const { return Targets().GetRenderTarget(id) != nullptr; }

// An id without a target changes nothing: the current target stays and the result is false.
bool Renderer::SetRenderTarget(TargetId id) {
    if (!HasRenderTarget(id)) return false;
    currentTarget_ = id;
    return true;
}

void Renderer::AttachRenderTargetSurface(TargetId id, const std::shared_ptr<rm::KVResource> &surface) {
    if (RenderTarget *target = Targets().GetRenderTarget(Resolve(id))) target->SetDepthSurface(surface);
}

// The switch itself is ignored. Only an id with a target gets the warning.
void Renderer::EnableRenderTargetSharingDS(TargetId id, bool) {
    if (HasRenderTarget(id)) common::LogWarning("EnableRenderTargetSharingDS is deprecated!");
}

std::optional<Viewport> Renderer::FindTargetViewport(TargetId id) const {
    const RenderTarget *target = Targets().GetRenderTarget(Resolve(id));
    return target ? std::optional(target->GetArea()) : std::nullopt;
}

} // namespace kivo::render
