#pragma once

#include <map>
#include <string>
#include <vector>

namespace platform::d3d9 {

// What a shader's text gives its uniforms, by their names: each number in the order of the text, a matrix row by row.
using Defaults = std::map<std::string, std::vector<double>, std::less<>>;

} // namespace platform::d3d9
