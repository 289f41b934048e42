/*
 * Owns the render device and leads it from creation through loss and reset to release.
 * ChooseDevice or AdoptDevice supplies the object, and CreateDevice then initializes it for a
 * window. CheckDevice and SetMode both go through Reset, which tells the registered callbacks of a
 * loss once and of the recovery after a reset that worked. The requested mode is kept apart from
 * the one in effect, because the device may settle on another sample count.
 */
#include "engine/render/D3DDevice.h"

#include "engine/common/log/LogPrint.h"
#include "engine/d3d9device/D3D9Device.h"
#include "engine/framework/SystemInfo.h"
#include "engine/gles2device/GLES2DeviceWrapper.h"
#include "engine/render/IDeviceCallback.h"
#include "engine/render/LoaderThread.h"
#include "engine/render/cache/ShaderTask.h"
#include "engine/utils/xml/XmlFields.h"

#include <algorithm>
#include <mutex>
#include <ranges>

namespace kivo::render {

namespace {

using common::LogError;
using common::LogPrint;
using device::DeviceState;
using device::PixelFormat;

constexpr int kFactLevel = 30; // log level
constexpr size_t kMaxDescriptionLength = 255;
constexpr int32_t kMaxShadows = 16; // far more than there are frames in flight

// The sample count is stored in 8 bits, so it is capped first: 256 would otherwise become 0.
// Negative counts must be ruled out before, as CheckMode does. The mode's colorDepth and windowed
// have no influence here.
device::SwapChainParam BuildSwapChainParam(int32_t window, const DeviceMode &mode) {
    return {.window = window,
            .width = uint32_t(mode.width),
            .height = uint32_t(mode.height),
            .depthBits = 24,
            .stencilBits = 8,
            .vsync = mode.verticalSync,
            .samples = uint8_t(std::min(mode.multiSample, 255))};
}

} // namespace

D3DDevice &D3DDevice::Instance() {
    // Created at first use and never deleted, so static objects can still call it from their
    // destructors at exit.
    static D3DDevice &service = *new D3DDevice;
    return service;
}

D3DDevice::D3DDevice() = default;
D3DDevice::~D3DDevice() = default;

// --- Creation and release

void D3DDevice::ChooseDevice(const utils::XmlDoc &config) {
    const sys::CpuInfo &cpu = sys::CpuInfo::Instance();
    LogPrint(kFactLevel, "CPU Name %s, core count of this device is: %u", cpu.name.c_str(), cpu.processorCount);
    LogPrint(kFactLevel, "device model is %s", sys::GetDeviceModel().c_str());

    const utils::XmlDoc settings = config.FindChild("render");
    const bool usesThread = xml::Bool(settings, "EnableRenderThread") && cpu.processorCount >= 2;
    settings->SetAttributeBool({}, "EnableRenderThread", usesThread); // scripts may read the setting

    // The former device is released before the next is made, so the two never exist side by side.
    DestroyDevice();
    // UseD3D9 takes precedence: the render thread setting only decides between the two GLES2
    // devices.
    if (xml::Bool(settings, "UseD3D9"))
        device_ = std::make_unique<device::D3D9Device>();
    else if (usesThread)
        device_ = std::make_unique<device::GLES2DeviceWrapper>();
    else
        device_ = std::make_unique<device::GLES2Device>();
    // Clamped while still signed, since -1 would turn into 4294967295 in the cast.
    device_->SetShadowCount(uint32_t(std::clamp(xml::Int(settings, "ResourceShadowCount"), 0, kMaxShadows)));
}

// Takes ownership, as an alternative to ChooseDevice. CreateDevice still has to follow, because it
// reads the capabilities and sets up the threads.
void D3DDevice::AdoptDevice(std::unique_ptr<device::KivoDevice> device) { device_ = std::move(device); }

// Needs a device from ChooseDevice or AdoptDevice. A failed initialization destroys that device,
// so another attempt has to begin with one of these two again.
bool D3DDevice::CreateDevice(int32_t window, const DeviceMode &mode) {
    window_ = window;
    mode_ = wanted_ = mode;
    if (!device_) return false;
    device::SwapChainParam param = BuildSwapChainParam(window_, wanted_);
    if (!device_->Initialize(param)) {
        LogError("Failed to create KivoDevice");
        DestroyDevice();
        return false;
    }
    FillDeviceInfo();
    ReadSamples();
    lost_ = false;
    // Shader tasks are enabled only if there is a loader thread, and only after the device has
    // been set up for it.
    const device::LoaderThread loader = GetLoaderThread();
    device_->SetupThreads(loader);
    ShaderTask::Instance().SetEnabled(bool(loader));
    return true;
}

void D3DDevice::FillDeviceInfo() {
    // Assigning the whole structure also clears the sample flags left by a former device.
    info_ = {.initialized = true, .caps = device_->GetCaps()};
    // With maxSamples 4, entries 0 to 3 are set; no more than 16 ever are.
    std::fill_n(info_.multiSamples.begin(), std::min(info_.caps.maxSamples, 16u), true);
}

// The device may choose another sample count than requested.
void D3DDevice::ReadSamples() {
    // Only mode_ is corrected and wanted_ keeps the request. If 8 samples were wanted and the
    // device gave 4, asking for 8 again equals wanted_, so SetMode does not reset for it.
    if (const auto &chain = device_->GetCurrentSwapChain()) mode_.multiSample = chain->GetSampleCount();
}

void D3DDevice::DestroyDevice() {
    // Shader and loader tasks are stopped before the device goes, since they may depend on it.
    // Callbacks are not told. All steps also work without a device.
    ShaderTask::Instance().SetEnabled(false);
    RemoveLoaderTasks();
    device_.reset();
    lost_ = true;
    isLossReported_ = false;
}

device::KivoDevice *D3DDevice::GetDevice() const { return device_.get(); }

device::DeviceKind D3DDevice::GetDeviceKind() const {
    return device_ ? device_->GetDeviceKind() : device::DeviceKind::OpenGL;
}

// --- Mode and loss

bool D3DDevice::CheckMode(const DeviceMode &mode) const {
    constexpr int32_t longestSide = 16384; // no window and no device supports more
    // Looking at the shorter side catches a zero or negative value in either: 1920 x 0 is refused.
    // Zero samples are accepted.
    if (std::min(mode.width, mode.height) <= 0 || std::max(mode.width, mode.height) > longestSide ||
        mode.multiSample < 0) {
        LogError("Cannot set d3d-device mode! There is no mode %d x %d with %d samples!", mode.width, mode.height,
                 mode.multiSample);
        return false;
    }
    if (lost_) LogError("Cannot set d3d-device mode! Device is lost!");
    return !lost_;
}

bool D3DDevice::SetMode(const DeviceMode &mode) {
    // A callback that asks for another mode during a reset is turned down here, before the stored
    // mode changes.
    if (!device_ || resetting_) return false;
    // An unchanged mode costs no reset, unless the device is lost and needs one anyway.
    if (mode == wanted_ && !lost_) return true;
    // Stored before the reset and kept if it fails, so that a later Reset from CheckDevice tries
    // this mode again.
    mode_ = wanted_ = mode;
    if (Reset()) return true;
    LogError("Failed to change d3d-device mode to (%d %d %d %d %d)!", mode.width, mode.height, mode.colorDepth,
             mode.windowed, mode.multiSample);
    return false;
}

void D3DDevice::CheckDevice() {
    if (!device_ || !device_->IsInitialized() || resetting_) return;
    const DeviceState state = device_->GetDeviceState();
    // In any state other than Ok and NeedsReset this only marks the device as lost and waits for a
    // later call.
    lost_ = state != DeviceState::Ok;
    // After a failed reset, the callbacks still wait for a successful one to create their device objects. So reset even
    // if the device works again.
    if (state == DeviceState::NeedsReset || (state == DeviceState::Ok && isLossReported_)) Reset();
}

bool D3DDevice::Reset() {
    if (!device_ || !device_->IsInitialized() || resetting_) return false;
    resetting_ = true; // the callbacks run scripts, which may ask for another mode
    lost_ = true;
    // If several resets fail in a row, the callbacks hear of the loss only the first time.
    if (!std::exchange(isLossReported_, true)) NotifyDeviceLost();
    device::SwapChainParam param = BuildSwapChainParam(window_, wanted_);
    if (device_->Reset(param) == DeviceState::Ok) {
        isLossReported_ = false;
        // The real sample count is read before the callbacks run, so they find the mode in effect.
        // lost_ is cleared after them, so Clear does nothing until they have finished.
        ReadSamples();
        NotifyDeviceReset();
        lost_ = false;
    } else {
        LogError("Failed to reset d3d-device!");
    }
    resetting_ = false;
    return !lost_;
}

// The pointer is not owned: the callback must remove itself before it is destroyed. One added
// twice is called twice, and each removal takes away one entry.
void D3DDevice::AddDeviceCallback(IDeviceCallback *callback) {
    std::lock_guard lock(callbacksLock_);
    callbacks_.push_back(callback);
}

void D3DDevice::RemoveDeviceCallback(IDeviceCallback *callback) {
    std::lock_guard lock(callbacksLock_);
    if (auto found = std::ranges::find(callbacks_, callback); found != callbacks_.end()) callbacks_.erase(found);
}

// Returns a copy so that the lock is not held while callbacks run, since adding and removing take
// the same lock. A callback added during a round is first called in the next.
std::vector<IDeviceCallback *> D3DDevice::CopyCallbacks() {
    std::lock_guard lock(callbacksLock_);
    return callbacks_;
}

// A callback may remove another one while they are being called.
bool D3DDevice::IsListed(const IDeviceCallback *callback) {
    std::lock_guard lock(callbacksLock_);
    return std::ranges::find(callbacks_, callback) != callbacks_.end();
}

void D3DDevice::NotifyDeviceLost() {
    const std::vector<IDeviceCallback *> callbacks = CopyCallbacks();
    // Goes from the last one added to the first, the reverse of NotifyDeviceReset, so what was
    // built later is released earlier.
    for (IDeviceCallback *callback : callbacks | std::views::reverse)
        if (IsListed(callback)) callback->OnDeviceLost();
}

void D3DDevice::NotifyDeviceReset() {
    for (IDeviceCallback *callback : CopyCallbacks())
        if (IsListed(callback)) callback->OnDeviceReset();
}

// --- Drawing

void D3DDevice::BeginRender() {
    if (device_) device_->BeginRender();
}

void D3DDevice::SetViewport(const device::Viewport &viewport) {
    if (device_) device_->SetViewport(viewport);
}

device::Viewport D3DDevice::GetViewport() const { return device_ ? device_->GetViewport() : device::Viewport(); }

bool D3DDevice::Clear(math3d::Color32 color, uint32_t flags, float depth) {
    // DestroyDevice sets lost_ too, so after it the null device is not touched and the result is
    // false.
    if (!lost_) device_->Clear(flags, color, depth, 0);
    return !lost_;
}

// --- Information

void D3DDevice::CopyDriverDescription() {
    // Without a device the description copied earlier stays.
    if (device_)
        description_ = device_->GetAdapterInfoList().GetAdapter(0).description.substr(0, kMaxDescriptionLength);
}

void D3DDevice::LogDriverInfo() const {
    if (!device_) return;
    constexpr const char *line = "-----------------------------------------------------------";
    const device::AdapterInfoList &adapters = device_->GetAdapterInfoList();
    const device::AdapterInfo &adapter = adapters.GetAdapter(0);
    // The primary swap chain is used without a check, so call this after CreateDevice has
    // succeeded.
    const device::SwapChainParam &window = device_->GetPrimarySwapChain()->GetParam();
    LogPrint(kFactLevel, "%s", line);
    LogPrint(kFactLevel, "Driver: %s", adapters.apiName.c_str());
    LogPrint(kFactLevel, "Description: %s", adapter.description.c_str());
    LogPrint(kFactLevel, "Version: %s", adapter.driverVersionText.c_str());
    LogPrint(kFactLevel, "Vendor: %s", adapter.vendorName.c_str());
    // BitDepth is depth plus stencil, 24 + 8 = 32 as requested in BuildSwapChainParam, and not the
    // colour depth.
    LogPrint(kFactLevel, "Width: %d, Height: %d, BitDepth: %d", int(window.width), int(window.height),
             window.depthBits + window.stencilBits);
    LogPrint(kFactLevel, "%s", line);
}

bool D3DDevice::CheckCaps(const device::CapsRequirement &requirement) const {
    return device_ && device_->CheckCaps(requirement);
}

int32_t D3DDevice::GetFormatBits(int32_t formatId) const {
    int32_t bits = 0;
    // Adds up the channels: R5G6B5 gives 5 + 6 + 5 = 16.
    for (const device::ChannelBits &channel : PixelFormat::FromId(uint32_t(formatId))->channels) bits += channel.bits;
    return bits;
}

int32_t D3DDevice::GetFormatId(int32_t bits, bool alpha) const {
    // Alpha matters only for 8 and 32 bits. With 16 or 24 the result has no alpha channel even if
    // one is asked for, and other sizes give IdUNKNOWN.
    switch (bits) {
    case 8:
        return alpha ? PixelFormat::IdA8 : PixelFormat::IdL8;
    case 16:
        return PixelFormat::IdR5G6B5;
    case 24:
        return PixelFormat::IdR8G8B8;
    case 32:
        return alpha ? PixelFormat::IdA8R8G8B8 : PixelFormat::IdX8R8G8B8;
    default:
        return PixelFormat::IdUNKNOWN;
    }
}

} // namespace kivo::render
