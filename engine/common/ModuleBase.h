#pragma once

#include "engine/common/IModule.h"

namespace kivo {

// What every engine module's object derives from: its Init binds the process's failures to the crash service. A module
// that has an Init of its own calls this one first.
class ModuleBase : public IModule {
public:
    ~ModuleBase() override;
    bool Init(IInterfaceMgr &directory) override;
};

} // namespace kivo
