// Starts the device on unusual adapters. Also tests sizes, modes, and the loss of the device.

#include "engine/d3d9device/D3D9Device.h"
#include "engine/d3d9device/D3D9SwapChain.h"
#include "platform/GLContext.h"
#include "tests/engine/d3d9device/Rig.h"

namespace kivo::device {
namespace {

using namespace d3d;
using testing::ElementsAre;
using testing::HasSubstr;

// Passes most calls to the platform's adapter, but gives other answers about its abilities.
struct OddAdapter : IDirect3D9 {
    uint32_t GetAdapterCount() override { return 1; }
    HRESULT GetAdapterIdentifier(uint32_t, D3DADAPTER_IDENTIFIER9 *answer) override {
        return *answer = identifier, D3D_OK;
    }
    uint32_t GetAdapterModeCount(uint32_t, D3DFORMAT) override { return uint32_t(modes.size()); }
    HRESULT EnumAdapterModes(uint32_t, D3DFORMAT, uint32_t index, D3DDISPLAYMODE *mode) override {
        return *mode = modes[index], D3D_OK;
    }
    HRESULT GetAdapterDisplayMode(uint32_t, D3DDISPLAYMODE *mode) override {
        return *mode = {1024, 768, 60, D3DFMT_X8R8G8B8}, D3D_OK;
    }
    HRESULT CheckDeviceType(uint32_t, D3DFORMAT, D3DFORMAT, bool windowed) override { return Offer(windowed); }
    HRESULT CheckDeviceFormat(uint32_t adapter, D3DFORMAT display, uint32_t usage, D3DRESOURCETYPE type,
                              D3DFORMAT format) override {
        return lacks.contains(format) ? D3DERR_NOTAVAILABLE
                                      : real->CheckDeviceFormat(adapter, display, usage, type, format);
    }
    HRESULT CheckDeviceMultiSampleType(uint32_t, D3DFORMAT, bool, uint32_t samples, uint32_t *levels) override {
        return *levels = 3, Offer(samples <= mostSamples);
    }
    HRESULT CheckDepthStencilMatch(uint32_t, D3DFORMAT, D3DFORMAT, D3DFORMAT) override { return Offer(matches); }
    HRESULT GetDeviceCaps(uint32_t adapter, D3DCAPS9 *caps) override { return real->GetDeviceCaps(adapter, caps); }
    HRESULT CreateDevice(uint32_t adapter, D3DDEVTYPE type, platform::WindowHandle window, uint32_t flags,
                         D3DPRESENT_PARAMETERS *parameters, Ref<IDirect3DDevice9> *device) override {
        tries.emplace_back(type, flags & ~(D3DCREATE_MULTITHREADED | D3DCREATE_FPU_PRESERVE));
        return creates ? real->CreateDevice(adapter, type, window, flags, parameters, device) : D3DERR_NOTAVAILABLE;
    }
    static HRESULT Offer(bool isThere) { return isThere ? D3D_OK : D3DERR_NOTAVAILABLE; }

    const Ref<IDirect3D9> real = Direct3DCreate9(D3D_SDK_VERSION);
    D3DADAPTER_IDENTIFIER9 identifier{"Card", 0x0008'0011'000c'17d3, 0x163C};
    std::vector<D3DDISPLAYMODE> modes{{320, 240, 60}, {640, 480, 60}, {640, 480, 75}, {1024, 768, 60}};
    std::set<D3DFORMAT> lacks;
    uint32_t mostSamples = 0;
    bool matches = true, creates = true;
    std::vector<std::pair<D3DDEVTYPE, uint32_t>> tries;
};

class D3D9Start : public testing::Test {
protected:
    // Returns null if the start fails.
    const D3D9SwapChain *Start(SwapChainParam wanted) {
        param = wanted;
        param.window = window.GetHandle();
        device.emplace(adapter);
        return device->Initialize(param) ? static_cast<D3D9SwapChain *>(device->GetPrimarySwapChain().get()) : nullptr;
    }

