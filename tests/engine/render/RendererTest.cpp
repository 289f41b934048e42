#include "engine/common/FrameTimeControl.h"
#include "engine/kvimage/ImageLoader.h"
#include "engine/kvimage/ImageLog.h"
#include "engine/render/effect/IncludeReader.h"
#include "tests/engine/render/RendererRig.h"
#include "tests/support/AssetsFolder.h"
#include "tests/support/device/RecordingDevice.h"

namespace kivo::render {
namespace {

using tests::Rgb;

TEST(Renderer, StartsNoFrameAfterItIsStopped) {
    RendererRig rig(160, 120);
    rig.Show();
    rig.Stop();
    EXPECT_EQ(rig.GetWarnings(), "");
    EXPECT_FALSE(rig.renderer.BeginFrame());
}

TEST(Renderer, ReportsBrokenImages) {
    tests::CapturedLog log;
    Renderer::Instance();
    EXPECT_FALSE(image::ImageLoader::Instance().Load("\x89PNG\r\n\x1A\n", 8));
    EXPECT_TRUE(log.Has("FREE_IMAGE_FORMAT 13: "));
    image::ImageLogError("%s", "100%d");
    EXPECT_TRUE(log.Has("100%d"));
}

TEST(Renderer, EffectsFindFilesInTheirFolder) {
    TextureFiles files(tests::kAssetsFolder);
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
    EXPECT_FALSE(GetIncludeReader()->Open("common\\shader\\none.kfx", text));
    EXPECT_EQ(text, "unchanged");
    EXPECT_TRUE(GetIncludeReader()->Open("common\\shader\\model.kfx", text));
    EXPECT_THAT(text, testing::HasSubstr("technique"));
}

} // namespace
} // namespace kivo::render
