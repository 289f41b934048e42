#pragma once

#include "engine/math3d/Vector.h"

#include <cstdint>
#include <vector>

namespace kivo::world {

// What a particle gets at its birth from its kind.
struct ParticleLook {
    float rotation = 0; // radians
    float spin = 0;     // a second
    float phase = 0;    // milliseconds into its sheet
    float size = 1;
};

// An emitter's particles, one array for each property, the living ones in front. The arrays grow with their number, and
// reach at least one entry beyond it, so that four floats may be read wherever three are. Places and velocities are in
// the emitter's space, times in seconds. Hot.
struct Particles {
    // Room for so many births at once.
    void Reserve(uint32_t more);
    // Its index. Of its properties only the slot is set.
    uint32_t Add();
    // The last one takes its place.
    void Remove(uint32_t index);

    // The first from that index on whose life ends within the step, or else the count.
    uint32_t FindDying(uint32_t first, float step) const;
    void Age(float step);
    // position += velocity * step, and then velocity = velocity * damping + gain.
    void Move(float step, float damping, const math3d::Vector3 &gain);
    // Those that have sunk below the height come up again, with that share of their depth and their speed.
    void Bounce(float height, float share);

    uint32_t count = 0;
    std::vector<float> age, life;
    std::vector<math3d::Vector3> position, velocity;
    std::vector<math3d::Vector3> scale; // at first the emitter's, when it was born
    std::vector<ParticleLook> look;
    // A number that stays the particle's for its life, and is below the most that ever lived at once. By it the kind
    // finds what else it keeps.
    std::vector<uint32_t> slot;

    // The emitter fills these in each step, and only if somebody asks for them.
    std::vector<math3d::Vector3> previous;                  // places before the step
    std::vector<math3d::Vector3> drawnPosition, drawnScale; // as forces bend them
};

} // namespace kivo::world
