#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>
#include <span>

namespace kivo::render {
struct InstanceRecord;
}

namespace kivo::world {

class ISpaceNode;

// What the vertex shader takes from each instance. Any other number is kept and changes nothing.
enum class InstanceType : int32_t { None = 0, Placement = 1, LightMapped = 2, Vegetation = 3 };

// Models with equal batches are drawn as instances of the first of them.
struct InstanceBatch {
    uint64_t key = 0; // 0: the model shares its draws with no other
    const void *mesh = nullptr;
    const void *materials = nullptr;

    bool operator==(const InstanceBatch &) const = default;
};

// One model in many places, and many models in one draw.
class IModelInstances {
public:
    // From now on it stands in these places, and not in its node's; without any, there again. It holds their light
    // maps. Either all of them mirror, or none.
    virtual void SetInstances(std::span<const render::InstanceRecord> records) = 0;
    // With one, all instances that share a light map are one draw. Nothing happens unless every material can do that.
    virtual void SetInstanceType(InstanceType type) = 0;
    virtual InstanceType GetInstanceType() const = 0;
    // Kept for the owner of the instances. Both log an index that there is not.
    virtual bool SetCloneNode(uint32_t instance, ISpaceNode *node) = 0;
    virtual ISpaceNode *GetCloneNode(uint32_t instance) const = 0;

    // Whether it may be batched with others: for the time being, and never again.
    virtual void SetInstancingEnable(bool allowed) = 0;
    virtual void DisableInstancing() = 0;

    // --- For the scene. Hot

    virtual int GetInstanceCount() const = 0;
    virtual const math3d::Matrix &GetInstanceMatrix(int instance) const = 0;
    // -1: the model itself.
    virtual void GetInstanceRecord(int instance, render::InstanceRecord &out) const = 0;
    // Whether one without instances wants to be drawn in a batch all the same.
    virtual bool IsInstanced() = 0;
    virtual InstanceBatch GetInstanceBatch() = 0;

protected:
    ~IModelInstances() = default;
};

} // namespace kivo::world
