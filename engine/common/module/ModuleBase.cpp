/*
 * Ties an engine module to process-wide services: Init passes the crash dumper to the shared
 * exception handlers, BindServices fills `g_interfaces`, and the destructor restores the process
 * handlers.
 */
#include "engine/common/module/ModuleBase.h"

#include "engine/common/ExceptHandlers.h"
#include "engine/common/log/ILog.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/common/module/IInterfaceMgr.h"

namespace kivo {

ModuleBase::~ModuleBase() { common::ExceptHandlers::Instance().RestoreProcessHandlers(); }

bool ModuleBase::Init(IInterfaceMgr &directory) {
    common::ExceptHandlers::Instance().SetDumper(directory.Get<IExceptDumper>("IExceptDumper_1.0"));
    return true;
}

void ModuleBase::BindServices(IInterfaceMgr &directory, int logChannel, const char *tag) {
    common::g_interfaces.Bind(directory);
    // The log is optional: without one, the tag is skipped and binding still succeeds.
    if (common::g_interfaces.log) common::g_interfaces.log->SetChannelTag(logChannel, tag);
}

} // namespace kivo
