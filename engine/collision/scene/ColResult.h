#pragma once

#include "engine/collision/IColResult.h"
#include "engine/math3d/Vector.h"

#include <vector>

namespace kivo::collision {

struct ColResult final : IColResult {
    // Keeps the memory of the list.
    void Reset() {
        color = 0;
        hitObjects.clear();
    }

    bool IsHit() const override { return !hitObjects.empty(); }
    const math3d::Vector3 &GetPoint() const override { return point; }
    const math3d::Vector3 &GetNormal() const override { return normal; }
    float GetFraction() const override { return fraction; }
    uint32_t GetColor() const override { return color; }
    unsigned GetObjectCount() const override { return unsigned(hitObjects.size()); }
    IColObject *GetObject(unsigned index) const override {
        return index < hitObjects.size() ? hitObjects[index] : nullptr;
    }

    math3d::Vector3 point, normal;
    std::vector<IColObject *> hitObjects;
    float fraction = 0;
    uint32_t color = 0;
};

} // namespace kivo::collision
