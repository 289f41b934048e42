#include "engine/render/font/TextManager.h"
#include "tests/engine/kvimage/ContainerFiles.h"
#include "tests/engine/render/RendererRig.h"

namespace kivo::render {
namespace {

using tests::Picture;

Picture ShowTexture(RendererRig &rig, ITexture &texture) {
    const auto [width, height] = texture.GetSize();
    return rig.Show([&] {
        TextManager::Instance().QueueImage({&texture, 0, 0, 64 / float(width), 64 / float(height)});
        rig.renderer.DrawTexts();
    });
}

TEST(ScreenTextures, CapturesHaveTheRightOrientationInAllTextures) {
    for (const int32_t samples : {0, 4}) {
        SCOPED_TRACE(samples);
        RendererRig rig;
        rig.Stop();
        rig.Start({.width = 64, .height = 64, .multiSample = samples});
        rig.WritePicture("quarters.png", "rrrrgggg rrrrgggg rrrrgggg rrrrgggg bbbbwwww bbbbwwww bbbbwwww bbbbwwww");
        const TexturePtr quarters = rig.renderer.CreateTexture("quarters.png");
        const TexturePtr copies[] = {rig.renderer.CreateTextureByFormat(64, 64, {}, TextureUsage::RenderTarget),
                                     rig.renderer.CreateTextureByFormat(16, 32, {}, TextureUsage::RenderTarget),
                                     rig.renderer.CreateTextureByFormat(32, 16, {}, TextureUsage::Plain),
                                     rig.renderer.CreateTextureByFormat(32, 16, image::PF_R5G6B5, TextureUsage::Plain),
                                     rig.renderer.CreateTextureByFormat(8, 8, image::PF_X8R8G8B8, TextureUsage::Plain)};
        std::vector<common::Held<common::AsyncData>> tasks;
        for (const TexturePtr &copy : copies)
            tasks.emplace_back(rig.renderer.CreateCaptureToTexture(*copy))->StartLoad();
        for (const auto &task : tasks) {
            EXPECT_EQ(task->GetProgress(), 2);
            ShowTexture(rig, *quarters);
            EXPECT_EQ(task->GetProgress(), 0);
        }
        for (const TexturePtr &copy : copies) EXPECT_EQ(ShowTexture(rig, *copy).Letters(2, 2), "rg bw");
        EXPECT_EQ(rig.GetWarnings(), "");
    }
}

TEST(ScreenTextures, CapturesIntoDeferredTexturesWork) {
    RendererRig rig;
    rig.WritePicture("late.png", "rg bw");
    rig.loader.SetThreadedGPURes(false);
    common::AsyncData *load = nullptr;
    const TexturePtr late = rig.renderer.CreateTexture("late.png", {}, common::AsyncPriority::High, &load);
    const common::Held<common::AsyncData> loading(load);
    loading->StartLoad();
    rig.loader.WaitTask(load); // the rest of the load has to be done in a frame
    const common::Held<common::AsyncData> task(rig.renderer.CreateCaptureToTexture(*late));
    task->StartLoad();
    rig.Show();
    EXPECT_EQ(task->GetProgress(), 0);
    EXPECT_EQ(rig.GetWarnings(), "");
}

TEST(ScreenTextures, CapturesIntoUnsupportedTexturesFail) {
    RendererRig rig;
    rig.folder.Write("leaf.dds", image::DDSFile{.data = std::string(8, '\0')}.Bytes());
    const TexturePtr textures[] = {
        rig.renderer.CreateTexture("leaf.dds"),
        rig.renderer.CreateTextureByFormat(8, 8, image::PF_D24S8, TextureUsage::RenderTarget)};
    for (const TexturePtr &texture : textures) {
        const common::Held<common::AsyncData> task(rig.renderer.CreateCaptureToTexture(*texture));
        task->StartLoad();
        rig.Show();
        EXPECT_LT(task->GetProgress(), 0);
        const std::string reason = std::string("Failed to capture the screen to texture ") + texture->GetName();
        EXPECT_THAT(rig.GetWarnings(), testing::HasSubstr(reason));
    }
    EXPECT_FALSE(rig.renderer.CopyBackBufferToTexture(*textures[1]));
}

TEST(ScreenTextures, ShowsCameraImagesFromMemory) {
    RendererRig rig;
    rig.renderer.EnableVideoPrimitive(true);
    const auto show = [&](uint32_t pixel, int32_t side) {
        EXPECT_TRUE(rig.renderer.UpdateTextureFromMemory(std::vector(size_t(side * side), pixel), side, side));
        return rig.Show([&] { rig.renderer.DrawTexts(); }).Letters(1, 1);
    };
    EXPECT_EQ(show(0xff00ff00, 2), "g");
    const size_t count = rig.renderer.GetTextureNames().size();
    EXPECT_EQ(show(0xffff00ff, 2), "m");
    EXPECT_EQ(rig.renderer.GetTextureNames().size(), count) << "the same texture";
    EXPECT_EQ(show(0xffffffff, 3), "w");

    const uint32_t few[3] = {};
    EXPECT_FALSE(rig.renderer.UpdateTextureFromMemory(few, 2, 2));
    EXPECT_FALSE(rig.renderer.UpdateTextureFromMemory(few, 0, 2));
}

} // namespace
} // namespace kivo::render
