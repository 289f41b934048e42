#pragma once

#include "engine/math3d/Vector.h"

#include <string>
#include <vector>

class btDispatcher;

namespace kivo::collision {

// Plays a sound event once, at full volume. Does nothing if the name is empty or there is no audio service. Main thread
// only.
void PlaySoundAt(const std::string &name, const math3d::Vector3 &position);

// Impact sounds of ragdolls. The physics step calls Gather, and then the main thread calls Play.
class ImpactSounds {
public:
    void Gather(btDispatcher &dispatcher);
    void Play();

private:
    struct Impact {
        std::string sound;
        math3d::Vector3 position;
    };
    std::vector<Impact> impacts_;
};

} // namespace kivo::collision
