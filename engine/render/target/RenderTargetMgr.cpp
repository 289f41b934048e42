#include "engine/render/target/RenderTargetMgr.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/device/KivoDevice.h"
#include "engine/render/target/TargetKinds.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"
#include "engine/utils/profiling/IPerfSystem.h"
#include "engine/utils/xml/XmlDoc.h"

namespace kivo::render {

using device::KivoDevice;

RenderTargetMgr &RenderTargetMgr::Instance() {
    static RenderTargetMgr &manager = *new RenderTargetMgr;
    return manager;
}

void RenderTargetMgr::Put(TargetId id, std::unique_ptr<RenderTarget> target) {
    std::erase(all_, targets_[id].get());
    targets_[id] = std::move(target);
    if (targets_[id]) all_.insert(std::ranges::lower_bound(all_, id, {}, &RenderTarget::GetId), targets_[id].get());
}

// --- Creation and release

bool RenderTargetMgr::CreateBackBuffer() {
    if (!KivoDevice::Current()) return false;
    std::unique_ptr<RenderTarget> target = std::make_unique<RenderTargetBackBuffer>("backbuffer", kBackBuffer);
    if (!target->CreateDeviceObjects()) return false;
    target->SetClearColor(0xff000000);
    ReleaseRenderTarget(kBackBuffer);
    Put(kBackBuffer, std::move(target));
    return true;
}

TargetId RenderTargetMgr::AllocateId() const {
    if (!targets_[kBackBuffer]) return kNoTarget;
    for (TargetId id = 1; id < kBackBuffer; ++id)
        if (!targets_[id]) return id;
    common::LogError("There can be no other render target: all %d are in use", kBackBuffer - 1);
    return kNoTarget;
}

template <class Kind, class... Arguments>
RenderTarget *RenderTargetMgr::Create(std::string_view name, const Arguments &...arguments) {
    const TargetId id = AllocateId();
    if (id == kNoTarget || !KivoDevice::Current()) return nullptr;
    std::unique_ptr<RenderTarget> target = std::make_unique<Kind>(name, id, arguments...);
    if (!target->CreateDeviceObjects()) return nullptr;
    Put(id, std::move(target));
    return targets_[id].get();
}

RenderTarget *RenderTargetMgr::CreateTextureTarget(std::string_view name, ITexture *texture, ITexture *renderTexture,
                                                   image::PixelFormat depthFormat, uint32_t cubeFace) {
    if (!texture) return Create<RenderTargetBackBuffer>(name);
    return Create<RenderTargetTexture>(name, texture, renderTexture ? renderTexture : texture, depthFormat, cubeFace);
}

RenderTarget *RenderTargetMgr::CreateSurfaceTarget(std::string_view name, const SurfaceTargetDesc &desc) {
    return Create<RenderTargetSurface>(name, desc);
}

RenderTarget *RenderTargetMgr::CreateMultipleTarget(std::string_view name, image::PixelFormat colorFormat,
                                                    TextureSize size) {
    return Create<MultipleRenderTarget>(name, colorFormat, size);
}

RenderTarget *RenderTargetMgr::CreateShadowMapTarget(std::string_view name, image::PixelFormat depthFormat) {
    return Create<ShadowMapRenderTarget>(name, depthFormat);
}

RenderTarget *RenderTargetMgr::CreateNullTarget(std::string_view name, image::PixelFormat depthFormat) {
    return Create<NULLRenderTarget>(name, depthFormat);
}

void RenderTargetMgr::ReleaseRenderTarget(TargetId id) {
    if (!targets_[id]) return;
    if (current_ == targets_[id].get()) current_ = nullptr;
    Put(id, nullptr);
    for (RenderTarget *target : all_)
        if (target->sharedDepthOwner_ == id) target->sharedDepthOwner_ = kNoTarget;
}

void RenderTargetMgr::DestroyAll() {
    current_ = nullptr;
    all_.clear();
    targets_ = {};
}

RenderTarget::Surface RenderTargetMgr::CreateDepthStencilSurface(const rm::KVResource &color,
                                                                 image::PixelFormat format) {
    const rm::RenderSurfaceImpl &like = *color.GetRenderSurfaceImpl();
    RenderTarget::Surface depth = rm::ResourceManager::Instance().CreateResource(
        rm::RenderSurfaceDesc{like.GetWidth(), like.GetHeight(), format, like.GetSampleCount()});
    if (!depth)
        common::LogError("Failed to create DepthStencilSurface (%d*%d)", int(like.GetWidth()), int(like.GetHeight()));
    return depth;
}

// --- Loss of the device

void RenderTargetMgr::ReleaseDeviceObjects() {
    for (RenderTarget *target : all_)
        for (RenderTarget *owner : all_)
            if (target->isDepthShared_ && !owner->isDepthShared_ && owner->depth_ && owner->depth_ == target->depth_)
                target->sharedDepthOwner_ = owner->GetId();
    for (RenderTarget *target : all_) target->ReleaseDeviceObjects();
    current_ = nullptr;
}

bool RenderTargetMgr::RecreateDeviceObjects() {
    if (!KivoDevice::Current()) return false;
    bool all = true;
    for (RenderTarget *target : all_) all &= target->CreateDeviceObjects();
    for (RenderTarget *target : all_) all &= target->RestoreSharedDepth();
    return all;
}

// --- A frame

void RenderTargetMgr::BeginFrame() {
    current_ = nullptr;
    for (RenderTarget *target : all_) {
        target->clearState_ = RenderTarget::ClearState::NotYet;
        target->usedThisFrame_ = false;
    }
}

void RenderTargetMgr::BeginRun() {
    for (RenderTarget *target : all_) target->stateBeforeRun_ = target->clearState_;
}

void RenderTargetMgr::RepeatRun() {
    for (RenderTarget *target : all_) target->clearState_ = target->stateBeforeRun_;
}

void RenderTargetMgr::ClearAllTargets() {
    RenderTarget *backBuffer = GetRenderTarget(kBackBuffer);
    if (backBuffer && backBuffer->Apply()) backBuffer->ClearOnce();
}

bool RenderTargetMgr::CopyTarget(RenderTarget &source, RenderTarget &destination, ITexture *depth) {
    KivoDevice *device = KivoDevice::Current();
    if (!device || destination.colors_.empty()) return false;
    if (&source == &destination) return true;
    // Binding a target changes the viewport and the scissor rectangle, so restore them afterwards.
    const std::shared_ptr<rm::KVRenderTarget> bound = device->GetRenderTarget();
    const device::Viewport viewport = device->GetViewport();
    const math3d::IntRect scissor = device->GetScissor();
    if (!source.BuildDeviceTarget()) return false;
    const bool switches = bound != source.deviceTarget_;
    if (switches) device->SetRenderTarget(source.deviceTarget_);

    const ITexture *texture = destination.GetTexture();
    bool isCopied = texture ? device->CopyTargetToTexture({.face = destination.GetFace()}, texture->GetDeviceTexture())
                            : device->CopyTargetToSurface(destination.colors_[0]);
    if (depth)
        isCopied &= device->CopyTargetToTexture({.source = device::TargetCopy::Depth}, depth->GetDeviceTexture());

    if (!switches) return isCopied;
    device->SetRenderTarget(bound);
    device->SetViewport(viewport);
    device->SetScissor(scissor);
    return isCopied;
}

// --- Statistics

// Lists each surface once, even if several targets share it.
std::vector<const rm::KVResource *> RenderTargetMgr::GetDepthSurfaces() const {
    std::vector<const rm::KVResource *> surfaces;
    for (RenderTarget *target : all_)
        if (target->depth_ && !std::ranges::count(surfaces, target->depth_.get()))
            surfaces.push_back(target->depth_.get());
    return surfaces;
}

void RenderTargetMgr::UpdateMemoryCounters() const {
    utils::IPerfSystem *profiler = common::g_interfaces.perfSystem;
    const KivoDevice *device = KivoDevice::Current();
    if (!profiler || !device || !device->GetCurrentSwapChain()) return;
    const device::ISwapChain &window = *device->GetCurrentSwapChain();
    const uint64_t pixels = uint64_t(window.GetWidth()) * window.GetHeight();
    uint64_t color = pixels * window.GetColorFormat()->bytesPerPixel;
    uint64_t depth = pixels * window.GetDepthFormat()->bytesPerPixel;
    for (RenderTarget *target : all_) color += target->GetColorMemorySize();
    for (const rm::KVResource *surface : GetDepthSurfaces()) depth += surface->GetImpl().GetSize();
    static utils::IPerfCounter &colorCounter = *profiler->GetCounter("VRam_RenderTarget");
    static utils::IPerfCounter &depthCounter = *profiler->GetCounter("VRam_DepthStencil");
    colorCounter.Add(double(color), 0);
    depthCounter.Add(double(depth), 0);
}

void RenderTargetMgr::WriteReport(const utils::XmlDoc &parent) const {
    const utils::XmlDoc report = parent.AddChild("RenderTargetMgr");
    const std::vector<const rm::KVResource *> depths = GetDepthSurfaces();
    auto writeDepthNumber = [&](const utils::XmlDoc &entry, const rm::KVResource *surface) {
        const auto number = surface ? uint32_t(std::ranges::find(depths, surface) - depths.begin()) + 1 : 0;
        entry->SetAttributeUInt("", "depth_surface", number);
    };
    for (RenderTarget *target : all_) {
        const utils::XmlDoc entry = report.AddChild("RenderTarget");
        target->WriteReport(entry);
        writeDepthNumber(entry, target->depth_.get());
    }
    for (const rm::KVResource *surface : depths) {
        const utils::XmlDoc entry = report.AddChild("DepthSurface");
        writeDepthNumber(entry, surface);
        entry->SetAttributeString("", "format", surface->GetRenderSurfaceImpl()->GetPixelFormat().ToString());
    }
}

} // namespace kivo::render
