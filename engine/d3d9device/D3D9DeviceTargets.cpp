/*
 * Manages scenes, the bound render target and the copies out of it. bound_.target is null while
 * the swap chain is the target, and GetBoundSurfaces hides that difference from the other methods.
 * A change of target resets scissor_ and viewport_ and empties their copies in bound_, so that the
 * next draw or clear sends them again. drawnInScene_ links this to drawing, because a scene with
 * draws in it is ended before the target changes.
 */
#include "engine/common/log/LogPrint.h"
#include "engine/d3d9device/D3D9Device.h"
#include "engine/d3d9device/D3D9RenderSurface.h"
#include "engine/d3d9device/D3D9SwapChain.h"
#include "engine/d3d9device/D3D9Texture.h"

namespace kivo::device {

using namespace d3d;
using common::LogError;

// --- Scenes

void D3D9Device::DoBeginRender() {
    Check(device_->BeginScene());
    drawnInScene_ = false;
}

void D3D9Device::DoEndRender(uint32_t frame) {
    // Outside a frame there is no scene to end, but the swap chain still gets the frame number.
    if (IsInFrame()) Check(device_->EndScene());
    drawnInScene_ = false;
    swapChain_->SetFrame(frame);
}

// --- Targets

const D3D9Surfaces &D3D9Device::GetBoundSurfaces() const {
    return bound_.target ? *bound_.target : swapChain_->GetSurfaces();
}

math3d::IntRect D3D9Device::GetWholeTarget() const {
    const D3D9Surfaces &surfaces = GetBoundSurfaces();
    // Color 0 decides the size. A target with depth only uses its depth surface.
    const Ref<IDirect3DSurface9> &first = surfaces.colors[0] ? surfaces.colors[0] : surfaces.depthStencil;
    const D3DSURFACE_DESC desc = first ? first->GetDesc() : D3DSURFACE_DESC();
    return {0, 0, int32_t(desc.Width), int32_t(desc.Height)};
}

void D3D9Device::Bind(const D3D9Surfaces *target) {
    // Has to be set first, because GetBoundSurfaces reads it.
    bound_.target = target;
    const D3D9Surfaces &surfaces = GetBoundSurfaces();
    // Goes over all slots of the device to remove surfaces of the previous target. With 4 slots
    // and 1 color, slots 1 to 3 get null.
    for (uint32_t slot = 0; slot < maxRenderTargets_; ++slot)
        Check(device_->SetRenderTarget(slot, slot < surfaces.colors.size() ? surfaces.colors[slot] : nullptr));
    Check(device_->SetDepthStencilSurface(surfaces.depthStencil));
    // Setting a render target changes both in Direct3D.
    bound_.scissor.reset();
    bound_.viewport.reset();
}

// Scissor and viewport go back to the whole target even if the target stays the same. The depth
// range of the viewport is kept.
void D3D9Device::DoSetRenderTarget(rm::RenderTargetImpl *target) {
    const D3D9Surfaces *surfaces = target ? &static_cast<D3D9RenderTarget *>(target)->GetSurfaces() : nullptr;
    if (surfaces != bound_.target) {
        // DoBeginRender clears drawnInScene_, so a second change of target without a draw in
        // between does not split the scene again.
        const bool splitsScene = IsInFrame() && drawnInScene_;
        if (splitsScene) Check(device_->EndScene());
        Bind(surfaces);
        if (splitsScene) DoBeginRender();
    }
    scissor_ = GetWholeTarget();
    viewport_ = {0, 0, scissor_.right, scissor_.bottom, viewport_.minDepth, viewport_.maxDepth};
}

// --- Copies

IDirect3DSurface9 *D3D9Device::FindCopySource(TargetCopy::Source source) const {
    const D3D9Surfaces &surfaces = GetBoundSurfaces();
    if (source == TargetCopy::Depth) return surfaces.depthStencil.get();
    // The enum values of Color and Color1 serve as the index. An index past the end is logged like
    // an unknown source, but an empty slot gives null without a log.
    if ((source == TargetCopy::Color || source == TargetCopy::Color1) && size_t(source) < surfaces.colors.size())
        return surfaces.colors[size_t(source)].get();
    if (bound_.target)
        LogError("[D3D9Device::DoCopyTargetToTexture]Unsupport target type %d.", int(source));
    else
        LogError("[D3D9Device::DoCopyTargetToTexture]Unsupport target type %d for default rt.", int(source));
    return nullptr;
}

// Scales the source to the size of the destination.
bool D3D9Device::CopySurface(IDirect3DSurface9 &source, const RECT *rect, IDirect3DSurface9 &destination) {
    const D3DSURFACE_DESC from = source.GetDesc(), to = destination.GetDesc();
    const bool fits = !rect && from.Width == to.Width && from.Height == to.Height;
    return Check(fits ? device_->UpdateSurface(source, rect, destination)
                      : device_->StretchRect(source, rect, destination));
}

bool D3D9Device::DoCopyTargetToTexture(const TargetCopy &copy, rm::TextureImpl &texture) {
    IDirect3DSurface9 *source = FindCopySource(copy.source);
    if (!source) return false;
    const auto &own = static_cast<const D3D9Texture &>(texture);
    if (!own.HasSurfaces()) {
        LogError("[D3D9Device::DoCopyTargetToTexture]Unsupport texture type %d", int(own.GetTextureType()));
        return false;
    }
    const Ref<IDirect3DSurface9> destination = own.GetSurface(copy.level, copy.face);
    if (!destination) return false;

    const RECT rect{copy.rect.left, copy.rect.top, copy.rect.right, copy.rect.bottom};
    // An empty or inverted rectangle stands for the whole source.
    const bool isPart = rect.left < rect.right && rect.top < rect.bottom;
    if (!CopySurface(*source, isPart ? &rect : nullptr, *destination)) return false;
    // The lower levels are made from the copied pixels, so this has to follow the copy.
    if (copy.generateMipmaps) own.GetNativeTexture()->GenerateMipSubLevels();
    return true;
}

// Copies color 0 as a whole and returns false if the bound target has none.
bool D3D9Device::DoCopyTargetToSurface(rm::RenderSurfaceImpl &surface) {
    const Ref<IDirect3DSurface9> &source = GetBoundSurfaces().colors[0];
    return source && CopySurface(*source, nullptr, *static_cast<D3D9RenderSurface &>(surface).GetNative());
}

std::shared_ptr<image::Surface> D3D9Device::ReadRenderTarget(rm::KVRenderTarget &target) {
    // Reads the given target, which need not be the bound one.
    const Ref<IDirect3DSurface9> &color = static_cast<D3D9RenderTarget *>(target.GetImpl())->GetSurfaces().colors[0];
    return color ? ReadSurface(*device_, color, D3DFMT_A8B8G8R8) : nullptr;
}

} // namespace kivo::device
