#pragma once

#include "uikit/hal/RenderStates.h"

namespace cocos2d {

// Factors for the new color and the existing color, which are then added.
struct BlendFunc {
    hal::BlendFactor src = hal::BlendFactor::ONE;
    hal::BlendFactor dst = hal::BlendFactor::ZERO;

    static const BlendFunc DISABLE;
    static const BlendFunc ALPHA_PREMULTIPLIED;
    static const BlendFunc ALPHA_NON_PREMULTIPLIED;
    static const BlendFunc ADDITIVE;

    // The blending for a picture whose alpha is its opacity.
    static BlendFunc forAlpha(bool premultiplied) {
        return premultiplied ? ALPHA_PREMULTIPLIED : ALPHA_NON_PREMULTIPLIED;
    }

    constexpr bool operator==(const BlendFunc &) const = default;
};
inline constexpr BlendFunc BlendFunc::DISABLE{hal::BlendFactor::ONE, hal::BlendFactor::ZERO};
inline constexpr BlendFunc BlendFunc::ALPHA_PREMULTIPLIED{hal::BlendFactor::ONE, hal::BlendFactor::ONE_MINUS_SRC_ALPHA};
inline constexpr BlendFunc BlendFunc::ALPHA_NON_PREMULTIPLIED{hal::BlendFactor::SRC_ALPHA,
                                                              hal::BlendFactor::ONE_MINUS_SRC_ALPHA};
inline constexpr BlendFunc BlendFunc::ADDITIVE{hal::BlendFactor::SRC_ALPHA, hal::BlendFactor::ONE};

} // namespace cocos2d
