#pragma once

namespace kivo {
class IModule;
}

namespace kivo::render {

// "render.dll" for the module registry. Always the same object.
IModule *GetModule();

} // namespace kivo::render
