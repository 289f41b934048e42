/*
 * Drives a RecordingDevice through the public calls of the device and compares the back end calls
 * that it writes down as text. The fixture gives each test a fresh device and a captured log. A
 * frame is opened by BeginRender and closed by EndRender, which drops the render target, serves
 * capture requests and presents. Other tests cover default states, copies, swap chains,
 * capabilities and starting the device again.
 */
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Surface.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceLog.h"
#include "engine/rm/ResourceManager.h"
#include "engine/rm/UpdateCommand.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/device/RecordingDevice.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace kivo::device {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class Device : public testing::Test {
protected:
    // Declared before the device, so it also catches what the device logs while it is created and
    // destroyed.
    tests::CapturedLog log;
    tests::RecordingDevice device;

    std::shared_ptr<rm::KVResource> MakeSurface(uint32_t width, uint32_t height) {
        return rm::ResourceManager::Instance().CreateResource(rm::RenderSurfaceDesc{width, height, image::PF_A8R8G8B8});
    }
};

struct Capture : ICaptureCallback {
    void OnCaptured(std::shared_ptr<image::Surface> image) override {
        ++calls;
        width = image ? image->GetWidth() : 0;
    }
    int calls = 0;
    // Starts at 1 so that the 0 stored for a missing image differs from never having been called.
    uint32_t width = 1;
};

TEST_F(Device, DrawsByTheTypeOfTheParameter) {
    auto indexed = std::make_shared<DrawIndiceParam>();
    auto instanced = std::make_shared<DrawIndiceInstanceParam>(*indexed);
    device.Draw(std::make_shared<DrawVerticeParam>());
    device.Draw(indexed);
    device.Draw(indexed, true);
    device.Draw(instanced); // without instances
    instanced->instanceCount = 3;
    device.Draw(instanced);
    // Five draws leave four entries, because the instanced draw with an instance count of 0 does
    // not reach the back end.
    EXPECT_THAT(device.calls, ElementsAre("DrawVertice", "DrawIndice", "DrawCloneIndice", "DrawIndiceInstance"));
}

TEST_F(Device, EndRenderRestoresTheWindowAndPresents) {
    auto target = rm::ResourceManager::Instance().CreateRenderTarget(MakeSurface(64, 32), nullptr, nullptr);
    device.BeginRender();
    device.BeginRender();
    device.SetRenderTarget(target);
    EXPECT_TRUE(device.IsInFrame());
    EXPECT_EQ(target->GetColors()[0]->GetState(), rm::ResourceState::Committed);
    device.EndRender();
    EXPECT_FALSE(device.IsInFrame());
    EXPECT_EQ(device.GetRenderTarget(), nullptr);
    // Taking the target off also releases its surface, which was committed when the target was
    // set.
    EXPECT_EQ(target->GetColors()[0]->GetState(), rm::ResourceState::Ready);
    // The second BeginRender adds nothing. The target is taken off before the back end ends the
    // frame, and presenting comes last.
    EXPECT_THAT(device.calls, ElementsAre("DoBeginRender", "DoSetRenderTarget 64x32", "DoSetRenderTarget none",
                                          "DoEndRender", "Present"));
}

TEST_F(Device, ServesEachCaptureRequestOnce) {
    auto first = std::make_shared<Capture>(), second = std::make_shared<Capture>();
    device.RequestCapture(first);
    device.RequestCapture(second);
    device.EndRender();
    device.EndRender();
    EXPECT_EQ(first->calls, 1);
    EXPECT_EQ(second->calls, 1);
    EXPECT_EQ(second->width, 640u);
    // Without any pixels there is no image, but the callback still runs and gets null.
    device.GetPrimarySwapChain()->Resize(0, 0);
    device.RequestCapture(first);
    device.EndRender();
    EXPECT_EQ(first->width, 0u); // reports that the capture failed
}

TEST_F(Device, CaptureCallbacksMayWriteToDrawnBuffers) {
    struct Writer : ICaptureCallback {
        void OnCaptured(std::shared_ptr<image::Surface>) override {
            buffer->Update(rm::UpdateVertexBufferCommand::CreateCopy(0, 1, "x"));
        }
        std::shared_ptr<rm::KVResource> buffer;
    };
    auto writer = std::make_shared<Writer>();
    writer->buffer = rm::ResourceManager::Instance().CreateResource(rm::VertexBufferDesc{1});
    // Committed, as it would be for a draw. The callback writes from inside EndRender, and the
    // buffer must end up Ready, not still committed.
    writer->buffer->Commit();
    device.RequestCapture(writer);
    device.EndRender();
    EXPECT_EQ(writer->buffer->GetState(), rm::ResourceState::Ready);
}

TEST_F(Device, ClearsWithEightBitsPerChannel) {
    device.Clear(ClearColor | ClearStencil, math3d::Color{1.5f, 0.5f, -1, 1}, 1, 2);
    // 1.5 is clamped to ff, 0.5 becomes 80 (127.5 rounded up), -1 becomes 00, and alpha comes
    // first. The leading 5 is the two flags combined.
    EXPECT_THAT(device.calls, ElementsAre("Clear 5 ffff8000 1 2"));
}

TEST_F(Device, StartsWithTheDefaultStates) {
    device.ApplyRenderState(fx::RS_Blend, 1);
    // Unit 15 is the last one, so this also shows that the reset reaches the end of the samplers.
    device.ApplySamplerState(15, fx::SS_AddressU, fx::AddressBorder);
    device.ResetStates();
    device.Draw(std::make_shared<DrawVerticeParam>());
    const auto &draw = device.draws.at(0);
    EXPECT_THAT(draw.renderStates, ElementsAre(1, 0, 1, 0, 0, 0, 255, 255, 0, 0, 0, 0, 6, 0, 255, 255, 0, 0, 0, 0, 6, 0,
                                               0, 6, 7, 0, 0, 6, 7, 0, 0, 15, 2, 0, 0));
    EXPECT_THAT(draw.samplerStates[15], ElementsAre(1, 1, 0, 0, 1, 1, 1, 0, 0));
}

