#include "engine/render/Renderer.h"

#include "engine/common/LibraryMessages.h"
#include "engine/game/IGame.h"
#include "engine/gles2device/GLES2Device.h"
#include "engine/kvimage/ImageLog.h"
#include "engine/render/SaveData.h"
#include "engine/render/TurningCube.h"

namespace kivo::render {

Renderer::Renderer() { image::SetImageLog(std::make_shared<common::LibraryMessages<>>()); }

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
    device->SetupThreads();
    device_ = std::move(device);
    cube_ = TurningCube::Load(*device_);
    return true;
}

bool Renderer::SetRenderMode(const game::RenderSettings &mode) {
    return device_ && device_->GetPrimarySwapChain()->Resize(uint32_t(mode.clientWidth), uint32_t(mode.clientHeight));
}

bool Renderer::BeginFrame() {
    if (!device_ || device_->GetDeviceState() != device::DeviceState::Ok) return false;
    device_->BeginRender();
    return true;
}

void Renderer::Render() {
    constexpr math3d::Color32 background(0xff202830);
    device_->Clear(device::ClearColor | device::ClearDepth | device::ClearStencil, background, 1, 0);
    if (cube_) cube_->Draw();
}

void Renderer::EndRender() { device_->EndRender(); }

bool Renderer::SaveScreenToFile(const char *path, image::ImageFileType format, common::AsyncPriority priority,
                                common::AsyncData **task) {
    if (device_) device_->RequestCapture(CreateSaveCapture(path, format, priority, task));
    return device_ != nullptr;
}

device::DeviceKind Renderer::GetDeviceType() const { return device::DeviceKind::OpenGL; }

void Renderer::Release() {
    cube_.reset();
    device_.reset();
}

} // namespace kivo::render
