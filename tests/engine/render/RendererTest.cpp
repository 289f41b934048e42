#include "engine/render/Renderer.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/device/KivoDevice.h"
#include "engine/game/IGame.h"
#include "engine/game/files/GameFileSystems.h"
#include "engine/game/modules/InterfaceMgr.h"
#include "engine/kvimage/ImageLoader.h"
#include "engine/kvimage/ImageLog.h"
#include "engine/kvimage/Surface.h"
#include "engine/render/material/IncludeReader.h"
#include "engine/utils/Utils.h"
#include "engine/utils/profiling/ICharts.h"
#include "engine/utils/xml/XmlDoc.h"
#include "platform/Window.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/device/RecordingDevice.h"

#include <gmock/gmock.h>

#include <cstring>
#include <thread>

namespace kivo::render {
namespace {

// The resources are those of the first sample.
class RendererTest : public testing::Test {
protected:
    RendererTest() {
        utils::XmlDoc config;
        config.LoadFromMemory("<kivo><filesystems><fs name='res'><loader root='" KIVO_TEST_DATA
                              "/../../../../samples/first/res'/><loader root='" KIVO_ASSETS
                              "'/></fs></filesystems></kivo>");
        game::InterfaceMgr directory;
        files_.Start(directory, config, 1);
        common::g_interfaces.resFileSystem = directory.Get<game::IResFileSystem>("IResFileSystem_1.3");
        log_.Clear();
    }
    ~RendererTest() override { common::g_interfaces.resFileSystem = nullptr; }

    tests::CapturedLog log_;
    game::GameFileSystems files_;
};

struct Picture : device::ICaptureCallback {
    void OnCaptured(std::shared_ptr<image::Surface> image) override {
        pixels.resize(size_t(image->GetWidth()) * image->GetHeight());
        std::memcpy(pixels.data(), image->GetData()->GetData(), 4 * pixels.size());
    }
    std::vector<uint32_t> pixels;
};

TEST_F(RendererTest, ACrateTurnsInTheFirstSample) {
    constexpr int32_t width = 160, height = 120;
    platform::RegisterWindowClass({.name = "Renderer", .procedure = platform::DefaultWindowProc});
    const auto window = platform::CreateWindow("Renderer", "", platform::style::Visible, {0, 0, width, height});
    Renderer &renderer = Renderer::Instance();
    ASSERT_TRUE(renderer.Initialize(window, {.clientWidth = width, .clientHeight = height}));

    std::vector<uint32_t> last;
    for (int frame = 0; frame < 2; ++frame) {
        auto picture = std::make_shared<Picture>();
        ASSERT_TRUE(renderer.BeginFrame());
        renderer.Render();
        device::KivoDevice::Current()->RequestCapture(picture);
        renderer.EndRender();
        ASSERT_EQ(picture->pixels.size(), size_t(width * height));
        const math3d::Color32 corner = picture->pixels[0], middle = picture->pixels[height / 2 * width + width / 2];
        EXPECT_EQ(corner.value & 0xffffff, 0x202830u);
        EXPECT_GT(middle.Red(), middle.Green()); // of wood
        EXPECT_GT(middle.Green(), middle.Blue());
        EXPECT_NE(picture->pixels, last);
        last = picture->pixels;
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    for (const auto &line : log_.Lines()) EXPECT_THAT(line.text, testing::Not(testing::HasSubstr("[ERROR]")));
    renderer.Release();
    platform::DestroyWindow(window);
    EXPECT_FALSE(renderer.BeginFrame());
}

TEST_F(RendererTest, ActiveChartsLieOverThePicture) {
    constexpr int32_t width = 200, height = 160;
    platform::RegisterWindowClass({.name = "Renderer", .procedure = platform::DefaultWindowProc});
    const auto window = platform::CreateWindow("Renderer", "", platform::style::Visible, {0, 0, width, height});
    common::g_interfaces.utils = &utils::Utils::Instance();
    utils::Utils::Instance().GetChartMgr()->Activate(0, true); // at 20, 20, of 160 x 120 pixels
    Renderer &renderer = Renderer::Instance();
    ASSERT_TRUE(renderer.Initialize(window, {.clientWidth = width, .clientHeight = height}));
    auto picture = std::make_shared<Picture>();
    ASSERT_TRUE(renderer.BeginFrame());
    renderer.Render();
    device::KivoDevice::Current()->RequestCapture(picture);
    renderer.EndRender();
    ASSERT_EQ(picture->pixels.size(), size_t(width * height));
    auto at = [&](int x, int y) { return picture->pixels[size_t(y * width + x)] & 0xffffff; };
    EXPECT_EQ(at(10, 10), 0x202830u);
    EXPECT_EQ(at(20, 70), 0xffffffu);   // the border
    EXPECT_EQ(at(170, 135), 0x101418u); // half as bright
    int green = 0;                      // the label "RenderFPS 0.00"
    for (int y = 21; y < 40; ++y)
        for (int x = 21; x < 120; ++x) green += (at(x, y) >> 8 & 0xff) > 0xc0 && (at(x, y) & 0xff) < 0x40;
    EXPECT_GT(green, 40);
    utils::Utils::Instance().GetChartMgr()->Activate(0, false);
    common::g_interfaces.utils = nullptr;
    renderer.Release();
    platform::DestroyWindow(window);
}

TEST_F(RendererTest, BrokenPicturesAreReported) {
    Renderer::Instance();
    EXPECT_FALSE(image::ImageLoader::Instance().Load("\x89PNG\r\n\x1A\n", 8));
    EXPECT_TRUE(log_.Has("FREE_IMAGE_FORMAT 13: "));
    image::ImageLogError("%s", "100%d");
    EXPECT_TRUE(log_.Has("100%d"));
}

TEST_F(RendererTest, EffectsFindTheirFilesBesideThem) {
    tests::RecordingDevice device;
    const struct {
        const char *current, *name, *path;
    } cases[] = {
        {"common\\shader\\model.kfx", "lighting.kfx", "common\\shader\\lighting.kfx"},
        {"common\\shader\\model.kfx", "..\\lib/a.kfx", "common\\lib\\a.kfx"},
        {"common\\shader\\model.kfx", "skin.vs", "common\\shader\\skin_gl.vs"},
        {"model.kfx", "skin.VS", "skin.VS"},
        {"<default>", "common\\shader\\x.kfx", "common\\shader\\x.kfx"},
        {"model.kfx", "c:\\a.kfx", "(none)"},
        {"model.kfx", "..\\a.kfx", "(none)"},
    };
    for (const auto &[current, name, path] : cases) {
        std::string found = "(none)";
        const bool isFound = GetIncludeReader()->Locate(current, name, found);
        EXPECT_EQ(found, path);
        EXPECT_EQ(isFound, found != "(none)");
    }
    std::string text = "unchanged";
    EXPECT_FALSE(GetIncludeReader()->Open("cube\\none.kfx", text));
    EXPECT_EQ(text, "unchanged");
    EXPECT_TRUE(GetIncludeReader()->Open("cube\\cube.kfx", text));
    EXPECT_THAT(text, testing::HasSubstr("technique"));
}

} // namespace
} // namespace kivo::render
