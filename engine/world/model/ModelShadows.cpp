#include "engine/render/IRenderer.h"
#include "engine/render/geometry/IInstanceInfo.h"
#include "engine/world/decal/IDecalObject.h"
#include "engine/world/model/ModelExtras.h"
#include "engine/world/objects/ILight.h"

namespace kivo::world {

namespace {

// The instance data of InstanceLayout::Transform.
struct Place {
    float columns[3][4];
};
constexpr size_t kMaxPlaces = 1 << 16; // in one stream

// The result is only valid for this frame.
render::IInstanceInfo *WritePlaces(const IModel &model, std::span<const int32_t> instances) {
    render::IInstanceInfo *info = common::g_interfaces.renderer->GetInstanceInfo(true);
    info->SetLayoutVariant(render::InstanceLayout::Transform);
    auto *place =
        static_cast<Place *>(info->AddStream(render::kFirstInstanceStream, sizeof(Place), uint32_t(instances.size())));
    for (size_t i = 0; place && i < instances.size(); ++i) {
        const math3d::Matrix &world =
            instances[i] < 0 ? model.GetSpaceNode()->GetWorldMatrix() : model.GetInstanceMatrix(instances[i]);
        for (size_t column = 0; column < 3; ++column)
            for (size_t row = 0; row < 4; ++row) place[i].columns[column][row] = world.m[row][column];
    }
    return info;
}

} // namespace

// --- Shadow maps

// The view draws with the same render contexts, and has set the instances that it sees. So the shadow map has to pass
// its own.
void Model::RenderShadow(render::ISceneContext &map, std::span<const int32_t> instances) {
    PrepareRender();
    const std::span<const MeshBatch> batches = renderer_.GetBatches();
    const bool hasPlaces = GetInstanceCount() > 0 || std::ranges::any_of(batches, &MeshBatch::isInstancing);
    for (size_t done = 0; done < instances.size(); done += kMaxPlaces) {
        const auto run = instances.subspan(done, std::min(instances.size() - done, kMaxPlaces));
        render::IInstanceInfo *places = hasPlaces ? WritePlaces(*this, run) : nullptr;
        for (const MeshBatch &batch : batches) map.AddRenderContextEx(*batch.item, places, true);
    }
}

// --- Planar shadows

void Model::AddShadow(const math3d::Plane &plane, const ILight &light, uint32_t mode) {
    std::unique_ptr<ModelShadowSet> &shadows = GetExtras().planarShadows;
    if (!shadows) shadows = std::make_unique<ModelShadowSet>();
    shadows->AddShadow(plane, light.GetIndex(), mode);
}

ModelShadowSet *Model::GetPlanarShadows() const { return extras_ ? extras_->planarShadows.get() : nullptr; }

void Model::ClearShadows() {
    if (ModelShadowSet *shadows = GetPlanarShadows()) shadows->Clear();
}

void Model::SetShadowVisible(bool visible) {
    if (ModelShadowSet *shadows = GetPlanarShadows()) shadows->SetFlag(visible);
}

void Model::SetShadowAlpha(int32_t light, uint8_t alpha) {
    if (ModelShadowSet *shadows = GetPlanarShadows()) shadows->SetAlpha(light, alpha);
    if (IDecalObject *round = GetShadowRound()) round->SetColor({alpha, 255, 255, 255});
}

void Model::SetShadowType(int32_t type) { GetExtras().shadowType = type; }

int32_t Model::GetShadowType() const { return extras_ ? extras_->shadowType : 0; }

} // namespace kivo::world
