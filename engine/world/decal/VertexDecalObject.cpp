/*
 * Projects a texture onto a quad with an orthographic camera that follows the node. OnMoved places
 * the camera and marks the quad as outdated. AddBatch rebuilds the corners if necessary, computes
 * their texture coordinates and copies them into the frame's pool, from which Render draws them.
 */
#include "engine/world/decal/VertexDecalObject.h"

#include "engine/render/geometry/IVertexPoolDynamic.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/render/pipeline/IRenderContext.h"

#include <cstring>

namespace kivo::world {

using math3d::Matrix;
using math3d::Vector3;

void VertexDecalObject::OnMoved() {
    const ISpaceNode &node = *GetSpaceNode();
    const Matrix &world = node.GetWorldMatrix();
    Matrix placement;
    // The camera looks along the node's negative y axis, with z as its up direction, from the
    // center of the cube's top face.
    placement.MakeOrient(-world.GetRow(1), world.GetRow(2));
    placement.SetRow(3, Transformed({0, 0.5f, 0}, world));

    const Vector3 &size = node.GetWorldScale();
    decal_->GetCamera().SetWorldMatrix(placement);
    decal_->GetCamera().SetOrtho(size.x, size.z, 1, size.y);
    hasMoved_ = true;
}

void VertexDecalObject::BuildQuad() {
    constexpr Vector3 kCorners[kVertexCount] = {{-0.5f, 0, 0.5f}, {0.5f, 0, -0.5f},  {0.5f, 0, 0.5f},
                                                {-0.5f, 0, 0.5f}, {-0.5f, 0, -0.5f}, {0.5f, 0, -0.5f}};
    for (size_t i = 0; Vector3 corner : kCorners) {
        TransformPointAffine(corner, GetSpaceNode()->GetWorldMatrix());
        // White, because the tint does not travel in the vertices: SetDrawnColor passes it to the
        // renderer's decal.
        quad_[i++] = {corner.x, corner.y, corner.z, 0xFFFFFFFF};
    }
}

void VertexDecalObject::AddBatch(render::IVertexPoolDynamic &pool, render::IVertexFormat &format) {
    const int32_t record = pool.AddDraw(kVertexCount, kVertexCount / 3, format, device::PrimitiveType::TriangleList);
    // Without room in the pool, the decal has no batch this time. Returning before hasMoved_ is
    // cleared keeps the rebuild pending.
    if (record < 0) return;
    if (std::exchange(hasMoved_, false)) BuildQuad();
    // Do this every frame, because scripts can move the projector separately.
    decal_->ComputeTexCoords(quad_);
    std::memcpy(pool.GetVertexPointer(record), quad_.data(), sizeof quad_);
    // The corners are already in world space, hence the identity matrix.
    decal_->AddGeometry(math3d::kIdentity, &pool).SetIndex(record);
}

void VertexDecalObject::SetEnabled(bool on) {
    // Switching on needs no work here, since the next build by the manager adds the quad again.
    if (!on) ClearBatches();
}

void VertexDecalObject::SetTechnique(render::ITechnique *technique) { decal_->SetTechnique(technique); }

void VertexDecalObject::Render(render::ISceneContext &context, RenderPass pass) {
    if (pass != RenderPass::Transparent) return;
    decal_->Draw(context);
    RenderDebugBox();
}

} // namespace kivo::world
