#pragma once

#include <string_view>

// The names of this user's shared blocks, events and pipes. Processes that have opened an object can use it even after
// its name was removed. Then nothing is left behind, however they end.
namespace platform {

void RemoveSharedName(std::string_view name);
// Removes all names that begin with `prefix`.
void RemoveSharedNames(std::string_view prefix);

} // namespace platform
