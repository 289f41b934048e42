#pragma once

#include "engine/fx/TypeSpec.h"

#include <cstdint>
#include <string_view>

namespace kivo::fx {

// State keywords in older sources, which set several states each. Their values follow those of the state ids.
enum CompatibilityState : uint32_t {
    CompatAlphaFunc = 64,
    CompatBackStencilOperation,
    CompatBlendFactor,
    CompatBlendOperation,
    CompatDepthOffset,
    CompatEnableAlphaTest,
    CompatStencilMask,
    CompatStencilOperation,
    CompatStencilRef,
    CompatStencilWriteMask,
    CompatSamplerFilter // a sampler state; its values are FilterPreset or 0
};

enum FilterPreset : uint32_t { FILTER_BILINEAR = 60, FILTER_TRILINEAR, FILTER_ANISOTROPIC, FILTER_POINT };

struct Keyword {
    int terminal;   // KFXGrammar::token
    uint32_t value; // a state id, a shader stage, or a number
    TypeSpec type;  // only for TYPE
};

// Returns null if the text is not a keyword. Case-sensitive.
const Keyword *FindKeyword(std::string_view text);

} // namespace kivo::fx
