#pragma once

#include <span>

namespace kivo::client {

// The whole program: plays the game in the current folder, and answers the exit code. The game's scripts get the
// arguments.
int RunClient(std::span<char *const> arguments);

} // namespace kivo::client
