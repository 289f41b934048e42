#include "engine/detour/build/DetourTriQuery.h"

#include "engine/math3d/Components.h"
#include "engine/world/mesh/IMeshData.h"
#include "engine/world/model/IModel.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/scenefile/ISceneFiles.h"
#include "engine/world/space/ISpaceNode.h"

namespace kivo::detour {

using world::IModel;
using world::NodeFlag;

namespace {

// Scripts and files use the same numbers. Models with other values are ignored.
enum ModelRole : int32_t { kGeometry = 0, kArea = 1 };

struct Shape {
    std::span<const Vector3> positions;
    std::span<const uint16_t> indices;
};

// Returns the collision mesh of the model. If there is none, returns what is drawn for a character, and nothing for
// other models.
Shape GetShape(const IModel &model) {
    if (const world::MeshGeometryPart *part = model.GetCollisionMesh()) return {part->positions, part->indices};
    const world::IMeshData *mesh = model.GetMeshData(0);
    return mesh && mesh->IsSkeletal() ? Shape{mesh->GetVertexData().GetPositions(), mesh->GetVertexData().indices}
                                      : Shape();
}

bool IsMarked(const world::ISpaceNode *node) {
    return node && (node->GetFlag() & (NodeFlag::kDetour | NodeFlag::kFixedLod)) == NodeFlag::kDetour;
}

bool HasRole(const IModel &model) { return model.GetDetourAttr() == kGeometry || model.GetDetourAttr() == kArea; }

} // namespace

uint64_t BeginGathering() {
    static uint64_t last = 0;
    return ++last;
}

bool LacksNavShape(world::ISpaceObject &object) {
    const IModel *model = world::AsModel(&object);
    // Without mesh data, the model may still be loading.
    return model && IsMarked(object.GetSpaceNode()) && HasRole(*model) && model->GetMeshData(0) &&
           GetShape(*model).positions.empty();
}

Vector3 GetNavOrigin(world::IScene *scene) { return scene ? scene->GetFiles().GetOrigin() : Vector3(); }

void DetourTriQuery::Collect(world::IScene &scene) {
    if (const terrain::ITerrain *terrain = scene.GetTerrain()) CollectGround(*terrain->TakeGround(origin_));
    CollectModels(scene);
}

void DetourTriQuery::CollectModels(world::IScene &scene) {
    if (world::IObjectMgr *models = scene.GetObjectMgr(world::TypeId::kModel)) models->QueryObjects(*this);
}

bool DetourTriQuery::OnTriangle(const float vertices[9], const uint32_t userData[3]) {
    const Vector3 corners[] = {ToVector(vertices), ToVector(vertices + 3), ToVector(vertices + 6)};
    for (int i = 0; i < 3; ++i)
        if (!IsWithinLimits(corners[i]) || (mask_ != kAll && !(userData[i] & mask_))) return true;
    out_.triangles.push_back({ShareVertex(corners[0]), ShareVertex(corners[1]), ShareVertex(corners[2])});
    return true;
}

// Returns the index of an equal vertex, or adds a new one. Adjacent triangles follow each other, so comparing only the
// last few vertices saves two thirds of the memory.
int DetourTriQuery::ShareVertex(const Vector3 &vertex) {
    constexpr int kLookBack = 12;
    const int count = int(out_.vertices.size());
    for (int i = count - 1; i >= std::max(count - kLookBack, 0); --i)
        if (out_.vertices[size_t(i)] == vertex) return i;
    out_.AddVertex(vertex);
    return count;
}

bool DetourTriQuery::Visit(world::ISpaceObject &object, int) {
    const IModel *model = world::AsModel(&object);
    const world::ISpaceNode *node = object.GetSpaceNode();
    if (!model || !IsMarked(node)) return true;
    // Scene files turn identical models into instances of one model.
    for (int i = 0; i < model->GetInstanceCount(); ++i) AddModel(*model, model->GetInstanceMatrix(i));
    if (model->GetInstanceCount() == 0 && node->GetBounding(world::BoundsSpace::World).Intersects(box_))
        AddModel(*model, node->GetWorldMatrix());
    return true;
}

void DetourTriQuery::AddModel(const IModel &model, const math3d::Matrix &world) {
    const Shape shape = GetShape(model);
    if (shape.positions.empty() || !HasRole(model)) return;
    placed_.assign(shape.positions.begin(), shape.positions.end());
    AABB bounds = AABB().SetEmpty();
    for (Vector3 &vertex : placed_) {
        if (!IsWithinLimits(TransformPointAffine(vertex, world))) return;
        bounds.min = Min(bounds.min, vertex), bounds.max = Max(bounds.max, vertex);
    }
    if (!bounds.Intersects(box_)) return;
    for (Vector3 &vertex : placed_) vertex -= origin_;

    const int first = int(out_.vertices.size());
    for (const Vector3 &vertex : placed_) out_.AddVertex(vertex);
    if (model.GetDetourAttr() == kArea)
        return out_.volumes.push_back({FindConvexHull(placed_), bounds.min.y - origin_.y, bounds.max.y - origin_.y,
                                       uint8_t(model.GetDetourFlag())});
    const size_t isMirrored = world.IsMirrored();
    for (size_t i = 0; i + 2 < shape.indices.size(); i += 3)
        out_.triangles.push_back({first + shape.indices[i], first + shape.indices[i + 1 + isMirrored],
                                  first + shape.indices[i + 2 - isMirrored]});
}

} // namespace kivo::detour
