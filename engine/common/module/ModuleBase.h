#pragma once

#include "engine/common/module/IModule.h"

namespace kivo {

// Base class of all engine modules. Init connects the crash handlers of the process to the crash service. Modules that
// override Init must call this one first. The other steps do nothing by default.
class ModuleBase : public IModule {
public:
    ~ModuleBase() override;
    bool Init(IInterfaceMgr &directory) override;
    bool Start(IInterfaceMgr &) override { return true; }
    void Prerelease() override {}
    void Release() override {}

protected:
    // Call this first in Start, when all services exist. The module can then use them, and its log lines contain the
    // tag.
    static void BindServices(IInterfaceMgr &directory, int logChannel, const char *tag);
};

} // namespace kivo
