#include "engine/game/modules/InterfaceMgr.h"

#include "engine/common/Hash.h"
#include "engine/common/module/IModule.h"

namespace kivo::game {

InterfaceMgr &InterfaceMgr::Instance() {
    static InterfaceMgr directory;
    return directory;
}

bool InterfaceMgr::Register(const char *name, void *object) {
    interfaces_[common::HashString(name)] = object;
    return true;
}

bool InterfaceMgr::RegisterAndAttach(const char *name, IModule *module) {
    Register(name, module);
    module->Init(*this);
    return true;
}

void *InterfaceMgr::GetInterface(const char *name) {
    auto found = interfaces_.find(common::HashString(name));
    return found == interfaces_.end() ? nullptr : found->second;
}

} // namespace kivo::game
