#pragma once

namespace kivo::device {
class KivoDevice;
}

namespace kivo::render {

class IDeviceCallback;

// The renderer's service above the graphics device. Published as "ID3DDevice_1.2".
class ID3DDevice {
public:
    // Null while there is none.
    virtual device::KivoDevice *GetDevice() const = 0;

    // Callbacks are borrowed and called in the order of their coming.
    virtual void AddDeviceCallback(IDeviceCallback *callback) = 0;
    virtual void RemoveDeviceCallback(IDeviceCallback *callback) = 0;

protected:
    ~ID3DDevice() = default;
};

} // namespace kivo::render
