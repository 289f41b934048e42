#pragma once

#include "engine/framework/Format.h"
#include "engine/framework/Text.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

// Text functions for the player programs. Texts are UTF-8. UTF-16 is only used in the pipes.
namespace kivo::lanternplay {

using sys::Format;
using sys::FormatList;
using sys::SplitPieces;

std::string GetFileTitle(std::string_view path); // file name without its last extension
std::string GetProgramDir();

// These return an empty text if the input is invalid.
std::u16string Utf8ToWide(std::string_view text);
std::string WideToNarrow(std::u16string_view text);

std::string TrimChars(std::string_view text, std::string_view set);

using NamedValues = std::map<std::string, std::string>;
// Parses the part after the last '?', without decoding it. If a key occurs more than once, the last one is used.
NamedValues ParseQuery(std::string_view url);
std::string GetMapValue(const NamedValues &map, const std::string &key, const std::string &otherwise = {});

// Skips characters outside the alphabet, including padding.
std::string Base64Decode(std::string_view text);

} // namespace kivo::lanternplay
