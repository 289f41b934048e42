#pragma once

namespace kivo {
class IModule;
}

namespace kivo::utils {

// "utils.dll" for the module registry. Always the same object.
IModule *GetModule();

} // namespace kivo::utils
