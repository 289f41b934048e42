#pragma once

#include "engine/detour/build/NavGeometry.h"
#include "engine/math3d/BoxMaking.h"
#include "engine/terrain/ITerrain.h"

namespace kivo::world {
class IModel;
class IScene;
} // namespace kivo::world

namespace kivo::detour {

// Returns the navigation origin of a scene, in world space. All positions in tiles are relative to it. It moves with
// the scene, so that the tiles do not have to change. If `scene` is null, it is the world's own origin.
math3d::Vector3 GetNavOrigin(world::IScene *scene);
// Returns a higher number than all calls before. Main thread only.
uint64_t BeginGathering();
// Whether the object is marked for navigation, but has no shape to build from.
bool LacksNavShape(world::ISpaceObject &object);

// Collects the geometry for navigation in a box of the world: the terrain's triangles, and the models whose nodes are
// marked, as triangles or as volumes. The result is relative to `origin`. Main thread only, except CollectGround.
class DetourTriQuery final : public terrain::ITerrain::IntersectCallback, public world::IObjectQuery {
public:
    // Only the low 24 bits of the mask are used. If all of them are set, every triangle is taken.
    DetourTriQuery(NavGeometry &out, const AABB &box, int32_t mask, const Vector3 &origin = {})
        : out_(out), box_(box), mask_(uint32_t(mask) & kAll), origin_(origin) {}

    void Collect(world::IScene &scene);
    // The positions of `ground` must be relative to the same origin.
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
    std::vector<Vector3> placed_; // vertices of the current model
};

// Contains all valid positions.
inline constexpr AABB kEverywhere = {{kMaxCoordinate, kMaxCoordinate, kMaxCoordinate},
                                     {-kMaxCoordinate, -kMaxCoordinate, -kMaxCoordinate},
                                     {kMaxCoordinate, kMaxCoordinate, kMaxCoordinate}};

} // namespace kivo::detour
