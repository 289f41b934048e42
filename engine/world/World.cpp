/*
 * Starts, advances and shuts down the 3D world, and passes requests for objects to the factories
 * of their types. `ReadSettings` fills `g_worldSettings` first, then `Init` reduces them to what
 * the device supports and starts the object kinds. Each frame calls `Update` and then `Render`,
 * which share the movement of nodes between them and work on the active scene. The particle counts
 * in `g_worldCounters` grow while the scene works, and are reported and reset here. Released
 * objects stay in their factories until `ClearGarbage` deletes them, which `Shutdown` does too.
 */
#include "engine/world/World.h"

#include "engine/common/FrameTimeControl.h"
#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/game/IGame.h"
#include "engine/render/IRenderer.h"
#include "engine/utils/profiling/PerfScope.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/WorldController.h"
#include "engine/world/WorldState.h"
#include "engine/world/anim/GisLoader.h"
#include "engine/world/anim/SkelAnimsDataMgr.h"
#include "engine/world/anim/graph/ExitCallbacks.h"
#include "engine/world/decal/DecalObjFactory.h"
#include "engine/world/mesh/MeshData.h"
#include "engine/world/mesh/MeshDataMgr.h"
#include "engine/world/mirror/Mirror.h"
#include "engine/world/model/Model.h"
#include "engine/world/model/ModelCache.h"
#include "engine/world/model/ModelFactory.h"
#include "engine/world/objects/Light.h"
#include "engine/world/objects/LightMgr.h"
#include "engine/world/objects/ObjectKinds.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/scene/SceneFactory.h"
#include "engine/world/scenefile/RecordObjects.h"
#include "engine/world/scenefile/ScnFileData.h"
#include "engine/world/sfx/ISfxBase.h"
#include "engine/world/sfx/SfxCache.h"
#include "engine/world/sfx/SfxDataMgr.h"
#include "engine/world/sfx/SfxFactory.h"
#include "engine/world/sound/AreaReverb.h"
#include "engine/world/sound/Speaker.h"
#include "engine/world/track/TrackDataMgr.h"
#include "engine/world/track/TrackFactory.h"
#include "engine/world/vegetation/VegetationMgr.h"

#include <algorithm>

