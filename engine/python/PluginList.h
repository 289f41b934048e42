#pragma once

#include "engine/python/IPython.h"

#include <vector>

namespace kivo::game {
class ILibraryLoader;
}

namespace kivo::python {

// The libraries that have been loaded for the scripts and want to be called with each frame. Under the interpreter's
// lock.
class PluginList {
public:
    // Calls the library's entry point, with which it makes its script modules. False for one that is no plug-in, or
    // that fails.
    bool Add(game::ILibraryLoader &library, const char *name);
    void Update();
    void FinishFrame();
    void ShutDown();

private:
    std::vector<PluginEntry> entries_; // each once; a call may add others
};

} // namespace kivo::python
