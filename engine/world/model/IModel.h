#pragma once

#include "engine/world/space/IVisibleObject.h"

#include <optional>

namespace kivo::render {
struct InstanceRecord;
}

namespace kivo::world {

// Models with equal batches are drawn as instances of the first of them.
struct InstanceBatch {
    uint64_t key = 0; // 0: the model shares its draws with no other
    const void *mesh = nullptr;
    const void *materials = nullptr;

    bool operator==(const InstanceBatch &) const = default;
};

// A model, as far as its scene needs it. Every object of the type TypeId::kModel is one.
class IModel : public IVisibleObject {
public:
    // Of the flag word: drawn after all else, into the scene context's collected list.
    static constexpr uint32_t kCollected = 0x80;

    virtual uint32_t GetFlag() const = 0;
    // On all of its materials.
    virtual void SetMacro(const char *name, const char *value) = 0;

    // --- Instances. Hot

    // A model that has instances stands in their places and not in its node's. Its node takes them when it enters a
    // scene or is shown.
    virtual int GetInstanceCount() const = 0;
    virtual const math3d::Matrix &GetInstanceMatrix(int instance) const = 0;
    // Whether one without instances wants to be drawn in a batch all the same.
    virtual bool IsInstanced() = 0;
    virtual InstanceBatch GetInstanceBatch() = 0;
    // -1: the model itself.
    virtual void GetInstanceRecord(int instance, render::InstanceRecord &out) const = 0;
    virtual void SetInstancingEnable(bool allowed) = 0;

    // --- Rays. A distance is a fraction of the ray's vector. `scale` may be null; it grows the model in its own space

    virtual bool IsPickable() const = 0;
    virtual bool HitByRay(const math3d::Line3 &ray, float &distance, bool precise, const math3d::Vector3 *scale) = 0;
    // By its triangles. Writes nothing unless there is a hit nearer than `distance`.
    virtual bool HitByRayDetail(const math3d::Line3 &ray, float &distance, uint32_t &submesh, uint32_t &triangle,
                                const math3d::Vector3 *scale) = 0;

    // --- Fading. The setters reach every material; the getters ask the first, if there is one that has the value

    // The materials' transparent mode: 1 opaque, 2 blended, 3 alpha-tested, and so on.
    virtual void SetBlendMode(int mode) = 0;
    virtual std::optional<int> GetBlendMode() const = 0;
    // 0 to 255.
    virtual void SetAlpha(int alpha) = 0;
    virtual std::optional<int> GetAlpha() const = 0;

    // --- Level of detail

    virtual void SetLodConfig(std::optional<float> farAway, std::optional<float> maxVisible) = 0;
    // The name of a level of the scene's ILODGroup; empty for none.
    virtual void SetLodGroup(const char *name) = 0;
    virtual const char *GetLodGroup() const = 0;
    virtual void UpdateLod(const math3d::Vector3 &camera) = 0;
};

// Null for null, and for any other kind.
inline IModel *AsModel(ISpaceObject *object) {
    return object && object->GetTypeId() == TypeId::kModel ? static_cast<IModel *>(object) : nullptr;
}

} // namespace kivo::world
