#pragma once

#include "engine/game/loop/GameLoader.h"

namespace kivo::client {

// Loads the engine modules, which are all linked into the client.
class MobileLoader final : public game::GameLoader {
public:
    MobileLoader() { flags = World | World2d; }
    bool LoadModules() override;
    void UnloadModules() override;
};

} // namespace kivo::client
