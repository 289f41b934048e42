#pragma once

namespace kivo {
class IModule;
}

namespace kivo::voice {

// "voice.dll" for the module registry. Always the same object.
IModule *GetModule();

} // namespace kivo::voice
