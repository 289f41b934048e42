#include "engine/zidaruz/hal/KivoCocosRenderStates.h"

#include "engine/device/KivoDevice.h"
#include "engine/fx/States.h"

namespace kivo::zidaruz {

namespace hal = cocos2d::hal;
using namespace fx;

namespace {

// The engine's values, indexed by those of the interface.
constexpr CompareFunc kCompareFuncs[] = {CmpNever,   CmpLess,     CmpEqual,  CmpLEqual,
                                         CmpGreater, CmpNotEqual, CmpGEqual, CmpAlways};
constexpr StencilOp kStencilOps[] = {StencilKeep, StencilZero,   StencilReplace,  StencilIncr,
                                     StencilDecr, StencilInvert, StencilIncrWrap, StencilDecrWrap};
constexpr BlendFactor kBlendFactors[] = {
    FactorZero,        FactorZero,          FactorOne,           FactorSrcColor,        FactorInvSrcColor,
    FactorSrcAlpha,    FactorInvSrcAlpha,   FactorDstAlpha,      FactorInvDstAlpha,     FactorDstColor,
    FactorInvDstColor, FactorAlphaSaturate, FactorConstantColor, FactorInvConstantColor};
constexpr BlendOp kBlendOps[] = {BlendAdd, BlendSub, BlendInvSub, BlendMin, BlendMax};

template <class Number, size_t count>
uint32_t Translate(const Number (&table)[count], auto code, Number fallback) {
    return uint32_t(code) < count ? table[uint32_t(code)] : fallback;
}
uint32_t ToEngine(hal::CompareFunction code) { return Translate(kCompareFuncs, code, CmpAlways); }
uint32_t ToEngine(hal::StencilOperation code) { return Translate(kStencilOps, code, StencilKeep); }
uint32_t ToEngine(hal::BlendFactor code) { return Translate(kBlendFactors, code, FactorZero); }
uint32_t ToEngine(hal::BlendOperation code) { return Translate(kBlendOps, code, BlendAdd); }

struct AlphaFactors {
    hal::BlendFactor source, destination;
};

// With straight alpha, a color is multiplied by its alpha, but alpha itself must not be. Additive light covers nothing.
AlphaFactors GetCoverage(const hal::BlendState &blend) {
    using enum hal::BlendFactor;
    if (blend.dstFactor == ONE) return {ZERO, ONE};
    return {blend.srcFactor == SRC_ALPHA ? ONE : blend.srcFactor, blend.dstFactor};
}

} // namespace

void KivoCocosRenderStates::setDepthState(const hal::DepthState *state) {
    if (state) depth = *state;
    device::KivoDevice &device = *device::KivoDevice::Current();
    device.ApplyRenderState(RS_ZTest, depth.depthTest);
    device.ApplyRenderState(RS_ZWritable, depth.depthWrite);
    device.ApplyRenderState(RS_ZFunc, ToEngine(depth.depthFunc));
}

void KivoCocosRenderStates::setStencilState(const hal::StencilState *state) {
    if (state) stencil = *state;
    auto both = [&device = *device::KivoDevice::Current()](RenderStateId front, RenderStateId back, uint32_t value) {
        device.ApplyRenderState(front, value);
        device.ApplyRenderState(back, value);
    };
    both(RS_StencilMask, RS_BackStencilMask, stencil.readMask);
    both(RS_StencilWriteMask, RS_BackStencilWriteMask, stencil.writeMask);
    both(RS_StencilTest, RS_BackStencilTest, stencil.enabled);
    both(RS_StencilFunc, RS_BackStencilFunc, ToEngine(stencil.func));
    both(RS_StencilFailOp, RS_BackStencilFailOp, ToEngine(stencil.failOp));
    both(RS_StencilZFailOp, RS_BackStencilZFailOp, ToEngine(stencil.depthFailOp));
    both(RS_StencilPassOp, RS_BackStencilPassOp, ToEngine(stencil.passOp));
    both(RS_StencilRef, RS_BackStencilRef, uint32_t(stencil.ref));
}

void KivoCocosRenderStates::setBlendState(const hal::BlendState *state) {
    if (state) blend = *state;
    device::KivoDevice &device = *device::KivoDevice::Current();
    device.ApplyRenderState(RS_BlendSeparateAlpha, drawsToTexture_);
    device.ApplyRenderState(RS_Blend, blend.enabled);
    device.ApplyRenderState(RS_BlendSrcFactor, ToEngine(blend.srcFactor));
    device.ApplyRenderState(RS_BlendDstFactor, ToEngine(blend.dstFactor));
    device.ApplyRenderState(RS_BlendOp, ToEngine(blend.op));
    if (!drawsToTexture_) return;
    const AlphaFactors alpha = GetCoverage(blend);
    device.ApplyRenderState(RS_BlendSrcAlphaFactor, ToEngine(alpha.source));
    device.ApplyRenderState(RS_BlendDstAlphaFactor, ToEngine(alpha.destination));
    device.ApplyRenderState(RS_BlendAlphaOp, ToEngine(blend.op));
}

void KivoCocosRenderStates::setDrawsToTexture(bool drawsToTexture) {
    if (std::exchange(drawsToTexture_, drawsToTexture) != drawsToTexture) setBlendState(nullptr);
}

void KivoCocosRenderStates::setRasterState(const hal::RasterState *state) {
    if (state) raster = *state;
    device::KivoDevice &device = *device::KivoDevice::Current();
    if (raster.cullMode >= 0 && raster.cullMode <= 2) device.ApplyRenderState(RS_CullMode, CullNone);
    device.ApplyRenderState(RS_ScissorTest, raster.scissorTest);
    device.ApplyRenderState(RS_FrontFace, raster.frontFaceCCW ? FrontFaceCCW : FrontFaceCW);
}

} // namespace kivo::zidaruz
