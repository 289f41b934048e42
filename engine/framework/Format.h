#pragma once

#include <cstdarg>
#include <cstddef>
#include <string>

// Texts by printf's rules, the same in every locale: a game's script may have chosen one that writes "0,5".
namespace kivo::sys {

[[gnu::format(printf, 1, 2)]] std::string Format(const char *format, ...);
std::string FormatList(const char *format, va_list arguments);
// As vsnprintf: cut to the size, with a zero behind it. The whole length.
int FormatInto(char *text, size_t size, const char *format, va_list arguments);

} // namespace kivo::sys
