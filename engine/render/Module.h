#pragma once

namespace kivo {
class IModule;
}

namespace kivo::render {

// Returns the module "render.dll", for the module registry. Always the same object.
IModule *GetModule();

} // namespace kivo::render
