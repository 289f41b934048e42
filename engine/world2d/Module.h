#pragma once

namespace kivo {
class IModule;
}

namespace kivo::world2d {

// "world2d.dll" for the module registry. Always the same object.
IModule *GetModule();

} // namespace kivo::world2d
