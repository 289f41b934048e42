// The renderer's life: start, mode, loss of the device and end. The order of the managers is the point of this file.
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
#include "engine/render/extended/ExtTechniqueRegistry.h"
#include "engine/render/extended/LightCopyCache.h"
#include "engine/render/extended/MaterialCopyCache.h"
#include "engine/render/extended/PlanarMirrorList.h"
#include "engine/render/font/TextManager.h"
#include "engine/render/geometry/InstanceInfoList.h"
#include "engine/render/geometry/InstanceStreamPool.h"
#include "engine/render/geometry/PrimitivesMgr.h"
#include "engine/render/geometry/VertexBufferMgr.h"
#include "engine/render/material/EffectMgr.h"
#include "engine/render/material/ShaderConfig.h"
#include "engine/render/material/ShaderMacroMgr.h"
#include "engine/render/material/TechniqueMgr.h"
#include "engine/render/pipeline/LightRegistry.h"
#include "engine/render/pipeline/SceneLightPrepassPipeline.h"
#include "engine/render/pipeline/StepQueue.h"
#include "engine/render/postprocess/PostProcessPipeline.h"
#include "engine/render/postprocess/VolumetricFogStep.h"
#include "engine/render/resource/TextureGroupMgr.h"
#include "engine/render/resource/TextureMgr.h"
#include "engine/render/shadow/ShadowMapMgr.h"
#include "engine/render/target/RenderTargetMgr.h"

