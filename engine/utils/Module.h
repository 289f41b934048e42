#pragma once

namespace kivo {
class IModule;
}

namespace kivo::utils {

// Returns the only instance of the module "utils.dll", for the module registry.
IModule *GetModule();

} // namespace kivo::utils
