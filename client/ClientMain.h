#pragma once

#include <span>

namespace kivo::client {

// Runs the game in the current folder and returns the exit code. The arguments are passed on to the game's scripts.
int RunClient(std::span<char *const> arguments);

} // namespace kivo::client
