#pragma once

#include <map>
#include <string>
#include <vector>

namespace platform::d3d9 {

// The initial values of uniforms in a shader's source, by name. Numbers are in the order of the source, and matrices
// row by row.
using Defaults = std::map<std::string, std::vector<double>, std::less<>>;

} // namespace platform::d3d9
