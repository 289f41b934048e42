#pragma once

#include "engine/detour/build/NavGeometry.h"
#include "engine/math3d/BoxMaking.h"
#include "engine/terrain/ITerrain.h"

namespace kivo::world {
class IModel;
class IScene;
} // namespace kivo::world

namespace kivo::detour {

// Where the zero of all places in a navigation lies in the world. It moves with the scene, and the tiles stay as they
// are. Without a scene it is the world's own.
math3d::Vector3 GetNavOrigin(world::IScene *scene);
// Each has a higher number than all before it. Main thread only.
uint64_t BeginGathering();
// Whether it is marked for the navigation, but has nothing to give to it.
bool LacksNavShape(world::ISpaceObject &object);

// Adds what counts for navigation in a box of the world to a geometry, whose places count from the origin: the
// terrain's triangles, and the models whose nodes ask for it, as triangles or as volumes. Main thread only, but for
// CollectGround.
class DetourTriQuery final : public terrain::ITerrain::IntersectCallback, public world::IObjectQuery {
public:
    // Only the low 24 bits of the mask count; all of them take every triangle.
    DetourTriQuery(NavGeometry &out, const AABB &box, int32_t mask, const Vector3 &origin = {})
        : out_(out), box_(box), mask_(uint32_t(mask) & kAll), origin_(origin) {}

    void Collect(world::IScene &scene);
    // Of places that count from that origin.
    void CollectGround(const terrain::ITerrain::IGround &ground) { ground.AABBCast(Moved(box_, -origin_), *this); }
    void CollectModels(world::IScene &scene);
    bool OnTriangle(const float vertices[9], const uint32_t userData[3]) override;
    bool Visit(world::ISpaceObject &object, int instance) override;

private:
    static constexpr uint32_t kAll = 0xFFFFFF;

    int ShareVertex(const Vector3 &vertex);
    void AddModel(const world::IModel &model, const math3d::Matrix &world);

    NavGeometry &out_;
    const AABB box_;
    const uint32_t mask_;
    const Vector3 origin_;
    std::vector<Vector3> placed_; // of one model
};

// All that is sound lies in it.
inline constexpr AABB kEverywhere = {
    {kFarthest, kFarthest, kFarthest}, {-kFarthest, -kFarthest, -kFarthest}, {kFarthest, kFarthest, kFarthest}};

} // namespace kivo::detour
