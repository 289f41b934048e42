/*
 * Creates each distinct combination of state values once and returns the shared block for every
 * later request. A description is flattened into a list of values, which its group packs into a
 * key and looks up. The constructor builds the presets through the same functions, so asking for
 * the values of a preset returns the very block of that preset.
 */
#include "engine/render/effect/StatesCache.h"

#include <algorithm>

namespace kivo::render {

using namespace fx;

StatesCache::Group::Group(std::initializer_list<uint32_t> ids, StateKind kind)
    : prototype_(MakeStates(ids.begin(), ids.size(), kind)) {}

// Returns the block with exactly these values, and creates it on a miss. There must be one value
// for each id of the group, because the key is packed from the list without passing its length.
// The returned reference stays valid: entries are never erased, and growing the table does not
// move them.
const StatesPtr &StatesCache::Group::Get(std::initializer_list<uint32_t> values) {
    const uint64_t key = PackStateValues64(prototype_.get(), values.begin());
    // Equal keys do not prove equal values, so each candidate is compared in full.
    for (auto [block, end] = blocks_.equal_range(key); block != end; ++block)
        if (std::equal(values.begin(), values.end(), block->second->values)) return block->second;
    std::shared_ptr<States> block = MakeStatesCopy(prototype_.get());
    std::ranges::copy(values, block->values);
    return blocks_.emplace(key, std::move(block))->second;
}

StatesCache &StatesCache::Instance() {
    static StatesCache &cache = *new StatesCache;
    return cache;
}

// A block keeps its values in ascending order of the ids, so all lists here have this order.
StatesCache::StatesCache()
    : rasterizer_({RS_ScissorTest, RS_CullMode, RS_FrontFace, RS_FillMode}, StateKind::Render),
      depth_({RS_ZTest, RS_ZFunc, RS_ZWritable}, StateKind::Render),
      stencil_({RS_StencilMask, RS_StencilWriteMask, RS_StencilTest, RS_StencilPassOp, RS_StencilFailOp,
                RS_StencilZFailOp, RS_StencilFunc, RS_BackStencilMask, RS_BackStencilWriteMask, RS_BackStencilTest,
                RS_BackStencilPassOp, RS_BackStencilFailOp, RS_BackStencilZFailOp, RS_BackStencilFunc},
               StateKind::Render),
      blend_({RS_Blend, RS_BlendColor, RS_BlendSrcFactor, RS_BlendDstFactor, RS_BlendOp, RS_BlendSeparateAlpha,
              RS_BlendSrcAlphaFactor, RS_BlendDstAlphaFactor, RS_BlendAlphaOp, RS_ColorWriteMask},
             StateKind::Render),
      sampler_(
          {SS_MinFilter, SS_MagFilter, SS_MipFilter, SS_LodBias, SS_AddressU, SS_AddressV, SS_AddressW, SS_Anisotropy},
          StateKind::Sampler) {
    rasterizerPreset_ = GetRasterizerStates({});
    depthPresets_ = {GetDepthStates({}), GetDepthStates({.write = false}),
                     GetDepthStates({.test = false, .write = false})};
    stencilPreset_ = GetStencilStates({});
    samplerPreset_ = GetSamplerStates({});

    constexpr BlendDesc blends[] = {
        {},
        {.enable = true},
        {.enable = true, .destination = FactorOne},
        {.enable = true, .source = FactorDstColor, .destination = FactorZero},
        {.enable = true, .source = FactorSrcColor, .destination = FactorInvSrcColor},
    };
    // Ten presets come from five descriptions: preset 6, for example, takes entry 6 % 5 = 1, plain
    // blending. From OffRGB on, they also leave the alpha channel unwritten.
    for (size_t i = 0; i < blendPresets_.size(); ++i) {
        BlendDesc desc = blends[i % std::size(blends)];
        if (i >= size_t(BlendPreset::OffRGB)) desc.writeMask = ColorMaskRGB;
        blendPresets_[i] = GetBlendStates(desc);
    }
}

const StatesPtr &StatesCache::GetRasterizerStates(const RasterizerDesc &desc) {
    return rasterizer_.Get({desc.scissorTest, desc.cullMode, desc.frontFace, desc.fillMode});
}

const StatesPtr &StatesCache::GetDepthStates(const DepthDesc &desc) {
    return depth_.Get({desc.test, desc.func, desc.write});
}

const StatesPtr &StatesCache::GetStencilStates(const StencilDesc &desc) {
    // Seven values for the front, then the same seven for the back, in the order of the ids that
    // the constructor gives to stencil_.
    const auto &[front, back] = desc;
    return stencil_.Get({front.readMask, front.writeMask, front.test, front.passOp, front.failOp, front.depthFailOp,
                         front.func, back.readMask, back.writeMask, back.test, back.passOp, back.failOp,
                         back.depthFailOp, back.func});
}

const StatesPtr &StatesCache::GetBlendStates(const BlendDesc &desc) {
    return blend_.Get({desc.enable, desc.constant, desc.source, desc.destination, desc.op, desc.separateAlpha,
                       desc.sourceAlpha, desc.destinationAlpha, desc.alphaOp, desc.writeMask});
}

const StatesPtr &StatesCache::GetSamplerStates(const SamplerDesc &desc) {
    // The bias keeps its bit pattern instead of being converted to an integer, so a fraction such
    // as 0.5 is not lost.
    return sampler_.Get({desc.minFilter, desc.magFilter, desc.mipFilter, std::bit_cast<uint32_t>(desc.lodBias),
                         desc.addressU, desc.addressV, desc.addressW, desc.anisotropy});
}

} // namespace kivo::render
