#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace platform {

// Into words, by the rules of Windows: blanks and tabs part them and double quotes group. Before a quote, each pair of
// backslashes stands for one, and an odd one makes the quote a character; so does a second quote inside a group.
std::vector<std::string> SplitCommandLine(std::string_view line);

} // namespace platform
