#pragma once

namespace kivo {
class IModule;
}

namespace kivo::ruvomini {

// "ruvomini.dll" for the module registry. Always the same object.
IModule *GetModule();

} // namespace kivo::ruvomini
