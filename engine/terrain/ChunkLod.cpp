/*
 * Turns the data of one terrain chunk into a scene object that can be drawn and hit by rays.
 * InitRenderResources creates the vertex buffers and must succeed before Restyle, PrepareRender or
 * Render, which use the style or the ground's render context without a check. UpdateLod and
 * MatchNeighbour merely note the wanted resolutions; PrepareRender exchanges the index buffer when
 * these differ from the built ones. OnMoved refreshes the world position and box, so it has to run
 * before the level of detail is chosen.
 */
#include "engine/terrain/ChunkLod.h"

#include "engine/collision/ISceneCol.h"
#include "engine/common/Hash.h"
#include "engine/math3d/BoxMaking.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/render/extended/IWaterTechnique.h"
#include "engine/render/material/MaterialEpoch.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/world/IWorld.h"
#include "engine/world/IWorldController.h"
#include "engine/world/objects/ICamera.h"

namespace kivo::terrain {

using common::g_interfaces;
using math3d::Vector3;
using world::NodeFlag;

namespace {

const uint32_t kTypeId = common::HashString(ITerrain::kChunkTypeName);

// The ground clears the two stencil bits with which models reject decals and planar shadows.
constexpr render::StencilDesc kStencil = {.front = {.writeMask = 192, .test = true, .passOp = fx::StencilReplace}};

// Uses the sampler that scripts have set for models.
void SetSamplers(render::IRenderContext &item) {
    // A sampler equal to the default counts as not set, and then the stages are left alone. Stages
    // for which the technique has no sampler parameter are skipped.
    const render::SamplerDesc &sampler = g_interfaces.world->GetWorldController().GetSampler();
    if (sampler == render::SamplerDesc() || !item.GetTechnique()) return;
    for (uint32_t stage = 0; stage < render::IRenderContext::kStageCount; ++stage)
        if (item.GetTechnique()->GetSamplerParam(stage) >= 0) item.SetSamplerStates(stage, &sampler);
}

template <class T>
void Free(std::vector<T> &list) {
    // Assigning a new vector gives the memory back, whereas clear() would keep the capacity.
    list = std::vector<T>();
}

} // namespace

ChunkLod::ChunkLod(ChunkId id, float chunkSize, std::unique_ptr<ChunkData> data)
    : id_(id), home_{float(id.column) * chunkSize, 0, float(id.row) * chunkSize}, data_(std::move(*data)) {
    SetName(GetNameOf(id).c_str());
    // Full detail until UpdateLod chooses otherwise.
    wanted_.own = data_.ground->GetDimension();
    wanted_.borders.fill(wanted_.own);
}

ChunkLod::~ChunkLod() = default;

ChunkLod *ChunkLod::Of(world::ISpaceObject *object) {
    // The static cast relies on no other object type having a name with the same hash.
    return object && object->GetTypeId() == kTypeId ? static_cast<ChunkLod *>(object) : nullptr;
}

std::string ChunkLod::GetNameOf(ChunkId id) { return std::to_string(id.column) + '_' + std::to_string(id.row); }

uint32_t ChunkLod::GetTypeId() const { return kTypeId; }

// --- Device resources

bool ChunkLod::InitRenderResources(const std::shared_ptr<TerrainStyle> &style) {
    if (style_) return true;
    style_ = style;
    return InitGround() && InitWater();
}

bool ChunkLod::InitGround() {
    groundVertices_ = style_->CreateGroundVertices(data_);
    if (!groundVertices_) return common::LogError("Terrain: unable to init vertex buffer"), false;
    ground_ = g_interfaces.renderer->CreateRenderContext();
    ground_->SetMaterial(style_->CreateGroundMaterial(data_).get());
    ground_->SetSource(groundVertices_.get());
    ground_->SetStencilStates(&kStencil);
    ground_->SetOwner(static_cast<ISpaceObject *>(this));
    ground_->SetName2(GetName().c_str());
    SetSamplers(*ground_);
    // A ground with holes uses the index list from its file, since the shared indices depend on
    // the resolutions alone. SetGroundIndices also marks wanted_ as built, so PrepareRender keeps
    // this list as long as wanted_ does not change.
    if (data_.hasHoles) SetGroundIndices(IndexBuffer::Create(data_.indices));
    // Must come after the buffers are created from these lists. The heights in data_.ground stay,
    // because the ray queries and Locate read them.
    Free(data_.vertices), Free(data_.colors), Free(data_.indices);
    return true;
}

bool ChunkLod::InitWater() {
    // A chunk without water counts as a success, because InitRenderResources returns this result.
    if (!data_.water || data_.water->indices.empty()) return true;
    const IndexBuffer indices = IndexBuffer::Create(data_.water->indices);
    waterVertices_ = style_->CreateWaterVertices(*data_.water);
    if (!indices.buffer || !waterVertices_) return false;
    waterVertices_->SetIndexBuffer(indices.buffer);
    waterTriangles_ = indices.triangleCount;
    // The height and the texture stay in data_.water: HitWaterByRay and RenderWater need the one,
    // BindWater the other.
    Free(data_.water->vertices), Free(data_.water->indices);
    return true;
}

void ChunkLod::SetGroundIndices(const IndexBuffer &indices) {
    groundVertices_->SetIndexBuffer(indices.buffer);
    // Keeps the count as well, because PrepareRender refuses to draw a ground without triangles.
    // The indices must have been made for wanted_, which counts as built from here on.
    ground_->SetRange({.primitiveCount = groundTriangles_ = indices.triangleCount});
    built_ = wanted_;
}

void ChunkLod::Restyle() {
    const TerrainStyle::Settings &settings = style_->settings;
    if (IsVisible() != settings.isVisible) SetVisible(settings.isVisible);
    for (uint32_t slot = 0; slot < settings.textures.size(); ++slot)
        ground_->SetTexture(slot, settings.textures[slot].get());
    // Binds again only when the kind changes. From 0 to 3, the exchange stores 3 and returns 0, so
    // the water is bound; the next call gets 3 back and does nothing. As waterKind_ starts at 0, a
    // chunk whose kind stays 0 never gets a water context.
    if (waterVertices_ && std::exchange(waterKind_, settings.waterKind) != settings.waterKind) BindWater();
    // Comes after BindWater, so that a water material created just now gets the macros too.
    for (render::IMaterial *material : {ground_->GetMaterial(), waterMaterial_.get()})
        if (material) style_->ApplyMacros(*material);
}

void ChunkLod::BindWater() {
    // The cast gives null for a technique that is not made for water. Then water_ stays null as
    // well, and Render leaves the water out.
    waterTechnique_ = dynamic_cast<render::IWaterTechnique *>(
        g_interfaces.renderer->GetExtTechnique(int32_t(waterKind_), render::CapsCheck::Refuse));
    water_ = waterTechnique_ ? waterTechnique_->CreateWaterMaterial() : nullptr;
    waterMaterial_ = water_ ? style_->CreateWaterMaterial() : nullptr;
    if (!water_) return;
    if (waterMaterial_) water_->SetMaterial(waterMaterial_.get());
    if (waterKind_ == render::ext::SimpleWater) water_->SetTexture(0, data_.water->texture.texture.get());
    water_->SetSource(waterVertices_.get());
    water_->SetRange({.primitiveCount = waterTriangles_});
    // SetRenderLevel can only reach a context that exists, so a new one has to fetch the current
    // level here.
    water_->SetSortLayer(uint8_t(render::layer::Transparent + GetRenderLevel()));
}

// --- Level of detail

void ChunkLod::UpdateLod(const Vector3 &eye, std::span<const float> ends) {
    if (data_.hasHoles) return;
    const float distance = (worldBox_.GetCenter() - eye).Length();
    // Takes the first level whose end lies beyond the distance. With ends of 100 and 200, a
    // distance of 100 or 150 gives level 1, and 250 gives level 2, one past the last end.
    const auto level = std::ranges::find_if(ends, [&](float end) { return distance < end; });
    wanted_.own = GetResolution(data_.ground->GetDimension(), int(level - ends.begin()));
}

void ChunkLod::MatchNeighbour(size_t border, const ChunkLod *neighbour) {
    // A larger number is finer. With 16 here and 32 next door, both chunks arrive at 32 for the
    // shared border, so their edges match. This needs UpdateLod to have run on both chunks first.
    // Without a neighbour, the chunk's own resolution wins over 0.
    wanted_.borders[border] = std::max(wanted_.own, neighbour ? neighbour->wanted_.own : 0);
}

// --- Queries

float ChunkLod::HitByRay(const math3d::Line3 &segment, float t) const {
    // Moves the ray into the chunk's space instead of moving the heights out. The vector is only
    // rotated, as a direction has no position. The result is a fraction of the segment, so it
    // needs no conversion back.
    const math3d::Matrix &toLocal = GetSpaceNode()->GetInverseWorldMatrix();
    return data_.ground->HitByRay({Transformed(segment.start, toLocal), Rotated(segment.vector, toLocal)}, t);
}

float ChunkLod::HitWaterByRay(const math3d::Line3 &segment, float t) const {
    // Only rays that go down can hit the water. This also keeps a horizontal ray from dividing by
    // zero below.
    if (!data_.water || !(segment.vector.y < 0)) return t;
    // For a start 10 above the surface and a vector that goes down by 20, this is -10 / -20 = 0.5,
    // the middle of the segment.
    const float hit = (GetSpaceNode()->GetWorldPosition().y + data_.water->height - segment.start.y) / segment.vector.y;
    const Vector3 point = segment.start + segment.vector * hit;
    HeightField::Spot spot;
    // The surface is treated as an endless plane up to here, so the point must also lie in a cell
    // that has water.
    return hit < t && Locate(point.x, point.z, spot) && data_.IsWater(spot.cell) ? hit : t;
}

bool ChunkLod::Locate(float x, float z, HeightField::Spot &spot) const {
    const Vector3 &origin = GetSpaceNode()->GetWorldPosition();
    return data_.ground->Locate(x - origin.x, z - origin.z, spot);
}

// --- IVisibleObject

void ChunkLod::OnAttach(world::ISpaceNode &node) {
    VisibleObject::OnAttach(node);
    // Without the terrain's origin, which the chunk does not know. ChunkStream adds it after the
    // object has entered the scene.
    node.SetWorldPosition(home_);
    node.SetBounding(data_.bounds, world::BoundsSpace::Local);
    // Clears the bit first, so that a flag already set on the node does not outlast data that says
    // otherwise.
    node.SetFlag((node.GetFlag() & ~NodeFlag::kReflected) | (data_.isReflected ? NodeFlag::kReflected : 0));
    OnMoved();
}

void ChunkLod::OnMoved() {
    const math3d::Matrix &world = GetSpaceNode()->GetWorldMatrix();
    middle_ = GetSpaceNode()->GetWorldPosition();
    // Slightly larger, for hits on the very edge.
    const Vector3 slack = Vector3{1, 1, 1} * (0.01f * data_.ground->GetUnitSize());
    // Starts from the local bounds each time, so that the slack does not add up over several
    // moves.
    worldBox_ = Grown(data_.bounds, slack);
    worldBox_.Transform(world);
    if (ground_) ground_->SetWorldMatrix(world);
    if (data_.collision) {
        data_.collision->SetPosition(middle_);
        data_.collision->ForceUpdate();
    }
}

void ChunkLod::OnEnterScene(world::IScene &scene) {
    VisibleObject::OnEnterScene(scene);
    // Brings the collision mesh to the node's current position before it joins the collision
    // scene.
    OnMoved();
    if (collision::ISceneCol *colScene = data_.collision ? scene.GetColScene(true) : nullptr)
        colScene->AddColObject(data_.collision.get());
}

void ChunkLod::OnLeaveScene(world::IScene &scene) {
    VisibleObject::OnLeaveScene(scene);
    // Asks the mesh for the scene that it is in, which may be none if it was never added.
    collision::ISceneCol *colScene = data_.collision ? data_.collision->GetSceneCol() : nullptr;
    if (colScene) colScene->RemoveColObject(data_.collision.get());
}

void ChunkLod::SetRenderLevel(int level) {
    VisibleObject::SetRenderLevel(level);
    if (ground_) ground_->SetSortLayer(uint8_t(render::layer::Opaque + GetRenderLevel()));
    if (water_) water_->SetSortLayer(uint8_t(render::layer::Transparent + GetRenderLevel()));
}

float ChunkLod::GetSortDistanceAlong(const Vector3 &eye, const Vector3 &direction) const {
    const world::ISpaceNode *node = GetSpaceNode();
    // Measures along the view direction and cuts off at 0. With a bias of 5 and a direction of
    // length 1, a chunk 30 ahead gives 35, and one 30 behind gives 5.
    return node ? GetSortBias() + std::max(direction.Dot(node->GetWorldPosition() - eye), 0.f) : 0;
}

// --- Every frame

bool ChunkLod::PrepareRender() {
    const render::IMaterial *material = ground_->GetMaterial();
    // Several changes of wanted_ between two frames cost one exchange of indices at most.
    if (wanted_ != built_) SetGroundIndices(style_->GetIndices(wanted_));
    // The technique depends on the material, so it is created again when the epoch has moved on.
    // The new epoch is not stored while there is no material, so a later one still gets its
    // technique.
    if (const uint64_t epoch = render::MaterialEpoch::Get(); material && std::exchange(materialEpoch_, epoch) != epoch)
        ground_->SetEffectTechnique(g_interfaces.renderer->CreateDeferredTechnique(*material).get());
    return material && groundTriangles_ > 0;
}

void ChunkLod::UpdateLights(render::ILightUsage *lights) {
    ground_->SetLightUsage(lights);
    if (water_) water_->SetLightUsage(lights);
}

void ChunkLod::Render(render::ISceneContext &context, world::RenderPass pass) {
    // Ground and water are both handed over in this one pass; the sort layer of the water places
    // it among the transparent things.
    if (pass != world::RenderPass::Opaque) return;
    // Also prepare it here, because a shadow map or a mirror may show a chunk that the camera does not see.
    if (PrepareRender()) context.AddRenderContext(*ground_);
    // Does not depend on the ground, so water is still drawn where the ground has no triangles.
    if (water_) RenderWater(context);
}

// Only draws in the view of the scene's active camera: water casts no shadow, and its reflection is made for that
// camera.
void ChunkLod::RenderWater(render::ISceneContext &context) {
    const world::ISpaceNode &node = *GetSpaceNode();
    const world::ICamera *camera = node.GetScene()->GetActiveCamera();
    if (!camera || context.GetCamera() != &camera->GetRenderCamera()) return;
    math3d::Matrix world;
    // The height is relative to the chunk, so this shift is combined with the node's matrix
    // instead of replacing it.
    world.MakeTranslation(0, data_.water->height, 0);
    world.PostMultiply(node.GetWorldMatrix());
    water_->SetWorldMatrix(world);
    waterTechnique_->PrepareDraw(*water_, context);
    context.AddRenderContext(*water_);
}

} // namespace kivo::terrain
