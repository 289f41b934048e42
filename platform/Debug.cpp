#include "platform/Debug.h"

#include <cstdio>

namespace platform {

void DebugOutput(const char *text) { std::fputs(text, stderr); }

} // namespace platform
