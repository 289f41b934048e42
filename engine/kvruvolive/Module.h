#pragma once

namespace kivo {
class IModule;
}

namespace kivo::ruvolive {

// "kvruvolive.dll" for the module registry. Always the same object.
IModule *GetModule();

} // namespace kivo::ruvolive
