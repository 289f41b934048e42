#pragma once

#include <string_view>

// The names of this user's blocks, events and pipes. An object whose name is taken away stays with those who hold it,
// and leaves nothing behind however they end.
namespace platform {

void RemoveSharedName(std::string_view name);
// All that begin so.
void RemoveSharedNames(std::string_view prefix);

} // namespace platform
