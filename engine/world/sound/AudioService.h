#pragma once

#include "engine/audio/IAudio.h"
#include "engine/common/module/GlobalInterfaces.h"

namespace kivo::world {

// Null while the game goes without sound.
inline audio::IAudio *GetReadyAudio() {
    audio::IAudio *audio = common::g_interfaces.audio;
    return audio && audio->IsInitialized() ? audio : nullptr;
}

} // namespace kivo::world
