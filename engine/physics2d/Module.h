#pragma once

namespace kivo {
class IModule;
}

namespace kivo::physics2d {

// "physics2d.dll" for the module registry. Always the same object.
IModule *GetModule();

} // namespace kivo::physics2d
