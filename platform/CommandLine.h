#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace platform {

// Splits a command line into words by the rules of Windows. Spaces and tabs separate words, except inside double
// quotes. Before a quote, each pair of backslashes stands for one backslash, and a remaining one makes the quote a
// literal character. Inside quotes, two quotes are also a literal one.
std::vector<std::string> SplitCommandLine(std::string_view line);

} // namespace platform
