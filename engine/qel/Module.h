#pragma once

namespace kivo {
class IModule;
}

namespace kivo::qel {

// "qel.dll" for the module registry. Always the same object.
IModule *GetModule();

} // namespace kivo::qel
