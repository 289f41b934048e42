#pragma once

#include "engine/detour/build/NavGeometry.h"
#include "engine/math3d/AABB.h"
#include "engine/terrain/ITerrain.h"

namespace kivo::world {
class IModel;
class IScene;
} // namespace kivo::world

namespace kivo::detour {

// Adds what counts for navigation in a box to a geometry: the terrain's triangles, and the models whose nodes ask for
// it, as triangles or as volumes. Main thread only.
class DetourTriQuery final : public terrain::ITerrain::IntersectCallback, public world::IObjectQuery {
public:
    // Only the low 24 bits of the mask count; all of them take every triangle.
    DetourTriQuery(NavGeometry &out, const AABB &box, int32_t mask)
        : out_(out), box_(box), mask_(uint32_t(mask) & kAll) {}

    void Collect(world::IScene &scene);
    bool OnTriangle(const float vertices[9], const uint32_t userData[3]) override;
    bool Visit(world::ISpaceObject &object, int instance) override;

private:
    static constexpr uint32_t kAll = 0xFFFFFF;

    int ShareVertex(const Vector3 &vertex);
    void AddModel(const world::IModel &model, const math3d::Matrix &world);

    NavGeometry &out_;
    const AABB box_;
    const uint32_t mask_;
    std::vector<Vector3> placed_; // of one model
};

// All that is sound lies in it.
inline constexpr AABB kEverywhere = {
    {kFarthest, kFarthest, kFarthest}, {-kFarthest, -kFarthest, -kFarthest}, {kFarthest, kFarthest, kFarthest}};

} // namespace kivo::detour
