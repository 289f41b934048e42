#pragma once

#include "engine/framework/Format.h"
#include "engine/framework/Text.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

// The players' helpers on texts. These are UTF-8; wide ones exist only on the pipes.
namespace kivo::lanternplay {

using sys::Format;
using sys::FormatList;
using sys::SplitPieces;

std::string GetFileTitle(std::string_view path); // its last element, up to the last '.'
std::string GetProgramDir();

// Empty for what is not valid.
std::u16string Utf8ToWide(std::string_view text);
std::string WideToNarrow(std::u16string_view text);

std::string TrimChars(std::string_view text, std::string_view set);

using NamedValues = std::map<std::string, std::string>;
// What follows the last '?', as it stands. Of two equal keys the later holds.
NamedValues ParseQuery(std::string_view url);
std::string GetMapValue(const NamedValues &map, const std::string &key, const std::string &otherwise = {});

// Skips all that is outside the alphabet, padding too.
std::string Base64Decode(std::string_view text);

} // namespace kivo::lanternplay
