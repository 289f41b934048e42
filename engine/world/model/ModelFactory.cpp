/*
 * Creates models from loaded mesh data and delays their deletion. CreateModel picks the class,
 * adds the mesh, creates the physics, and only then adopts the model as a live one; Destroy ends
 * that and queues the model, and a later DeleteReleased frees it. Start registers the managers
 * that load meshes and animations, and Stop reports their leaks before it empties them.
 */
#include "engine/world/model/ModelFactory.h"

#include "engine/render/IRenderer.h"
#include "engine/utils/profiling/IMemProfiler.h"
#include "engine/world/anim/SkelAnimsDataMgr.h"
#include "engine/world/mesh/MeshBuffers.h"
#include "engine/world/mesh/MeshData.h"
#include "engine/world/mesh/MeshDataMgr.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/model/ModelStates.h"

namespace kivo::world {

using common::g_interfaces;

bool CheckLoaded(const SharedObject &meshData) {
    if (meshData.GetLoadState() == LoadState::Loaded) return true;
    common::LogError("MeshData [%s] is not loaded(%d, %d).", meshData.GetName().c_str(), int(meshData.GetLoadState()),
                     meshData.GetLoadCode());
    return false;
}

ModelFactory &ModelFactory::Instance() {
    // The factory is never destroyed, so code that runs during program exit can still use it.
    static auto &factory = *new ModelFactory;
    return factory;
}

bool ModelFactory::Start() {
    InitModelRendering();
    if (game::IAsyncLoader *loader = g_interfaces.asyncLoader) {
        loader->RegisterFactory(ResType::Mesh, &MeshDataMgr::Instance());
        loader->RegisterFactory(ResType::SkeletalAnim, &SkelAnimsDataMgr::Instance());
    }
    return true;
}

void ModelFactory::Stop() {
    MeshDataMgr::Instance().ReportLeaks();
    // One call may leave more to purge, so this repeats until nothing is pending.
    while (MeshDataMgr::Instance().PurgePending()) {
    }
    SkelAnimsDataMgr::Instance().ReportLeaksAndClear();
    ReleaseMeshPools();
    ReleaseModelRendering();
}

Model *ModelFactory::CreateModel(SharedObject *meshData, const ModelOptions &options) {
    MeshData *data = MeshData::Of(meshData);
    if (!data || !CheckLoaded(*data)) return nullptr;
    utils::IMemProfiler *profiler = g_interfaces.memProfiler;
    if (profiler) profiler->BeginLoad(data->GetName().c_str(), utils::MemLoadKind::Model);

    Model *model = data->IsSkeletal() ? new ModelSkeletal(options) : new Model(options);
    model->SetSerial(serial_++);
    // A negative level in the options stands for the renderer's current level.
    model->GetMeshRenderer().SetMaterialLevel(options.shaderLevel < 0 ? g_interfaces.renderer->GetShaderLevel()
                                                                      : options.shaderLevel);
    // The BeginLoad above has to be closed on both paths: by AbortLoad here, or by EndLoad after
    // success.
    if (!model->AddMeshData(*data)) {
        model->Release();
        if (profiler) profiler->AbortLoad();
        return nullptr;
    }
    model->CreatePhysics();
    if (profiler) profiler->EndLoad();
    Adopt(*model);
    return model;
}

Model *ModelFactory::CreateModelFromFile(const char *path, const ModelOptions &options) {
    const common::Held<SharedObject> data(
        g_interfaces.asyncLoader->LoadRes(path, ResType::Mesh, common::AsyncPriority::None, nullptr));
    return CreateModel(data.get(), options);
}

Model *ModelFactory::CreateEmptyModel() {
    Model *model = new Model;
    model->SetSerial(serial_);
    model->GetMeshRenderer().SetMaterialLevel(g_interfaces.renderer->GetShaderLevel());
    Adopt(*model);
    return model;
}

void ModelFactory::Destroy(Model &model) {
    RemoveLive(model);
    released_.push_back(&model);
}

bool ModelFactory::DeleteReleased() {
    // Deleting one may release others.
    const std::vector<Model *> released = std::exchange(released_, {});
    for (const Model *model : released) delete model;
    // PurgePending has to be the first operand, because || would otherwise skip it whenever models
    // were deleted.
    return MeshDataMgr::Instance().PurgePending() || !released.empty();
}

void ModelFactory::UpdateShadowReceivers() {
    ForEachLive([](ISpaceObject &object) {
        // The value stays the same; the call is repeated so that the model applies it under the
        // renderer's new shadow state.
        if (Model &model = *Model::Of(&object); model.IsReceiveShadow()) model.SetReceiveShadow(true);
    });
}

void ModelFactory::OnSceneUnload() { RebuildMeshPools(); }

void ModelFactory::ReportLeaks() { common::LogError("model leak, count: %d", GetLiveCount()); }

} // namespace kivo::world