namespace kivo::render {

namespace {

using common::LogPrint;

constexpr int kFactLevel = 30; // of the log

bool ReadSwitch(const utils::XmlDoc &config, const char *name) {
    bool on;
    config->GetAttributeBool("render", name, on, false);
    return on;
}

std::string ReadText(const utils::XmlDoc &config, const char *name) {
    std::string text;
    config->GetAttributeString("render", name, text, "");
    return text;
}

DeviceMode WithRenderSize(DeviceMode mode) {
    if (!mode.renderWidth) mode.renderWidth = mode.width;
    if (!mode.renderHeight) mode.renderHeight = mode.height;
    return mode;
}

// Everything that knew the window's old size.
void FitToWindow(const DeviceMode &mode) {
    g_renderSwitches.viewport = {0, 0, mode.width, mode.height};
    RenderTarget &backBuffer = *RenderTargetMgr::Instance().GetRenderTarget(kBackBuffer);
    backBuffer.SetViewport(g_renderSwitches.viewport);
    backBuffer.Apply();
}

} // namespace

Renderer &Renderer::Instance() {
    static Renderer &renderer = *new Renderer;
    return renderer;
}

Renderer::Renderer() : steps_(std::make_unique<StepQueue>()) {
    image::SetImageLog(std::make_shared<common::LibraryMessages<>>());
}

Renderer::~Renderer() = default;

// --- Start

bool Renderer::Initialize(int32_t window, const DeviceMode &mode) {
    D3DDevice &service = D3DDevice::Instance();
    if (initialized_) return false;
    if (!service.HasDevice()) service.ChooseDevice(config_);
    if (!service.CreateDevice(window, WithRenderSize(mode))) return false;
    service.AddDeviceCallback(this);
    service.CopyDriverDescription();
    service.LogDriverInfo();
    LogPrint(kFactLevel, "%s", service.GetDriverDescription());
    if (!RenderTargetMgr::Instance().CreateBackBuffer()) return false;
    SetResolutionScale(1);
    FitToWindow(mode);

    ConfigureTextures();
    TechniqueMgr::Instance().Init();
    TextManager::Instance().Init(*this);
    ExtTechniqueRegistry::Instance().RegisterAll();
    ConfigureTechniques();
    ConfigureScenes();
    ConfigureShadows();
    StartMaterials(config_);
    config_ = {};
    initialized_ = true;

    return true;
}

void Renderer::ConfigureTextures() {
    TextureMgr &textures = TextureMgr::Instance();
    textures.Init();
    if (const std::string suffix = ReadText(config_, "TextureSuffix"); !suffix.empty())
        textures.SetTextureSuffix(suffix.c_str());
    if (const std::string appendix = ReadText(config_, "TextureAppendix"); !appendix.empty())
        textures.SetTextureAppendix(appendix.c_str());
    if (game::IAsyncLoader *loader = common::g_interfaces.asyncLoader)
        loader->RegisterFactory(ResType::TextureGroup, &TextureGroupMgr::Instance());
}

void Renderer::ConfigureTechniques() {
    const std::string levels = ReadText(config_, "EffectLevel"), macros = ReadText(config_, "MacroDefIni");
    if (!levels.empty() && !ShaderConfig::Instance().Open(levels.c_str()))
        common::LogError("load effectlevel error %s", levels.c_str());
    if (!macros.empty()) ShaderMacroMgr::Instance().LoadMacros(macros);
}

void Renderer::ConfigureScenes() {
    PostProcessPipeline::Instance().SetRedirectBackbuffer(ReadSwitch(config_, "RedirectBackbuffer"));
    g_renderSwitches.oneLight = ReadSwitch(config_, "OneLightOptimize");
    g_renderSwitches.dynamicResolution = ReadSwitch(config_, "DynamicResolutionRendering");
    g_renderSwitches.dynamicBatching = ReadSwitch(config_, "DynamicDPBatching");
}

// Each setting counts only under the one before it.
void Renderer::ConfigureShadows() {
    const device::DeviceCaps &caps = D3DDevice::Instance().GetDeviceInfo().caps;
    ShadowMapMgr &shadows = ShadowMapMgr::Instance();
    shadows.SetEnabled(ReadSwitch(config_, "EnableShadowMap"));
    shadows.EnableDepthShadow(shadows.IsEnabled() && ReadSwitch(config_, "EnableDepthShadow") && caps.depthTextures);
    shadows.EnableESM(shadows.IsDepthShadowEnabled() && ReadSwitch(config_, "EnableESM") && caps.floatTextures);
}

// --- End

void Renderer::Prerelease() {
    device::FlushRenderCommands();
    EffectMgr::Instance().Prerelease();
    RecentEffects::Instance().Save();
    stepReport_.clear();
    PlanarMirrorList::Instance().Prerelease();
    TextManager::Instance().Prerelease();
}

void Renderer::Release() {
    initialized_ = false;
    steps_->Clear();
    showsVideo_ = false;
    video_.reset();
    DropCapturesToTexture();
    ReleaseMemoryTexture();
    backBufferCopy_.reset();
    VolumetricFogStep::Instance().Disable();
    PostProcessPipeline::Instance().Shutdown();
    PlanarMirrorList::Instance().Prerelease(); // those that have been made since
    LightCopyCache::Instance().Clear();
    MaterialCopyCache::Instance().Clear();
    ShadowMapMgr::Instance().Release();
    SceneLightPrepassPipeline::Instance().Release();
    InstanceInfoList::Instance().DestroyAll();
    ExtTechniqueRegistry::Instance().ReleaseAll();
    PrimitivesMgr::Instance().DestroyAll();
    ReleaseMaterials();
    TechniqueMgr::Instance().ReleaseAll();
    EffectMgr::Instance().ReleaseAll();
    ShaderMacroMgr::Instance().Reset();
    RenderTargetMgr::Instance().DestroyAll();
    TextureGroupMgr::Instance().ReportHeld();
    TextureMgr::Instance().ReleaseAll();
    VertexBufferMgr::Instance().ReleaseAll();
    D3DDevice::Instance().RemoveDeviceCallback(this);
    D3DDevice::Instance().DestroyDevice();
}

// --- Loss of the device

void Renderer::OnDeviceLost() {
    if (dropsCaptures_) DropWaitingCaptures();
    VolumetricFogStep::Instance().ReleaseBuffers();
    SceneLightPrepassPipeline::Instance().ReleaseGBuffer();
    ShadowMapMgr::Instance().MarkAllDirty();
    PostProcessPipeline::Instance().ReleaseTargets();
    RenderTargetMgr::Instance().ReleaseDeviceObjects();
    TextManager::Instance().OnDeviceLost();
    TextureMgr::Instance().OnDeviceLost();
    EffectMgr::Instance().ResetTextureParams();
    VertexBufferMgr::Instance().OnDeviceLost();
    LightRegistry::Instance().ClearPrepared();
    ExtTechniqueRegistry::Instance().DeviceLostAll();
    backBufferCopy_.reset();
}

void Renderer::OnDeviceReset() {
    PrimitivesMgr::Instance().RecreateDeviceObjects();
    InstanceStreamPool::Instance().RecreateBuffers();
    TextureMgr::Instance().RestoreDeviceTextures();
    RenderTargetMgr::Instance().RecreateDeviceObjects();
    // Here already, so that scripts which hear of the reset find the new size.
    FitToWindow(D3DDevice::Instance().GetMode());
    PostProcessPipeline::Instance().Build();
    ExtTechniqueRegistry::Instance().DeviceResetAll();
    VolumetricFogStep::Instance().CreateBuffers();
}

// --- The window

int32_t Renderer::SetRenderMode(const DeviceMode &mode) {
    LogPrint(kFactLevel, "Set render mode: %d %d %d %d %d", mode.width, mode.height, mode.colorDepth, mode.windowed,
             mode.multiSample);
    D3DDevice &service = D3DDevice::Instance();
    service.CheckDevice();
    if (!service.CheckMode(mode)) return -1;
    const DeviceMode old = service.GetMode();
    if (service.SetMode(WithRenderSize(mode))) {
        service.CopyDriverDescription();
        FitToWindow(mode);
        return 0;
    }
    if (service.SetMode(old))
        LogPrint(kFactLevel, "Auto set render mode to old mode: %d %d %d %d %d ", old.width, old.height, old.colorDepth,
                 old.windowed, old.multiSample);
    return -1;
}

void Renderer::GetBackBufferSize(int32_t &width, int32_t &height) const {
    width = D3DDevice::Instance().GetMode().width;
    height = D3DDevice::Instance().GetMode().height;
}

const Viewport &Renderer::GetViewport() const { return g_renderSwitches.viewport; }

device::DeviceKind Renderer::GetDeviceType() const { return D3DDevice::Instance().GetDeviceKind(); }

const char *Renderer::GetDeviceDescription() const { return D3DDevice::Instance().GetDriverDescription(); }

} // namespace kivo::render
