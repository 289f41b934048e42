#pragma once

namespace kivo {
class IModule;
}

namespace kivo::app {

// "kvapp.dll" for the module registry. Always the same object.
IModule *GetModule();

} // namespace kivo::app
