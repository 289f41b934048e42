#include "engine/python/PluginList.h"

#include "engine/common/log/LogPrint.h"
#include "engine/game/ILibraryMgr.h"
#include "engine/python/Python.h"

#include <algorithm>

namespace kivo::python {

// All libraries are part of the client, so a library that is not a plug-in does not have to be released.
bool PluginList::Add(game::ILibraryLoader &library, const char *name) {
    const auto findApi = [](const char *version) { return Python::Instance().GetApi(version); };
    if (const auto init = reinterpret_cast<game::PluginInit>(library.GetSymbol("init_plugin"))) {
        const PluginEntry *entry = init(findApi);
        if (!entry) {
            common::LogError("Plugin (%s) has not been initialized!", name);
            return false;
        }
        if (!std::ranges::count(entries_, *entry)) entries_.push_back(*entry);
        return true;
    }
    // The older entry point has no callbacks.
    const auto init = reinterpret_cast<void (*)(game::PythonApiLookup)>(library.GetSymbol("init"));
    if (init) init(findApi);
    return init;
}

void PluginList::Update() {
    for (size_t i = 0; i < entries_.size(); ++i) entries_[i].update(0);
}

void PluginList::FinishFrame() {
    for (size_t i = 0; i < entries_.size(); ++i) entries_[i].finish(0);
}

void PluginList::ShutDown() {
    for (size_t i = 0; i < entries_.size(); ++i) entries_[i].shutdown(0);
}

} // namespace kivo::python
