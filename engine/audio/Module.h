#pragma once

namespace kivo {
class IModule;
}

namespace kivo::audio {

// "audio.dll" for the module registry. Always the same object.
IModule *GetModule();

} // namespace kivo::audio
