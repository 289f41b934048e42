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

// What the device could do when it was created.
struct DeviceInfo {
    bool initialized = false;
    std::array<bool, 17> multiSamples{}; // as many are set as the device takes samples, 16 at most
    device::DeviceCaps caps;
};

// Chooses, creates, resets and destroys the graphics device. The only place that names a back end.
class D3DDevice : public ID3DDevice {
public:
    static D3DDevice &Instance();

    D3DDevice();
    virtual ~D3DDevice();

    // Makes the back end that the render settings ask for, without a window yet.
    void ChooseDevice(const utils::XmlDoc &config);
    // Takes this back end instead.
    void AdoptDevice(std::unique_ptr<device::KivoDevice> device);
    bool HasDevice() const { return device_ != nullptr; }
    // A back end that refuses the window is deleted, so that a second try fails too.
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
    DeviceMode mode_; // with the samples that the device gives
    bool lost_ = true;
    bool toldOfLoss_ = false; // and not yet of a reset
    bool resetting_ = false;
    DeviceInfo info_;
    std::string description_;

    std::mutex callbacksLock_; // no callback runs under it
    std::vector<IDeviceCallback *> callbacks_;
};

} // namespace kivo::render
