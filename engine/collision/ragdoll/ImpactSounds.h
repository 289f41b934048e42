#pragma once

#include "engine/math3d/Vector.h"

#include <string>
#include <vector>

class btDispatcher;

namespace kivo::collision {

// Once, at full volume. Nothing for the empty name, and without the audio service. Main thread.
void PlaySoundAt(const std::string &name, const math3d::Vector3 &place);

// The sounds of ragdolls' bodies that have struck something: found by the step, played by the main thread.
class ImpactSounds {
public:
    void Gather(btDispatcher &dispatcher);
    void Play();

private:
    struct Impact {
        std::string sound;
        math3d::Vector3 place;
    };
    std::vector<Impact> impacts_;
};

} // namespace kivo::collision
