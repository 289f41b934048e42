#pragma once

#include <string>
#include <string_view>

// Looks at a kfx source before the preprocessor does.

namespace kivo::fx {

// The text with blanks in place of its remarks and of what stands in quotes. Lines stay as they are.
std::string KeepCode(std::string_view text);

// Both take what KeepCode gives.
int CountNestedParentheses(std::string_view code); // at the deepest place
bool HasPragmaOnce(std::string_view code);         // as a line of its own

} // namespace kivo::fx
