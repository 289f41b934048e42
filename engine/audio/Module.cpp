#include "engine/audio/Module.h"

#include "engine/common/module/ModuleBase.h"

namespace kivo::audio {

IModule *GetModule() {
    static ModuleBase module;
    return &module;
}

} // namespace kivo::audio
