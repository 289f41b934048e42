#pragma once

#include <cstdarg>
#include <cstddef>
#include <string>

// Format text like printf, but independent of the locale. The script of a game may have set a locale that writes "0,5".
namespace kivo::sys {

[[gnu::format(printf, 1, 2)]] std::string Format(const char *format, ...);
std::string FormatList(const char *format, va_list arguments);
// Like vsnprintf: cuts the text to `size` including a final zero, and returns the full length.
int FormatInto(char *text, size_t size, const char *format, va_list arguments);

} // namespace kivo::sys
