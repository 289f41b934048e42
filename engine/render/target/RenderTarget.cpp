#include "engine/render/target/RenderTarget.h"

#include "engine/common/Truncate.h"
#include "engine/device/KivoDevice.h"
#include "engine/framework/Format.h"
#include "engine/render/RenderSwitches.h"
#include "engine/render/resource/TextureMgr.h"
#include "engine/render/target/RenderTargetMgr.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"
#include "engine/utils/xml/XmlDoc.h"

#include <cmath>

namespace kivo::render {
namespace {

using device::KivoDevice;

image::PixelFormat GetFormat(const rm::KVResource &surface) { return surface.GetRenderSurfaceImpl()->GetPixelFormat(); }

int32_t Stretch(int32_t edge, int32_t from, int32_t to) {
    if (from == to || from <= 0) return edge;
    return common::Truncate<int32_t>(std::round(float(edge) * float(to) / float(from)));
}

// Scales edges, not sizes, so that adjacent viewports stay adjacent.
device::Viewport Stretch(device::Viewport edges, TextureSize from, TextureSize to) {
    for (int32_t *x : {&edges.left, &edges.right}) *x = Stretch(*x, from.width, to.width);
    for (int32_t *y : {&edges.top, &edges.bottom}) *y = Stretch(*y, from.height, to.height);
    return edges;
}

// Other kinds of textures may share their device texture, as all missing files do. Copying to it would change all of
// them.
bool CanResolveTo(const ITexture &texture) {
    const TextureKind kind = texture.GetType();
    const image::PixelFormat format = texture.GetFormat();
    return (kind == TextureKind::Normal || kind == TextureKind::Cube) && !format.IsDepth() && !format.IsCompressed();
}

} // namespace

int32_t ScaleLength(int32_t length, float scale) {
    return length ? std::max(common::Truncate<int32_t>(float(length) * scale), 1) : 0;
}

RenderTarget::RenderTarget(std::string_view name, TargetId id, image::PixelFormat depthFormat)
    : name_(name), id_(id), ownDepthFormat_(depthFormat) {
    SetDepth(nullptr, depthFormat, false);
}

RenderTarget::~RenderTarget() { DropDeviceTarget(); }

// --- Device objects

RenderTarget::Surface RenderTarget::MakeSurface(const ITexture &texture, uint32_t face) {
    const std::shared_ptr<rm::KVResource> resource = texture.GetDeviceTexture();
    return resource ? rm::ResourceManager::Instance().CreateTextureSurface(resource, 0, face) : nullptr;
}

bool RenderTarget::AddColorSurface(Surface surface) {
    if (!surface || GetFormat(*surface).IsDepth()) return false;
    colors_.push_back(std::move(surface));
    return true;
}

bool RenderTarget::CreateDeviceObjects() {
    if (!colors_.empty()) return true;
    dirty_ = true;
    const ITexture *shown = GetResolveTexture();
    if ((!shown || CanResolveTo(*shown)) && CreateColorSurfaces() && CreateOwnDepth()) return true;
    colors_.clear();
    return false;
}

bool RenderTarget::CreateOwnDepth() {
    if (isDepthShared_) return true;
    const bool wanted = ownDepthFormat_ && !colors_.empty();
    depth_ = wanted ? RenderTargetMgr::CreateDepthStencilSurface(*colors_[0], ownDepthFormat_) : nullptr;
    return depth_ || !wanted;
}

void RenderTarget::ReleaseDeviceObjects() {
    DropDeviceTarget();
    colors_.clear();
    depth_.reset();
    copyTexture_.reset();
    previousFrameTexture_.reset();
}

// The device keeps a reference to the bound target, so unbind it first.
void RenderTarget::DropDeviceTarget() {
    if (IsBound()) KivoDevice::Current()->SetRenderTarget(nullptr);
    if (deviceTarget_) deviceTarget_->SetFeedbackResolver(nullptr);
    deviceTarget_.reset();
    dirty_ = true;
}

// A target that should have color surfaces but has none must not draw to the window instead.
bool RenderTarget::BuildDeviceTarget() {
    if (HasOwnColor() && colors_.empty()) return false;
    const bool hasSurfaces = !colors_.empty() || depth_;
    if (std::exchange(dirty_, false))
        deviceTarget_ =
            hasSurfaces ? rm::ResourceManager::Instance().CreateMultipleRenderTarget(colors_, depth_, {}) : nullptr;
    if (deviceTarget_) deviceTarget_->SetFeedbackResolver(this);
    return deviceTarget_ || !hasSurfaces;
}

bool RenderTarget::IsBound() const {
    const KivoDevice *device = KivoDevice::Current();
    return device && deviceTarget_ && device->GetRenderTarget() == deviceTarget_;
}

// --- Drawing

bool RenderTarget::Apply() {
    KivoDevice *device = KivoDevice::Current();
    if (!device || !BuildDeviceTarget()) return false;
    // Compare with the device's target, which is reset in every frame. An id would not do: ids are used again, and
    // surfaces change.
    if (device->GetRenderTarget() != deviceTarget_) device->SetRenderTarget(deviceTarget_);
    RenderTargetMgr &manager = RenderTargetMgr::Instance();
    manager.current_ = this;
    if (!std::exchange(usedThisFrame_, true)) SavePreviousFrame();

    const TextureSize drawn = GetPhysicalSize();
    const auto [left, top, right, bottom, nearest, farthest] = ToPhysicalPixels(clip_);
    device->SetViewport(ToPhysicalPixels(GetArea()));
    device->SetScissor(IsClipped() ? math3d::IntRect{left, top, right, bottom}
                                   : math3d::IntRect{0, 0, drawn.width, drawn.height});
    return true;
}

Viewport RenderTarget::GetArea() const {
    if (viewport_.width > 0 && viewport_.height > 0) return viewport_;
    const auto [width, height] = GetLogicalSize();
    return {0, 0, width, height, viewport_.minDepth, viewport_.maxDepth};
}

TextureSize RenderTarget::GetLogicalSize() const { return usesWindowPixels_ ? GetWindowSize() : GetSize(); }

TextureSize RenderTarget::GetPhysicalSize() const {
    const TextureSize size = GetSize();
    if (!dynamicResolution_ || !g_renderSwitches.dynamicResolution) return size;
    const float scale = RenderTargetMgr::Instance().GetResolutionScale();
    return {ScaleLength(size.width, scale), ScaleLength(size.height, scale)};
}

device::Viewport RenderTarget::ToPhysicalPixels(const Viewport &logical) const {
    const auto [x, y, width, height, minDepth, maxDepth] = logical;
    return Stretch({x, y, x + width, y + height, minDepth, maxDepth}, GetLogicalSize(), GetPhysicalSize());
}

Viewport RenderTarget::ToLogicalPixels(const device::Viewport &own) const {
    const auto [left, top, right, bottom, minDepth, maxDepth] = Stretch(own, GetPhysicalSize(), GetLogicalSize());
    return {left, top, right - left, bottom - top, minDepth, maxDepth};
}

void RenderTarget::ClearOnce(const math3d::Color32 *color, bool isForPart) {
    const ClearState wanted = isForPart ? ClearState::ForParts : ClearState::Cleared;
    if (clearState_ == ClearState::Cleared || clearState_ == wanted) return;
    clearState_ = wanted;
    if (autoClear_) ClearWith(color ? *color : clearColor_);
}

void RenderTarget::ForceClear() { ClearWith(clearColor_); }

void RenderTarget::ClearWith(math3d::Color32 color) const {
    KivoDevice *device = KivoDevice::Current();
    if (!device || device->GetDeviceState() != device::DeviceState::Ok) return;
    if (IsClipped()) device->SetViewport(ToPhysicalPixels(clip_)); // a clear is limited only by the viewport
    device->Clear(clearFlags_, color, 1, 0);
    if (IsClipped()) device->SetViewport(ToPhysicalPixels(GetArea()));
}

void RenderTarget::Resolve() {
    if (!IsBound()) return;
    KivoDevice &device = *KivoDevice::Current();
    if (const ITexture *texture = GetResolveTexture())
        device.CopyTargetToTexture({.generateMipmaps = texture->GetSurfaceMipLevels() > 1},
                                   texture->GetDeviceTexture());
    // Level 0 of the target's own texture is already up to date. A copy to the smallest level makes the device generate
    // all others from level 0.
    if (const ITexture *own = GetTexture(); own && own->GetSurfaceMipLevels() > 1)
        device.CopyTargetToTexture({.level = uint32_t(own->GetSurfaceMipLevels()) - 1, .generateMipmaps = true},
                                   own->GetDeviceTexture());
}

ITexture *RenderTarget::GetCopyTexture() {
    if (colors_.empty() || !IsBound()) return nullptr;
    if (!copyTexture_) copyTexture_ = MakeTexture("rt_copy", GetSize(), GetFormat(*colors_[0]));
    const bool isCopied =
        copyTexture_ && KivoDevice::Current()->CopyTargetToTexture({}, copyTexture_->GetDeviceTexture());
    return isCopied ? copyTexture_.get() : nullptr;
}

// Copies the last frame's picture before it is cleared, if a draw has read it in the last frame.
void RenderTarget::SavePreviousFrame() {
    const auto *own = dynamic_cast<const TextureBase *>(GetTexture());
    const bool isFlat = own && own->GetType() != TextureKind::Cube;
    ownTextures_ = {};
    if (isFlat) ownTextures_ = {own->GetDeviceTexture().get(), own->GetTopLevel().get()};
    if (std::exchange(hasFeedbackLoop_, false) && previousFrameTexture_)
        KivoDevice::Current()->CopyTargetToTexture({}, previousFrameTexture_->GetDeviceTexture());
}

// The first call returns a copy of what has been drawn so far, because there is no older picture.
std::shared_ptr<rm::KVResource> RenderTarget::FindReadableCopy(const rm::KVResource &texture) {
    if (&texture != ownTextures_[0] && &texture != ownTextures_[1]) return nullptr;
    hasFeedbackLoop_ = true;
    if (!previousFrameTexture_) {
        previousFrameTexture_ = MakeTexture("rt_past", GetSize(), GetFormat(*colors_[0]));
        if (previousFrameTexture_)
            KivoDevice::Current()->CopyTargetToTexture({}, previousFrameTexture_->GetDeviceTexture());
    }
    return previousFrameTexture_ ? previousFrameTexture_->GetDeviceTexture() : nullptr;
}

TexturePtr RenderTarget::MakeTexture(const char *name, TextureSize size, image::PixelFormat format) {
    return TextureMgr::Instance().CreateEmptyTexture(name, {.format = format,
                                                            .width = size.width,
                                                            .height = size.height,
                                                            .usage = TextureUsage::RenderTarget,
                                                            .mipLevels = 1});
}

// --- Depth

void RenderTarget::SetDepth(Surface surface, image::PixelFormat format, bool isShared) {
    depth_ = std::move(surface);
    depthFormat_ = format;
    isDepthShared_ = isShared;
    depthTexture_.reset();
    sharedDepthOwner_ = kNoTarget;
    dirty_ = true;
    clearFlags_ = device::ClearColor;
    if (format && !isShared) clearFlags_ |= device::ClearDepth | (format.HasStencil() ? device::ClearStencil : 0u);
}

bool RenderTarget::SetDepthSurface(const Surface &surface) {
    if (IsBackBuffer() || !surface || !surface->GetRenderSurfaceImpl()) return false;
    if (surface != depth_) SetDepth(surface, GetFormat(*surface), true);
    return true;
}

bool RenderTarget::SetDepthTexture(ITexture *texture) {
    if (IsBackBuffer() || !texture) return false;
    if (texture == depthTexture_.get() && depth_) return true;
    TexturePtr held = Hold(texture);
    if (!SetDepthSurface(MakeSurface(*texture))) return false;
    depthTexture_ = std::move(held);
    return true;
}

bool RenderTarget::ShareDepthSurface(TargetId id) {
    const RenderTarget *other = RenderTargetMgr::Instance().GetRenderTarget(id);
    if (!other || !SetDepthSurface(other->depth_)) return false;
    if (other->depthTexture_) depthTexture_ = Hold(other->depthTexture_.get());
    return true;
}

bool RenderTarget::ClearDepthSurface() {
    if (!depth_) return false;
    ownDepthFormat_ = {};
    SetDepth(nullptr, {}, false);
    return true;
}

// Call after a device reset, when all targets have their own surfaces again. If the owner is gone, the target goes
// back to the kind of depth buffer that it was created with.
bool RenderTarget::RestoreSharedDepth() {
    if (!isDepthShared_ || depth_) return true;
    const uint32_t clearFlags = clearFlags_; // may have been set by SetClearFlags
    if (SetDepthTexture(depthTexture_.get()) || ShareDepthSurface(sharedDepthOwner_)) {
        clearFlags_ = clearFlags;
        return true;
    }
    SetDepth(nullptr, ownDepthFormat_, false);
    return CreateOwnDepth();
}

// --- Sizes and reports

TextureSize RenderTarget::GetSize() const {
    const rm::KVResource *surface = colors_.empty() ? depth_.get() : colors_[0].get();
    if (!surface) return GetWindowSize();
    const rm::RenderSurfaceImpl &impl = *surface->GetRenderSurfaceImpl();
    return {int32_t(impl.GetWidth()), int32_t(impl.GetHeight())};
}

TextureSize RenderTarget::GetWindowSize() {
    const KivoDevice *device = KivoDevice::Current();
    const device::ISwapChain *window = device ? device->GetCurrentSwapChain().get() : nullptr;
    return window ? TextureSize{int32_t(window->GetWidth()), int32_t(window->GetHeight())} : TextureSize();
}

uint64_t RenderTarget::GetColorMemorySize() const {
    uint64_t bytes = 0;
    for (const Surface &color : colors_) bytes += color->GetImpl().GetSize();
    return bytes;
}

uint64_t RenderTarget::GetMemorySize() const {
    return GetColorMemorySize() + (depth_ ? depth_->GetImpl().GetSize() : 0);
}

void RenderTarget::WriteReport(const utils::XmlDoc &entry) const {
    const auto [left, top, right, bottom, nearest, farthest] = ToPhysicalPixels(GetArea());
    entry->SetAttributeString("", "name", name_);
    entry->SetAttributeString("", "size", sys::Format("%f (KB)", double(GetMemorySize()) / 1024));
    entry->SetAttributeInt("", "id", id_);
    entry->SetAttributeString("", "type", GetTypeName());
    if (!colors_.empty()) entry->SetAttributeString("", "format", GetFormat(*colors_[0]).ToString());
    entry->SetAttributeUInt("", "clear_state", uint32_t(clearState_));
    entry->SetAttributeUInt("", "width", uint32_t(right - left));
    entry->SetAttributeUInt("", "height", uint32_t(bottom - top));
    entry->SetAttributeString("", "depth_format", depth_ ? GetFormat(*depth_).ToString() : "0");
}

} // namespace kivo::render
