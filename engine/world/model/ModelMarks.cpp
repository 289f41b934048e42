#include "engine/device/VertexColor.h"
#include "engine/math3d/AABB.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/world/decal/DecalObjFactory.h"
#include "engine/world/decal/IDecalObject.h"
#include "engine/world/mesh/PointBounds.h"
#include "engine/world/model/MeshSegment.h"
#include "engine/world/model/ModelExtras.h"
#include "engine/world/shapes/PrimObject.h"
#include "engine/world/shapes/SpaceLines.h"
#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

using common::g_interfaces;
using common::LogError;
using math3d::Vector3;

namespace {

constexpr const char *kShadowName = "ShadowRound";

// Marks are found by the names of their nodes. They are never stored, because scripts can destroy them.
template <class I>
I *FindMark(const ISpaceNode *parent, const char *name, uint32_t typeId) {
    const ISpaceNode *node = parent ? parent->FindChild(name) : nullptr;
    ISpaceObject *object = node ? node->GetObject() : nullptr;
    return object && object->GetTypeId() == typeId ? static_cast<I *>(object) : nullptr;
}

// Returns the object, or destroys it and returns null if it cannot be attached. The caller must have a GraphOperation
// open.
template <class I>
I *AddMark(ISpaceNode &parent, const char *name, I *object) {
    if (!object) return nullptr;
    ISpaceNode *node = EnsureSpaceNode(*object);
    node->SetName(name);
    if (!parent.AddChild(node, false)) node->Release();
    return node->GetObject() ? object : nullptr;
}

// Uses the vertex colors if there is one for each vertex, otherwise `color`.
IPrimObject *CreateDebugDrawMesh(ISpaceNode &parent, const char *name, std::span<const Vector3> positions,
                                 std::span<const uint16_t> indices, std::span<const uint32_t> colors,
                                 math3d::Color32 color) {
    using namespace render;
    if (indices.empty()) return nullptr;
    const bool hasColors = colors.size() >= positions.size();
    IPrimObject *mesh = AddMark(parent, name,
                                PrimObjectFactory::Instance().CreatePrimObject(
                                    PrimitiveKind::TriangleList, MaskPosition | (hasColors ? MaskColor : 0u), true));
    if (!mesh || !mesh->Init(int32_t(indices.size() / 3), int32_t(positions.size()), true)) {
        LogError("Model::CreateDebugDrawMesh failed: unknown error!");
        return mesh;
    }
    for (int32_t i = 0; const Vector3 &position : positions) {
        mesh->SetVertex(i, position, hasColors ? device::ToVertexColor(colors[i]) : 0);
        ++i;
    }
    std::ranges::copy(indices, mesh->LockIndices());
    mesh->CommitVertices(0);
    mesh->CommitIndices();
    mesh->GetSpaceNode()->SetBounding(PointBounds(positions).ToBox(), BoundsSpace::Local);

    const SimpleColor look = hasColors ? SimpleColor::Vertex : SimpleColor::Constant;
    mesh->SetTechnique(g_interfaces.renderer->GetSimpleTechnique(SimplePosition::World, look).get());
    mesh->SetColor(color);
    mesh->SetBlendDesc({.enable = !hasColors});
    mesh->SetDepthDesc({.write = false});
    return mesh;
}

} // namespace

// --- The round shadow

IDecalObject *Model::GetShadowRound() const {
    return FindMark<IDecalObject>(GetSpaceNode(), kShadowName, TypeId::kDecal);
}

// The shadow is right below the model's center, which need not be the middle between its feet.
void Model::AddShadowRound(std::optional<math3d::Vector2> size) {
    ISpaceNode *node = GetSpaceNode();
    if (!node) return LogError("Model::AddShadowRound failed: model has no space node!");
    if (node->FindChild(kShadowName)) return;
    GraphOperation operation;
    // The bounds of the node follow a character's animation, also up and down. So the height comes from the model's own
    // box.
    const AABB box = node->GetBounding(BoundsSpace::Local), standing = GetLocalBox();
    IDecalObject *shadow = AddMark(
        *node, kShadowName, DecalObjFactory::Instance().CreateDecal(g_interfaces.renderer->GetDecalFalloffTexture()));
    if (!shadow) return;
    const auto [width, depth] = size.value_or(math3d::Vector2{box.half.x + box.half.z, box.half.x + box.half.z});
    shadow->SetQuad(false);
    shadow->GetSpaceNode()->SetScale({width, 2 * box.half.y, depth});
    const float ground = standing.GetCenter().y - 0.98f * standing.half.y;
    shadow->GetSpaceNode()->SetPosition({box.GetCenter().x, ground, box.GetCenter().z});
}

// --- Debug shapes. They are hidden by a draw count of 0, because the model's visibility also applies to its children

void Model::EnableDebugDraw(bool on, uint32_t shapes) {
    if (!GetSpaceNode()) return LogError("Model::EnableDebugDraw() failed! model is not in scene!");
    GraphOperation operation;
    ISpaceNode &node = *GetSpaceNode();
    uint32_t &mask = GetExtras().debugShapes;
    const uint32_t shown = mask = on ? mask | shapes : mask & ~shapes;

    const auto showMesh = [&](uint32_t shape, const char *name, const MeshGeometryPart *part, math3d::Color32 color) {
        auto *mesh = FindMark<IPrimObject>(&node, name, TypeId::kPrimitives);
        if (!mesh && part && (shown & shape))
            mesh = CreateDebugDrawMesh(node, name, part->positions, part->indices,
                                       shape == DebugShape::kCollision ? part->colors : std::span<const uint32_t>(),
                                       color);
        if (mesh) mesh->SetDrawCount(shown & shape ? -1 : 0);
        return mesh;
    };
    const MeshVertexArrays *picker = HasPicker() ? GetMeshData(0)->GetVertexArrays() : nullptr;
    if (IPrimObject *mesh = showMesh(DebugShape::kPicker, "DebugPicker", picker ? picker->part : nullptr, 0x500000FF);
        mesh && picker) {
        segments_[0]->UpdatePicker();
        if (const math3d::Matrix *place = segments_[0]->GetPickerMatrix()) mesh->GetSpaceNode()->SetLocalMatrix(*place);
    }

    auto *lines = FindMark<ISpaceLines>(&node, "DebugBox", TypeId::kLine);
    if (!lines && (shown & DebugShape::kBox))
        lines = AddMark(node, "DebugBox", SpaceLinesFactory::Instance().CreateSpaceLines(LineType::Indexed, false));
    if (lines) {
        const AABB box = GetBoundingBox(BoundsSpace::Local);
        lines->InitBox(box.half, box.GetCenter());
        lines->SetColor(0x50FF00FF);
        lines->SetLineCount(shown & DebugShape::kBox ? INT32_MAX : 0);
    }

    showMesh(DebugShape::kCollision, "DebugCollision", GetCollisionMesh(), 0x50FFFFFF);
}

} // namespace kivo::world
