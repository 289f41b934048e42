#include "engine/render/capture/SaveData.h"

#include "engine/device/ISwapChain.h"
#include "engine/game/loader/AsyncLoader.h"
#include "engine/game/record/EventRecorderNull.h"
#include "engine/kvimage/Image.h"
#include "engine/kvimage/ImageLoader.h"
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

// With the loader's real thread.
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
    // What the caller hears in the end.
    int32_t Save(const char *path, image::ImageFileType format, std::shared_ptr<image::Surface> picture) {
        common::AsyncData *task;
        auto capture = CreateSaveCapture(path, {}, format, common::AsyncPriority::High, &task);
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

TEST_F(SaveDataTest, WritesThePictureIntoANewFolder) {
    EXPECT_EQ(Save("pictures/a.png", image::ImageFileType::PNG, MakePicture()), 0);
    EXPECT_TRUE(log.Has("Capture Image pictures/a.png save to format 3 succeeded!"));
    const std::string file = folder.Read("pictures/a.png");
    auto loaded = image::ImageLoader::Instance().Load(file.data(), uint32_t(file.size()));
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->GetWidth(), 4u);
    EXPECT_EQ(loaded->GetHeight(), 2u);
}

TEST_F(SaveDataTest, TellsWhatFailed) {
    folder.Write("file", "");
    EXPECT_EQ(Save("file/a.bmp", image::ImageFileType::BMP, MakePicture()), -1);
    EXPECT_TRUE(log.Has("[ERROR] Capture Image file/a.bmp save to format 1 failed!"));
    EXPECT_EQ(Save("a", image::ImageFileType::Unknown, MakePicture()), -1);
    EXPECT_TRUE(log.Has("[ERROR] Capture Image a: Failed to covert to image format 0!"));
    EXPECT_EQ(Save("b.bmp", image::ImageFileType::BMP, nullptr), -1);

    common::AsyncData *task;
    CreateSaveCapture("c.bmp", {}, image::ImageFileType::BMP, common::AsyncPriority::High, &task).reset();
    EXPECT_EQ(task->GetProgress(), -1) << "no frame was shown any more";
    task->Release();
}

} // namespace
} // namespace kivo::render