namespace kivo::world {

using common::g_interfaces;

namespace {

constexpr uint32_t kRegistersForGpuSkin = 256;
constexpr int kWithDataStatistics = 1; // a flag of OutputDebugStatus

// Connects an attribute of the configuration to a member of `WorldSettings`, so that a new switch
// needs just another row in the table.
struct Switch {
    const char *section;
    const char *name;
    bool WorldSettings::*value;
};

constexpr Switch kSwitches[] = {
    {"world", "EnableUpdateNormal", &WorldSettings::updateNormals},
    {"world", "IgnoreStaticLight", &WorldSettings::ignoreStaticLight},
    {"world", "PixelDecal", &WorldSettings::pixelDecal},
    {"world", "MergeStaticModel", &WorldSettings::mergeStaticModel},
    {"world", "SubMeshBatching", &WorldSettings::subMeshBatching},
    {"world", "HardwareInstancing", &WorldSettings::hardwareInstancing},
};

constexpr std::pair<const char *, float WorldSettings::*> kShadowDepths[] = {
    {"ShadowMapLightDistanceOffset", &WorldSettings::shadowLightDistance},
    {"ShadowMapNearClipZ", &WorldSettings::shadowNearClip},
    {"ShadowMapFarClipZ", &WorldSettings::shadowFarClip},
};

// Passes the present value as the default, so a missing attribute leaves the sort as it is.
void ReadSort(const utils::XmlDoc &config, const char *name, TransparentSort &sort) {
    int number = 0;
    config->GetAttributeInt("world", name, number, int(sort));
    sort = TransparentSort(number);
}

// Without a device, nothing is supported.
device::DeviceCaps GetCaps() {
    const device::KivoDevice *device = device::KivoDevice::Current();
    return device ? device->GetCaps() : device::DeviceCaps{};
}

render::TexturePtr CreateWhitePixel(render::IRenderer &renderer) {
    render::TexturePtr texture = renderer.CreateEmptyTexture(
        "world", {.width = 1, .height = 1, .usage = render::TextureUsage::Plain, .mipLevels = 1});
    render::LockedPixels pixel;
    if (texture && texture->Lock(pixel, false)) {
        // Sets each byte of the pixel to 255, so the order of the channels does not matter. With
        // 32 bits per pixel this writes 4 bytes.
        std::fill_n(pixel.data, texture->GetBitsPerPixel() / 8, uint8_t(255));
        texture->Unlock();
    }
    return texture;
}

template <utils::PerfName name>
void ReportCounter(double value) {
    utils::IPerfSystem *system = g_interfaces.perfSystem;
    if (!system) return;
    // The name is a template argument so that each counter has its own static reference. It is
    // looked up once, in the first call that finds the performance system.
    static utils::IPerfCounter &counter = *system->GetCounter(name.text);
    // The counter can only be added to here, so add the difference: if it is at 120 and `value` is
    // 100, this adds -20.
    counter.Add(value - counter.GetValue().first, 0);
}

// Sorted by type id as a signed number, which is the order in which they shut down.
const std::vector<IObjectFactory *> &GetFactories() {
    static const std::vector<IObjectFactory *> factories = [] {
        std::vector<IObjectFactory *> all;
        for (const ObjectKind &kind : GetObjectKinds())
            if (kind.factory) all.push_back(&kind.factory());
        // Ids from 0x80000000 on are negative as signed numbers and come first, so 0x80000001 is
        // before 1. An unsigned comparison would change the order of the shutdown.
        std::ranges::sort(all, {}, [](const IObjectFactory *factory) { return int32_t(factory->GetTypeId()); });
        return all;
    }();
    return factories;
}

} // namespace

World &World::Instance() {
    // Never deleted, so no destructor runs when the process exits. What the world holds has to be
    // released in `Shutdown`.
    static auto &world = *new World;
    return world;
}

void World::ReadSettings(const utils::XmlDoc *config) {
    if (!config) return;
    for (const Switch &entry : kSwitches) {
        // The reference receives the result, while `bool(value)` below passes a copy of the
        // present value as the default for a missing attribute.
        bool &value = g_worldSettings.*entry.value;
        (*config)->GetAttributeBool(entry.section, entry.name, value, bool(value));
    }
    // Just the presence of the attribute counts here, not its value. It marks the choice as made,
    // as `EnableShadowMap` does.
    if ((*config)->HasAttribute("render", "EnableShadowMap")) g_worldSettings.shadowMapChoice = ShadowMapChoice::Made;
    for (const auto &[name, value] : kShadowDepths)
        (*config)->GetAttributeFloat("render", name, g_worldSettings.*value, float(g_worldSettings.*value));
    ReadSort(*config, "PerspectCameraSort", g_worldSettings.perspectCameraSort);
    ReadSort(*config, "OrthoCameraSort", g_worldSettings.orthoCameraSort);
}

bool World::Init(int) {
    render::IRenderer *renderer = g_interfaces.renderer;
    if (!renderer) {
        common::LogError("The world needs the renderer!");
        return false;
    }
    EnableGpuSkin(true);
    // The device overrides the configuration. The setting is never switched on here, so it stays
    // off if the configuration turned it off.
    if (!GetCaps().instancing) g_worldSettings.hardwareInstancing = false;
    sharedTexture_ = CreateWhitePixel(*renderer);
    if (game::IAsyncLoader *loader = g_interfaces.asyncLoader)
        loader->RegisterFactory(ResType::Scene, &ScnFileDataMgr::Instance());
    // Continues after the kinds that have already started. If the third kind fails,
    // `startedKinds_` stays at 2: another `Init` tries the third again, and `Shutdown` stops just
    // the first two.
    for (const ObjectKind &kind : GetObjectKinds().subspan(startedKinds_)) {
        // A kind without a start function counts as started, so the number stays equal to the
        // position in the list.
        if (kind.start && !kind.start()) return false;
        ++startedKinds_;
    }
    return true;
}

// Goes from the users to what they use: scenes and caches let go of their objects first, then the
// factories shut down, then the kinds stop, and the track data goes near the end. Changing the
// order could leave objects that refer to something already gone.
void World::Shutdown() {
    GisLoader::Instance().Stop();
    SceneFactory::Instance().ReleaseAll();
    ModelCache::Instance().Clear();
    SfxCache::Instance().CancelPending();
    SfxCache::Instance().Clear();
    // Deletes what the scenes and caches have just released, while the factories still work. The
    // second call below takes care of objects that were released during the shutdown of the
    // factories.
    ClearGarbage();
    for (IObjectFactory *factory : GetFactories()) factory->Shutdown();
    ClearGarbage();
    // Stops the kinds in the reverse order of their start. The count ends at 0, so a second
    // `Shutdown` stops nothing and a later `Init` would start from the first kind.
    while (startedKinds_ > 0)
        if (const auto stop = GetObjectKinds()[--startedKinds_].stop) stop();
    TrackFactory::Instance().ReleaseAll();
    TrackDataMgr::Instance().ReleaseAll();
    // The world is never destroyed, so the texture has to be released explicitly.
    sharedTexture_.reset();
}

void World::EnableGpuSkin(bool enable) {
    // A request to enable is only granted if the device has enough constants: 256 are enough, 255
    // are not.
    g_worldSettings.gpuSkin = enable && GetCaps().maxVertexShaderConstants >= kRegistersForGpuSkin;
}

void World::EnableShadowMap(bool enable) {
    g_worldSettings.shadowMapChoice = ShadowMapChoice::Made;
    g_interfaces.renderer->EnableShadowMap(enable);
    // Models that already exist have to be updated after the renderer has switched, not before.
    ModelFactory::Instance().UpdateShadowReceivers();
}

void World::Update(float milliseconds) {
    // Comes before the scene is updated, so that animation results that have finished loading take
    // part in this frame.
    GisLoader::Instance().ApplyCompleted();
    g_interfaces.renderer->UpdateFrameTime();
    // Report the particles of the previous frame, because most of them are simulated only when they are drawn.
    ReportCounter<"FrameProfile_TotalParticleCount">(std::exchange(g_worldCounters.totalParticles, 0));
    // `BeginFrame` and `EndFrame` enclose the update of the scene and the exit callbacks. They are
    // called without an active scene too.
    SfxFactory::Instance().BeginFrame();
    if (Scene *scene = SceneFactory::Instance().GetActiveScene()) {
        // Lasts until the end of this block, so it covers both the movement and the update, and
        // has ended before the exit callbacks run.
        GraphOperation operation;
        // Moves the nodes by just this call's part of the frame. If a frame of 16 ms is split into
        // 10 for `Update` and 6 for `Render`, nodes move by 10 here and by 6 there, but the
        // scene's update below gets the whole 16.
        scene->StepMovingNodes(milliseconds);
        scene->Update(float(FrameTimeControl::GetFrameTime())); // not `milliseconds`, which lacks the part for Render
        scene->GetVegetation().UpdateHits(scene->GetActiveCamera());
    }
    // Called outside the block above, so callbacks also run when no scene is active.
    CallDueExitCallbacks();
    SfxFactory::Instance().EndFrame();
    ReportCounter<"Resource_MeshData_Count">(MeshData::GetLiveCount());
    ReportCounter<"Resource_MeshData_AllocSize">(double(MeshData::GetTotalMemory()));
    ReportCounter<"Objects_Model_Count">(ModelFactory::Instance().GetLiveCount());
    ReportCounter<"Objects_Sfx_Count">(SfxFactory::Instance().GetLiveCount());
}

void World::Render(float milliseconds) {
    if (Scene *scene = SceneFactory::Instance().GetActiveScene()) {
        GraphOperation operation;
        // Moves the nodes by the rest of the frame before drawing, so that the picture shows their
        // final positions.
        scene->StepMovingNodes(milliseconds);
        scene->Render();
    }
    // Reported after drawing, so this is the count of the present frame, unlike the total in
    // `Update`. The exchange sets it back to 0 for the next frame.
    ReportCounter<"FrameProfile_RenderParticleCount">(std::exchange(g_worldCounters.renderParticles, 0));
    ReportCounter<"FrameProfile_RenderPolyTubeCount">(std::exchange(g_worldCounters.renderPolyTubes, 0));
}

// Ends after a pass in which no factory deleted anything, so there is at least one pass. If an
// object of the last factory releases one of the first, the second pass deletes that one and the
// third finds nothing. The `|=` does not stop at the first success, so each factory gets its turn
// in a pass.
void World::ClearGarbage() {
    // Repeat this, because deleting objects of one type can release objects of another.
    for (bool deleted = true; std::exchange(deleted, false);)
        for (IObjectFactory *factory : GetFactories()) deleted |= factory->DeleteReleased();
}

IScene *World::CreateScene(const math3d::Vector3 &halfSize) { return SceneFactory::Instance().CreateScene(halfSize); }
bool World::SetActiveScene(IScene *scene) { return SceneFactory::Instance().SetActiveScene(scene); }
IScene *World::GetActiveScene() const { return SceneFactory::Instance().GetActiveScene(); }
int World::GetSceneCount() const { return SceneFactory::Instance().GetSceneCount(); }
IScene *World::FindScene(int serial) const { return SceneFactory::Instance().FindScene(serial); }
ILight *World::CreateLight(render::LightType type) { return LightFactory::Instance().CreateLight(type); }
IDecalObject *World::CreateDecal(render::ITexture *texture) { return DecalObjFactory::Instance().CreateDecal(texture); }
TrackPtr World::CreateTrack(TrackType type) { return TrackFactory::Instance().CreateTrack(nullptr, type); }
TrackPtr World::LoadTrack(const char *path) { return TrackFactory::Instance().LoadTrack(path); }

// The qualifier `world::` is needed here and in the next function: without it, the name would find
// the member itself, which would call itself forever.
ILight *World::CreateLightFromFile(const char *path) { return world::CreateLightFromFile(path); }
ISpaceNode *World::LoadObjectGroup(const char *path) { return world::LoadObjectGroup(path); }
IAreaReverb *World::CreateAreaReverb(const char *preset) { return ReverbFactory::Instance().CreateAreaReverb(preset); }

ISpeaker *World::CreateSpeaker(const char *name, bool isCue, uint32_t soundFlags, bool standalone) {
    return SpeakerFactory::Instance().CreateSpeaker(name, isCue, soundFlags, standalone);
}

IModel *World::CreateModel(const char *path) {
    ModelFactory &factory = ModelFactory::Instance();
    return path && *path ? factory.CreateModelFromFile(path) : factory.CreateEmptyModel();
}

ISfxBase *World::CreateSfx(const char *path) {
    // The level is read at this moment, so a later change of it does not reach this effect through
    // here.
    return SfxFactory::Instance().CreateFromFile(path, {WorldController::Instance().GetSfxLevel()});
}

IMirror *World::CreateMirror() { return new Mirror(nullptr, false); }

bool World::ReloadSfxTechnique() { return SfxFactory::Instance().ReloadSharedResources(); }

IWorldController &World::GetWorldController() { return WorldController::Instance(); }
bool World::IsShadowMapShaderEnabled() const {
    // Needs both the world's shader setting and the renderer's present state, so the answer can
    // change after `EnableShadowMap`.
    return g_worldSettings.shadowMapShader && g_interfaces.renderer->IsShadowMapEnabled();
}
void World::ShowSceneDetail(bool show) { g_worldSettings.sceneDetail = show; }
bool World::IsSceneDetailShown() const { return g_worldSettings.sceneDetail; }
void World::SetNodeMoveCallback(void (*callback)(ISpaceNode &)) { g_worldSettings.nodeMoveCallback = callback; }
int World::GetTotalParticleCount() const { return g_worldCounters.totalParticles; }
int World::GetRenderParticleCount() const { return g_worldCounters.renderParticles; }

void World::SetVegHitterEnable(bool enable) {
    // The switch belongs to the vegetation of one scene. Without an active scene the call has no
    // effect, and a scene that becomes active later keeps its own value.
    if (Scene *scene = SceneFactory::Instance().GetActiveScene()) scene->GetVegetation().isHitterEnabled = enable;
}

bool World::GetVegHitterEnable() const {
    Scene *scene = SceneFactory::Instance().GetActiveScene();
    return scene && scene->GetVegetation().isHitterEnabled;
}

void World::SetResourceReplacement(uint32_t typeId, const char *path) {
    if (!path || !*path) return;
    // Models and effects have separate replacements, each kept by the manager of their data. Other
    // types are logged and change nothing.
    if (typeId == TypeId::kModel)
        MeshDataMgr::Instance().SetReplacement(path);
    else if (typeId == TypeId::kSfx)
        SfxDataMgr::Instance().SetReplacement(path);
    else
        common::LogError("Resource replacement for object type %d is not supported!", int32_t(typeId));
}

void World::OutputDebugStatus(const utils::XmlDoc &element, int flags) {
    element->SetAttributeInt("", "mark", g_interfaces.game->GetDisplayFrameCount());
    const utils::XmlDoc render = element.AddChild("Render");
    // The flag is a bit: 1 and 3 write the statistics, 2 does not. The "Render" element is added
    // in either case, and the three managers write into it.
    if (!(flags & kWithDataStatistics)) return;
    MeshDataMgr::Instance().DumpStats(render);
    SkelAnimsDataMgr::Instance().DumpStats(render);
    TrackDataMgr::Instance().DumpStatistics(render);
}

} // namespace kivo::world
