/*
 * Starts the Direct3D 9 device, recovers it after a loss, records requested states and creates the
 * objects that depend on it. Initialize gets the driver, then the capabilities, then a swap chain,
 * which supplies the device. The pipeline, textures, scissor and viewport are only stored here,
 * while render and sampler states go to `states_`. Reset lets the swap chain do its part, and
 * DoResetDevice then brings the records of what is bound back in line with Direct3D.
 */
#include "engine/d3d9device/D3D9Device.h"

#include "engine/common/log/LogPrint.h"
#include "engine/d3d9device/D3D9Buffers.h"
#include "engine/d3d9device/D3D9Pipeline.h"
#include "engine/d3d9device/D3D9RenderSurface.h"
#include "engine/d3d9device/D3D9SwapChain.h"
#include "engine/d3d9device/D3D9Texture.h"
#include "engine/d3d9device/D3D9VertexFormat.h"
#include "engine/fx/DefineMap.h"
#include "engine/kvdyntex/DynamicTextureDx9.h"
#include "engine/kvimage/PixelFormats.h"

namespace kivo::device {

using namespace d3d;
using common::LogError;

// The kind and name of the API are filled in here, so they are known before there is a driver.
// InitDriver later replaces the whole struct, including these two fields.
D3D9Device::D3D9Device(Ref<IDirect3D9> direct3D)
    : d3d_(std::move(direct3D)), defines_(std::make_shared<fx::DefineMap>()) {
    adapters_ = {.apiKind = ApiKind::Direct3D9, .apiName = "D3D9"};
    for (const char *name : {"KIVO_HLSL", "KIVO_D3D9"}) defines_->Set(name, 1, false);
    // Direct3D places the texture origin at the top left and uses depths from 0 to 1, so both are
    // 0.
    for (const char *name : {"SYSTEM_UV_ORIGIN_LEFT_BOTTOM", "SYSTEM_DEPTH_RANGE_NEGATIVE"})
        defines_->Set(name, 0, false);
}

// Once the base class destructor runs, virtual calls no longer reach the overrides of this class,
// so the cleanup has to start here.
D3D9Device::~D3D9Device() { Uninitialize(); }

// --- Start and end

bool D3D9Device::Initialize(SwapChainParam &param) {
    auto refuse = [](const char *reason) {
        LogError("%s", reason);
        return false;
    };
    if (IsInitialized()) return refuse("[D3D9Device::Initialize] Device has already been initialized.");
    if (!param.window) return refuse("[D3D9Device::Initialize] Encounters invalid window handle.");
    if (!InitDriver()) return refuse("[D3D9Device::Initialize] InitDriver failed.");
    // InitDriver fills the list, so this test must follow it. With two adapters, 0 and 1 are kept,
    // but 2 becomes 0. The caller sees the change, because `param` is a reference.
    if (param.adapter >= adapters_.adapters.size()) param.adapter = 0;
    FillCaps(param.adapter);

    auto chain = std::make_shared<D3D9SwapChain>(*this, d3d_);
    if (!chain->Init(param)) return refuse("D3D9 primary swapchain init failed!");
    // Both plain pointers are taken before the chain is moved away below. ForgetDeviceObjects
    // clears them again.
    swapChain_ = chain.get();
    device_ = &chain->GetDevice();
    // This must come after FillCaps, which overwrites all of `caps_`.
    caps_.depthBits = chain->GetDepthFormat()->channels[0].bits;
    SetInitialized(std::move(chain));
    // What is remembered about device states cannot apply to a new device, so it is discarded
    // before ResetStates sets the defaults.
    states_.Invalidate(*device_);
    ResetStates();
    return true;
}

// Can be repeated after a failed start: an existing `d3d_`, whether passed to the constructor or
// created earlier, and a filled adapter list are kept.
bool D3D9Device::InitDriver() {
    if (!d3d_) d3d_ = Direct3DCreate9(D3D_SDK_VERSION);
    if (!d3d_)
        LogError("Direct3DCreate9 failed.");
    else if (adapters_.adapters.empty())
        adapters_ = DescribeAdapters(*d3d_);
    return d3d_ != nullptr;
}

void D3D9Device::FillCaps(uint32_t adapter) {
    D3DCAPS9 own;
    Check(d3d_->GetDeviceCaps(adapter, &own));
    maxRenderTargets_ = own.NumSimultaneousRTs;
    caps_ = DescribeCaps(own);
    // These two answers come from format queries, not from D3DCAPS9, so they are added after
    // DescribeCaps has filled the rest.
    caps_.depthTextures = HasTextures(D3DUSAGE_DEPTHSTENCIL, D3DFMT_INTZ);
    caps_.floatTextures = HasTextures(D3DUSAGE_RENDERTARGET, D3DFMT_A16B16G16R16F);
}

// Drops what belongs to the device but keeps `d3d_`, the adapter list and the defines. With
// `device_` null, GetDeviceState reports Lost and CreateResourceImpl returns null.
void D3D9Device::ForgetDeviceObjects() {
    pipeline_.reset();
    textures_ = {};
    bound_ = {};
    unitsInUse_ = 0;
    swapChain_ = nullptr;
    device_ = nullptr;
}

// --- Loss

DeviceState D3D9Device::GetDeviceState() {
    // Without a device, the state counts as lost. The default case covers D3DERR_DEVICENOTRESET,
    // which Direct3D returns once a lost device can be reset, and also every other code.
    switch (device_ ? device_->TestCooperativeLevel() : D3DERR_DEVICELOST) {
    case D3D_OK:
        return DeviceState::Ok;
    case D3DERR_DEVICELOST:
        return DeviceState::Lost;
    case D3DERR_DRIVERINTERNALERROR:
        return DeviceState::DriverError;
    default:
        return DeviceState::NeedsReset;
    }
}

// The stored textures are dropped first, because Direct3D refuses a reset while resources of the
// default pool still exist. If the swap chain fails but the device reports Ok, the result is
// NeedsReset; if the device reports Lost, that is returned unchanged.
DeviceState D3D9Device::Reset(SwapChainParam &param) {
    if (!swapChain_) return DeviceState::Lost;
    textures_ = {};
    const bool isReset = swapChain_->Reset(param);
    const DeviceState state = ResetDevice();
    // If the parameters are rejected before Direct3D gets them, the device itself stays usable and reports Ok.
    return isReset || state != DeviceState::Ok ? state : DeviceState::NeedsReset;
}

// The render target is the only binding carried over: its pointer is saved before `bound_` is
// emptied, and Bind selects it again afterwards. Other bindings start as unknown or null.
DeviceState D3D9Device::DoResetDevice() {
    if (!device_) return DeviceState::Lost;
    const D3D9Surfaces *target = bound_.target;
    bound_ = {};
    states_.Invalidate(*device_);
    // A reset unbinds these, but there may not have been one. So make sure that Direct3D matches `bound_`.
    for (uint32_t unit = 0; unit < kD3D9SamplerCount; ++unit) Check(device_->SetTexture(unit, nullptr));
    // Emptying `bound_` also records each stream as having no buffer. Without these calls, a
    // buffer left in Direct3D would contradict that record.
    for (uint32_t stream = 0; stream < kStreamCount; ++stream) Check(device_->SetStreamSource(stream, nullptr, 0, 0));
    Bind(target);
    ResetStates();
    return GetDeviceState();
}

// --- States

void D3D9Device::ApplyRenderState(uint32_t id, uint32_t value) {
    if (id >= fx::kRenderStateCount) return LogError("[D3D9Device::ApplyRenderState]Unknown RenderState %d", int(id));
    states_.SetRenderState(id, value);
}

void D3D9Device::ApplySamplerState(uint32_t sampler, uint32_t id, uint32_t value) {
    // The limits are exclusive: with a count of 16, sampler 15 is accepted and 16 is logged. A
    // rejected call leaves `states_` unchanged.
    if (sampler >= kD3D9SamplerCount)
        return LogError("[D3D9Device::ApplySamplerState]Sample index %d exceeds max %d", int(sampler),
                        int(kD3D9SamplerCount));
    if (id >= fx::kSamplerStateCount) return LogError("[D3D9Device::ApplySamplerState]Unknown SampleState %d", int(id));
    states_.SetSamplerState(sampler, id, value);
}

// The cast is unchecked, so the pipeline must come from LoadPipeline or CompilePipeline of this
// back end. Null is allowed and clears the selection.
void D3D9Device::SetPipeline(const std::shared_ptr<fx::IPipeline> &pipeline) {
    if (pipeline_ != pipeline) pipeline_ = std::static_pointer_cast<D3D9Pipeline>(pipeline);
}

void D3D9Device::SetTexture(uint32_t unit, const std::shared_ptr<rm::KVResource> &texture) {
    if (unit >= textures_.size() || textures_[unit] == texture) return;
    textures_[unit] = texture;
    // Unit 3 sets the bit with value 8. The bit is also set for a null texture, because Direct3D
    // may still have the previous one in that unit. The mask has 32 bits, so the sampler count
    // must not exceed 32.
    unitsInUse_ |= 1u << unit;
}

bool D3D9Device::SetViewport(const Viewport &viewport) {
    viewport_ = viewport;
    return true;
}

// Empty rectangles select the whole target, so scissor and viewport need no target size here. The
// base class resets the rest.
void D3D9Device::ResetStates() {
    scissor_ = {};
    viewport_ = {};
    KivoDevice::ResetStates();
}

void D3D9Device::BeginEvent(const char16_t *name) {
    constexpr uint32_t red = 0xFFFF0000;
    D3DPERF_BeginEvent(red, name);
}

// --- What it makes

std::shared_ptr<fx::IPipeline> D3D9Device::LoadPipeline(const char *data, uint32_t size, fx::PipelineContext *) {
    if (!device_) return nullptr;
    auto pipeline = std::make_shared<D3D9Pipeline>(*this, *device_);
    if (!pipeline->Compile(data, size)) return nullptr;
    pipeline->PrepareDraw();
    return pipeline;
}

// A missing device, a missing source and a failed stage all end at the same log line and return
// null. The pixel stage is not compiled if the vertex stage has failed.
std::shared_ptr<fx::IPipeline> D3D9Device::CompilePipeline(const std::shared_ptr<fx::ShaderSource> &vertex,
                                                           const std::shared_ptr<fx::ShaderSource> &pixel,
                                                           fx::PipelineContext *) {
    if (device_ && vertex && pixel) {
        auto pipeline = std::make_shared<D3D9Pipeline>(*this, *device_);
        if (pipeline->Compile(fx::ShaderStage::Vertex, *vertex) && pipeline->Compile(fx::ShaderStage::Pixel, *pixel)) {
            pipeline->PrepareDraw();
            return pipeline;
        }
    }
    LogError("Failed to compile vs or ps");
    return nullptr;
}

std::shared_ptr<IVertexFormat> D3D9Device::CreateVertexFormat(const StreamAssignment &assignment) {
    if (!device_) return nullptr;
    auto format = std::make_shared<D3D9VertexFormat>(*device_);
    return format->Initialize(assignment) ? format : nullptr;
}

std::unique_ptr<rm::KVResourceImpl> D3D9Device::CreateResourceImpl(rm::ResourceType type) {
    // Without a device, the type is replaced by None, which leads to the default case and null. So
    // no case has to test the pointer before using it.
    switch (device_ ? type : rm::ResourceType::None) {
    case rm::ResourceType::VertexBuffer:
        return std::make_unique<D3D9VertexBuffer>(*device_);
    case rm::ResourceType::IndexBuffer:
        return std::make_unique<D3D9IndexBuffer>(*device_);
    case rm::ResourceType::Texture:
        return std::make_unique<D3D9Texture>(*device_);
    case rm::ResourceType::RenderSurface:
        return std::make_unique<D3D9RenderSurface>(*device_);
    default:
        return nullptr;
    }
}

// Needs no device, only the limit read by FillCaps; before that, the limit is 1.
std::unique_ptr<rm::RenderTargetImpl> D3D9Device::CreateRenderTargetImpl() {
    return std::make_unique<D3D9RenderTarget>(maxRenderTargets_);
}

std::shared_ptr<dyntex::IDynamicTexture> D3D9Device::CreateDynamicTexture() {
    return device_ ? std::make_shared<dyntex::DynamicTextureDx9>(*device_) : nullptr;
}

// Wraps one level and face of an existing texture, which must be a D3D9Texture because the cast is
// unchecked. Returns null if there is no device or the surface cannot be set up.
std::unique_ptr<rm::RenderSurfaceImpl> D3D9Device::CreateTextureSurfaceImpl(rm::TextureImpl &texture, uint32_t level,
                                                                            uint32_t face) {
    if (!device_) return nullptr;
    auto surface = std::make_unique<D3D9RenderSurface>(*device_);
    return surface->DoInitialize(static_cast<D3D9Texture &>(texture), level, face) ? std::move(surface) : nullptr;
}

std::unique_ptr<rm::TextureImpl> D3D9Device::CreateTopLevelViewImpl(rm::TextureImpl &texture) {
    auto view = std::make_unique<D3D9Texture>(*device_);
    view->InitTopLevelView(static_cast<const D3D9Texture &>(texture));
    return view;
}

// --- Facts

bool D3D9Device::HasTextures(uint32_t usage, D3DFORMAT format) const {
    // D3DFMT_X8R8G8B8 is the display format that the query assumes, not the format being tested.
    // D3DFMT_UNKNOWN is 0, so a format that ToD3D cannot convert is refused without asking
    // Direct3D.
    return d3d_ && format && !Failed(d3d_->CheckDeviceFormat(0, D3DFMT_X8R8G8B8, usage, D3DRTYPE_TEXTURE, format));
}

bool D3D9Device::IsTextureFormatSupported(image::PixelFormat format) const { return HasTextures(0, ToD3D(format)); }

image::PixelFormat D3D9Device::GetColorFormat(bool alpha) const {
    return alpha ? image::PF_A8R8G8B8 : image::PF_R8G8B8;
}

} // namespace kivo::device
