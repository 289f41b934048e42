// Start and end of the renderer, its mode, and the loss of the device. Above all, this file defines the order of the
// managers.
#include "engine/render/Renderer.h"

#include "engine/common/log/LibraryMessages.h"
#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/device/RenderThread.h"
#include "engine/kvimage/ImageLog.h"
#include "engine/render/D3DDevice.h"
#include "engine/render/RenderSwitches.h"
#include "engine/render/VideoPrimitive.h"
#include "engine/render/cache/RecentEffects.h"
#include "engine/render/capture/Capture2TexData.h"
#include "engine/render/capture/SaveData.h"
#include "engine/render/effect/EffectMgr.h"
#include "engine/render/effect/ShaderConfig.h"
#include "engine/render/effect/ShaderMacroMgr.h"
#include "engine/render/effect/TechniqueMgr.h"
#include "engine/render/extended/ExtTechniqueRegistry.h"
#include "engine/render/extended/LightCopyCache.h"
#include "engine/render/extended/MaterialCopyCache.h"
#include "engine/render/extended/PlanarMirrorList.h"
#include "engine/render/font/TextManager.h"
#include "engine/render/geometry/InstanceInfoList.h"
#include "engine/render/geometry/InstanceStreamPool.h"
#include "engine/render/geometry/PrimitivesMgr.h"
#include "engine/render/geometry/VertexBufferMgr.h"
#include "engine/render/material/MaterialGroupDataMgr.h"
#include "engine/render/material/MaterialMgr.h"
#include "engine/render/pipeline/LightRegistry.h"
#include "engine/render/pipeline/SceneLightPrepassPipeline.h"
#include "engine/render/pipeline/StepQueue.h"
#include "engine/render/postprocess/PostProcessPipeline.h"
#include "engine/render/postprocess/VolumetricFogStep.h"
#include "engine/render/resource/TextureGroupMgr.h"
#include "engine/render/resource/TextureMgr.h"
#include "engine/render/shadow/ShadowMapMgr.h"
#include "engine/render/target/RenderTargetMgr.h"
#include "engine/utils/xml/XmlFields.h"

#include <ranges>

