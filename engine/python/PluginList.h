#pragma once

#include "engine/python/IPython.h"

#include <vector>

namespace kivo::game {
class ILibraryLoader;
}

namespace kivo::python {

// The libraries that scripts have loaded as plug-ins, which are called in every frame. Use under the interpreter's
// lock.
class PluginList {
public:
    // Calls the library's entry point, which creates its script modules. False if the library is not a plug-in, or if
    // its entry point fails.
    bool Add(game::ILibraryLoader &library, const char *name);
    void Update();
    void FinishFrame();
    void ShutDown();

private:
    std::vector<PluginEntry> entries_; // no duplicates; a call may add entries
};

} // namespace kivo::python
