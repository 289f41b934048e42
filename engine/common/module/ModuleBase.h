#pragma once

#include "engine/common/module/IModule.h"

namespace kivo {

// What every engine module's object derives from: its Init binds the process's failures to the crash service. A module
// that has an Init of its own calls this one first. The other steps have nothing to do until a module says what.
class ModuleBase : public IModule {
public:
    ~ModuleBase() override;
    bool Init(IInterfaceMgr &directory) override;
    bool Start(IInterfaceMgr &) override { return true; }
    void Prerelease() override {}
    void Release() override {}

protected:
    // A module's first step once the services stand: it can use them, and its lines in the log bear the tag.
    static void BindServices(IInterfaceMgr &directory, int logChannel, const char *tag);
};

} // namespace kivo
