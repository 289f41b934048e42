// One collision mesh from many models.

#include "engine/collision/objects/ColMesh.h"
#include "engine/world/mesh/IMeshData.h"
#include "engine/world/model/IModel.h"
#include "engine/world/objects/IObjectMgr.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/space/ISpaceNode.h"
#include "engine/world/space/Transform.h"

namespace kivo::collision {

namespace {

// Bits of a node's flags.
constexpr uint32_t kCollidesUnseen = 0x1, kCollides = 0x10;

// Returns the model's collision mesh. If a character has none, returns what is drawn, in its bind pose. For other
// models without a collision mesh, returns nothing.
Triangles GetTriangles(const world::IModel &model) {
    if (const world::MeshGeometryPart *part = model.GetCollisionMesh())
        return {part->positions, part->indices, part->colors};
    if (!model.IsSkeletal()) return {};
    const world::MeshVertexData &drawn = model.GetMeshData(model.GetMeshCount() - 1)->GetVertexData();
    return {drawn.GetPositions(), drawn.indices};
}

// Transforms from world space to the space of an object that has the node's position and rotation, but no scale.
Matrix GetInversePose(const world::ISpaceNode &node) {
    world::Transform pose = node.GetWorldTransform();
    pose.scale = {1, 1, 1};
    pose.Invert();
    Matrix inverse;
    pose.ToMatrix(inverse);
    return inverse;
}

// Adds the triangles once for each instance of the model.
void AddModelTriangles(IColMesh &mesh, const world::IModel &model, const Matrix &fromWorld) {
    const Triangles own = GetTriangles(model);
    const auto add = [&](Matrix transform) {
        transform.PostMultiply(fromWorld);
        mesh.AddTriangles({own.vertices, own.indices, own.colors, &transform});
    };
    if (model.GetInstanceCount() == 0) add(model.GetSpaceNode()->GetWorldMatrix());
    for (int i = 0; i < model.GetInstanceCount(); ++i) add(model.GetInstanceMatrix(i));
}

class ModelsThatCollide final : public world::ISpaceNode::IQueryChild, public world::IObjectQuery {
public:
    bool Visit(world::ISpaceNode &child) override { return !child.GetObject() || Visit(*child.GetObject(), -1); }

    bool Visit(world::ISpaceObject &object, int) override {
        world::IModel *model = world::AsModel(&object);
        if (!model || model->GetPhysicsListener()) return true;
        const uint32_t flags = model->GetSpaceNode()->GetFlag();
        if ((flags & world::NodeFlag::kFixedLod) || !(flags & kCollides)) return true;
        if (!(model->GetHiddenBy() & ~world::HiddenBy::kLook) || (flags & kCollidesUnseen)) models_.push_back(model);
        return true;
    }

    void AddTo(IColMesh &mesh, const Matrix &fromWorld) const {
        size_t vertexCount = 0, triangleCount = 0;
        for (const world::IModel *model : models_) {
            const auto copies = size_t(std::max(model->GetInstanceCount(), 1));
            vertexCount += copies * GetTriangles(*model).vertices.size();
            triangleCount += copies * (GetTriangles(*model).indices.size() / 3);
        }
        mesh.Reserve(vertexCount, triangleCount);
        for (const world::IModel *model : models_) AddModelTriangles(mesh, *model, fromWorld);
    }

private:
    std::vector<const world::IModel *> models_;
};

} // namespace

void ColMesh::AddSceneModels(world::IScene &scene) {
    ModelsThatCollide models;
    if (world::IObjectMgr *all = scene.GetObjectMgr(world::TypeId::kModel)) all->QueryObjects(models);
    models.AddTo(*this, math3d::kIdentity);
}

void ColMesh::AddNodeModels(world::ISpaceNode &node) {
    ModelsThatCollide models;
    node.QueryChildren(models);
    models.AddTo(*this, GetInversePose(node));
}

void ColMesh::AddModel(const world::IModel &model) {
    if (const world::ISpaceNode *node = model.GetSpaceNode())
        return AddModelTriangles(*this, model, GetInversePose(*node));
    AddTriangles(GetTriangles(model));
}

} // namespace kivo::collision
