#pragma once

#include <string>

namespace platform {

// Returns true for the first process of this user that claims the name. The claim lasts until the process ends, even by
// a crash.
bool ClaimName(const std::string &name);

} // namespace platform
