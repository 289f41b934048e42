#include "engine/world/sfx/particles/Particles.h"

#include "engine/world/sfx/Float4.h"

#include <algorithm>
#include <cstddef>
#include <numeric>

namespace kivo::world {

using math3d::Vector3;

namespace {

constexpr size_t kMin = 16;
constexpr float kLastMoment = 0.0001f; // particles stay at least this much younger than their life

void ForEachProperty(Particles &all, auto action) {
    for (auto *numbers : {&all.age, &all.life}) action(*numbers);
    for (auto *vectors : {&all.position, &all.velocity, &all.scale}) action(*vectors);
    action(all.look);
}

} // namespace

void Particles::Reserve(uint32_t more) {
    const size_t size = slot.size(), needed = size_t(count) + more + 1;
    if (needed <= size) return;
    slot.resize(std::max({needed, 2 * size, kMin}));
    std::iota(slot.begin() + ptrdiff_t(size), slot.end(), uint32_t(size));
    ForEachProperty(*this, [&](auto &values) { values.resize(slot.size()); });
}

uint32_t Particles::Add() {
    Reserve(1);
    return count++;
}

void Particles::Remove(uint32_t index) {
    --count;
    ForEachProperty(*this, [&](auto &values) { values[index] = values[count]; });
    std::swap(slot[index], slot[count]);
}

uint32_t Particles::FindDying(uint32_t first, float step) const {
    const float *ages = age.data(), *lives = life.data();
    uint32_t i = first;
    while (i + 4 <= count && !IsAny(Load4(lives + i) <= Load4(ages + i) + step)) i += 4;
    while (i < count && lives[i] > ages[i] + step) ++i;
    return i;
}

void Particles::Age(float step) {
    float *ages = age.data();
    const float *lives = life.data();
    const uint32_t end = count;
    uint32_t i = 0;
    for (; i + 4 <= end; i += 4) Store4(ages + i, Min(Load4(ages + i) + step, Load4(lives + i) - kLastMoment));
    for (; i < end; ++i) ages[i] = std::min(ages[i] + step, lives[i] - kLastMoment);
}

void Particles::Move(float step, float damping, const Vector3 &gain) {
    const auto [x, y, z] = gain;
    // Four particles fill three vectors of four floats.
    const Float4 first = {x, y, z, x}, second = {y, z, x, y}, third = {z, x, y, z};
    const auto move = [=](float *places, float *speeds, Float4 gains) {
        const Float4 speed = Load4(speeds);
        Store4(places, Load4(places) + speed * step);
        Store4(speeds, speed * damping + gains);
    };
    Vector3 *places = position.data(), *speeds = velocity.data();
    const uint32_t end = count;
    uint32_t i = 0;
    for (; i + 4 <= end; i += 4) {
        move(&places[i].x, &speeds[i].x, first);
        move(&places[i + 1].y, &speeds[i + 1].y, second);
        move(&places[i + 2].z, &speeds[i + 2].z, third);
    }
    for (; i < end; ++i) {
        places[i] += speeds[i] * step;
        speeds[i] = speeds[i] * damping + gain;
    }
}

void Particles::Bounce(float height, float share) {
    for (uint32_t i = 0; i < count; ++i) {
        if (!(position[i].y < height)) continue;
        position[i].y = (height - position[i].y) * share + height;
        velocity[i] *= share;
        velocity[i].y = -velocity[i].y;
    }
}

} // namespace kivo::world
