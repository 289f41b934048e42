// One collision mesh from many models.

#include "engine/collision/objects/ColMesh.h"
#include "engine/world/mesh/IMeshData.h"
#include "engine/world/model/IModel.h"
#include "engine/world/objects/IObjectMgr.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/space/ISpaceNode.h"

namespace kivo::collision {

namespace {

// Of a node's flags.
constexpr uint32_t kCollidesUnseen = 0x1, kCollides = 0x10;

// A character without a shape for collisions gives what is drawn, as it is bound; any other model nothing.
Triangles GetTriangles(const world::IModel &model) {
    if (const world::MeshGeometryPart *part = model.GetCollisionMesh())
        return {part->positions, part->indices, part->colors};
    if (!model.IsSkeletal()) return {};
    const world::MeshVertexData &drawn = model.GetMeshData(model.GetMeshCount() - 1)->GetVertexData();
    return {drawn.GetPositions(), drawn.indices};
}

class ModelNeedCollision final : public world::ISpaceNode::IQueryChild, public world::IObjectQuery {
public:
    bool Visit(world::ISpaceNode &child) override { return !child.GetObject() || Visit(*child.GetObject(), -1); }

    bool Visit(world::ISpaceObject &object, int) override {
        world::IModel *model = world::AsModel(&object);
        if (!model || model->GetPhysicsListener()) return true;
        const uint32_t flags = model->GetSpaceNode()->GetFlag();
        if ((flags & world::NodeFlag::kFixedLod) || !(flags & kCollides)) return true;
        if (model->IsVisible() || (flags & kCollidesUnseen)) models_.push_back(model);
        return true;
    }

    // In the space of `frame`; null is the world's.
    void AddTo(IColMesh &mesh, const world::ISpaceNode *frame) const {
        size_t vertexCount = 0, triangleCount = 0;
        for (const world::IModel *model : models_) {
            const auto copies = size_t(std::max(model->GetInstanceCount(), 1));
            vertexCount += copies * GetTriangles(*model).vertices.size();
            triangleCount += copies * (GetTriangles(*model).indices.size() / 3);
        }
        mesh.Reserve(vertexCount, triangleCount);
        for (const world::IModel *model : models_) {
            const Triangles own = GetTriangles(*model);
            const auto add = [&](const Matrix &place) {
                mesh.AddTriangles({own.vertices, own.indices, own.colors, &place});
            };
            if (model->GetInstanceCount() == 0) {
                Matrix place = model->GetSpaceNode()->GetWorldMatrix();
                if (frame) model->GetSpaceNode()->GetLocalMatrix(place);
                add(place);
            }
            for (int i = 0; i < model->GetInstanceCount(); ++i) {
                Matrix place = model->GetInstanceMatrix(i);
                if (frame) place.PostMultiply(frame->GetInverseWorldMatrix());
                add(place);
            }
        }
    }

private:
    std::vector<const world::IModel *> models_;
};

} // namespace

void ColMesh::AddSceneModels(world::IScene &scene) {
    ModelNeedCollision collector;
    if (world::IObjectMgr *models = scene.GetObjectMgr(world::TypeId::kModel)) models->QueryObjects(collector);
    collector.AddTo(*this, nullptr);
}

void ColMesh::AddNodeModels(world::ISpaceNode &node) {
    ModelNeedCollision collector;
    node.QueryChildren(collector);
    collector.AddTo(*this, &node);
}

} // namespace kivo::collision
