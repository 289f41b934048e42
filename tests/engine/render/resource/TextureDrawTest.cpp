/*
 * Draws textures over the whole screen and compares the resulting pixels, written as one letter
 * per color and one group per row. A fixture connects the device with the loader thread, starts
 * the texture manager and compiles an effect that shows a single texture. Each picture then goes
 * through the manager's frame update and a draw call, whether the texture came from a file, from
 * the loader thread or from direct writes. The manager is shared by all tests, so the fixture
 * empties it at the end.
 */
#include "engine/render/LoaderThread.h"
#include "engine/render/resource/TextureClip.h"
#include "tests/engine/gles2device/DeviceFixture.h"
#include "tests/engine/render/resource/TextureFixture.h"

namespace kivo::render {
namespace {

using common::AsyncData;
using common::AsyncPriority;

// Checks the pixels of textures on OpenGL.
class TextureDrawTest : public device::DeviceFixture {
protected:
    TextureDrawTest() {
        device.SetupThreads(GetLoaderThread());
        mgr.Init();
        // Nearest filters keep each texel's color unmixed, so that every letter can be compared
        // exactly.
        effect_ = CompileFill("texture(picture, uv)", "uniform sampler2D picture;", "texture picture;",
                              "SamplerTexture[3] = picture; SS_MinFilter[3] = FilterNearest; "
                              "SS_MagFilter[3] = FilterNearest; SS_MipFilter[3] = FilterNearest;");
    }
    ~TextureDrawTest() override {
        // The log is read before anything is shut down, so messages from the cleanup do not count.
        for (const auto &line : files.log.Lines()) EXPECT_LT(line.level, common::LogLevel::Warning) << line.text;
        mgr.ReleaseAll();
        files.loader.Shutdown();
        effect_.reset();
    }

    void DrawTexture(ITexture &texture) {
        effect_->SetParamData(effect_->FindParam("picture"), texture.GetDeviceTexture());
        DrawQuad(*effect_);
    }
    std::string ShowTexture(const TexturePtr &texture) {
        return Show([&] {
            // A loaded texture may not have a device texture yet, so the manager gets its update
            // before the texture is drawn.
            mgr.UpdateFrame();
            DrawTexture(*texture);
        });
    }

    TextureFiles files;
    TextureMgr &mgr = TextureMgr::Instance();

private:
    std::shared_ptr<fx::Effect> effect_;
};

TEST_F(TextureDrawTest, AllFileTypesHaveTheSameOrientation) {
    using image::ImageFileType;
    // BMP and TGA files often store the lowest row first, which would turn the picture over if a
    // reader ignored it.
    for (const auto &[name, type] :
         {std::pair("a.png", ImageFileType::PNG), {"a.bmp", ImageFileType::BMP}, {"a.tga", ImageFileType::TGA}}) {
        files.WritePicture(name, "rgbw wwrr", type);
        EXPECT_EQ(ShowTexture(mgr.CreateTexture(name)), "rgbw wwrr") << name;
    }
}

// The texture has stripes that are one texel wide, and is much larger than the screen.
TEST_F(TextureDrawTest, MipmapsPreventFlickering) {
    std::string stripes;
    for (int i = 0; i < 256; ++i) stripes += "rb";
    std::string rows = stripes;
    for (int i = 1; i < 256; ++i) rows += ' ' + stripes;
    files.WritePicture("fine.png", rows);
    const TexturePtr flat = mgr.CreateTexture("fine.png", {.mipLevels = 1}), calm = mgr.CreateTexture("fine.png");
    // The picture is 512 texels wide: halving it down to 1 gives 10 levels.
    EXPECT_EQ(calm->GetSurfaceMipLevels(), 10);
    for (int round = 0; round < 2; ++round) {
        EXPECT_THAT(ShowTexture(flat), testing::ContainsRegex("[rb]"));
        // Smaller levels mix neighboring red and blue stripes, so neither pure color is left. The
        // single level still hits one stripe or the other.
        EXPECT_THAT(ShowTexture(calm), testing::Not(testing::ContainsRegex("[rb]")));
    }
}

TEST_F(TextureDrawTest, TheLoaderThreadCreatesTexturesIfSupported) {
    const struct { bool isConfigured, canDriver; } cases[] = {{true, true}, {true, false}, {false, true}};
    for (int number = 0; const auto [isConfigured, canDriver] : cases) {
        files.loader.SetThreadedGPURes(isConfigured);
        mgr.SetLoaderCreatesTextures(canDriver);
        // Each case has its own file, so no texture of an earlier case can be reused.
        const std::string name = std::to_string(number++) + ".png";
        files.WritePicture(name, "rgbw wwrr");
        AsyncData *task = nullptr;
        TexturePtr texture = mgr.CreateTexture(name.c_str(), {}, AsyncPriority::High, &task);
        task->StartLoad();
        files.loader.WaitTask(task);
        // The loader thread may create the device texture only if both the setting and the driver
        // allow it. Otherwise it is still missing here and has to appear by the time of drawing.
        EXPECT_EQ(bool(texture->GetDeviceTexture()), isConfigured && canDriver) << name;
        EXPECT_EQ(ShowTexture(texture), "rgbw wwrr") << name;
        // The caller holds a reference to the task and gives it back after the last use.
        task->Release();
    }
}

TEST_F(TextureDrawTest, WritesAreVisibleInTheSameFrame) {
    TexturePtr texture = mgr.CreateEmptyTexture("", {.width = 4, .height = 2, .usage = TextureUsage::Plain});
    auto fill = [&](uint32_t color, const math3d::IntRect &part) {
        LockedPixels pixels;
        ASSERT_TRUE(texture->Lock(pixels, false, 0, 0, &part));
        // The locked data begins at the corner of `part`, not of the texture, and rows are `pitch`
        // bytes apart, which may be more than the width of the part.
        for (int y = 0; y < part.bottom - part.top; ++y)
            for (int x = 0; x < part.right - part.left; ++x)
                std::memcpy(pixels.data + y * pixels.pitch + 4 * x, &color, 4);
        texture->Unlock();
    };
    EXPECT_EQ(Show([&] {
                  fill(0xffffffff, {0, 0, 4, 2});
                  DrawTexture(*texture);
                  // The order of the color bytes depends on the device, so red is converted first;
                  // white is the same in any order. The part covers the two middle texels of the
                  // upper row.
                  fill(device.ConvertColor(0xffff0000), {1, 0, 3, 1});
                  DrawTexture(*texture);
              }),
              "wrrw wwww");
    EXPECT_EQ(ShowTexture(Hold(mgr.GetDefaultTexture(0xff0000ff, TextureKind::Normal))), "bbbb bbbb");
    EXPECT_EQ(ShowTexture(mgr.CreateTexture("")), "wwww wwww");
}

} // namespace
} // namespace kivo::render
