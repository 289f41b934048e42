#include "engine/render/capture/SaveData.h"

#include "engine/device/ISwapChain.h"
#include "engine/game/loader/AsyncLoader.h"
#include "engine/game/record/EventRecorderNull.h"
#include "engine/kvimage/Image.h"
#include "engine/kvimage/ImageLoader.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Surface.h"
#include "engine/loading/AsyncData.h"
#include "engine/utils/xml/XmlDoc.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/TempFolder.h"

#include <gtest/gtest.h>

#include <cstring>
#include <thread>

namespace kivo::render {
namespace {

// Uses the real loader thread.
struct SaveDataTest : testing::Test {
    SaveDataTest() {
        utils::XmlDoc config;
        config.LoadFromMemory("<kivo/>");
        loader.Init(recorder, config);
        common::g_interfaces.asyncLoader = &loader;
    }
    ~SaveDataTest() override {
        loader.Shutdown();
        common::g_interfaces.asyncLoader = nullptr;
    }

    static std::shared_ptr<image::Surface> MakePicture() {
        auto picture = std::make_shared<image::Surface>(4, 2, image::ImageLoader::GetNativePixelFormat(true), 0);
        std::memset(picture->GetData()->GetData(), 0x80, picture->GetData()->GetSize());
        return picture;
    }
    // Returns the result that the callback gets.
    int32_t Save(const char *path, image::ImageFileType format, std::shared_ptr<image::Surface> picture,
                 const ScreenRegion &region = {}) {
        common::AsyncData *task;
        auto capture = CreateSaveCapture(path, region, format, common::AsyncPriority::High, &task);
        EXPECT_EQ(task->GetProgress(), 1);
        capture->OnCaptured(std::move(picture));
        while (task->GetProgress() > 0) std::this_thread::yield();
        const int32_t progress = task->GetProgress();
        task->Release();
        return progress;
    }

    tests::CapturedLog log;
    tests::TempFolder folder;
    game::EventRecorderNull recorder;
    std::atomic<int> frame = 1;
    game::AsyncLoader loader{frame};
};

TEST_F(SaveDataTest, CreatesTheFolder) {
    EXPECT_EQ(Save("pictures/a.png", image::ImageFileType::PNG, MakePicture()), 0);
    EXPECT_TRUE(log.Has("Capture Image pictures/a.png save to format 3 succeeded!"));
    const std::string file = folder.Read("pictures/a.png");
    auto loaded = image::ImageLoader::Instance().Load(file.data(), uint32_t(file.size()));
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->GetWidth(), 4u);
    EXPECT_EQ(loaded->GetHeight(), 2u);
}

TEST_F(SaveDataTest, CropsToExactPixels) {
    auto save = [&](const char *path, uint8_t first, uint32_t width, const ScreenRegion &region) {
        auto row = std::make_shared<image::Surface>(width, 1, image::ImageLoader::GetNativePixelFormat(true), 0);
        for (uint32_t x = 0; x < width; ++x) std::memset(row->GetData()->GetData() + 4 * x, int(first + x), 4);
        EXPECT_EQ(Save(path, image::ImageFileType::BMP, std::move(row), region), 0);
        return folder.Read(path);
    };
    EXPECT_EQ(save("cut.bmp", 0, 23, {7 / 23.f, 0, 7 / 23.f, 1, {7, 1}}), save("whole.bmp", 7, 7, {}));
}

TEST_F(SaveDataTest, ReportsFailures) {
    folder.Write("file", "");
    EXPECT_EQ(Save("file/a.bmp", image::ImageFileType::BMP, MakePicture()), -1);
    EXPECT_TRUE(log.Has("[ERROR] Capture Image file/a.bmp save to format 1 failed!"));
    EXPECT_EQ(Save("a", image::ImageFileType::Unknown, MakePicture()), -1);
    EXPECT_TRUE(log.Has("[ERROR] Capture Image a: Failed to covert to image format 0!"));
    EXPECT_EQ(Save("b.bmp", image::ImageFileType::BMP, nullptr), -1);

    common::AsyncData *task;
    CreateSaveCapture("c.bmp", {}, image::ImageFileType::BMP, common::AsyncPriority::High, &task).reset();
    EXPECT_EQ(task->GetProgress(), -1);
    EXPECT_TRUE(log.Has("[WARNING] Capture Image c.bmp: No frame was shown any more."));
    task->Release();
}

// Keeps the loader busy until the game ends.
struct LongTask final : common::AsyncData {
    LongTask() { autoRelease = true; }
    int32_t GetProgress() override { return 0; }
    void StartLoad() override {}
    void Execute() override {
        while (!cancelled) std::this_thread::yield();
    }
    bool IsFor(const void *) const override { return false; }
    common::SharedString GetName() const override { return ""; }
};

TEST_F(SaveDataTest, SavesAllImagesWhenTheGameEnds) {
    loader.Submit(new LongTask);
    for (const char *path : {"a.bmp", "b.bmp"})
        CreateSaveCapture(path, {}, image::ImageFileType::BMP, common::AsyncPriority::High, nullptr)
            ->OnCaptured(MakePicture());
    loader.Shutdown();
    EXPECT_TRUE(std::filesystem::exists("a.bmp"));
    EXPECT_TRUE(std::filesystem::exists("b.bmp"));
}

// A video is captured faster than the loader can write it.
TEST_F(SaveDataTest, LimitsTheNumberOfWaitingImages) {
    loader.Submit(new LongTask);
    const auto picture = std::make_shared<image::Surface>(4096, 4096, image::PF_A8R8G8B8, 0); // 64 MB
    for (int frame = 0; frame < 20; ++frame)
        CreateSaveCapture("film/" + std::to_string(frame) + ".bmp", {0, 0, 0.01f, 0.01f, {4, 4}},
                          image::ImageFileType::BMP, common::AsyncPriority::High, nullptr)
            ->OnCaptured(picture);
    EXPECT_LE(loader.GetTaskCount(), 5u);
    EXPECT_TRUE(std::filesystem::exists("film/19.bmp"));
}

} // namespace
} // namespace kivo::render
