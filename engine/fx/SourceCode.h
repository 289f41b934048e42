#pragma once

#include <string>
#include <string_view>

// Examines a kfx source before the preprocessor runs.

namespace kivo::fx {

// Replaces comments and quoted text with spaces. Line breaks do not change.
std::string BlankCommentsAndStrings(std::string_view text);

// Call both with the result of BlankCommentsAndStrings.
int CountNestedParentheses(std::string_view code); // maximum depth
bool HasPragmaOnce(std::string_view code);         // on a line of its own

} // namespace kivo::fx
