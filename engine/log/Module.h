#pragma once

namespace kivo {
class IModule;
}

namespace kivo::log {

// Returns the only instance of the module "log.dll", for the module registry.
IModule *GetModule();

} // namespace kivo::log
