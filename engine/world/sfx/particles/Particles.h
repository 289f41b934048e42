#pragma once

#include "engine/math3d/Vector.h"

#include <cstdint>
#include <vector>

namespace kivo::world {

// What an emitter's subclass sets when a particle is spawned.
struct ParticleLook {
    float rotation = 0; // radians
    float spin = 0;     // radians per second
    float phase = 0;    // start time in the sheet, in milliseconds
    float size = 1;
};

// The particles of an emitter, with one array for each property and the living ones in front. The arrays grow on
// demand, and have at least one spare entry at the end, so that SIMD code may read four floats instead of a Vector3.
// Positions and velocities are in the emitter's space, times in seconds.
struct Particles {
    // Makes room for this many new particles.
    void Reserve(uint32_t more);
    // Returns the index of the new particle. Only its slot is set.
    uint32_t Add();
    // Moves the last particle to this index.
    void Remove(uint32_t index);

    // Index of the next particle, from `first` on, that dies within the step. Returns `count` if there is none.
    uint32_t FindDying(uint32_t first, float step) const;
    void Age(float step);
    // position += velocity * step, and then velocity = velocity * damping + gain.
    void Move(float step, float damping, const math3d::Vector3 &gain);
    // Reflects particles that have sunk below `height`. They keep `share` of their depth and of their speed.
    void Bounce(float height, float share);

    uint32_t count = 0;
    std::vector<float> age, life;
    std::vector<math3d::Vector3> position, velocity;
    std::vector<math3d::Vector3> scale; // initially the scale of the emitter
    std::vector<ParticleLook> look;
    // A number that a particle keeps for life. It is smaller than the largest number of particles that ever lived at
    // once. Subclasses use it as the index of their own data.
    std::vector<uint32_t> slot;

    // The emitter fills these in each step, but only if somebody needs them.
    std::vector<math3d::Vector3> previous;                  // positions before the step
    std::vector<math3d::Vector3> drawnPosition, drawnScale; // after the forces that only affect drawing
};

} // namespace kivo::world
