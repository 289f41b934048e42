#pragma once

namespace kivo {
class IModule;
}

namespace kivo::zidaruz {

// "zidaruz.dll" for the module registry. Always the same object.
IModule *GetModule();

} // namespace kivo::zidaruz
