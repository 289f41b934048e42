#include "engine/loading/AsyncData.h"
#include "engine/render/resource/ITextureShader.h"
#include "engine/rm/KVResource.h"
#include "tests/engine/render/resource/TextureFixture.h"
#include "tests/support/device/RecordingDevice.h"
#include "tests/support/device/RecordingResources.h"

namespace kivo::render {
namespace {

using math3d::IntRect;

class TextureShaderTest : public testing::Test {
protected:
    TextureShaderTest() { mgr.Init(); }
    ~TextureShaderTest() override {
        source.reset();
        target.reset();
        mgr.ReleaseAll();
    }

    TexturePtr Make(uint32_t color, int32_t side = 1, image::PixelFormat format = image::PF_A8R8G8B8) {
        TexturePtr texture =
            mgr.CreateEmptyTexture("", {.format = format, .width = side, .height = side, .usage = TextureUsage::Plain});
        LockedPixels pixels;
        EXPECT_TRUE(texture->Lock(pixels, false));
        for (int32_t y = 0; y < side; ++y)
            for (int32_t x = 0; x < side; ++x) std::memcpy(pixels.data + y * pixels.pitch + 4 * x, &color, 4);
        texture->Unlock();
        return texture;
    }
    static uint32_t Read(const TexturePtr &texture, int32_t x = 0, int32_t y = 0) {
        LockedPixels pixels;
        EXPECT_TRUE(texture->Lock(pixels, true));
        uint32_t pixel;
        std::memcpy(&pixel, pixels.data + y * pixels.pitch + 4 * x, 4);
        texture->Unlock();
        return pixel;
    }

