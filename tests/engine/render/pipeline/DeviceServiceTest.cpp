/*
 * Checks how the device service creates, loses and resets its device and tells its callbacks about
 * it. The service owns a recording device whose state and reset result the tests control through a
 * raw pointer. Two listeners write to one string, where -a means that a was told of the loss and
 * +a of the reset. The loss is reported in the reverse order of registration and the reset in the
 * order of registration.
 */
#include "engine/render/D3DDevice.h"
#include "engine/render/IDeviceCallback.h"
#include "engine/utils/xml/XmlDoc.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/device/RecordingDevice.h"

#include <gmock/gmock.h>

namespace kivo::render {
namespace {

using device::DeviceState;

// Starts uninitialized, so that the service has to create it first. While resets is false, a reset
// fails and returns the current state.
struct FailingDevice : tests::RecordingDevice {
    FailingDevice() { Uninitialize(); }
    DeviceState DoResetDevice() override { return resets ? RecordingDevice::DoResetDevice() : state; }
    bool resets = true;
};

// Writes its name to the shared string before it runs onLost, so the order of calls stays visible
// even if onLost changes the list of callbacks.
struct Listener : IDeviceCallback {
    Listener(std::string &events, char name) : events(events), name(name) {}
    void OnDeviceLost() override {
        events += {'-', name};
        if (onLost) onLost();
    }
    void OnDeviceReset() override { events += {'+', name}; }
    std::string &events;
    const char name;
    std::function<void()> onLost;
};

// The service takes over the device, and the pointer is valid only as long as the service keeps
// it. The string comes before the listeners that refer to it, and the service after them, so it is
// destroyed first.
class DeviceServiceTest : public testing::Test {
protected:
    DeviceServiceTest() {
        service.AdoptDevice(std::unique_ptr<FailingDevice>(device));
        service.AddDeviceCallback(&a);
        service.AddDeviceCallback(&b);
    }
    std::string TakeEvents() { return std::exchange(events, {}); }

