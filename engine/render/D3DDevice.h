#pragma once

#include "engine/device/DeviceCaps.h"
#include "engine/render/ID3DDevice.h"

#include <memory>
#include <mutex>
#include <vector>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::render {

// What the device supported when it was created.
struct DeviceInfo {
    bool initialized = false;
    std::array<bool, 17> multiSamples{}; // the first `caps.maxSamples` entries are true, at most 16
    device::DeviceCaps caps;
};

// Chooses, creates, resets and destroys the graphics device. Only this class refers to specific back ends.
class D3DDevice : public ID3DDevice {
public:
    static D3DDevice &Instance();

    D3DDevice();
    virtual ~D3DDevice();

    // Creates the back end that the render settings select, without a window.
    void ChooseDevice(const utils::XmlDoc &config);
    // Uses this back end instead.
    void AdoptDevice(std::unique_ptr<device::KivoDevice> device);
    bool HasDevice() const { return device_ != nullptr; }
    // If the back end cannot draw to the window, it is deleted. So a second call fails as well.
    bool CreateDevice(int32_t window, const DeviceMode &mode);
    void DestroyDevice();

    void BeginRender();
    void SetViewport(const device::Viewport &viewport);
    void LogDriverInfo() const;
    void CopyDriverDescription();

    device::KivoDevice *GetDevice() const override;
    device::DeviceKind GetDeviceKind() const override;
    bool CheckMode(const DeviceMode &mode) const override;
    bool SetMode(const DeviceMode &mode) override;
    const DeviceMode &GetMode() const override { return mode_; }
    void CheckDevice() override;
    bool IsLost() const override { return lost_; }
    bool Reset() override;
    void AddDeviceCallback(IDeviceCallback *callback) override;
    void RemoveDeviceCallback(IDeviceCallback *callback) override;
    device::Viewport GetViewport() const override;
    bool Clear(math3d::Color32 color, uint32_t flags, float depth) override;
    const DeviceInfo &GetDeviceInfo() const override { return info_; }
    const char *GetDriverDescription() const override { return description_.c_str(); }
    bool CheckCaps(const device::CapsRequirement &requirement) const override;
    int32_t GetFormatBits(int32_t formatId) const override;
    int32_t GetFormatId(int32_t bits, bool alpha) const override;

private:
    void FillDeviceInfo();
    void ReadSamples();
    void NotifyDeviceLost();
    void NotifyDeviceReset();
    std::vector<IDeviceCallback *> CopyCallbacks();
    bool IsListed(const IDeviceCallback *callback);

    std::unique_ptr<device::KivoDevice> device_;
    int32_t window_ = 0;
    DeviceMode wanted_;
    DeviceMode mode_; // with the sample count that the device has chosen
    bool lost_ = true;
    bool isLossReported_ = false; // callbacks know of a loss, but not of a reset yet
    bool resetting_ = false;
    DeviceInfo info_;
    std::string description_;

    std::mutex callbacksLock_; // not held while callbacks run
    std::vector<IDeviceCallback *> callbacks_;
};

} // namespace kivo::render
