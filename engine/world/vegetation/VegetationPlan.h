#pragma once

#include "engine/math3d/AABB.h"
#include "engine/render/pipeline/InstanceEntry.h"
#include "engine/world/model/IModelLighting.h"

#include <map>
#include <vector>

namespace kivo::world {

class IMeshData;
struct Transform;

// What the vertex shader gets of one plant.
struct PlantVertex : render::InstanceEntry {
    int32_t index; // in its batch
};
static_assert(sizeof(PlantVertex) == 84);

// The plants of one draw.
struct PlantGroup {
    static constexpr size_t kMostPlants = 200;

    IMeshData *mesh;
    render::ITexture *lightMap; // may be null
    uint32_t flags;             // those of NodeFlag that any of the plants has
    std::vector<PlantVertex> vertices;
    std::vector<AABB> boxes; // one for each
    AABB bounds;

    // From the space of their file into the world.
    void Place(const math3d::Matrix &placement);
    void ComputeBoxes();
};

// The plants of a scene file as plain records, which any one thread may sort into groups. It borrows meshes and light
// maps. There is one mesh for each normalised path, so the mesh is the key.
class VegetationPlan {
public:
    // Admits so many plants, in place of those that this pair has had.
    void Reserve(IMeshData &mesh, render::ITexture *lightMap, uint32_t count);
    // False when the pair has no place. One too many is ignored. The flags are those of NodeFlag.
    bool AddInstance(IMeshData &mesh, render::ITexture *lightMap, const Transform &transform,
                     const LightMapPlace &place, uint32_t flags);
    // By the meshes' paths; the plants of a pair from low x to high. Details get groups of their own. Empties the plan.
    std::vector<PlantGroup> Build();

private:
    using Key = std::pair<IMeshData *, render::ITexture *>;

    struct Bed {
        Key key;
        uint32_t capacity;
        std::vector<PlantVertex> plants; // their index holds their flags
    };

    static void Divide(const Bed &bed, std::vector<PlantGroup> &groups);

    std::vector<Bed> beds_;
    std::map<Key, size_t> bedOf_;
    size_t lastBed_ = 0;
};

} // namespace kivo::world
