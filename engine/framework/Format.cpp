/*
 * Formats text in the "C" locale in two passes: FormatList measures the text with FormatInto,
 * allocates it, and calls FormatInto again to write it.
 */
#include "engine/framework/Format.h"

#include <algorithm>
#include <clocale>
#include <cstdio>

namespace kivo::sys {

std::string Format(const char *format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::string text = FormatList(format, arguments);
    va_end(arguments);
    return text;
}

std::string FormatList(const char *format, va_list arguments) {
    va_list again;
    // The measuring pass uses up `arguments`, so the writing pass needs this copy.
    va_copy(again, arguments);
    // A negative length means an error and gives an empty text.
    std::string text(size_t(std::max(FormatInto(nullptr, 0, format, arguments), 0)), '\0');
    FormatInto(text.data(), text.size() + 1, format, again);
    va_end(again);
    return text;
}

int FormatInto(char *text, size_t size, const char *format, va_list arguments) {
    static const locale_t classic = newlocale(LC_ALL_MASK, "C", nullptr);
    const locale_t chosen = uselocale(classic); // only for this thread
    const int length = std::vsnprintf(text, size, format, arguments);
    uselocale(chosen);
    return length;
}

} // namespace kivo::sys