    tests::CapturedLog log;
    std::string events;
    Listener a{events, 'a'}, b{events, 'b'};
    FailingDevice *device = new FailingDevice;
    D3DDevice service;
    const DeviceMode small{320, 200}, large{640, 400};
};

TEST_F(DeviceServiceTest, ANewModeResetsTheDevice) {
    EXPECT_TRUE(service.IsLost());
    ASSERT_TRUE(service.CreateDevice(1, small));
    // The mode is already set, so there is no reset and no event.
    EXPECT_TRUE(service.SetMode(small));
    EXPECT_EQ(TakeEvents(), "");

    // A callback registered twice is called twice. Removing it takes away its first entry, which
    // leaves b before a and gives the order below.
    service.AddDeviceCallback(&a);
    EXPECT_TRUE(service.SetMode(large));
    EXPECT_EQ(TakeEvents(), "-a-b-a+a+b+a");
    EXPECT_EQ(device->GetPrimarySwapChain()->GetWidth(), 640u);
    service.RemoveDeviceCallback(&a);
    EXPECT_TRUE(service.Reset());
    EXPECT_EQ(TakeEvents(), "-a-b+b+a");
}

TEST_F(DeviceServiceTest, ALostDeviceRefusesCallsUntilItsReset) {
    ASSERT_TRUE(service.CreateDevice(1, small));
    device->state = DeviceState::Lost;
    service.CheckDevice();
    EXPECT_FALSE(service.Clear(0, device::ClearColor, 1));
    EXPECT_FALSE(service.CheckMode(small));
    EXPECT_TRUE(log.Has("Cannot set d3d-device mode! Device is lost!"));
    // Finding the device lost does not call the listeners yet; that happens with the first attempt
    // to reset.
    EXPECT_EQ(TakeEvents(), "");

    device->state = DeviceState::NeedsReset;
    device->resets = false;
    EXPECT_FALSE(service.SetMode(large));
    EXPECT_TRUE(log.Has("Failed to reset d3d-device!"));
    EXPECT_TRUE(log.Has("Failed to change d3d-device mode to (640 400 32 1 0)!"));
    // The new mode is kept although the reset failed, so later attempts in CheckDevice use it.
    EXPECT_EQ(service.GetMode(), large);
    service.CheckDevice();
    EXPECT_TRUE(service.IsLost());

    device->resets = true;
    service.CheckDevice();
    EXPECT_FALSE(service.IsLost());
    EXPECT_EQ(TakeEvents(), "-b-a+a+b"); // reported once, although it took several attempts
}

TEST_F(DeviceServiceTest, CallbacksMayRemoveCallbacks) {
    ASSERT_TRUE(service.CreateDevice(1, small));
    // b is told first, so a is removed before its turn and gets neither event. A mode change from
    // inside a callback is refused and does not disturb the one in progress.
    b.onLost = [&] {
        service.RemoveDeviceCallback(&a);
        EXPECT_FALSE(service.SetMode(small));
    };
    EXPECT_TRUE(service.SetMode(large));
    EXPECT_EQ(TakeEvents(), "-b+b");
    EXPECT_EQ(service.GetMode(), large);
}

TEST_F(DeviceServiceTest, WorksWithoutADevice) {
    EXPECT_FALSE(service.CreateDevice(0, small));
    EXPECT_TRUE(log.Has("Failed to create KivoDevice"));
    // The failed creation also gave up the adopted device, so the fixture's pointer must not be
    // used here. The second attempt fails even with a valid window, and the other calls must
    // return without a device.
    EXPECT_EQ(device::KivoDevice::Current(), nullptr);
    EXPECT_FALSE(service.CreateDevice(1, small));
    service.CheckDevice();
    EXPECT_TRUE(service.IsLost());
    EXPECT_FALSE(service.Reset());
    EXPECT_FALSE(service.SetMode(large));
    EXPECT_FALSE(service.CheckCaps({}));
    EXPECT_EQ(service.GetViewport(), device::Viewport());
}

TEST_F(DeviceServiceTest, ReturnsFormatsAndViewports) {
    ASSERT_TRUE(service.CreateDevice(1, small));
    service.SetViewport({10, 20, 110, 70});
    EXPECT_EQ(service.GetViewport(), (device::Viewport{10, 20, 110, 70}));
    // Bits without a format, such as 12, give id 0, and an unknown id gives 0 bits.
    const struct {
        int32_t bits;
        bool alpha;
        int32_t id;
    } formats[] = {{8, true, 5},  {8, false, 6},  {16, true, 3}, {24, false, 1},
                   {32, true, 2}, {32, false, 7}, {12, true, 0}};
    for (const auto &[bits, alpha, id] : formats) EXPECT_EQ(service.GetFormatId(bits, alpha), id) << bits;
    EXPECT_EQ(service.GetFormatBits(3), 16);
    EXPECT_EQ(service.GetFormatBits(7), 32);
    EXPECT_EQ(service.GetFormatBits(-1), 0);
}

TEST(DeviceService, ReadsItsSettings) {
    tests::CapturedLog log;
    utils::XmlDoc config;
    config.LoadFromMemory("<kivo><render ResourceShadowCount='5'/></kivo>");
    D3DDevice service;
    service.ChooseDevice(config);
    EXPECT_EQ(service.GetDevice()->GetShadowCount(), 5u);
    EXPECT_TRUE(log.Has("core count of this device is: "));
    EXPECT_TRUE(log.Has("device model is pc"));
    bool isThreaded;
    // The default is true, so false can only come from a value that ChooseDevice wrote into the
    // settings.
    config->GetAttributeBool("render", "EnableRenderThread", isThreaded, true);
    EXPECT_FALSE(isThreaded); // the setting tells whether the thread is really used
}

} // namespace
} // namespace kivo::render
