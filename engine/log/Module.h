#pragma once

namespace kivo {
class IModule;
}

namespace kivo::log {

// "log.dll" for the module registry. Always the same object.
IModule *GetModule();

} // namespace kivo::log
