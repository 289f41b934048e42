#pragma once

#include <string>
#include <string_view>
#include <vector>

// Texts and the machine's paths, taken apart as the crash service expects.
namespace kivo::faultpost {

std::string PathFileName(const std::string &path);
// With its last '/'; empty for a plain name.
std::string PathDirectory(const std::string &path);
// The folder that holds a folder given as PathDirectory gives it, in the same form.
std::string ParentDirectory(const std::string &directory);
std::string PathTitle(const std::string &name);
// "unknown" when there is none.
std::string PathExtension(const std::string &path);

// Empty pieces count, but for one behind the last separator.
std::vector<std::string> SplitString(std::string_view text, char separator);

} // namespace kivo::faultpost
