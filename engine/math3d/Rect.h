#pragma once

#include "engine/math3d/Forward.h"

namespace kivo::math3d {

template <class T>
struct _Rect {
    T left{}, top{}, right{}, bottom{};

    constexpr bool operator==(const _Rect &) const = default;
};

} // namespace kivo::math3d
