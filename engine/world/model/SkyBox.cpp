#include "engine/world/model/SkyBox.h"

#include "engine/loading/IAsyncLoader.h"
#include "engine/loading/SharedObject.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/effect/ISerializer.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/world/model/Model.h"
#include "engine/world/model/ModelFactory.h"

namespace kivo::world {

using common::g_interfaces;
using common::LogError;

SkyBox::SkyBox() = default;
SkyBox::~SkyBox() = default;

bool SkyBox::LoadMesh(const char *path) {
    if (model_) {
        LogError("SkyBox has mesh already!");
        return false;
    }
    const common::Held<SharedObject> data(
        g_interfaces.asyncLoader->LoadRes(path, ResType::Unknown, common::AsyncPriority::None, nullptr));
    if (!data) {
        LogError("Failed to load SkyBox's mesh file %s!", path);
        return false;
    }
    model_.reset(ModelFactory::Instance().CreateModel(data.get(), {.naturalChildren = false}));
    if (!model_) {
        LogError("SkyBox's mesh file %s is not found!", path);
        return false;
    }

    model_->GetMaterialGroup().EnableCopy();
    DrawInBackground();
    ApplyParams();
    return true;
}

void SkyBox::LoadMaterial(const utils::XmlDoc &element) {
    render::IMaterial *material = GetMaterial(0);
    if (!material) return;
    const auto serializer = g_interfaces.renderer->CreateSerializer(render::SerializerKind::Xml);
    serializer->Attach(element);
    if (material->Load(*serializer)) DrawInBackground();
}

void SkyBox::DrawInBackground() {
    const render::StatesPtr &noDepth = g_interfaces.renderer->GetStatesCache().GetDepthPreset(render::DepthPreset::Off);
    for (RenderOrder *record : model_->GetMeshRenderer().GetRenderRecords()) {
        if (record->material) record->material->SetDepthState(noDepth);
        record->level = render::layer::Background;
    }
    model_->GetMeshRenderer().OnSubMeshesChanged();
}

void SkyBox::ApplyParams() {
    const render::IMaterial *material = GetMaterial(0);
    render::IParamTable *table = material ? material->GetParamTable() : nullptr;
    if (!table) return;
    table->SetFloat("RotationY", rotationY);
    table->SetFloat("FogDensity", fogDensity);
}

common::SharedString SkyBox::GetMeshFile() const { return model_ ? model_->GetResName() : common::SharedString(); }

render::IMaterial *SkyBox::GetMaterial(uint32_t index) const {
    return model_ ? model_->GetSubMaterial(index) : nullptr;
}

void SkyBox::UpdateLights(render::ILightUsage *lights) {
    if (model_) model_->UpdateLights(lights);
}

void SkyBox::Render(render::ISceneContext &context) {
    if (model_ && context.GetCamera()) model_->Render(context, RenderPass::Opaque);
}

} // namespace kivo::world
