#include "engine/render/extended/TechniqueStates.h"

#include "engine/render/effect/StatesCache.h"

namespace kivo::render {

PassStates GetOverlayStates() {
    return {.depth = StatesCache::Instance().GetDepthPreset(DepthPreset::Test).get(),
            .depthBias = -0.000004f,
            .slopeBias = -1};
}

const fx::States *GetStencilStates(StencilDesc::Face face) {
    face.test = true;
    return StatesCache::Instance().GetStencilStates({.front = face}).get();
}

PassStates GetClearMarkStates(uint8_t bits) {
    return {.depth = StatesCache::Instance().GetDepthPreset(DepthPreset::Off).get(),
            .stencil =
                GetStencilStates({.readMask = 1, .writeMask = bits, .passOp = fx::StencilZero, .func = fx::CmpEqual}),
            .blend = GetNoColorStates(),
            .rasterizer = GetBothFacesStates(),
            .stencilRef = 1};
}

const fx::States *GetNoColorStates() { return StatesCache::Instance().GetBlendStates({.writeMask = 0}).get(); }

const fx::States *GetBothFacesStates() {
    return StatesCache::Instance().GetRasterizerStates({.cullMode = fx::CullNone}).get();
}

} // namespace kivo::render
