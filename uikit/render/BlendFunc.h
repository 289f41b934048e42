#pragma once

#include "uikit/hal/RenderStates.h"

namespace cocos2d {

// What the new colour and the one that is there are multiplied by before they are added.
struct BlendFunc {
    hal::BlendFactor src = hal::BlendFactor::ONE;
    hal::BlendFactor dst = hal::BlendFactor::ZERO;

    static const BlendFunc DISABLE;
    static const BlendFunc ALPHA_PREMULTIPLIED;
    static const BlendFunc ALPHA_NON_PREMULTIPLIED;
    static const BlendFunc ADDITIVE;

    // What lets a picture's alpha say how much of it is seen.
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
