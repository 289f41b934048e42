/*
 * Implements what the back ends share: it tracks the frame, the render target and the swap chains,
 * and passes the API work to virtual functions. A frame runs from BeginRender, which processes
 * pending deletes, to EndRender, which presents and then moves the resource manager to the next
 * frame. Draw prepares its parameter and picks the back end's function by type id. The constructor
 * registers the device as the current one and as the resource factory, so both are in place before
 * a back end calls SetInitialized.
 */
#include "engine/device/KivoDevice.h"

#include "engine/common/log/DebugPrintf.h"
#include "engine/common/log/LibraryMessages.h"
#include "engine/device/RenderThread.h"
#include "engine/fx/EffectLog.h"
#include "engine/fx/Param.h"
#include "engine/fx/States.h"
#include "engine/kvdyntex/DynTexLog.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceLog.h"
#include "engine/rm/ResourceManager.h"

namespace kivo::device {
namespace {

// Set by the constructor and cleared by the destructor, so it is not null even while the device is
// still uninitialized.
KivoDevice *g_current = nullptr;

struct DefaultState {
    uint32_t id;
    uint32_t value;
};

// All other states are 0.
constexpr DefaultState kRenderDefaults[] = {
    {fx::RS_ZTest, 1},
    {fx::RS_ZFunc, fx::CmpLEqual},
    {fx::RS_ZWritable, 1},
    {fx::RS_StencilMask, 255},
    {fx::RS_StencilWriteMask, 255},
    {fx::RS_StencilFunc, fx::CmpAlways},
    {fx::RS_BackStencilMask, 255},
    {fx::RS_BackStencilWriteMask, 255},
    {fx::RS_BackStencilFunc, fx::CmpAlways},
    {fx::RS_BlendSrcFactor, fx::FactorSrcAlpha},
    {fx::RS_BlendDstFactor, fx::FactorInvSrcAlpha},
    {fx::RS_BlendSrcAlphaFactor, fx::FactorSrcAlpha},
    {fx::RS_BlendDstAlphaFactor, fx::FactorInvSrcAlpha},
    {fx::RS_ColorWriteMask, fx::ColorMaskAll},
    {fx::RS_CullMode, fx::CullBack},
};
constexpr DefaultState kSamplerDefaults[] = {
    {fx::SS_MinFilter, fx::FilterLinear}, {fx::SS_MagFilter, fx::FilterLinear}, {fx::SS_MipFilter, fx::FilterNearest},
    {fx::SS_AddressU, fx::AddressWrap},   {fx::SS_AddressV, fx::AddressWrap},   {fx::SS_AddressW, fx::AddressWrap},
};

// Changes the block it is given and returns the same pointer, so the constructor can create and
// fill each block in its initializer list.
template <size_t count>
std::shared_ptr<fx::States> WithDefaults(std::shared_ptr<fx::States> states, const DefaultState (&defaults)[count]) {
    for (auto [id, value] : defaults) fx::SetStateValue(states.get(), id, value);
    return states;
}

} // namespace

KivoDevice *KivoDevice::Current() { return g_current; }

KivoDevice::KivoDevice()
    : renderStates_(WithDefaults(fx::MakeAllRenderStates(), kRenderDefaults)),
      samplerStates_(WithDefaults(fx::MakeAllSamplerStates(), kSamplerDefaults)) {
    auto messages = std::make_shared<common::LibraryMessages<>>();
    fx::SetLogInterface(messages);
    rm::SetLogInterface(messages);
    dyntex::g_log.Install(messages);
    g_current = this;
    rm::ResourceManager::Instance().SetFactory(this);
}

KivoDevice::~KivoDevice() {
    rm::ResourceManager &manager = rm::ResourceManager::Instance();
    manager.FinishAllFrames();
    // Without this, the manager would keep a pointer to a destroyed device.
    manager.SetFactory(nullptr);
    g_current = nullptr;
}

void KivoDevice::SetInitialized(std::shared_ptr<ISwapChain> primary) {
    // Both pointers name the same chain until SetCurrentSwapChain selects another.
    primarySwapChain_ = std::move(primary);
    currentSwapChain_ = primarySwapChain_;
    initialized_ = true;
}

void KivoDevice::Uninitialize() {
    // This calls a pure virtual function, so Uninitialize must run while the back end's part of
    // the object still exists. In ~KivoDevice it would be too late.
    ForgetDeviceObjects();
    renderTarget_.reset();
    // Do this before the swap chain is released, because the graphics API may depend on it.
    rm::ResourceManager::Instance().FinishAllFrames();
    currentSwapChain_.reset();
    primarySwapChain_.reset();
    initialized_ = false;
}

DeviceState KivoDevice::Reset(SwapChainParam &param) {
    if (primarySwapChain_) primarySwapChain_->Reset(param);
    return ResetDevice();
}

DeviceState KivoDevice::ResetDevice() {
    BeginEpoch();
    return DoResetDevice();
}

void KivoDevice::BeginRender() {
    // A repeated call within a frame does nothing, so deletes are processed and DoBeginRender runs
    // once until EndRender clears the flag.
    if (inFrame_) return;
    rm::ResourceManager::Instance().ProcessDeletes();
    inFrame_ = true;
    DoBeginRender();
}

void KivoDevice::EndRender() {
    // Selects the swap chain's surfaces again and drops the device's reference to the last target
    // before the frame ends.
    SetRenderTarget(nullptr);
    rm::ResourceManager &manager = rm::ResourceManager::Instance();
    // Read this before NextFrame, so that DoEndRender and ProcessCommits get the number of the
    // frame that is ending.
    const uint32_t frame = manager.GetFrame();
    DoEndRender(frame);
    // Present leads to ProcessCommits once the GPU is done. Without a chain nothing would report
    // the frame, so its commits are processed right away.
    if (currentSwapChain_)
        currentSwapChain_->Present();
    else
        manager.ProcessCommits(frame);
    // Do this last. Callbacks of capture requests may write to resources that the frame has used, and must not wait for
    // its end.
    manager.NextFrame();
    inFrame_ = false;
}

void KivoDevice::SetStateBlock(const fx::States *states) { fx::ApplyStateBlock(states, this); }

void KivoDevice::SetSamplerStateBlock(uint32_t unit, const fx::States *states) {
    // Units that the device does not have are ignored. With 8 samplers, units 0 to 7 pass.
    if (unit < GetSamplerCount()) fx::ApplySamplerStateBlock(unit, states, this);
}

void KivoDevice::SetTextures(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures) {
    // Only a bound target can supply a resolver. Where it finds no readable copy, the texture
    // itself is set.
    rm::IFeedbackResolver *resolver = renderTarget_ ? renderTarget_->GetFeedbackResolver() : nullptr;
    for (uint32_t unit = 0; unit < samplerTextures.size(); ++unit) {
        // Entries are parameter indices plus one, and 0 means that the effect assigns nothing to
        // the unit. An entry of 3 at unit 1 sets params[2] on unit 1. Skipped units are left as
        // they were.
        if (!samplerTextures[unit]) continue;
        const fx::Param &param = *params[samplerTextures[unit] - 1];
        if (param.GetType() != fx::ParamType::Texture) continue;
        const auto texture = std::static_pointer_cast<rm::KVResource>(param.GetData());
        const auto copy = resolver && texture ? resolver->FindReadableCopy(*texture) : nullptr;
        SetTexture(unit, copy ? copy : texture);
    }
}

void KivoDevice::ResetStates() {
    SetStateBlock(renderStates_.get());
    // One block of defaults serves all units, because the unit is passed separately.
    for (uint32_t unit = 0; unit < GetSamplerCount(); ++unit) SetSamplerStateBlock(unit, samplerStates_.get());
}

void KivoDevice::Draw(const std::shared_ptr<DrawParam> &param, bool clone) {
    param->Prepare();
    DrawPrepared(*param, clone);
}

void KivoDevice::DrawPrepared(const DrawParam &param, bool clone) {
    // The type id makes the static casts valid. `clone` matters only for DrawIndiceParam, and a
    // type without a case here draws nothing.
    switch (param.GetTypeId()) {
    case DrawIndiceParam::kTypeId: {
        const auto &indexed = static_cast<const DrawIndiceParam &>(param);
        return clone ? DrawCloneIndice(indexed) : DrawIndice(indexed);
    }
    case DrawVerticeParam::kTypeId:
        return DrawVertice(static_cast<const DrawVerticeParam &>(param));
    case DrawIndiceInstanceParam::kTypeId: {
        const auto &instanced = static_cast<const DrawIndiceInstanceParam &>(param);
        if (instanced.instanceCount) return DrawIndiceInstance(instanced);
        return common::DebugPrintf("[KivoDevice::Draw]Invalid DrawIndiceInstanceParam");
    }
    }
}

void KivoDevice::SetRenderTarget(std::shared_ptr<rm::KVRenderTarget> target) {
    if (target) target->Commit();
    // The old target is still referenced by renderTarget_ during this call, so it stays alive
    // until the back end has switched away from it.
    DoSetRenderTarget(target ? target->GetImpl() : nullptr);
    renderTarget_.swap(target); // release the old target last
}

bool KivoDevice::CopyTargetToTexture(const TargetCopy &copy, const std::shared_ptr<rm::KVResource> &texture) {
    // The back end takes a reference, so a null texture or an implementation of another type must
    // end here with false.
    auto *impl = texture ? rm::As<rm::TextureImpl>(texture->Commit()) : nullptr;
    return impl && DoCopyTargetToTexture(copy, *impl);
}

bool KivoDevice::CopyTargetToSurface(const std::shared_ptr<rm::KVResource> &surface) {
    auto *impl = surface ? rm::As<rm::RenderSurfaceImpl>(surface->Commit()) : nullptr;
    return impl && DoCopyTargetToSurface(*impl);
}

bool KivoDevice::SetCurrentSwapChain(const std::shared_ptr<ISwapChain> &chain) {
    if (chain == currentSwapChain_) return true;
    // The member changes only after the back end has accepted the chain, so a failure leaves the
    // old one current.
    if (!DoSetCurrentSwapChain(chain)) return false;
    currentSwapChain_ = chain;
    return true;
}

void KivoDevice::RequestCapture(std::shared_ptr<ICaptureCallback> callback) {
    // Without a current swap chain the request is dropped, and the callback is not told.
    if (currentSwapChain_) currentSwapChain_->RequestCapture(std::move(callback));
}

bool KivoDevice::CheckCaps(const CapsRequirement &requirement) const {
    // Limits must be at least as high as required: 8 texture units satisfy a requirement of 8, but
    // not of 9. A missing feature counts only if the requirement asks for it.
    return caps_.maxVertexShaderConstants >= requirement.vertexShaderConstants &&
           caps_.textureUnits >= requirement.textureUnits && caps_.maxUserClipPlanes >= requirement.userClipPlanes &&
           caps_.maxTextureBlendStages >= requirement.textureBlendStages &&
           (caps_.separateAlphaBlend || !requirement.separateAlphaBlend) &&
           (caps_.twoSidedStencil || !requirement.twoSidedStencil);
}

void KivoDevice::FinishRecordedDraws() { FlushRenderCommands(); }

} // namespace kivo::device
