#pragma once

namespace kivo::render {

// Hears when the graphics device and all that lives on it is lost, and when it can be used again. Main thread.
class IDeviceCallback {
public:
    virtual ~IDeviceCallback() = default;
    virtual void OnDeviceLost() = 0;
    virtual void OnDeviceReset() = 0;
};

} // namespace kivo::render
