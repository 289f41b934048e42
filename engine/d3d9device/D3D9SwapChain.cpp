/*
 * Creates the Direct3D device with its back buffer and depth surface, presents frames, and
 * rebuilds the surfaces when the size or mode changes. SetupPresentParams turns a SwapChainParam
 * into presentParams_, with which Init creates the device and Reset resets it. InitParam then
 * fetches the surfaces and records the values that are really in use. Resize and EnableFullScreen
 * go through the owner instead of resetting the device themselves. `initialized_` tells whether
 * the surfaces are there.
 */
#include "engine/d3d9device/D3D9SwapChain.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/kvimage/FormatTables.h"
#include "engine/rm/ResourceManager.h"

namespace kivo::device {

using namespace d3d;
using common::LogError;

namespace {

constexpr uint8_t kMaxSamples = 16;

const PixelFormat *ToDeviceFormat(D3DFORMAT format) {
    return PixelFormat::FromId(uint32_t(image::PixelFormatToId(image::FromD3DFormat(format))));
}

// Some profilers add their own adapter, and can only measure a reference device on it.
std::pair<uint32_t, D3DDEVTYPE> ChooseAdapter(IDirect3D9 &direct3D, uint32_t wanted) {
    // A profiler's adapter wins over the wanted one. If no device can be created on it,
    // CreateDevice goes back to the wanted adapter.
    D3DADAPTER_IDENTIFIER9 identifier;
    for (uint32_t adapter = 0; adapter < direct3D.GetAdapterCount(); ++adapter)
        if (!Failed(direct3D.GetAdapterIdentifier(adapter, &identifier)) &&
            identifier.Description.find("PerfHUD") != std::string::npos)
            return {adapter, D3DDEVTYPE_REF};
    return {wanted, D3DDEVTYPE_HAL};
}

} // namespace

// --- Making it

bool D3D9SwapChain::Init(SwapChainParam &param) {
    if (device_ || !SetupPresentParams(param)) return false;
    if (!CreateDevice(param)) {
        LogError("D3D9 Device init failed!");
        return false;
    }
    // InitParam corrects param_, so it has to be stored before, and copied back to the caller
    // after.
    param_ = param;
    InitParam();
    param = param_;
    return initialized_;
}

bool D3D9SwapChain::SetupPresentParams(SwapChainParam &param) {
    D3DDISPLAYMODE display;
    if (Failed(d3d_->GetAdapterDisplayMode(param.adapter, &display))) {
        LogError("Error: Could not get Adapter Display mode!");
        return false;
    }
    // In a window, the back buffer takes the format of the desktop. Direct3D makes the depth
    // surface together with the device, and again on each reset.
    presentParams_ = {.BackBufferWidth = param.width,
                      .BackBufferHeight = param.height,
                      .BackBufferFormat = param.fullScreen ? D3DFMT_X8R8G8B8 : display.Format,
                      .BackBufferCount = 1,
                      .SwapEffect = param.fullScreen ? D3DSWAPEFFECT_FLIP : D3DSWAPEFFECT_DISCARD,
                      .hDeviceWindow = param.window,
                      .Windowed = !param.fullScreen,
                      .EnableAutoDepthStencil = true,
                      .Flags = D3DPRESENTFLAG_DISCARD_DEPTHSTENCIL,
                      .PresentationInterval = param.vsync ? D3DPRESENT_INTERVAL_ONE : D3DPRESENT_INTERVAL_IMMEDIATE};
    if (param.samples) ChooseSamples(param);
    return ChooseDepthFormat(param);
}

void D3D9SwapChain::ChooseSamples(SwapChainParam &param) {
    // Lowers the count until the adapter supports it: 32 starts at 16, and 6 ends at 4 if 6 and 5
    // are refused but 4 is not. If all are refused, the caller gets 0.
    for (param.samples = std::min(param.samples, kMaxSamples); param.samples; --param.samples) {
        uint32_t levels = 0;
        if (Failed(d3d_->CheckDeviceMultiSampleType(param.adapter, presentParams_.BackBufferFormat,
                                                    presentParams_.Windowed, param.samples, &levels)))
            continue;
        presentParams_.MultiSampleType = param.samples;
        presentParams_.MultiSampleQuality = levels - 1;
        // Direct3D allows multisampling only with this effect, so it replaces the flip effect of
        // full-screen mode.
        presentParams_.SwapEffect = D3DSWAPEFFECT_DISCARD;
        return;
    }
    common::LogWarning("Warning:Anti aliasing disabled because hardware/driver lacks necessary caps.");
}

bool D3D9SwapChain::ChooseDepthFormat(const SwapChainParam &param) {
    const bool stencil = param.stencilBits;
    // Tried in this order, and the last one suits every request. For 24 depth bits with stencil,
    // that is D24S8, D24X4S4, D15S1; for 32 bits without stencil, D32, D24X8, D16.
    const std::pair<D3DFORMAT, bool> candidates[] = {{D3DFMT_D32, param.depthBits > 24 && !stencil},
                                                     {D3DFMT_D24S8, param.depthBits > 16 && stencil},
                                                     {D3DFMT_D24X4S4, param.depthBits > 16 && stencil},
                                                     {D3DFMT_D24X8, param.depthBits > 16 && !stencil},
                                                     {stencil ? D3DFMT_D15S1 : D3DFMT_D16, true}};
    const D3DFORMAT color = presentParams_.BackBufferFormat;
    for (const auto &[format, suits] : candidates) {
        if (!suits || Failed(d3d_->CheckDeviceFormat(0, color, D3DUSAGE_DEPTHSTENCIL, D3DRTYPE_SURFACE, format)))
            continue;
        presentParams_.AutoDepthStencilFormat = format;
        if (!stencil || !Failed(d3d_->CheckDepthStencilMatch(param.adapter, color, color, format))) return true;
        LogError("Error:Depth-stencil format is not compatible with display format, disabling stencil buffer.");
        return false;
    }
    LogError("Error:Device does not find proper format!");
    return false;
}

bool D3D9SwapChain::CreateDevice(const SwapChainParam &param) {
    D3DCAPS9 caps;
    Check(d3d_->GetDeviceCaps(param.adapter, &caps));
    const uint32_t best = caps.DevCaps & D3DDEVCAPS_HWTRANSFORMANDLIGHT ? D3DCREATE_HARDWARE_VERTEXPROCESSING
                                                                        : D3DCREATE_SOFTWARE_VERTEXPROCESSING;
    auto create = [&](uint32_t adapter, D3DDEVTYPE type, uint32_t processing) {
        // The device is used by several threads, which needs the multithreaded flag. Without
        // D3DCREATE_FPU_PRESERVE, Direct3D may lower the floating-point precision of the calling
        // thread.
        const uint32_t flags = processing | D3DCREATE_MULTITHREADED | D3DCREATE_FPU_PRESERVE;
        return !Failed(d3d_->CreateDevice(adapter, type, param.window, flags, &presentParams_, &device_));
    };
    const auto [adapter, type] = ChooseAdapter(*d3d_, param.adapter);
    // The first success ends the chain, so software vertex processing is the last resort.
    return create(adapter, type, best) || create(param.adapter, D3DDEVTYPE_HAL, best) ||
           create(param.adapter, D3DDEVTYPE_HAL, D3DCREATE_MIXED_VERTEXPROCESSING) ||
           create(param.adapter, D3DDEVTYPE_HAL, D3DCREATE_SOFTWARE_VERTEXPROCESSING);
}

void D3D9SwapChain::InitParam() {
    Check(device_->GetRenderTarget(0, &surfaces_.colors[0]));
    Check(device_->GetDepthStencilSurface(&surfaces_.depthStencil));
    colorFormat_ = ToDeviceFormat(presentParams_.BackBufferFormat);
    depthFormat_ = ToDeviceFormat(presentParams_.AutoDepthStencilFormat);
    // For a window, Direct3D replaces a size of 0 with that of the client area, so the size is
    // read back from here.
    width_ = param_.width = presentParams_.BackBufferWidth;
    height_ = param_.height = presentParams_.BackBufferHeight;
    samples_ = param_.samples;
    param_.fullScreen = !presentParams_.Windowed;
    initialized_ = true;
}

// A device can't be reset while its back buffer or depth surface is still referenced, so Reset
// calls this first.
void D3D9SwapChain::ReleaseSurfaces() {
    surfaces_.colors[0] = surfaces_.depthStencil = nullptr;
    initialized_ = false;
}

// --- Frames

void D3D9SwapChain::Present() {
    const CaptureRequests requests = TakeCaptureRequests();
    // Has to come before Present, because the discard effect leaves the back buffer's contents
    // undefined. All requests share one picture, which is null if there are no surfaces.
    const auto picture = requests.empty() ? nullptr : CaptureBackBuffer();
    for (const auto &request : requests) request->OnCaptured(picture);
    Check(device_->Present());
    rm::ResourceManager::Instance().ProcessCommits(frame_);
}

std::shared_ptr<image::Surface> D3D9SwapChain::CaptureBackBuffer() const {
    return initialized_ ? ReadSurface(*device_, surfaces_.colors[0], presentParams_.BackBufferFormat) : nullptr;
}

// --- Changes

bool D3D9SwapChain::Reset(const SwapChainParam &param) {
    SwapChainParam chosen = param;
    if (!device_ || !SetupPresentParams(chosen)) return false;
    // Stored before the device is reset, so that a later Resize or EnableFullScreen starts from
    // these settings even if the reset fails.
    param_ = chosen;
    ReleaseSurfaces();
    if (Failed(device_->Reset(&presentParams_))) return false;
    InitParam();
    return true;
}

bool D3D9SwapChain::Resize(uint32_t width, uint32_t height) {
    if (param_.fullScreen) return false;
    // After a failed reset there are no surfaces, so even an unchanged size must be tried again.
    if (initialized_ && width == width_ && height == height_) return true;
    SwapChainParam param = param_;
    param.width = width;
    param.height = height;
    return owner_.Reset(param) == DeviceState::Ok;
}

bool D3D9SwapChain::EnableFullScreen(bool on) {
    if (initialized_ && on == param_.fullScreen) return true;
    SwapChainParam param = param_;
    param.fullScreen = on;
    if (owner_.Reset(param) != DeviceState::Ok) return false;
    if (!on) platform::ResizeWindow(param_.window, {int(width_), int(height_)}); // the window has its borders again
    return true;
}

} // namespace kivo::device
