#pragma once

#include "engine/game/loop/GameLoader.h"

namespace kivo::client {

// All engine modules, linked into the client.
class MobileLoader final : public game::GameLoader {
public:
    MobileLoader() { flags = World | World2d; }
    bool LoadModules() override;
    void UnloadModules() override;
};

} // namespace kivo::client
