#pragma once

#include "engine/game/ILibraryMgr.h"
#include "engine/game/modules/LibraryLoader2.h"

#include <cstdint>
#include <map>

namespace kivo {
class IInterfaceMgr;
}

namespace kivo::game {

// Takes every module through its life: Init, Start, Prerelease, Release.
class LibraryMgr final : public ILibraryMgr {
public:
    explicit LibraryMgr(IInterfaceMgr &directory) : directory_(directory) {}
    static LibraryMgr &Instance();

    ILibraryLoader *Load(const char *name, bool init) override;
    void Release(const char *name, bool releaseModule) override;
    ILibraryLoader *RegisterStatic(const char *name, ModuleEntry entry, PluginInit pluginInit) override;

    bool Start(const char *name, bool init);
    // Prerelease and release pass over a module whose Init has not succeeded.
    void Prerelease(const char *name);
    // In the order of the names' hashes; audio.dll, whose sounds the others still hold, comes last.
    void ReleaseAll();

private:
    bool Init(const char *name, LibraryLoader2 &library);

    IInterfaceMgr &directory_;
    std::map<uint32_t, LibraryLoader2> libraries_; // by the hash of the lower-case name
};

// The end of all modules: nobody finds an interface any more, then the libraries go.
void ShutdownLibraries();

} // namespace kivo::game
