#pragma once

#include "engine/game/ILibraryMgr.h"
#include "engine/game/modules/LibraryLoader2.h"

#include <cstdint>
#include <map>

namespace kivo {
class IInterfaceMgr;
}

namespace kivo::game {

// Calls Init, Start, Prerelease, and Release of every module.
class LibraryMgr final : public ILibraryMgr {
public:
    explicit LibraryMgr(IInterfaceMgr &directory) : directory_(directory) {}
    static LibraryMgr &Instance();

    ILibraryLoader *Load(const char *name, bool init) override;
    void Release(const char *name, bool releaseModule) override;
    ILibraryLoader *RegisterStatic(const char *name, ModuleEntry entry, PluginInit pluginInit) override;

    bool Start(const char *name, bool init);
    // Prerelease and Release skip modules whose Init has not succeeded.
    void Prerelease(const char *name);
    // In the order of the names' hashes, but audio.dll comes last, because the other modules still have references to
    // its sounds.
    void ReleaseAll();

private:
    bool Init(const char *name, LibraryLoader2 &library);

    IInterfaceMgr &directory_;
    std::map<uint32_t, LibraryLoader2> libraries_; // by the hash of the lower-case name
};

// Shuts down all modules: clears the directory of interfaces, then releases the libraries.
void ShutdownLibraries();

} // namespace kivo::game
