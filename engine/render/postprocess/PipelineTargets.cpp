/*
 * Keeps the pipeline's named render targets and matches them to their use. Update drives it: it
 * makes the shared scene depth, counts the readers of a target, creates the ones in use and
 * releases the others. A target that this list owns has a texture, and possibly a multisampled
 * surface that resolves into that texture. External targets are only counted and listed, and their
 * render target is left alone. New targets are marked for a clear, which ClearPendingTargets
 * carries out later.
 */
#include "engine/render/postprocess/PipelineTargets.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/target/RenderTargetMgr.h"

#include <cmath>

namespace kivo::render {

using device::KivoDevice;

namespace {

// Built-in names count as one user in Update, so their targets exist even without readers.
bool IsBuiltIn(std::string_view name) { return name == kRedirect || std::ranges::count(kPipeTargets, name); }

// Limits a size from a file or a script to what the device supports.
int32_t ToSide(float pixels) {
    // The limit is applied before the conversion, so a huge number cannot overflow the integer.
    // Zero, negative numbers and NaN fail the comparison and give 1.
    return pixels >= 1 ? int32_t(std::min(pixels, float(KivoDevice::Current()->GetCaps().maxTextureSize))) : 1;
}

void WarnOfBackBuffer(const PipelineTargetDesc &desc) {
    if (desc.IsExternal() && desc.target->GetId() == kBackBuffer)
        common::LogWarning("post process try to release backbuffer,rt name:%s", desc.name.c_str());
}

// Applied to a target's own texture and to its multisampled surface alike, so that both clear and
// scale in the same way.
void Prepare(const PipelineTargetDesc &desc, RenderTarget &target) {
    target.SetClearColor(desc.bkColor);
    target.UseWindowPixels();
    target.SetDynamicResolution(true);
}

} // namespace

image::PixelFormat ParseTargetFormat(std::string_view text) {
    KivoDevice &device = *KivoDevice::Current();
    const image::PixelFormat usual = device.GetColorFormat(true);
    const bool drawsFloats = device.GetCaps().floatTextures && device.GetOptions().allowHalfFloatTarget;
    const std::pair<std::string_view, image::PixelFormat> formats[] = {
        {"", usual},
        {"ARGB8", usual},
        {"ARGB16", drawsFloats ? image::PF_A16fB16fG16fR16f : usual},
        {"R32F", image::PF_R32f},
        {"R16F", image::PF_R16f},
        {"G32R32F", image::PF_G32fR32f},
    };
    for (const auto &[name, format] : formats)
        if (name == text) return format;
    // An unknown name gives an empty format, which PipelineStage::Init uses to reject the
    // attribute.
    return {};
}

// --- One target

PipelineTargetDesc::PipelineTargetDesc(std::string_view name) : name(name) {}

PipelineTargetDesc::~PipelineTargetDesc() = default;

TextureSize PipelineTargetDesc::GetSize(const PipelineOutput &output) const {
    const bool followsScene = shareDepth || name == kRedirect;
    const TextureSize whole = followsScene ? output.scene : output.window;
    const auto side = [&](int32_t ofWhole, float declared) {
        // A scale of 0 selects the declared size. The fraction is cut before the rate is applied:
        // scale 0.5 of 1921 gives 960, and at rate 2 the side is 1920, not 1921.
        return ToSide(std::trunc(scale != 0 ? float(ofWhole) * scale : declared) * (followsScene ? output.rate : 1));
    };
    return {side(whole.width, width), side(whole.height, height)};
}

ITexture *PipelineTargetDesc::GetTexture() const {
    if (!target) return nullptr;
    // A multisampled target is read through its resolve texture, so that one goes first.
    return target->GetResolveTexture() ? target->GetResolveTexture() : target->GetTexture();
}

// --- The list

PipelineTargetDesc *PipelineTargets::Find(std::string_view name) {
    const auto found = std::ranges::find(all_, name, &PipelineTargetDesc::name);
    return found != all_.end() ? &*found : nullptr;
}

bool PipelineTargets::Remove(std::string_view name) {
    // A count of 1 is an external target without readers, or an own target with a single user.
    // Others stay, because something still reads them or they have no render target.
    const auto found =
        std::ranges::find_if(all_, [&](const auto &desc) { return desc.name == name && desc.useCount == 1; });
    if (found == all_.end() || (IsBuiltIn(name) && !found->IsExternal())) return false;
    WarnOfBackBuffer(*found);
    all_.erase(found);
    return true;
}

bool PipelineTargets::RemoveExternal(const RenderTarget &target) {
    return std::erase_if(all_, [&](const auto &desc) { return desc.IsExternal() && desc.target == &target; });
}

void PipelineTargets::Clear() {
    // External targets keep their pointer through this call, so the warning below can still look
    // at them.
    ReleaseTargets();
    std::ranges::for_each(all_, WarnOfBackBuffer);
    all_.clear();
}

// --- On the device

void PipelineTargets::Update(const PipelineOutput &output, const ReaderCount &countReaders) {
    // Has to precede the loop, because CreateRenderTarget attaches this texture. It takes the
    // redirect target's size.
    if (const PipelineTargetDesc *redirect = Find(kRedirect); redirect && !sceneDepth_)
        sceneDepth_ = MakeTargetTexture("SceneDepth", redirect->GetSize(output), image::PF_D24S8);

    for (PipelineTargetDesc &desc : all_) {
        // Find returns the first entry of a name, so a later duplicate gets no users and, if it is
        // an own target, is released.
        const int32_t users = Find(desc.name) == &desc ? IsBuiltIn(desc.name) + countReaders(desc.name) : 0;
        if (desc.IsExternal()) {
            desc.useCount = 1 + users;
            continue;
        }
        // An existing target is not resized here; ReleaseTargets must come first for a new size.
        // After a failed creation the count is 0 and the next Update tries again.
        if (users && !desc.target) CreateRenderTarget(desc, output);
        if (!users) ReleaseTarget(desc);
        desc.useCount = desc.target ? users : 0;
    }
}

void PipelineTargets::CreateRenderTarget(PipelineTargetDesc &desc, const PipelineOutput &output) {
    const TextureSize size = desc.GetSize(output);
    desc.own = MakeTextureTarget(desc.name, size, desc.format);
    if (!desc.own) return;
    desc.target = desc.own.get();
    desc.needsClear = true;
    // The same condition selects the scene's size in GetSize, so color and depth match.
    if (desc.shareDepth || desc.name == kRedirect) desc.own->SetDepthTexture(sceneDepth_.get());

    Prepare(desc, *desc.own);
    if (desc.multisample && !desc.shareDepth) CreateMsaaTarget(desc, {.depthFormat = image::PF_D24S8});
}

void PipelineTargets::CreateMsaaTarget(PipelineTargetDesc &desc, SurfaceTargetDesc surface) {
    surface.samples = KivoDevice::Current()->GetCurrentSwapChain()->GetSampleCount();
    // Without multisampling no second surface is made, and drawing into the own target is enough.
    if (surface.samples <= 1) return;
    const TextureSize size = desc.own->GetSize();
    surface.width = uint32_t(size.width), surface.height = uint32_t(size.height);
    surface.colorFormat = desc.format;
    // The samples end up in the own texture, so readers need not know about the surface.
    surface.resolveTexture = desc.own->GetTexture();
    desc.msaaTarget = Own(RenderTargetMgr::Instance().CreateSurfaceTarget(desc.name, surface));
    if (desc.msaaTarget)
        Prepare(desc, *desc.msaaTarget);
    else
        common::LogWarning("[PostProcessPipeline::CreateRenderTarget]:create msaa target [%s] failed",
                           desc.name.c_str());
}

RenderTarget *PipelineTargets::GetSmoothMask(PipelineTargetDesc &mask, const RenderTarget *view) {
    const bool isSmooth = mask.own && view && view == Find(kRedirect)->msaaTarget.get();
    // The mask borrows the view's depth surface, so both must have the same size. That is also why
    // the surface below is created without a depth format of its own.
    if (!isSmooth || mask.own->GetSize() != view->GetSize()) return nullptr;
    if (!mask.msaaTarget) CreateMsaaTarget(mask, {});
    return mask.msaaTarget && mask.msaaTarget->ShareDepthSurface(view->GetId()) ? mask.msaaTarget.get() : nullptr;
}

void PipelineTargets::ClearPendingTargets() {
    for (PipelineTargetDesc &desc : all_) {
        // The mark is removed in any case, so a new target is cleared at most once.
        if (!std::exchange(desc.needsClear, false) || !desc.own) continue;
        desc.own->SetDynamicResolution(false); // clear the whole target
        if (desc.own->Apply()) desc.own->ForceClear();
        desc.own->SetDynamicResolution(true);
    }
}

void PipelineTargets::ReleaseTarget(PipelineTargetDesc &desc) {
    if (desc.IsExternal()) return;
    desc.target = nullptr;
    desc.useCount = 0;
    // The surface goes before the own target, because it resolves into that target's texture.
    desc.msaaTarget.reset();
    desc.own.reset();
}

void PipelineTargets::ReleaseTargets() {
    sceneDepth_.reset(); // first, so that it is freed with the last target that uses it
    for (PipelineTargetDesc &desc : all_) ReleaseTarget(desc);
}

} // namespace kivo::render
