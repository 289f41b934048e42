#pragma once

#include <string>
#include <vector>

namespace platform {

// Starts the program of the first argument, found in PATH when it has no '/', without a shell. It gets this process's
// folder and environment and none of its files. False when it cannot be started.
bool StartProgram(const std::vector<std::string> &arguments);

} // namespace platform
