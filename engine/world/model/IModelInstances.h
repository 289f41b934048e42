#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>
#include <span>

namespace kivo::render {
struct InstanceRecord;
}

namespace kivo::world {

class ISpaceNode;

// What the vertex shader reads from each instance. Other values are stored, but have no effect.
enum class InstanceType : int32_t { None = 0, Placement = 1, LightMapped = 2, Vegetation = 3 };

// Models with equal batches are drawn as instances of the first of them.
struct InstanceBatch {
    uint64_t key = 0; // 0: the model is not drawn together with others
    const void *mesh = nullptr;
    const void *materials = nullptr;

    bool operator==(const InstanceBatch &) const = default;
};

// Instancing: one model in many places, and many models in one draw.
class IModelInstances {
public:
    // Draws the model in these places instead of its node's. If `records` is empty, the model returns to its node. The
    // model keeps a reference to their light maps. Either all of the places must be mirrored, or none.
    virtual void SetInstances(std::span<const render::InstanceRecord> records) = 0;
    // With a type other than None, all instances that share a light map are drawn in one call. Has no effect unless
    // every material supports instancing.
    virtual void SetInstanceType(InstanceType type) = 0;
    virtual InstanceType GetInstanceType() const = 0;
    // The nodes are only stored, for the owner of the instances. Both functions log an error if the index is out of
    // range.
    virtual bool SetCloneNode(uint32_t instance, ISpaceNode *node) = 0;
    virtual ISpaceNode *GetCloneNode(uint32_t instance) const = 0;

    // SetInstancingEnable allows or forbids batching with other models. DisableInstancing forbids it permanently.
    virtual void SetInstancingEnable(bool allowed) = 0;
    virtual void DisableInstancing() = 0;

    // --- For the scene. Hot path

    virtual int GetInstanceCount() const = 0;
    virtual const math3d::Matrix &GetInstanceMatrix(int instance) const = 0;
    // Index -1 is the model itself.
    virtual void GetInstanceRecord(int instance, render::InstanceRecord &out) const = 0;
    // True if a model without instances can be batched with other models.
    virtual bool IsInstanced() = 0;
    virtual InstanceBatch GetInstanceBatch() = 0;

protected:
    ~IModelInstances() = default;
};

} // namespace kivo::world
