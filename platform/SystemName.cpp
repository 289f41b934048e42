#include "platform/SystemName.h"

#include <cstdio>
#include <unistd.h>

namespace platform {

SystemName::SystemName(std::string_view name) {
    std::snprintf(text_, sizeof text_, "/kivo.%u.%.*s", geteuid(), int(name.size()), name.data());
    for (char *c = text_ + 1; *c; ++c) {
        if (*c == '/' || *c == '\\') *c = '_';
    }
}

} // namespace platform
