#pragma once

namespace kivo {
class IModule;
}

namespace kivo::world {

// "world.dll" for the module registry. Always the same object.
IModule *GetModule();

} // namespace kivo::world
