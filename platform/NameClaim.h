#pragma once

#include <string>

namespace platform {

// True for the first process of this user that claims the name. It keeps the name until it ends, however it ends.
bool ClaimName(const std::string &name);

} // namespace platform
