#pragma once

namespace kivo {
class IModule;
}

namespace kivo::collision {

// "collision.dll" for the module registry. Always the same object.
IModule *GetModule();

} // namespace kivo::collision
