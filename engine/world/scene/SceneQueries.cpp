#include "engine/common/log/LogPrint.h"
#include "engine/math3d/BoxMaking.h"
#include "engine/math3d/Line.h"
#include "engine/render/target/IRenderTarget.h"
#include "engine/terrain/ITerrain.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/objects/IObjectMgr.h"
#include "engine/world/scene/ModelFader.h"
#include "engine/world/scene/ObjectGroup.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/scene/SceneNode.h"
#include "engine/world/scenefile/ChunkGrid.h"
#include "engine/world/scenefile/SceneFiles.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/Transform.h"

namespace kivo::world {

using math3d::Line3;
using math3d::Vector3;

void Scene::VisitRayCandidates(const RayOptions &options, IObjectQuery &query) {
    ObjectQuery filter([&](ISpaceObject &object, int) {
        IModel *model = AsModel(&object);
        if (model && (!options.pickableOnly || model->IsPickable()) && (options.includeInvisible || model->IsPresent()))
            query.Visit(object, -1);
    });
    if (!options.group) {
        if (IObjectMgr *models = GetObjectMgr(TypeId::kModel)) models->QueryObjects(filter);
    } else if (IObjectGroup *group = GetObjectGroup(options.group, false)) {
        group->ForEach(filter);
    } else {
        common::LogError("the group name %s is not exist", options.group);
    }
}

RayHit Scene::PickModel(const Line3 &ray, const RayOptions &options) {
    RayHit nearest;
    ObjectQuery test([&](ISpaceObject &object, int) {
        RayHit hit = {static_cast<IModel *>(&object), nearest.distance};
        if (hit.model->HitByRayDetail(ray, hit.distance, hit.submesh, hit.triangle, options.scale)) nearest = hit;
    });
    RayOptions pickable = options;
    pickable.pickableOnly = true;
    VisitRayCandidates(pickable, test);
    return nearest;
}

RayHit Scene::PickModelByCamera(const math3d::Vector2 &pixel, Vector3 &point, const RayOptions &options) {
    const ICamera *camera = GetActiveCamera();
    if (!camera) {
        common::LogWarning("Pick model when no camera created!");
        return {};
    }
    Line3 ray;
    camera->ScreenToWorld(pixel, ray, render::kBackBuffer);
    const RayHit hit = PickModel(ray, options);
    if (hit.model) point = ray.start + ray.vector * hit.distance;
    return hit;
}

void Scene::HitModelsByRay(const Line3 &ray, IRayQuery &query, const RayOptions &options) {
    ObjectQuery test([&](ISpaceObject &object, int) {
        RayHit hit = {static_cast<IModel *>(&object)};
        if (options.precise ? hit.model->HitByRayDetail(ray, hit.distance, hit.submesh, hit.triangle, options.scale)
                            : hit.model->HitByRay(ray, hit.distance, false, options.scale))
            query.OnHit(hit);
    });
    VisitRayCandidates(options, test);
}

void Scene::AABBCast(const AABB &box, IObjectQuery &query, const char *groupName) {
    if (!groupName) return hierarchy_.QueryBox(box, query);
    auto *group = static_cast<ObjectGroup *>(GetObjectGroup(groupName, false));
    if (!group) return;

    GraphOperation operation;
    group->ForEachModel([&](IModel &model) {
        const ISpaceNode &node = *model.GetSpaceNode();
        const int count = model.GetInstanceCount();
        if (count == 0 && box.Intersects(node.GetBounding(BoundsSpace::World))) query.Visit(model, -1);
        // The visitor may destroy the model, but the node still exists.
        for (int i = 0; i < count && node.GetObject() == &model; ++i) {
            AABB placed = node.GetBounding(BoundsSpace::Local);
            placed.Transform(model.GetInstanceMatrix(i));
            if (box.Intersects(placed)) query.Visit(model, i);
        }
    });
}

void Scene::FrustumCast(const ViewFrustum &frustum, IObjectQuery &query) { hierarchy_.QueryFrustum(frustum, query); }

int Scene::QueryBoxObjects(const Vector3 &min, const Vector3 &max, std::span<ISpaceObject *> out) {
    BSHierarchy::Hits hits;
    hierarchy_.TestBoxCorners(min, max, hits);
    const size_t count = std::min(hits.size(), out.size());
    for (size_t i = 0; i < count; ++i) out[i] = hierarchy_.GetEntry(hits[i]).object;
    return int(count);
}

bool Scene::GetBounding(Vector3 &max, Vector3 &min) const {
    AABB all;
    all.SetEmpty();
    for (uint32_t i = 0; const SpaceNode *child = root_->GetChild(i); ++i) {
        if (!child->HasBounding() || child->GetName().View() == SceneNode::kDefaultName) continue;
        all = Joined(all, child->GetBounding(BoundsSpace::World));
    }
    const bool isBox = all.min.x <= all.max.x && all.min.y <= all.max.y && all.min.z <= all.max.z;
    max = isBox ? all.max : Vector3{};
    min = isBox ? all.min : Vector3{};
    return true;
}

void Scene::GetSize(Vector3 &max, Vector3 &min) const {
    const ChunkGrid *grid = files_->GetGrid();
    AABB chunks = AABB().SetEmpty();
    const auto add = [&](int32_t x, int32_t z) {
        const Vector3 center = grid->GetCenter({x, z});
        chunks.min = Min(chunks.min, center), chunks.max = Max(chunks.max, center);
    };
    if (const auto range = grid && GetTerrain() && files_->GetLandTerrain() ? GetTerrain()->GetRange() : std::nullopt)
        add(range->columnBegin, range->rowBegin), add(range->columnEnd, range->rowEnd);
    for (int32_t z = -ChunkGrid::kReach; grid && z < ChunkGrid::kReach; ++z)
        for (int32_t x = -ChunkGrid::kReach; x < ChunkGrid::kReach; ++x)
            if (grid->HasChunk({x, z})) add(x, z);
    if (chunks.min.x > chunks.max.x) return void(GetBounding(max, min));
    const Vector3 half = {grid->GetSize(0) / 2, 0, grid->GetSize(0) / 2};
    max = chunks.max + half, min = chunks.min - half;
}

void Scene::HideModes(const Vector3 &target, const HideOptions &options) {
    const ICamera *camera = GetActiveCamera();
    if (!camera) return common::LogError("Scene::HideModes() failed, active camera not found!");
    if (!fader_) fader_ = std::make_unique<ModelFader>();
    fader_->Aim(*camera, target, options);
}

} // namespace kivo::world
