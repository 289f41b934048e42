#pragma once

#include "engine/script/Mistakes.h"

#include <string>
#include <type_traits>

namespace kivo::zidaruz {

namespace detail {

template <auto function, class Signature = decltype(+function)>
struct PictureCall;
template <auto function, class Result, class... Parameters>
struct PictureCall<function, Result *(*)(Parameters...)> {
    static Result *Call(Parameters... arguments) {
        Result *result = function(arguments...);
        const std::string *picture = nullptr;
        const auto look = [&](const auto &argument) {
            if constexpr (std::is_same_v<decltype(argument), const std::string &>) picture = &argument;
        };
        (look(arguments), ...);
        if (!result && picture) python::WarnAuthor("cannot load image %s", picture->c_str());
        return result;
    }
};

} // namespace detail

// Binds a function whose last string is the name of a picture. If it returns null, the picture does not load, and a
// warning is logged.
//
//     Static<"create", Shown<&SpriteFrame::create>>,
template <auto function>
inline constexpr auto Shown = &detail::PictureCall<function>::Call;

} // namespace kivo::zidaruz
