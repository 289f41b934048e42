#pragma once

namespace kivo::game {

// Knows which modules a program has and takes all of them through their lives.
class GameLoader {
public:
    // Which world the game starts.
    enum Flag { World = 1, World2d = 16 };

    virtual ~GameLoader() = default;
    virtual bool LoadModules() = 0;
    // Their last chance to let go of each other; they are released afterwards.
    virtual void UnloadModules() = 0;

    // The utilities, which others need before there is a configuration.
    bool LoadUtils();

    int flags = World;
};

} // namespace kivo::game
