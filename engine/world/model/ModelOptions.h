#pragma once

namespace kivo::world {

// How a model is made.
struct ModelOptions {
    bool naturalChildren = true; // it makes the objects that its sockets name
    int effectLevel = 4;         // of those
    int shaderLevel = -1;        // below 0: the renderer's
};

} // namespace kivo::world