    tests::RecordingDevice device;
    TextureFiles files;
    TextureMgr &mgr = TextureMgr::Instance();
    std::unique_ptr<ITextureShader> shader = CreateTextureShader();
    TexturePtr source, target;
};

TEST_F(TextureShaderTest, StagesCalculateColors) {
    constexpr uint32_t below = 0x40646464; // background color: 100, 100, 100
    const struct {
        uint32_t stage, source, result;
    } cases[] = {
        {TSOP_NONE, 0x80ff0000, below},
        {TSOP_COPY, 0x80ff0102, 0x80ff0102},
        {TSOP_COPY_RGB, 0x80ff0102, 0x40ff0102},
        {TSOP_LERP_TEX, 0x80ff0000, 0x40b13131}, // halfway
        {TSOP_LERP_TEX, 0x00ff0000, below},
        {TSOP_TEXTURE + TSBLEND_RGB_ADD, 0x00ff0a00, 0x40ff6e64},
        {TSOP_TEXTURE + TSBLEND_RGB_MUL, 0xff800000, 0x40320000},
        {TSOP_TEXTURE + TSBLEND_A_MUL, 0x80000000, 0x20646464},
        {TSOP_TEXTURE + TSBLEND_A_MAX, 0x80000000, 0x80646464},
        {TSOP_MUL_COLOR + TSBLEND_RGB_COPY, 0xffc8c8c8, 0x40c86400},  // multiplied by 1, 0.5, 0
        {TSOP_CHANGE_HSL + TSBLEND_RGB_COPY, 0xffff0000, 0x4000ff00}, // hue rotated by 120 degrees
        {TSOP_MUL_MATRIX + TSBLEND_RGB_COPY, 0xff0a14ff, 0x40140a00 + 0x7f},
    };
    for (const auto &[stage, from, result] : cases) {
        source = Make(from);
        target = Make(below);
        shader->SetTarget(target.get());
        ASSERT_TRUE(shader->AddStage(stage, {}));
        const uint32_t operation = stage < 16 ? 0 : stage & 0xF0;
        if (stage != TSOP_NONE) shader->SetTextureParam(0, 0, source.get());
        if (operation == TSOP_MUL_COLOR) shader->SetColorParam(0, 1, {1, 0.5f, 0, 1});
        if (operation == TSOP_CHANGE_HSL) shader->SetHSLParam(0, 1, {1 / 3.0f, 1, 1});
        // Swaps red and green. Blue becomes half of white.
        if (operation == TSOP_MUL_MATRIX)
            shader->SetMatrixParam(0, 1, {0, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0.5f, 1});
        EXPECT_TRUE(shader->Execute());
        EXPECT_EQ(Read(target), result) << std::hex << stage << ' ' << Read(target);
        shader->ClearStages();
    }
    for (const auto &line : files.log.Lines()) EXPECT_LT(line.level, common::LogLevel::Warning) << line.text;
}

TEST_F(TextureShaderTest, StagesDrawIntoTheirRegion) {
    target = Make(0, 8, image::PF_A8B8G8R8);
    files.WritePicture("a.png", "rg bw"); // 24 bits per pixel
    source = mgr.CreateTexture("a.png");
    shader->SetTarget(target.get());
    for (const IntRect outside : {IntRect{0, 0, 9, 8}, {0, 0, 8, 9}, {-1, 0, 1, 1}, {5, 0, 4, 1}})
        EXPECT_FALSE(shader->AddStage(TSOP_COPY, outside));
    EXPECT_FALSE(shader->AddStage(8, {}));
    EXPECT_FALSE(shader->AddStage(0x60, {}));

    ASSERT_TRUE(shader->AddStage(TSOP_COPY, {3, 4, 3, 4})); // the region has the size of the image
    ASSERT_TRUE(shader->AddStage(TSOP_COPY, {7, 7, 7, 7})); // here the image is too large
    ASSERT_TRUE(shader->AddStage(TSOP_ADD_COLOR, {0, 0, 1, 1}));
    ASSERT_TRUE(shader->AddStage(TSOP_CUSTOM, {0, 0, 8, 8}));
    shader->SetTextureParam(0, 0, source.get());
    shader->SetTextureParam(1, 0, source.get());
    shader->SetColorParamU32(2, 0, 0x80ff8000);
    EXPECT_TRUE(shader->Execute());
    EXPECT_EQ(Read(target, 3, 4), 0xff0000ffu) << "red, in the target's own order";
    EXPECT_EQ(Read(target, 4, 5), 0xffffffffu);
    EXPECT_EQ(Read(target, 5, 5), 0u);
    EXPECT_EQ(Read(target, 7, 7), 0u);
    EXPECT_EQ(Read(target), 0x000080ffu);
    EXPECT_TRUE(files.log.Has("TextureShader: Texture [a.png] size (2*2) not match (1*1)"));

    shader->SetFloatParam(0, 1, 0);
    shader->SetColorParam(0, 0, {});
    shader->SetTextureParam(4, 0, nullptr);
    shader->SetTextureParam(0, 2, nullptr);
    for (const char *line : {"stage 0 param 1 require a Float", "stage 0 param 0 require a Color",
                             "stage index 4 error", "stage 0 param 2 require a Texture"})
        EXPECT_TRUE(files.log.Has(line)) << line;
    shader->SetTarget(nullptr);
    EXPECT_FALSE(shader->Execute());
    EXPECT_TRUE(files.log.Has("Target texture is NULL"));
}

TEST_F(TextureShaderTest, RegionsMayExceedBothImages) {
    source = Make(0xff123456, 2);
    target = Make(0, 2);
    ASSERT_TRUE(shader->AddStage(TSOP_COPY, {0, 0, 512, 512})); // allowed, because the target is not known yet
    shader->SetTextureParam(0, 0, source.get());
    shader->SetTarget(target.get());
    EXPECT_TRUE(shader->Execute());
    EXPECT_EQ(Read(target, 1, 1), 0xff123456u);
}

TEST_F(TextureShaderTest, UpdatesMipmapsOnce) {
    files.WritePicture("a.png", "rr rr");
    const TexturePtr textures[] = {mgr.CreateTexture("a.png"), Make(0, 2)};
    for (const TexturePtr &texture : textures) {
        auto &impl = static_cast<tests::RecordingTexture &>(texture->GetDeviceTexture()->GetImpl());
        impl.writes.clear();
        shader->SetTarget(texture.get());
        shader->AddStage(TSOP_COLOR, {0, 0, 2, 2});
        EXPECT_TRUE(shader->Execute());
        EXPECT_THAT(impl.writes, testing::ElementsAre("2D level 0 at 0,0: 2x2", "2D level 1 at 0,0: 1x1"));
        shader->ClearStages();
    }
}

TEST_F(TextureShaderTest, CanRunOnTheLoaderThread) {
    for (bool threaded : {false, true}) {
        files.loader.SetThreadedGPURes(threaded);
        source = Make(0xff123456);
        target = Make(0);
        shader->SetTarget(target.get());
        shader->AddStage(TSOP_COPY, {});
        shader->SetTextureParam(0, 0, source.get());
        common::AsyncData *task = nullptr;
        EXPECT_TRUE(shader->Execute(common::AsyncPriority::High, &task));
        ASSERT_TRUE(task);
        EXPECT_FALSE(shader->Execute()) << "it is empty again";
        const auto &impl = static_cast<tests::RecordingTexture &>(target->GetDeviceTexture()->GetImpl());
        const size_t writes = impl.writes.size();
        task->StartLoad();
        files.loader.WaitTask(task);
        EXPECT_EQ(task->GetProgress(), 0);
        task->Release();
        EXPECT_EQ(impl.writes.size(), writes) << "it could be ahead of the thread that draws";
        mgr.UpdateFrame();
        EXPECT_EQ(impl.writes.size(), writes + 1);
        EXPECT_EQ(Read(target), 0xff123456u);
    }
}

TEST_F(TextureShaderTest, LaterDrawsReplaceThoseOfTheLoader) {
    target = Make(0);
    const auto copy = [&](uint32_t color, common::AsyncPriority priority, common::AsyncData **task) {
        source = Make(color);
        shader->SetTarget(target.get());
        shader->AddStage(TSOP_COPY, {});
        shader->SetTextureParam(0, 0, source.get());
        EXPECT_TRUE(shader->Execute(priority, task));
    };
    common::AsyncData *task = nullptr;
    copy(0xff111111, common::AsyncPriority::High, &task);
    ASSERT_TRUE(task);
    task->StartLoad();
    files.loader.WaitTask(task);
    task->Release();
    copy(0xff222222, common::AsyncPriority::None, nullptr);
    mgr.UpdateFrame();
    EXPECT_EQ(static_cast<tests::RecordingTexture &>(target->GetDeviceTexture()->GetImpl()).lastBytes[0], 0x22);
}

TEST_F(TextureShaderTest, AReloadDiscardsDrawsOfTheLoader) {
    files.WritePicture("a.png", "ww ww");
    target = mgr.CreateTexture("a.png");
    shader->SetTarget(target.get());
    shader->AddStage(TSOP_ADD_COLOR, {0, 0, 2, 2});
    common::AsyncData *task = nullptr;
    EXPECT_TRUE(shader->Execute(common::AsyncPriority::High, &task));
    ASSERT_TRUE(task);
    task->StartLoad();
    files.loader.WaitTask(task);
    EXPECT_EQ(task->GetProgress(), 0);
    task->Release();
    files.WritePicture("a.png", "rr rr");
    mgr.ReloadTexture("a.png");
    mgr.UpdateFrame();
    EXPECT_TRUE(static_cast<tests::RecordingTexture &>(target->GetDeviceTexture()->GetImpl()).writes.empty());
}

TEST_F(TextureShaderTest, AReloadDiscardsDraws) {
    struct : game::IFileListener {
        void OnFileOpened(std::string_view name, const game::IFile *) override {
            if (name.ends_with("brush.png")) TextureMgr::Instance().ReloadTexture("a.png");
        }
    } reloader;
    files.WritePicture("a.png", "ww ww");
    files.WritePicture("brush.png", "bb bb");
    target = mgr.CreateTexture("a.png");
    source = mgr.CreateTexture("brush.png");
    files.WritePicture("a.png", "rr rr");
    shader->SetTarget(target.get());
    shader->AddStage(TSOP_COPY, {});
    shader->SetTextureParam(0, 0, source.get());
    common::g_interfaces.resFileSystem->AddFileListener(&reloader);
    shader->Execute(); // reads the brush after the target
    common::g_interfaces.resFileSystem->RemoveFileListener(&reloader);
    EXPECT_EQ(Read(target) & 0xffffff, 0xff0000u);
}

} // namespace
} // namespace kivo::render
