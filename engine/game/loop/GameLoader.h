#pragma once

namespace kivo::game {

// Loads and unloads the modules of a program.
class GameLoader {
public:
    // The worlds that the game starts.
    enum Flag { World = 1, World2d = 16 };

    virtual ~GameLoader() = default;
    virtual bool LoadModules() = 0;
    // The last chance for modules to release references to each other. They are released afterwards.
    virtual void UnloadModules() = 0;

    // Loads the utilities, which other modules need before there is a configuration.
    bool LoadUtils();

    int flags = World;
};

} // namespace kivo::game
