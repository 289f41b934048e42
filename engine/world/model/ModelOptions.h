#pragma once

namespace kivo::world {

// Options for creating a model.
struct ModelOptions {
    bool naturalChildren = true; // create the objects that the description defines for sockets
    int effectLevel = 4;         // for those objects
    int shaderLevel = -1;        // below 0: the renderer's
};

} // namespace kivo::world
