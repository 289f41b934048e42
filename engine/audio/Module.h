#pragma once

namespace kivo {
class IModule;
}

namespace kivo::audio {

// Returns the "audio.dll" module for the module registry. Always returns the same object.
IModule *GetModule();

} // namespace kivo::audio