namespace kivo::render {

namespace {

using common::LogPrint;

constexpr int kFactLevel = 30; // log level

// --- The managers

template <class Manager, class Result>
Manager &InstanceFor(Result (Manager::*)()) {
    // Only the type of the argument matters: it tells the compiler which manager is meant. The
    // operation must be declared in the manager class itself, because a pointer to an inherited
    // function has the type of the base class, and then the base's Instance would be called.
    return Manager::Instance();
}

// Turns a member function into a plain function without parameters, so that the table below can
// hold operations of unrelated classes in one pointer type. A result of the operation is dropped.
template <auto operation>
void Tell() {
    (InstanceFor(operation).*operation)();
}

// A step that a manager doesn't need stays an empty function, so the loops can call every entry
// without a null check. Entries without names fill the fields in this order:
// {Tell<&TextureGroupMgr::ReportLeaks>} sets only `end`.
struct ManagerSteps {
    void (*end)() = [] {};
    void (*loseDevice)() = [] {};
    void (*regainDevice)() = [] {};
};

// Each manager needs those above it. So they are restored in this order after a reset, and called in reverse order when
// the device is lost or the renderer ends. They are never destroyed, because objects that outlive the renderer still
// notify them when they end.
constexpr ManagerSteps kManagers[] = {
    {Tell<&VertexBufferMgr::ReleaseAll>, Tell<&VertexBufferMgr::OnDeviceLost>},
    {Tell<&TextureMgr::ReleaseAll>, Tell<&TextureMgr::OnDeviceLost>, Tell<&TextureMgr::RestoreDeviceTextures>},
    {Tell<&TextureGroupMgr::ReportLeaks>},
    {Tell<&RenderTargetMgr::DestroyAll>, Tell<&RenderTargetMgr::ReleaseDeviceObjects>,
     Tell<&RenderTargetMgr::RecreateDeviceObjects>},
    {Tell<&ShaderMacroMgr::Reset>},
    {Tell<&EffectMgr::ReleaseAll>, Tell<&EffectMgr::ResetTextureParams>},
    {Tell<&TechniqueMgr::ReleaseAll>},
    {Tell<&MaterialMgr::Clear>},
    {Tell<&MaterialGroupDataMgr::Clear>},
    {.loseDevice = Tell<&TextManager::OnDeviceLost>},
    {.end = Tell<&PrimitivesMgr::DestroyAll>, .regainDevice = Tell<&PrimitivesMgr::RecreateDeviceObjects>},
    {Tell<&InstanceInfoList::DestroyAll>, Tell<&InstanceStreamPool::CommitAll>,
     Tell<&InstanceStreamPool::RecreateBuffers>},
    {Tell<&SceneLightPrepassPipeline::Release>, Tell<&SceneLightPrepassPipeline::ReleaseGBuffer>},
    {Tell<&ShadowMapMgr::Release>, Tell<&ShadowMapMgr::MarkAllDirty>},
    {.loseDevice = Tell<&LightRegistry::ClearPrepared>},
    {Tell<&MaterialCopyCache::Clear>},
    {Tell<&LightCopyCache::Clear>},
    {Tell<&PlanarMirrorList::Prerelease>}, // for mirrors created after Prerelease
    {Tell<&PostProcessPipeline::Shutdown>, Tell<&PostProcessPipeline::ReleaseTargets>,
     Tell<&PostProcessPipeline::Build>},
    {Tell<&ExtTechniqueRegistry::ReleaseAll>, Tell<&ExtTechniqueRegistry::DeviceLostAll>,
     Tell<&ExtTechniqueRegistry::DeviceResetAll>},
    {Tell<&VolumetricFogStep::Disable>, Tell<&VolumetricFogStep::ReleaseBuffers>,
     Tell<&VolumetricFogStep::CreateBuffers>},
};

// --- Settings: attributes of the element "render" in kivo.xml

void ConfigureTextures(const utils::XmlDoc &settings) {
    // An empty suffix or appendix is not passed on, so the manager then keeps its own value.
    TextureMgr &textures = TextureMgr::Instance();
    textures.Init();
    if (const std::string suffix = xml::String(settings, "TextureSuffix"); !suffix.empty())
        textures.SetTextureSuffix(suffix.c_str());
    if (const std::string appendix = xml::String(settings, "TextureAppendix"); !appendix.empty())
        textures.SetTextureAppendix(appendix.c_str());
}

// Runs before ConfigureEffects, so the effect levels and macros are read before the effect cache
// is loaded. If the level file can't be opened, this is only logged and the start goes on.
void ConfigureTechniques(const utils::XmlDoc &settings) {
    const std::string levels = xml::String(settings, "EffectLevel"), macros = xml::String(settings, "MacroDefIni");
    if (!levels.empty() && !ShaderConfig::Instance().Open(levels.c_str()))
        common::LogError("load effectlevel error %s", levels.c_str());
    if (!macros.empty()) ShaderMacroMgr::Instance().LoadMacros(macros);
}

void ConfigureScenes(const utils::XmlDoc &settings) {
    PostProcessPipeline::Instance().SetRedirectBackbuffer(xml::Bool(settings, "RedirectBackbuffer"));
    g_renderSwitches.oneLight = xml::Bool(settings, "OneLightOptimize");
    g_renderSwitches.dynamicResolution = xml::Bool(settings, "DynamicResolutionRendering");
    g_renderSwitches.dynamicBatching = xml::Bool(settings, "DynamicDPBatching");
}

// Each setting has an effect only if the one before it is on.
void ConfigureShadows(const utils::XmlDoc &settings) {
    // Each condition asks the manager for the state it really has, not the setting before it.
    // Example: with all three settings on but caps.depthTextures false, EnableDepthShadow gets
    // false, and EnableESM then depends on what IsDepthShadowEnabled reports.
    const device::DeviceCaps &caps = D3DDevice::Instance().GetDeviceInfo().caps;
    ShadowMapMgr &shadows = ShadowMapMgr::Instance();
    shadows.SetEnabled(xml::Bool(settings, "EnableShadowMap"));
    shadows.EnableDepthShadow(shadows.IsEnabled() && xml::Bool(settings, "EnableDepthShadow") && caps.depthTextures);
    shadows.EnableESM(shadows.IsDepthShadowEnabled() && xml::Bool(settings, "EnableESM") && caps.floatTextures);
}

void ConfigureEffects(const utils::XmlDoc &settings) {
    EffectMgr &effects = EffectMgr::Instance();
    effects.SetPreloadListFile(xml::String(settings, "EffectPreloadList"));
    effects.SetCacheFolder(xml::String(settings, "EffectCachePath", "_effect_cache"));
    effects.SetCacheEnabled(xml::Bool(settings, "EffectCacheEnable"));
    // Takes no arguments, so the list, the folder and the switch have to be set on the manager
    // before this call.
    effects.LoadEffectCache();
}

void RegisterLoading() {
    game::IAsyncLoader *loader = common::g_interfaces.asyncLoader;
    // Having no loader is allowed: the factories are then simply not registered, and the start
    // continues.
    if (!loader) return;
    loader->RegisterFactory(ResType::TextureGroup, &TextureGroupMgr::Instance());
    loader->RegisterFactory(ResType::Material, &MaterialMgr::Instance());
    loader->RegisterFactory(ResType::MaterialGroup, &MaterialGroupDataMgr::Instance());
}

// --- The window

DeviceMode WithRenderSize(DeviceMode mode) {
    // A render size of 0 means "as large as the window", for each axis by itself. Example: a 1280
    // x 720 window with renderWidth 640 and renderHeight 0 is rendered at 640 x 720.
    if (!mode.renderWidth) mode.renderWidth = mode.width;
    if (!mode.renderHeight) mode.renderHeight = mode.height;
    return mode;
}

// Updates everything that depends on the size of the window.
void FitToWindow(const DeviceMode &mode) {
    // Uses the window size, not renderWidth and renderHeight. The back buffer target must already
    // exist, because the pointer to it is dereferenced at once. Both Initialize and OnDeviceReset
    // therefore call this after the target has been created or restored.
    g_renderSwitches.viewport = {0, 0, mode.width, mode.height};
    RenderTarget &backBuffer = *RenderTargetMgr::Instance().GetRenderTarget(kBackBuffer);
    backBuffer.SetViewport(g_renderSwitches.viewport);
    backBuffer.Apply();
}

} // namespace

Renderer &Renderer::Instance() {
    // Created on first use and never deleted, so no destructor runs at process exit, when other
    // static objects may be gone already. The actual cleanup is done by Prerelease and Release.
    static Renderer &renderer = *new Renderer;
    return renderer;
}

Renderer::Renderer() : steps_(std::make_unique<StepQueue>()) {
    // Set in the constructor, so messages of the image library are already received before
    // Initialize, and still after Release.
    image::SetImageLog(std::make_shared<common::LibraryMessages<>>());
}

// Has to be defined here and not in the header: deleting the StepQueue and the VideoPrimitive
// needs their complete types, which the header only declares.
Renderer::~Renderer() = default;

// --- Start

bool Renderer::Initialize(int32_t window, const DeviceMode &mode) {
    D3DDevice &service = D3DDevice::Instance();
    // A second start is refused until Release has cleared the flag.
    if (initialized_) return false;
    if (!service.HasDevice()) service.ChooseDevice(config_);
    if (!service.CreateDevice(window, WithRenderSize(mode))) return false;
    // From here on, loss and reset of the device reach OnDeviceLost and OnDeviceReset. Release
    // undoes this.
    service.AddDeviceCallback(this);
    service.CopyDriverDescription();
    service.LogDriverInfo();
    LogPrint(kFactLevel, "%s", service.GetDriverDescription());
    if (!RenderTargetMgr::Instance().CreateBackBuffer()) return false;
    SetResolutionScale(1);
    FitToWindow(mode);

    const utils::XmlDoc settings = config_.FindChild("render");
    ConfigureTextures(settings);
    TechniqueMgr::Instance().Init();
    TextManager::Instance().Init(*this);
    ExtTechniqueRegistry::Instance().RegisterAll();
    ConfigureTechniques(settings);
    ConfigureScenes(settings);
    ConfigureShadows(settings);
    RegisterLoading();
    ConfigureEffects(settings);
    // Dropped only after a successful start; a failed one returns earlier and keeps the document
    // for another attempt. After Release, a new start without SetConfig would read an empty
    // document.
    config_ = {};
    initialized_ = true;

    return true;
}

// --- End

void Renderer::Prerelease() {
    // Comes first, because commands still waiting may use objects that the following calls give
    // up.
    device::FlushRenderCommands();
    EffectMgr::Instance().Prerelease();
    RecentEffects::Instance().Save();
    stepReport_.clear();
    PlanarMirrorList::Instance().Prerelease();
    TextManager::Instance().Prerelease();
}

// Goes from the users to what they use: first the steps, captures and textures that the renderer
// holds itself, then the managers, and the device last.
void Renderer::Release() {
    initialized_ = false;
    // Replaced by an empty queue instead of reset to null, so that steps_ can be used again after
    // a new Initialize.
    steps_ = std::make_unique<StepQueue>();
    showsVideo_ = false;
    video_.reset();
    DropCapturesToTexture();
    ReleaseMemoryTexture();
    backBufferCopy_.reset();
    // Reversed, this starts with VolumetricFogStep and ends with VertexBufferMgr, on which the
    // others build.
    for (const ManagerSteps &manager : kManagers | std::views::reverse) manager.end();
    // Removed before the device is destroyed, so that no callback can reach managers that have
    // already ended.
    D3DDevice::Instance().RemoveDeviceCallback(this);
    D3DDevice::Instance().DestroyDevice();
}

// --- Loss of the device

void Renderer::OnDeviceLost() {
    // Without this option the waiting captures are left alone here and outlast the loss.
    if (dropsCaptures_) DropWaitingCaptures();
    for (const ManagerSteps &manager : kManagers | std::views::reverse) manager.loseDevice();
    backBufferCopy_.reset();
}

void Renderer::OnDeviceReset() {
    // Table order this time: textures come back first, then the render targets, and only later the
    // post-processing and fog that need them.
    for (const ManagerSteps &manager : kManagers) manager.regainDevice();
    // Done here, so that scripts already find the new size when they are notified of the reset.
    FitToWindow(D3DDevice::Instance().GetMode());
}

// --- The window

int32_t Renderer::SetRenderMode(const DeviceMode &mode) {
    LogPrint(kFactLevel, "Set render mode: %d %d %d %d %d", mode.width, mode.height, mode.colorDepth, mode.windowed,
             mode.multiSample);
    D3DDevice &service = D3DDevice::Instance();
    service.CheckDevice();
    // A mode that fails the check changes nothing; the current one stays active.
    if (!service.CheckMode(mode)) return -1;
    // A copy, taken before the change, because afterwards the service may no longer report the
    // mode to return to.
    const DeviceMode old = service.GetMode();
    if (service.SetMode(WithRenderSize(mode))) {
        service.CopyDriverDescription();
        FitToWindow(mode);
        return 0;
    }
    // Tries to go back to the mode that worked before. The result is -1 even if this succeeds,
    // since the caller didn't get the mode it asked for. The log line appears only if the old mode
    // is active again.
    if (service.SetMode(old))
        LogPrint(kFactLevel, "Auto set render mode to old mode: %d %d %d %d %d ", old.width, old.height, old.colorDepth,
                 old.windowed, old.multiSample);
    return -1;
}

void Renderer::GetBackBufferSize(int32_t &width, int32_t &height) const {
    // The size of the window. The scene may be rendered at another size, which is in renderWidth
    // and renderHeight of the same mode.
    width = D3DDevice::Instance().GetMode().width;
    height = D3DDevice::Instance().GetMode().height;
}

// Refers to the shared switches, so a reference that a caller keeps shows the new size after each
// FitToWindow.
const Viewport &Renderer::GetViewport() const { return g_renderSwitches.viewport; }

device::DeviceKind Renderer::GetDeviceType() const { return D3DDevice::Instance().GetDeviceKind(); }

const char *Renderer::GetDeviceDescription() const { return D3DDevice::Instance().GetDriverDescription(); }

} // namespace kivo::render