TEST_F(Device, IgnoresSamplerBlocksForMissingUnits) {
    struct Watch : tests::RecordingDevice {
        void ApplySamplerState(uint32_t sampler, uint32_t, uint32_t) override { last = sampler; }
        uint32_t last = 99;
    } watch;
    watch.last = 99;
    auto block = fx::MakeAllSamplerStates();
    watch.SetSamplerStateBlock(16, block.get());
    // The units run from 0 to 15. Finding 99 unchanged shows that no state was applied.
    EXPECT_EQ(watch.last, 99u);
    watch.SetSamplerStateBlock(15, block.get());
    EXPECT_EQ(watch.last, 15u);
}

TEST_F(Device, CopiesOnlyToMatchingResources) {
    auto texture = rm::ResourceManager::Instance().CreateResource(
        rm::TextureDesc{rm::TextureType::Plain, 32, 16, 1, false, image::PF_A8R8G8B8});
    auto surface = MakeSurface(8, 8);
    EXPECT_TRUE(device.CopyTargetToTexture({.source = TargetCopy::Depth, .level = 1}, texture));
    EXPECT_FALSE(device.CopyTargetToTexture({}, surface));
    EXPECT_FALSE(device.CopyTargetToTexture({}, nullptr));
    device.CopyTargetToSurface(surface);
    // The wrong kind of resource is skipped without a back end call, so only two of the five
    // copies are recorded.
    device.CopyTargetToSurface(texture);
    EXPECT_THAT(device.calls,
                ElementsAre("DoCopyTargetToTexture 2 to 32x16 level 1 face 0", "DoCopyTargetToSurface 8x8"));
    EXPECT_EQ(texture->GetState(), rm::ResourceState::Committed);
}

TEST_F(Device, ChangesTheSwapChainOnlyIfTheBackEndAgrees) {
    // This chain is current already, so the call succeeds without asking the back end.
    EXPECT_TRUE(device.SetCurrentSwapChain(device.GetPrimarySwapChain()));
    EXPECT_THAT(device.calls, IsEmpty());
    auto other = std::make_shared<tests::RecordingSwapChain>(device, false, SwapChainParam{.width = 8, .height = 8});
    device.acceptsSwapChains = false;
    EXPECT_FALSE(device.SetCurrentSwapChain(other));
    EXPECT_EQ(device.GetCurrentSwapChain(), device.GetPrimarySwapChain());
    device.acceptsSwapChains = true;
    EXPECT_TRUE(device.SetCurrentSwapChain(other));
    EXPECT_EQ(device.GetCurrentSwapChain(), other);
}

TEST_F(Device, ChecksRequiredCapabilities) {
    EXPECT_TRUE(device.CheckCaps({}));
    EXPECT_TRUE(device.CheckCaps({.textureUnits = 16, .separateAlphaBlend = true, .twoSidedStencil = true}));
    EXPECT_FALSE(device.CheckCaps({.textureUnits = 17}));
    EXPECT_FALSE(device.CheckCaps({.userClipPlanes = 1}));
    DeviceCaps caps;
    caps.AddPixelProfile("ps_3_0");
    caps.AddPixelProfile("ps_2_0");
    // The best profile is not simply the last one added: a lower one that comes later leaves
    // ps_3_0 in place.
    EXPECT_EQ(caps.bestPixelProfile, "ps_3_0");
    EXPECT_TRUE(caps.formatSupport[PixelFormat::IdDXT5]);
    EXPECT_FALSE(caps.formatSupport[PixelFormat::IdR8G8B8]);
}

TEST_F(Device, CanBeInitializedAgain) {
    SwapChainParam param{.window = 1, .width = 320, .height = 200};
    // A running device refuses a second Initialize. Reset changes its size, and Uninitialize makes
    // Initialize possible again.
    EXPECT_FALSE(device.Initialize(param));
    EXPECT_EQ(device.Reset(param), DeviceState::Ok);
    EXPECT_EQ(device.GetPrimarySwapChain()->GetWidth(), 320u);
    device.Uninitialize();
    EXPECT_FALSE(device.IsInitialized());
    EXPECT_EQ(device.GetCurrentSwapChain(), nullptr);
    device.EndRender(); // without a swap chain, the frame ends immediately
    EXPECT_TRUE(device.Initialize(param));
}

TEST_F(Device, ForwardsMessagesOfLibrariesToTheLog) {
    EXPECT_EQ(KivoDevice::Current(), &device);
    // The argument itself holds a format specifier. It must come out as plain text, so the message
    // may be formatted just once.
    rm::LogError("100%% %s", "%s");
    EXPECT_TRUE(log.Has("100% %s"));
    EXPECT_FALSE(device.GetPrimarySwapChain()->StartRecordingVideo());
    EXPECT_TRUE(log.Has("[StartRecordingVideo]Video recording is only available on IOS/Android when "
                        "KIVO_USE_GAMERECORDER is eanbled!"));
}

TEST(DeviceShadows, CountComesFromTheSettingOrTheBackEnd) {
    tests::RecordingDevice device;
    device.defaultShadowCount = 3;
    // Nothing has been set yet, so the count is that of the back end; a value set later takes
    // precedence.
    EXPECT_EQ(device.GetShadowCount(), 3u);
    device.SetShadowCount(2);
    EXPECT_EQ(device.GetShadowCount(), 2u);
}

} // namespace
} // namespace kivo::device
