#include "engine/world/sfx/SfxFactory.h"

#include "engine/render/IRenderer.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/utils/profiling/IMemProfiler.h"
#include "engine/utils/profiling/IPerfSystem.h"
#include "engine/world/World.h"
#include "engine/world/script/SpaceObjectCreationTask.h"
#include "engine/world/sfx/LensFlareList.h"
#include "engine/world/sfx/PostProcessSwitches.h"
#include "engine/world/sfx/SfxCache.h"
#include "engine/world/sfx/SfxDataMgr.h"
#include "engine/world/sfx/SfxFileChain.h"
#include "engine/world/sfx/SfxFrame.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/SfxKinds.h"
#include "engine/world/sfx/control/MtlCtrlSfx.h"
#include "engine/world/sfx/control/SpeedRateFx.h"
#include "engine/world/sfx/draw/SfxGeometryPool.h"
#include "engine/world/sfx/draw/SfxSharedRes.h"
#include "engine/world/sfx/particles/EmitterSteps.h"
#include "engine/world/sfx/particles/GpuParticlePoly.h"
#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

using common::g_interfaces;
using common::LogError;

namespace {

constexpr float k2DDepth = 1000; // visible depth of 2D effects, half of it on either side of z = 0

ISpaceObject *MakeLoadedEffect(SharedObject &data, const CreationRequest &request) {
    const common::TraceLogScope trace("Create sfx asynchronously called by script: %s", request.fileName.c_str());
    return SfxFactory::Instance().CreateFromData(&data, {request.sfxLevel, true});
}

} // namespace

SfxFactory::SfxFactory() : ObjectFactory("Sfx", "sfx") {}
SfxFactory::~SfxFactory() = default;

SfxFactory &SfxFactory::Instance() {
    static auto &factory = *new SfxFactory;
    return factory;
}

bool SfxFactory::Start() {
    RegisterSfxKinds();
    SfxSharedRes::Instance().Init();
    Instance().InitCamera();
    EmitterSteps::StartThreadPool();
    SpaceObjectCreationTask::SetMaker(ResType::Sfx, MakeLoadedEffect);
    if (game::IAsyncLoader *loader = g_interfaces.asyncLoader)
        loader->RegisterFactory(ResType::Sfx, &SfxDataMgr::Instance());
    return true;
}

void SfxFactory::Stop() {
    GpuParticlePoly::ReleaseUnitQuads();
    SfxGeometryPool::Instance().Release();
    SfxSharedRes::Instance().Release();
    Instance().camera_.reset();
    EmitterSteps::StopThreadPool();
}

bool SfxFactory::ReloadSharedResources() {
    SfxSharedRes::Instance().ReleaseShaders();
    SfxSharedRes::Instance().Init();
    ForEachLive([&](ISpaceObject &effect) { static_cast<SfxGroup &>(effect).SetPassKind(passKind); });
    InitCamera();
    UpdateCamera();
    return true;
}

// --- Creation

ISfxBase *SfxFactory::CreateFromFile(const char *path, const SfxOptions &options) {
    return CreateFromData(SfxDataMgr::Instance().Load(path).get(), options);
}

ISfxBase *SfxFactory::CreateFromData(SharedObject *resource, const SfxOptions &options) {
    SfxFileData *data = SfxFileData::Of(resource);
    if (!data || !MayCreate(*data)) return nullptr;
    if (ISfxBase *effect = CreateGroup(*data, options)) return effect;

    SfxDataMgr &files = SfxDataMgr::Instance();
    const SfxDataMgr::Pointer replacement = files.Load(files.GetReplacement().c_str());
    return replacement && replacement.get() != data && MayCreate(*replacement) ? CreateGroup(*replacement, {})
                                                                               : nullptr;
}

bool SfxFactory::MayCreate(const SfxFileData &data) const {
    const char *name = data.GetName().c_str();
    const auto isLeaking = [&] {
        return data.GetRefCount() - std::min(data.shuttingDownEffects, kMaxShuttingDown) > kReferenceLimit;
    };
    if (isLeaking()) World::Instance().ClearGarbage(); // destroyed effects must not count
    if (isLeaking())
        LogError("more than %d sfies which is not destroyed, create sfx failed[%s]", kReferenceLimit, name);
    else if (!data.GetRoot())
        LogError("[%s] is not loaded!", name);
    else
        return SfxFileChain::Admits(SfxFileChain::kMaking, name);
    return false;
}

ISfxBase *SfxFactory::CreateGroup(SfxFileData &data, const SfxOptions &options) {
    const char *name = data.GetName().c_str();
    const common::TraceLogScope trace("Creating %s", name);
    const SfxFileChain link(SfxFileChain::kMaking, name);
    utils::IMemProfiler *profiler = g_interfaces.memProfiler;
    if (profiler) profiler->BeginLoad(name, utils::MemLoadKind::Sfx);

    auto *group = new SfxGroup;
    ISpaceNode *node = EnsureSpaceNode(*group);
    if (!group->InitFromFile(data, options)) {
        LogError("Unable to create sfx[%s]", name);
        node->Release();
        if (profiler) profiler->AbortLoad();
        return nullptr;
    }
    if (profiler) profiler->EndLoad();
    Adopt(*group);
    return group;
}

// --- Release

void SfxFactory::Unregister(SfxGroup &group) {
    RemoveLive(group);
    released_.push_back(&group);
}

bool SfxFactory::DeleteReleased() {
    // Deleting one may release others.
    const std::vector<SfxGroup *> released = std::exchange(released_, {});
    for (SfxGroup *group : released) group->Destroy();
    return SfxDataMgr::Instance().Purge() || !released.empty();
}

void SfxFactory::Shutdown() {
    ObjectFactory::Shutdown();
    while (DeleteReleased()) {
    }
    SfxDataMgr::Instance().ReleaseAllData();
}

void SfxFactory::ReportLeaks() {
    LogError("There're %d sfx in the factory", GetLiveCount());
    ForEachLive([](const ISpaceObject &effect) { LogError("\t%s", effect.GetResName().c_str()); });
}

// --- Every frame

void SfxFactory::BeginFrame() {
    g_sfxFrame.updatedLastFrame = std::exchange(g_sfxFrame.updated, 0);
    g_sfxFrame.modelsCopied = 0;
    g_sfxFrame.isProfiled = g_interfaces.perfSystem && g_interfaces.perfSystem->IsEnabled();
    SfxCache::Instance().Poll();
}

void SfxFactory::EndFrame() {
    UpdateCamera();
    SpeedRateFx::ApplyToGame();
    MtlCtrlSfx::FinishTints();
    LensFlareList::Instance().Submit();
    PostProcessSwitches::Instance().Apply();
}

void SfxFactory::InitCamera() {
    // Keep the object: a queued frame may point to it.
    if (!camera_) camera_ = g_interfaces.renderer->CreateCamera();
    math3d::Matrix world;
    Transform{.position = {0, 0, -k2DDepth / 2}}.ToMatrix(world);
    camera_->SetWorldMatrix(world);
    camera_->SetOrtho(100, 100, 0, k2DDepth);
}

void SfxFactory::UpdateCamera() {
    int32_t width = 0, height = 0;
    g_interfaces.renderer->GetViewportSize(width, height);
    if (camera_ && width > 0 && height > 0) camera_->SetOrtho(float(width), float(height), 0, k2DDepth);
}

} // namespace kivo::world
