#include "engine/common/module/ModuleBase.h"

#include "engine/common/ExceptHandlers.h"
#include "engine/common/module/IInterfaceMgr.h"

namespace kivo {

ModuleBase::~ModuleBase() { common::ExceptHandlers::Instance().RestoreProcessHandlers(); }

bool ModuleBase::Init(IInterfaceMgr &directory) {
    common::ExceptHandlers::Instance().SetDumper(directory.Get<IExceptDumper>("IExceptDumper_1.0"));
    return true;
}

} // namespace kivo