    tests::CapturedLog log;
    tests::HeadlessWindow window{16, 8};
    const std::shared_ptr<OddAdapter> adapter = std::make_shared<OddAdapter>();
    SwapChainParam param;
    std::optional<D3D9Device> device;
};

TEST_F(D3D9Start, DescribesTheAdapterAndUpdatesTheParameters) {
    adapter->mostSamples = 32;
    const D3D9SwapChain *chain = Start({.adapter = 5, .samples = 20});
    ASSERT_TRUE(chain);
    EXPECT_EQ(std::tuple(param.adapter, param.width, param.height, int(param.samples)), std::tuple(0, 16, 8, 16));
    EXPECT_EQ(chain->GetPresentParams().MultiSampleQuality, 2u);
    EXPECT_EQ(chain->GetColorFormat(), PixelFormat::X8R8G8B8());

    EXPECT_EQ(device->GetAdapterInfoList().apiName, "DirectX 9");
    const AdapterInfo &info = device->GetAdapterInfoList().GetAdapter(0);
    EXPECT_EQ(info.vendorName + " " + info.description + " " + info.driverVersionText, "Intel Card 8.17.12.6099");
    EXPECT_EQ(std::tuple(info.driverProduct, info.driverVersion, info.driverSubVersion), std::tuple(8, 17, 12));
    ASSERT_EQ(info.modes.size(), 2u);
    EXPECT_EQ(std::tuple(info.modes[0].width, info.modes[0].refreshRate, info.modes[0].flags, info.currentMode),
              std::tuple(640, 75, DisplayMode::kWindowed, 1));
    EXPECT_EQ(device->GetCaps().bestVertexProfile + " " + device->GetCaps().bestPixelProfile, "vs_3_0 ps_3_0");

    EXPECT_FALSE(device->Initialize(param));
    EXPECT_TRUE(log.Has("Device has already been initialized."));
    EXPECT_EQ(device->GetDeviceState(), DeviceState::Ok);
}

TEST_F(D3D9Start, ChoosesTheBestSupportedSamplesAndDepth) {
    const struct {
        uint8_t depthBits, stencilBits;
        std::set<D3DFORMAT> lacks;
        const PixelFormat *expected;
    } cases[] = {{32, 0, {}, PixelFormat::D32()},
                 {32, 0, {D3DFMT_D32}, PixelFormat::D24X8()},
                 {32, 0, {D3DFMT_D32, D3DFMT_D24X8}, PixelFormat::D16()},
                 {32, 8, {}, PixelFormat::D24S8()},
                 {16, 0, {}, PixelFormat::D16()},
                 {16, 8, {}, nullptr}};
    for (const auto &[depthBits, stencilBits, lacks, expected] : cases) {
        adapter->lacks = lacks;
        const D3D9SwapChain *chain = Start({.depthBits = depthBits, .stencilBits = stencilBits, .samples = 4});
        EXPECT_EQ(chain ? chain->GetDepthFormat() : nullptr, expected) << int(depthBits);
        EXPECT_EQ(param.samples, 0);
    }
    EXPECT_TRUE(log.Has("Warning:Anti aliasing disabled"));
    EXPECT_TRUE(log.Has("Error:Device does not find proper format!"));
    adapter->matches = false;
    EXPECT_FALSE(Start({.depthBits = 24, .stencilBits = 8}));
    EXPECT_TRUE(log.Has("Error:Depth-stencil format is not compatible"));
}

TEST_F(D3D9Start, TriesAllDeviceTypesAndAllowsRetryAfterFailure) {
    adapter->identifier.Description = "A PerfHUD";
    adapter->creates = false;
    EXPECT_FALSE(Start({}));
    using testing::Pair;
    EXPECT_THAT(adapter->tries, ElementsAre(Pair(D3DDEVTYPE_REF, D3DCREATE_HARDWARE_VERTEXPROCESSING),
                                            Pair(D3DDEVTYPE_HAL, D3DCREATE_HARDWARE_VERTEXPROCESSING),
                                            Pair(D3DDEVTYPE_HAL, D3DCREATE_MIXED_VERTEXPROCESSING),
                                            Pair(D3DDEVTYPE_HAL, D3DCREATE_SOFTWARE_VERTEXPROCESSING)));
    EXPECT_TRUE(log.Has("D3D9 Device init failed!") && log.Has("D3D9 primary swapchain init failed!"));
    adapter->creates = true;
    EXPECT_TRUE(device->Initialize(param));
}

TEST(D3D9Caps, ProfilesMatchShaderVersions) {
    auto describe = [](uint32_t version, D3DCAPS9::ShaderCaps shader) {
        const DeviceCaps caps = DescribeCaps(
            {.VertexShaderVersion = version, .PixelShaderVersion = version, .VS20Caps = shader, .PS20Caps = shader});
        std::string text = caps.bestVertexProfile + "," + caps.bestPixelProfile + ":";
        for (const auto *profiles : {&caps.vertexProfiles, &caps.pixelProfiles})
            for (const std::string &name : *profiles) text += " " + name.substr(0, 1) + name[3] + name[5];
        return text;
    };
    EXPECT_EQ(describe(0x0103, {~0u, 1, 32}), "vs_1_1,ps_1_3: v11 p11 p12 p13");
    EXPECT_EQ(describe(0x0200, {~0u, 1, 12}), "vs_2_x,ps_2_0: v11 v20 v2x p11 p12 p13 p14 p20");
    EXPECT_EQ(describe(0x0200, {~0u, 1, 22}), "vs_2_a,ps_2_x: v11 v20 v2a v2x p11 p12 p13 p14 p20 p2a p2x");
    EXPECT_EQ(describe(0x0300, {D3DPS20CAPS_NOTEXINSTRUCTIONLIMIT, 1, 32}),
              "vs_3_0,ps_3_0: v11 v20 v30 p11 p12 p13 p14 p20 p2b p2x p30");
    EXPECT_EQ(describe(0x0301, {}), "vs_3_0,ps_3_x: v11 v20 v30 p11 p12 p13 p14 p20 p30 p3x");
    EXPECT_EQ(describe(0x0400, {}), ",:");
}

class D3D9Window : public RigTest {
protected:
    ISwapChain &chain = *gpu->GetPrimarySwapChain();
    SwapChainParam param = chain.GetParam();
};

TEST_F(D3D9Window, RestoresEverythingAfterALostDevice) {
    const auto effect =
        Fill("tex2D(picture, uv) * tint", "sampler2D picture; float4 tint;",
             "texture picture; float4 tint; SamplerTexture[0] = picture;", "SS_MagFilter[0] = FilterNearest;");
    const Resource texture = MakeTexture({MakeSurface(2, 1, {kRed, kWhite})}), drawnTo = MakeTargetTexture();
    const Resource copy = MakeTexture({MakeSurface(kWidth, kHeight, {0})});
    const auto draw = MakeDraw({});
    effect->SetParamData(1, texture);
    std::fill_n(effect->GetParamFloatData(2), 2, 1);
    // Every state is set to what it was before.
    auto show = [&] {
        return Show([&] {
            gpu->SetViewport({0, 0, 16, 4});
            gpu.Use(*effect);
            gpu->Draw(draw);
        });
    };
    EXPECT_EQ(show(), "rryy ....");
    gpu->CopyTargetToTexture({}, copy);
    gpu->CopyTargetToTexture({}, drawnTo);

    ASSERT_TRUE(LoseDevice({.polls = 2, .failedResets = 1}));
    EXPECT_EQ(gpu->GetDeviceState(), DeviceState::Lost);
    gpu->Draw(draw);
    EXPECT_EQ(gpu->Reset(param), DeviceState::Lost);
    EXPECT_EQ(gpu->GetDeviceState(), DeviceState::NeedsReset);
    EXPECT_EQ(gpu->Reset(param), DeviceState::NeedsReset);
    EXPECT_EQ(gpu->Reset(param), DeviceState::Ok);
    EXPECT_EQ(show(), "rryy ....");
    EXPECT_EQ(ShowTexture(copy), "rryy ....");
    EXPECT_NE(ShowTexture(drawnTo), "rryy ....");

    LoseDevice({.polls = 1, .isDriverError = true});
    EXPECT_EQ(gpu->GetDeviceState(), DeviceState::DriverError);
}

// Captures read the back buffer. This test reads the window itself, through the context that draws to it.
TEST_F(D3D9Window, PresentShowsTheBackBufferUprightAndStretched) {
    constexpr unsigned readFramebuffer = 0x8CA8, bgra = 0x80E1, bytes = 0x1401;
    const auto bind =
        reinterpret_cast<void (*)(unsigned, unsigned)>(platform::GLContext::GetFunction("glBindFramebuffer"));
    const auto read = reinterpret_cast<void (*)(int, int, int, int, unsigned, unsigned, void *)>(
        platform::GLContext::GetFunction("glReadPixels"));
    for (const auto &[width, samples, color] : {std::tuple(kWidth, 0, kRed), std::tuple(4 * kWidth, 4, kBlue)}) {
        param.width = width;
        param.samples = uint8_t(samples);
        ASSERT_EQ(gpu->Reset(param), DeviceState::Ok);
        Show([&] { Draw({.right = 0, .bottom = 0, .color = color}); });
        uint32_t rows[kHeight][kWidth] = {}; // from the bottom up
        bind(readFramebuffer, 0);
        read(0, 0, kWidth, kHeight, bgra, bytes, rows);
        EXPECT_THAT((std::array<Rgb, 3>{rows[6][6], rows[6][9], rows[1][6]}), ElementsAre(Rgb(color), Rgb(0), Rgb(0)));
    }
}

TEST_F(D3D9Window, ChangesSizeModeAndSamples) {
    auto show = [&] {
        const Picture picture = gpu.Show([&] { Draw({.left = 0, .top = 0, .color = kRed}); });
        return std::to_string(picture.GetWidth()) + "x" + std::to_string(picture.GetHeight()) + " " +
               picture.Letters(2, 2);
    };
    EXPECT_EQ(show(), "16x8 .. .r");
    EXPECT_TRUE(chain.Resize(40, 20));
    EXPECT_EQ(show(), "40x20 .. .r");
    EXPECT_FALSE(chain.Resize(1 << 20, 20));
    EXPECT_TRUE(chain.Resize(40, 20));

    EXPECT_TRUE(chain.EnableFullScreen(true));
    EXPECT_EQ(platform::GetClientSize(param.window), platform::GetScreenSize());
    EXPECT_FALSE(chain.Resize(32, 32));
    EXPECT_EQ(show(), "40x20 .. .r");
    EXPECT_TRUE(chain.EnableFullScreen(false));
    EXPECT_EQ(platform::GetClientSize(param.window), (platform::Size{40, 20}));

    param.samples = 4;
    EXPECT_EQ(gpu->Reset(param), DeviceState::Ok);
    const Picture smooth = gpu.Show([&] { Draw({.right = 1.0f / 16}); });
    EXPECT_EQ(smooth.At(8, 4), Rgb(0x808080, 1));
    EXPECT_EQ(smooth.Argb(15, 0), 0xff000000);

    param.depthBits = 16;
    EXPECT_NE(gpu->Reset(param), DeviceState::Ok);
    EXPECT_THAT(TakeWarnings(), HasSubstr("Error:Device does not find proper format!"));
}

} // namespace
} // namespace kivo::device
