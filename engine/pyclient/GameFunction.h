#pragma once

#include "engine/python/IPython.h"

namespace kivo::pyclient {

// Calls a function of the scripts' module `game`. Does nothing if there are no scripts, or no such function.
template <class... Arguments>
void CallGame(python::IPython *host, const char *function, const char *format = "()", Arguments... arguments) {
    if (host) host->CallModuleFunction("game", function, nullptr, nullptr, format, arguments...);
}

} // namespace kivo::pyclient
