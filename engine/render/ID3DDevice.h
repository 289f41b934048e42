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

// What the game's window is drawn with.
struct DeviceMode {
    int32_t width = 0; // of the back buffer, in pixels
    int32_t height = 0;
    int32_t colorDepth = 32; // bits; kept and reported, like `windowed`
    bool windowed = true;
    int32_t multiSample = 0;
    bool verticalSync = false;
    int32_t renderWidth = 0; // what scenes are drawn at; 0: the width or height
    int32_t renderHeight = 0;

    bool operator==(const DeviceMode &) const = default;
};

// A rectangle of a target, in the pixels that its users count from its top left. How many of its own pixels those are,
// which a resolution may scale, only RenderTarget::ToOwnPixels knows: it answers a device::Viewport.
struct Viewport {
    int32_t x = 0;
    int32_t y = 0;
    int32_t width = 0;
    int32_t height = 0;
    float minDepth = 0;
    float maxDepth = 1;

    bool operator==(const Viewport &) const = default;
};

// The renderer's service above the graphics device: its mode, its loss and its facts. Published as "ID3DDevice_1.2".
// Main thread.
class ID3DDevice {
public:
    static ID3DDevice *&ServiceSlot() { return common::g_interfaces.d3dDevice; }

    // Null while there is none.
    virtual device::KivoDevice *GetDevice() const = 0;
    virtual device::DeviceKind GetDeviceKind() const = 0;

    // --- Mode and loss

    // False, with an error in the log, for a size that there is not, and while the device is lost.
    virtual bool CheckMode(const DeviceMode &mode) const = 0;
    // Resets the device unless it has the mode already. A mode that fails stays the current one.
    virtual bool SetMode(const DeviceMode &mode) = 0;
    virtual const DeviceMode &GetMode() const = 0;
    int32_t GetColorDepth() const { return GetMode().colorDepth; }
    // Asks the device how it is, and resets one that is ready for that.
    virtual void CheckDevice() = 0;
    virtual bool IsLost() const = 0;
    // Tells the callbacks of a loss, resets the device and, if that went well, tells them so.
    virtual bool Reset() = 0;
    // Callbacks are borrowed. They hear of a loss from the last to the first, and of a reset from the first to the
    // last.
    virtual void AddDeviceCallback(IDeviceCallback *callback) = 0;
    virtual void RemoveDeviceCallback(IDeviceCallback *callback) = 0;

    // --- The bound target

    // In its own pixels.
    virtual device::Viewport GetViewport() const = 0;
    // `flags` are device::ClearFlags; the stencil becomes 0. False while the device is lost.
    virtual bool Clear(math3d::Color32 color, uint32_t flags, float depth) = 0;

    // --- Facts

    virtual const DeviceInfo &GetDeviceInfo() const = 0;
    virtual const char *GetDriverDescription() const = 0;
    virtual bool CheckCaps(const device::CapsRequirement &requirement) const = 0;
    // Formats go by device::PixelFormat::Id. 0 for what there is not.
    virtual int32_t GetFormatBits(int32_t formatId) const = 0;
    virtual int32_t GetFormatId(int32_t bits, bool alpha) const = 0;

protected:
    ~ID3DDevice() = default;
};

} // namespace kivo::render
