#pragma once

namespace kivo {
class IModule;
}

namespace kivo::detour {

// "detour.dll" for the module registry. Always the same object.
IModule *GetModule();

} // namespace kivo::detour
