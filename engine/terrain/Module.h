#pragma once

namespace kivo {
class IModule;
}

namespace kivo::terrain {

// "terrain.dll" for the module registry. Always the same object.
IModule *GetModule();

} // namespace kivo::terrain
