#include "engine/render/Renderer.h"

#include "engine/common/FrameTimeControl.h"
#include "engine/common/log/LibraryMessages.h"
#include "engine/game/IGame.h"
#include "engine/gles2device/GLES2Device.h"
#include "engine/kvimage/ImageLog.h"
#include "engine/loading/IAsyncLoader.h"
#include "engine/render/ChartOverlay.h"
#include "engine/render/LoaderThread.h"
#include "engine/render/RenderSwitches.h"
#include "engine/render/SaveData.h"
#include "engine/render/TurningCube.h"
#include "engine/render/material/EffectMgr.h"
#include "engine/render/material/MaterialMgr.h"
#include "engine/render/material/ShaderMacroMgr.h"
#include "engine/render/material/TechniqueMgr.h"
#include "engine/render/pipeline/CameraBase.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/render/pipeline/LightRegistry.h"
#include "engine/render/pipeline/LightUsage.h"
#include "engine/render/resource/ITextureShader.h"
#include "engine/render/resource/TextureClip.h"
#include "engine/render/resource/TextureGroupMgr.h"
#include "engine/render/resource/TextureMgr.h"
#include "engine/utils/xml/XmlDoc.h"

namespace kivo::render {

namespace {

void ConfigureTextures(const utils::XmlDoc &config) {
    std::string suffix, appendix;
    config->GetAttributeString("render", "TextureSuffix", suffix, "");
    config->GetAttributeString("render", "TextureAppendix", appendix, "");
    TextureMgr::Instance().SetTextureSuffix(suffix.c_str());
    TextureMgr::Instance().SetTextureAppendix(appendix.c_str());
}

} // namespace

Renderer::Renderer() { image::SetImageLog(std::make_shared<common::LibraryMessages<>>()); }

Renderer::~Renderer() = default;

Renderer &Renderer::Instance() {
    static Renderer &renderer = *new Renderer;
    return renderer;
}

bool Renderer::Initialize(int32_t window, const game::RenderSettings &mode) {
    if (device_) return false;
    auto device = std::make_unique<device::GLES2Device>();
    device::SwapChainParam param{.window = window,
                                 .depthBits = 24,
                                 .stencilBits = 8,
                                 .vsync = mode.verticalSync,
                                 .samples = uint8_t(mode.multiSample)};
    if (!device->Initialize(param)) return false;
    device->SetupThreads(GetLoaderThread());
    device_ = std::move(device);
    SetViewport({0, 0, mode.clientWidth, mode.clientHeight});
    TextureMgr::Instance().Init();
    const utils::XmlDoc *config = common::g_interfaces.game ? common::g_interfaces.game->GetConfig() : nullptr;
    if (config) ConfigureTextures(*config);
    if (game::IAsyncLoader *loader = common::g_interfaces.asyncLoader)
        loader->RegisterFactory(ResType::TextureGroup, &TextureGroupMgr::Instance());
    TechniqueMgr::Instance().Init();
    StartMaterials(config ? *config : utils::XmlDoc());
    cube_ = TurningCube::Load(*device_);
    charts_ = std::make_unique<ChartOverlay>(*device_);
    return true;
}

bool Renderer::SetRenderMode(const game::RenderSettings &mode) {
    return device_ && device_->GetPrimarySwapChain()->Resize(uint32_t(mode.clientWidth), uint32_t(mode.clientHeight));
}

bool Renderer::BeginFrame() {
    if (!device_ || device_->GetDeviceState() != device::DeviceState::Ok) return false;
    device_->BeginRender();
    TextureMgr::Instance().UpdateFrame();
    return true;
}

bool Renderer::Render() {
    constexpr math3d::Color32 background(0xff202830);
    device_->Clear(device::ClearColor | device::ClearDepth | device::ClearStencil, background, 1, 0);
    if (cube_) cube_->Draw();
    charts_->Draw();
    return true;
}

void Renderer::GetBackBufferSize(int32_t &width, int32_t &height) const {
    width = GetViewport().width;
    height = GetViewport().height;
}

const Viewport &Renderer::GetViewport() const { return g_renderSwitches.viewport; }

void Renderer::SetViewport(const Viewport &viewport) { g_renderSwitches.viewport = viewport; }

const Viewport *Renderer::FindTargetViewport(TargetId id) const {
    return id == kNoTarget || id == kBackBuffer ? &GetViewport() : nullptr;
}

void Renderer::UpdateFrameTime() {
    runningTime_ += FrameTimeControl::GetFrameTime();
    MaterialMgr::Instance().UpdateFrame();
}

std::unique_ptr<IRenderContext> Renderer::CreateRenderContext() { return nullptr; }

std::unique_ptr<ISceneContext> Renderer::CreateSceneContext() { return nullptr; }

std::unique_ptr<ICameraBase> Renderer::CreateCamera() { return std::make_unique<CameraBase>(); }

std::unique_ptr<ILightBase> Renderer::CreateLight(LightType type) {
    return LightRegistry::Instance().CreateLight(type);
}

std::unique_ptr<ILightUsage> Renderer::CreateLightUsage(int32_t capacity) {
    return std::make_unique<LightUsage>(capacity);
}

void Renderer::SetPointLightRef(const math3d::Color &color) { LightRegistry::Instance().SetPointLightRef(color); }

void Renderer::EndRender() {
    TextureMgr::Instance().UpdateFrameVideoMemory();
    device_->EndRender();
}

bool Renderer::SaveScreenToFile(const char *path, image::ImageFileType format, common::AsyncPriority priority,
                                common::AsyncData **task) {
    if (device_) device_->RequestCapture(CreateSaveCapture(path, format, priority, task));
    return device_ != nullptr;
}

device::DeviceKind Renderer::GetDeviceType() const { return device::DeviceKind::OpenGL; }

TexturePtr Renderer::CreateTexture(const char *path, const TextureRequest &request, common::AsyncPriority priority,
                                   common::AsyncData **task) {
    return TextureMgr::Instance().CreateTexture(path, request, priority, task);
}

TexturePtr Renderer::CreateTextureClip(const char *path, const math3d::Rect &part) {
    return TextureClip::Create(TextureMgr::Instance().CreateTexture(path), part);
}

TexturePtr Renderer::CreateEmptyTexture(const char *name, const TextureRequest &request) {
    return TextureMgr::Instance().CreateEmptyTexture(name, request);
}

ITextureGroup *Renderer::LoadTextureGroup(const char *path) {
    return TextureGroupMgr::Instance().LoadTextureGroup(path);
}

ITexture *Renderer::GetDefaultTexture(uint32_t colour, TextureKind kind) {
    return TextureMgr::Instance().GetDefaultTexture(colour, kind);
}

std::unique_ptr<ITextureShader> Renderer::CreateTextureShader() { return render::CreateTextureShader(); }

void Renderer::ReloadTexture(const char *path) { TextureMgr::Instance().ReloadTexture(path); }

void Renderer::RefreshTextures() { TextureMgr::Instance().ReleaseUnused(); }

void Renderer::Release() {
    cube_.reset();
    charts_.reset();
    ReleaseMaterials();
    TechniqueMgr::Instance().ReleaseAll();
    EffectMgr::Instance().ReleaseAll();
    ShaderMacroMgr::Instance().Reset();
    TextureGroupMgr::Instance().ReportHeld();
    TextureMgr::Instance().ReleaseAll();
    device_.reset();
}

} // namespace kivo::render
