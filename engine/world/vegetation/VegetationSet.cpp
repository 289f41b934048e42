#include "engine/world/vegetation/VegetationSet.h"

#include "engine/math3d/Angles.h"
#include "engine/math3d/ViewFrustum.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/world/mesh/IMeshData.h"
#include "engine/world/model/Model.h"
#include "engine/world/model/ModelFactory.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/vegetation/VegHitter.h"
#include "engine/world/vegetation/VegetationMgr.h"

#include <cmath>
#include <cstring>

namespace kivo::world {

using common::g_interfaces;
using math3d::Vector3;

namespace {

constexpr int32_t kHitController = 3;
constexpr float kSwaysOfHit = 3; // for this long, another hit keeps the plant's rhythm

// Black and transparent. By this, the engine's shader effects know that there is no light map.
render::ITexture *GetDefaultLightMap() {
    return g_interfaces.renderer->GetDefaultTexture(0, render::TextureKind::Normal);
}

common::Held<Model> MakeModel(const PlantGroup &group) {
    common::Held<Model> model(ModelFactory::Instance().CreateModel(group.mesh));
    if (!model) return nullptr;
    // Set the macros before the light map. Until SetLightMap copies the materials, the model shares them and their
    // techniques with the other batches of its mesh.
    model->SetInstanceType(InstanceType::Vegetation);
    if (group.flags & NodeFlag::kReceivesShadow) model->SetReceiveShadow(true);
    // Without a light map, a mesh does not need texture coordinates for it.
    if (!group.lightMap && model->GetUVChannelCount() < 2) return model;
    model->SetMacro("LIGHT_MAP_ENABLE", "TRUE");
    model->SetLightMap(group.lightMap ? group.lightMap : GetDefaultLightMap(), {.rect = {0, 0, 0, 0}});
    return model;
}

float GetWindPeriod(const Model &model) {
    const render::IMaterial *material = model.GetSubMaterial(0);
    float period = 0;
    if (material && material->GetParamTable()) material->GetParamTable()->GetFloat("bigwind_period", period);
    return period * math3d::kTurn;
}

bool WritePlants(render::IInstanceInfo &instances, std::span<const PlantVertex> vertices) {
    void *stream = instances.AddStream(render::kFirstInstanceStream, sizeof(PlantVertex), uint32_t(vertices.size()));
    if (!stream) return false;
    std::memcpy(stream, vertices.data(), vertices.size_bytes());
    instances.Commit();
    return true;
}

common::Held<render::IInstanceInfo> MakeInstances(std::span<const PlantVertex> vertices) {
    common::Held<render::IInstanceInfo> instances(g_interfaces.renderer->GetInstanceInfo(false));
    instances->SetLayoutVariant(render::InstanceLayout::Indexed);
    return WritePlants(*instances, vertices) ? std::move(instances) : nullptr;
}

void WriteHits(render::IMaterialController &values, const VegetationBatch &batch) {
    std::array<float, 4 *PlantGroup::kMaxPlants> rows = {};
    for (float *row = rows.data(); const auto &[time, direction] : batch.hits)
        for (const float value : {float(time - batch.clockStart), direction.x, direction.y, direction.z})
            *row++ = value;
    values.SetVector4Array("last_hit_time", rows);
}

// Keeps the clock of the materials small, because a float that counts days advances in jerks. Gusts repeat after two
// sways, so they do not change.
void MoveClockStart(VegetationBatch &batch, double now) {
    constexpr double longest = 3600;
    const double time = now - batch.clockStart, gusts = 2. * batch.windPeriod;
    if (time < longest) return;
    batch.clockStart += gusts > 0 ? time - std::fmod(time, gusts) : time;
    batch.hasNewHits = true;
}

} // namespace

VegetationSet::VegetationSet() = default;

VegetationSet::~VegetationSet() {
    if (owner_) owner_->RemoveSet(*this);
}

void VegetationSet::OnAddToScene(Scene &scene, const Vector3 &) {
    scene.GetVegetation().AddSet(*this);
    TakeMacros(scene);
}

void VegetationSet::OnRemoveFromScene(Scene &scene) { scene.GetVegetation().RemoveSet(*this); }

void VegetationSet::OnSceneMoved(const Vector3 &offset) {
    math3d::Matrix step;
    step.MakeTranslation(offset.x, offset.y, offset.z);
    for (VegetationBatch &batch : batches_) {
        batch.plants.Place(step);
        WritePlants(*batch.instances, batch.plants.vertices); // keeps the object, because a queued frame draws with it
    }
}

void VegetationSet::TakeMacros(const Scene &scene) {
    for (const VegetationBatch &batch : batches_) scene.ApplyMacros(*batch.model);
}

void VegetationSet::AddBatch(PlantGroup group) {
    VegetationBatch batch;
    // The data of a plant uses the vertex attributes of the bones, and those of the texture coordinates from the fourth
    // on.
    if (!group.mesh->IsSkeletal() && group.mesh->GetVertexData().uvChannelCount <= 3) batch.model = MakeModel(group);
    if (!batch.model || !(batch.instances = MakeInstances(group.vertices)))
        return common::LogError("%s cannot be drawn as vegetation.", group.mesh->GetName().c_str());
    batch.windPeriod = GetWindPeriod(*batch.model);
    batch.plants = std::move(group);
    batch.hits.resize(batch.plants.boxes.size());
    batches_.push_back(std::move(batch));
}

void VegetationSet::HitTest(const VegHitter &hitter, double now) {
    const Vector3 &position = hitter.GetPosition();
    const float radius = hitter.GetRadius();
    const Vector3 half = {radius, radius, radius};
    const AABB reach = {position + half, position - half, half};
    for (VegetationBatch &batch : batches_) {
        if (!batch.plants.bounds.Intersects(reach)) continue;
        for (size_t i = 0; i < batch.plants.boxes.size(); ++i) {
            const AABB &box = batch.plants.boxes[i];
            if (!box.Intersects(reach)) continue;
            const Vector3 away = box.GetCenter() - position;
            const float distance = std::hypot(away.x, away.z);
            if (!(distance > 0 && distance < std::max(box.half.x, box.half.z) + radius)) continue;
            const double age = now - batch.hits[i].time;
            const bool isSwaying = batch.windPeriod > 0 && age < kSwaysOfHit * batch.windPeriod;
            batch.hits[i] = {isSwaying ? now - std::fmod(age, batch.windPeriod) : now,
                             {away.x / distance, 0, away.z / distance}};
            batch.hasNewHits = true;
        }
    }
}

void VegetationSet::Render(render::ISceneContext &context, render::ILightUsage *lights, double now) {
    const ViewFrustum &view = context.GetCamera()->GetFrustum();
    for (VegetationBatch &batch : batches_) {
        if (view.CullBox(batch.plants.bounds.GetCenter(), batch.plants.bounds.half, true)) continue;
        Model &model = *batch.model;
        render::IMaterialController &values = *model.GetMaterialGroup().GetController(kHitController);
        MoveClockStart(batch, now);
        if (std::exchange(batch.hasNewHits, false)) WriteHits(values, batch);
        values.SetFloat("hit_clock", float(now - batch.clockStart));
        model.UpdateLights(lights);
        model.PrepareRender();
        for (const MeshBatch &draw : model.GetMeshRenderer().GetBatches())
            context.AddRenderContextEx(*draw.item, batch.instances.get(), true);
    }
}

} // namespace kivo::world
