#pragma once

namespace kivo::render {

// Notified when the graphics device is lost with all its resources, and when it can be used again. Main thread only.
class IDeviceCallback {
public:
    virtual ~IDeviceCallback() = default;
    virtual void OnDeviceLost() = 0;
    virtual void OnDeviceReset() = 0;
};

} // namespace kivo::render
