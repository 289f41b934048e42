#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/math3d/Forward.h"

#include <cstdint>

namespace kivo::device {
class KivoDevice;
enum class DeviceKind : int32_t;
struct CapsRequirement;
struct Viewport;
} // namespace kivo::device

namespace kivo::render {

class IDeviceCallback;
struct DeviceInfo;

// How the game's window is drawn.
struct DeviceMode {
    int32_t width = 0; // of the back buffer, in pixels
    int32_t height = 0;
    int32_t colorDepth = 32; // bits; only stored, like `windowed`
    bool windowed = true;
    int32_t multiSample = 0;
    bool verticalSync = false;
    int32_t renderWidth = 0; // size at which scenes are drawn; 0: the size of the window
    int32_t renderHeight = 0;

    bool operator==(const DeviceMode &) const = default;
};

// A rectangle of a target, in the pixels that callers use, from the top left. The target's real pixels may differ, for
// example under dynamic resolution. RenderTarget::ToPhysicalPixels converts to real pixels, and returns a
// device::Viewport.
struct Viewport {
    int32_t x = 0;
    int32_t y = 0;
    int32_t width = 0;
    int32_t height = 0;
    float minDepth = 0;
    float maxDepth = 1;

    bool operator==(const Viewport &) const = default;
};

// The renderer's interface to the graphics device: its mode, its loss, and information about it. Published as
// "ID3DDevice_1.2". Main thread only.
class ID3DDevice {
public:
    static ID3DDevice *&ServiceSlot() { return common::g_interfaces.d3dDevice; }

    // Null if there is no device.
    virtual device::KivoDevice *GetDevice() const = 0;
    virtual device::DeviceKind GetDeviceKind() const = 0;

    // --- Mode and loss

    // Logs an error and returns false if the size is not possible, or while the device is lost.
    virtual bool CheckMode(const DeviceMode &mode) const = 0;
    // Resets the device, unless it already has this mode. If that fails, the new mode stays the current one.
    virtual bool SetMode(const DeviceMode &mode) = 0;
    virtual const DeviceMode &GetMode() const = 0;
    int32_t GetColorDepth() const { return GetMode().colorDepth; }
    // Checks the state of the device. Resets it if it is lost and ready for a reset.
    virtual void CheckDevice() = 0;
    virtual bool IsLost() const = 0;
    // Notifies the callbacks of a loss, and resets the device. If that succeeds, notifies them of the reset.
    virtual bool Reset() = 0;
    // The callback must stay alive until it is removed. Callbacks are notified of a loss in reverse order, and of a
    // reset in the order in which they were added.
    virtual void AddDeviceCallback(IDeviceCallback *callback) = 0;
    virtual void RemoveDeviceCallback(IDeviceCallback *callback) = 0;

    // --- The bound target

    // In real pixels of the target.
    virtual device::Viewport GetViewport() const = 0;
    // `flags` are device::ClearFlags. The stencil value is 0. False while the device is lost.
    virtual bool Clear(math3d::Color32 color, uint32_t flags, float depth) = 0;

    // --- Information

    virtual const DeviceInfo &GetDeviceInfo() const = 0;
    virtual const char *GetDriverDescription() const = 0;
    virtual bool CheckCaps(const device::CapsRequirement &requirement) const = 0;
    // Format ids are device::PixelFormat::Id. 0 if there is no such format.
    virtual int32_t GetFormatBits(int32_t formatId) const = 0;
    virtual int32_t GetFormatId(int32_t bits, bool alpha) const = 0;

protected:
    ~ID3DDevice() = default;
};

} // namespace kivo::render
