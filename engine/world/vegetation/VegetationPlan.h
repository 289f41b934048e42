#pragma once

#include "engine/math3d/AABB.h"
#include "engine/render/pipeline/InstanceEntry.h"
#include "engine/world/model/IModelLighting.h"

#include <map>
#include <vector>

namespace kivo::world {

class IMeshData;
struct Transform;

// The data of one plant for the vertex shader.
struct PlantVertex : render::InstanceEntry {
    int32_t index; // in its batch
};
static_assert(sizeof(PlantVertex) == 84);

// The plants of one draw.
struct PlantGroup {
    static constexpr size_t kMaxPlants = 200;

    IMeshData *mesh;
    render::ITexture *lightMap; // may be null
    uint32_t flags;             // bits of NodeFlag that any of the plants has
    std::vector<PlantVertex> vertices;
    std::vector<AABB> boxes; // one for each plant
    AABB bounds;

    // Transforms the plants from the space of their file to world space.
    void Place(const math3d::Matrix &placement);
    void ComputeBoxes();
};

// Sorts the plants of a scene file into groups. Can be used on any thread, but only on one at a time. Does not own the
// meshes and light maps. There is only one mesh for each normalized path, so the pointer can be the key.
class VegetationPlan {
public:
    // Allows up to `count` plants with this mesh and light map, and removes the existing ones.
    void Reserve(IMeshData &mesh, render::ITexture *lightMap, uint32_t count);
    // False if Reserve was not called for this mesh and light map. Ignores plants beyond the reserved number. `flags`
    // are those of NodeFlag.
    bool AddInstance(IMeshData &mesh, render::ITexture *lightMap, const Transform &transform,
                     const LightMapRegion &region, uint32_t flags);
    // Returns the groups, sorted by the paths of their meshes. The plants of a mesh and light map are sorted by x, and
    // those with NodeFlag::kDetail have separate groups. Clears the plan.
    std::vector<PlantGroup> Build();

private:
    using Key = std::pair<IMeshData *, render::ITexture *>;

    struct Bed {
        Key key;
        uint32_t capacity;
        std::vector<PlantVertex> plants; // their index contains their flags
    };

    static void Divide(const Bed &bed, std::vector<PlantGroup> &groups);

    std::vector<Bed> beds_;
    std::map<Key, size_t> bedIndices_;
    size_t lastBed_ = 0;
};

} // namespace kivo::world
