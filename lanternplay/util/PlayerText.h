#pragma once

#include "engine/framework/Format.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

// The players' helpers on texts. These are UTF-8; wide ones exist only on the pipes.
namespace kivo::lanternplay {

using sys::Format;
using sys::FormatList;

// A separator is '\' or '/'. Without one, each of the first two is the whole path.
std::string GetDirPart(std::string_view path);
std::string GetFileNamePart(std::string_view path);
std::string GetFileTitle(std::string_view path); // the name up to its last '.'
std::string GetProgramDir();

// Empty for what is not valid.
std::u16string Utf8ToWide(std::string_view text);
std::string WideToNarrow(std::u16string_view text);

// Empty pieces stay, but for one at the end.
std::vector<std::string> SplitString(std::string_view delimiter, std::string_view text);
std::string TrimChars(std::string_view text, std::string_view set);

using TextMap = std::map<std::string, std::string>;
// What follows the last '?', as it stands. Of two equal keys the later holds.
TextMap ParseQuery(std::string_view url);
std::string GetMapValue(const TextMap &map, const std::string &key, const std::string &otherwise = {});
// Everything but ASCII letters and digits.
std::string UrlEncode(std::string_view text);

// Skips all that is outside the alphabet, padding too.
std::string Base64Decode(std::string_view text);

} // namespace kivo::lanternplay
