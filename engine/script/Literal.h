#pragma once

#include <cstddef>
#include <initializer_list>

namespace kivo::python {

// A string literal that can be a template argument.
template <size_t size>
struct Literal {
    char text[size] = {};

    // Joins the parts. The rest of `text` is zero.
    template <size_t... sizes>
    consteval Literal(const char (&...parts)[sizes]) {
        char *end = text;
        for (const char *part : {static_cast<const char *>(parts)...})
            while (*part) *end++ = *part++;
    }
};
template <size_t... sizes>
Literal(const char (&...parts)[sizes]) -> Literal<(sizes + ...)>;

} // namespace kivo::python
