#pragma once

#include <string>
#include <vector>

namespace platform {

// Starts the program of the first argument, found in PATH when it has no '/', without a shell. It gets this process's
// folder and environment and none of its files. False when it cannot be started.
bool StartProgram(const std::vector<std::string> &arguments);

// True for the first process of this user that claims the name. It keeps the name until it ends, however it ends.
bool ClaimName(const std::string &name);

// The id of the process that started this one; 0 when the system does not tell.
int ParentProcess();

} // namespace platform
