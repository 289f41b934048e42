#pragma once

namespace kivo {
class IModule;
}

namespace kivo::python {

// Returns the module "python.dll" for the module registry. Always the same object.
IModule *GetModule();

} // namespace kivo::python
