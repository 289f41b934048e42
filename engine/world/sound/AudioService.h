#pragma once

#include "engine/audio/IAudio.h"
#include "engine/common/module/GlobalInterfaces.h"

namespace kivo::world {

// Null if the game runs without sound.
inline audio::IAudio *GetReadyAudio() {
    audio::IAudio *audio = common::g_interfaces.audio;
    return audio && audio->IsInitialized() ? audio : nullptr;
}

} // namespace kivo::world
