#pragma once

namespace kivo {
class IModule;
}

namespace kivo::social {

// "social.dll" for the module registry. Always the same object.
IModule *GetModule();

} // namespace kivo::social
