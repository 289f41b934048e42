#pragma once

#include "engine/game/ILibraryMgr.h"

#include <cstdint>
#include <optional>

namespace kivo::game {

// One library of the program: its two functions, and whether its module is initialized.
class LibraryLoader2 final : public ILibraryLoader {
public:
    LibraryLoader2(uint32_t id, ModuleEntry entry, PluginInit pluginInit)
        : id_(id), entry_(entry), pluginInit_(pluginInit) {}
    // Finds the two libraries that need not be registered: "utils.dll" and "log.dll". Not case-sensitive.
    static std::optional<LibraryLoader2> BindByName(const char *name, uint32_t id);

    Symbol GetSymbol(const char *name) const override;
    uint32_t GetId() const { return id_; }
    // Returns null if the library has no module.
    IModule *GetModule() const { return entry_ ? entry_() : nullptr; }

    bool initialized = false;

private:
    uint32_t id_;
    ModuleEntry entry_;
    PluginInit pluginInit_;
};

} // namespace kivo::game
