#pragma once

namespace kivo {
class IModule;
}

namespace kivo::media {

// "kvmedia.dll" for the module registry. Always the same object.
IModule *GetModule();

} // namespace kivo::media
