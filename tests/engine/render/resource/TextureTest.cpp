#include "engine/device/DrawParam.h"
#include "engine/kvdyntex/IDynamicTexture.h"
#include "engine/render/resource/TextureClip.h"
#include "engine/render/resource/TextureGroupMgr.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"
#include "engine/utils/profiling/PerfSystem.h"
#include "tests/engine/render/resource/TextureFixture.h"
#include "tests/support/FakeGame.h"
#include "tests/support/Pictures.h"
#include "tests/support/device/RecordingDevice.h"
#include "tests/support/device/RecordingResources.h"

#include <future>

namespace kivo::render {
namespace {

using common::AsyncData;
using common::AsyncPriority;
using testing::ElementsAre;
using testing::IsEmpty;

class TextureTest : public testing::Test {
protected:
    TextureTest() { mgr.Init(); }
    ~TextureTest() override {
        mgr.ReleaseAll();
        files.loader.Shutdown();
    }

    static tests::RecordingTexture &OnDevice(const TexturePtr &texture) {
        return static_cast<tests::RecordingTexture &>(texture->GetDeviceTexture()->GetImpl());
    }
    static uint32_t ReadPixel(const TexturePtr &texture, int32_t x, int32_t y) {
        LockedPixels pixels;
        if (!texture->Lock(pixels, true)) return 1;
        uint32_t pixel = 0;
        const int32_t size = texture->GetBitsPerPixel() / 8;
        std::memcpy(&pixel, pixels.data + y * pixels.pitch + size * x, size_t(size));
        texture->Unlock();
        return pixel;
    }

    tests::RecordingDevice device;
    TextureFiles files;
    TextureMgr &mgr = TextureMgr::Instance();
};

TEST_F(TextureTest, LoadsAFileOnce) {
    files.WritePicture("ui/a.png", "rgb bbw");
    TexturePtr texture = mgr.CreateTexture("ui/a.png");
    EXPECT_EQ(texture->GetType(), TextureKind::Normal);
    EXPECT_EQ(texture->GetSize(), (TextureSize{3, 2}));
    EXPECT_EQ(texture->GetFormat(), image::PF_R8G8B8);
    EXPECT_EQ(OnDevice(texture).GetWidth(), 3u);
    EXPECT_EQ(ReadPixel(texture, 0, 0), 0xff0000u) << "the top row comes first";
    EXPECT_EQ(ReadPixel(texture, 2, 1), 0xffffffu);
    EXPECT_TRUE(files.log.Has("Try to load texture file ui\\a.png with non-power-2 size (3 X 2)!"));

    const int opened = files.opened;
    for (const char *spelling : {"ui\\a.png", "UI/x/../A.png"}) EXPECT_EQ(mgr.CreateTexture(spelling), texture);
    EXPECT_EQ(files.opened, opened);
    TexturePtr wide = mgr.CreateTexture("ui/a.png", {.width = 30});
    EXPECT_NE(wide, texture);
    EXPECT_EQ(wide->GetSize(), (TextureSize{30, 2}));
    EXPECT_EQ(wide->GetSurfaceSize(), (TextureSize{3, 2}));
    EXPECT_NE(mgr.CreateTexture("ui/a.png", {.format = image::PF_A8}), texture);

    EXPECT_EQ(mgr.GetTextureNames().at(0), "ui\\a.png");
    texture.reset();
    mgr.ReleaseUnused();
    EXPECT_EQ(mgr.GetTextureNames().size(), 1u) << "only the wide one is held";
}

TEST_F(TextureTest, ReplacesMissingAndBrokenFiles) {
    EXPECT_EQ(mgr.CreateTexture("")->GetType(), TextureKind::Null);
    EXPECT_EQ(OnDevice(mgr.CreateTexture(nullptr)).GetWidth(), 64u);
    files.folder.Write("broken.png", "\x89PNG\r\n\x1A\n");
    for (const char *name : {"missing.png", "broken.png", "noextension", "..\\outside.png", "missing.spr"}) {
        TexturePtr texture = mgr.CreateTexture(name);
        EXPECT_EQ(texture->GetType(), TextureKind::Lost) << name;
        EXPECT_EQ(OnDevice(texture).GetWidth(), TextureMgr::kCheckerSize);
        LockedPixels pixels;
        EXPECT_FALSE(texture->CanLock() || texture->Lock(pixels, false)) << "all lost textures show the same pixels";
    }
    EXPECT_TRUE(files.log.Has("Failed to load image broken.png"));
    EXPECT_TRUE(files.log.Has("is not in resource root path"));
    EXPECT_TRUE(files.log.Has("Texture file noextension is not found!"));

    // Existing textures also show the file as soon as it exists and has been read again.
    TexturePtr held = mgr.CreateTexture("late.png");
    TexturePtr second = mgr.CreateTexture("late.png");
    files.WritePicture("late.png", "rg bw");
    TexturePtr found = mgr.CreateTexture("late.png");
    EXPECT_EQ(found->GetType(), TextureKind::Normal);
    mgr.ReloadTexture("late.png");
    for (const TexturePtr *texture : {&held, &second}) {
        EXPECT_EQ((*texture)->GetType(), TextureKind::Normal);
        EXPECT_EQ((*texture)->GetSize(), (TextureSize{2, 2}));
    }
    files.WritePicture("late.png", "wwww");
    mgr.ReloadTexture("late.png");
    EXPECT_EQ(found->GetSize(), (TextureSize{4, 1}));
    files.folder.Write("late.png", "half a fi");
    mgr.ReloadTexture("late.png");
    EXPECT_EQ(found->GetSize(), (TextureSize{4, 1})) << "the old picture stays";
}

TEST_F(TextureTest, TheLoaderThreadLoadsRequestedFiles) {
    for (bool threaded : {true, false}) {
        files.loader.SetThreadedGPURes(threaded);
        const std::string name = threaded ? "a.png" : "b.png";
        files.WritePicture(name, "rg bw");
        AsyncData *task = nullptr;
        TexturePtr texture = mgr.CreateTexture(name.c_str(), {}, AsyncPriority::High, &task);
        ASSERT_TRUE(task);
        EXPECT_EQ(texture->GetSize(), TextureSize());
        EXPECT_GT(task->GetProgress(), 0);
        task->StartLoad();
        files.loader.WaitTask(task);
        EXPECT_EQ(task->GetProgress(), 0);
        EXPECT_EQ(texture->GetSize(), (TextureSize{2, 2}));
        EXPECT_EQ(texture->GetSurfaceMipLevels(), 2);
        EXPECT_EQ(texture->HasDeviceTexture(), threaded);
        mgr.UpdateFrame();
        EXPECT_TRUE(texture->HasDeviceTexture());
        task->Release();
        EXPECT_EQ(mgr.CreateTexture(name.c_str(), {}, AsyncPriority::High, &task), texture);
        EXPECT_FALSE(task) << "nothing is left to load";
    }
    AsyncData *task = nullptr;
    TexturePtr lost = mgr.CreateTexture("missing.png", {}, AsyncPriority::Low, &task);
    task->StartLoad();
    files.loader.WaitTask(task);
    EXPECT_LT(task->GetProgress(), 0);
    EXPECT_EQ(lost->GetType(), TextureKind::Lost);
    task->Release();
}

TEST_F(TextureTest, ATaskEndsAfterItsTextureIsCreated) {
    constexpr int kCount = 12;
    files.loader.SetThreadedGPURes(false);
    std::vector<TexturePtr> textures;
    std::vector<AsyncData *> tasks(kCount);
    for (AsyncData *&task : tasks) {
        const std::string name = "slow" + std::to_string(textures.size()) + ".png";
        files.WritePicture(name, "rg bw");
        textures.push_back(mgr.CreateTexture(name.c_str(), {}, AsyncPriority::High, &task));
        task->StartLoad();
    }
    while (textures.back()->GetSize() == TextureSize()) std::this_thread::yield();
    files.loader.WaitIdle(-1);
    for (AsyncData *task : tasks) EXPECT_GT(task->GetProgress(), 0);
    // A texture that is being drawn must be created immediately.
    mgr.SetDrawing(true);
    EXPECT_TRUE(textures.back()->HasDeviceTexture());
    mgr.SetDrawing(false);
    EXPECT_FALSE(textures.front()->HasDeviceTexture());
    for (int frame = 0; tasks.back()->GetProgress() > 0; ++frame, mgr.UpdateFrame()) ASSERT_LT(frame, kCount + 1);
    for (int i = 0; i < kCount; ++i) {
        EXPECT_EQ(tasks[size_t(i)]->GetProgress(), 0);
        EXPECT_TRUE(textures[size_t(i)]->HasDeviceTexture());
        tasks[size_t(i)]->Release();
    }
}

// The time for loading depends on the length of a frame, so that a slow game loads as fast as others.
TEST_F(TextureTest, LoadingTakesUpToAThirdOfAFrame) {
    using std::chrono::milliseconds, std::chrono::steady_clock;
    constexpr int kCount = 20;
    constexpr milliseconds kEach{2};
    const auto countDone = [&](milliseconds rest) {
        const steady_clock::time_point start = steady_clock::now();
        mgr.UpdateFrame();
        int done = 0;
        for (int i = 0; i < kCount; ++i)
            mgr.CreateEmptyTexture("", {.width = 1, .height = 1})->GetTextureBase()->DeferWork([&] {
                std::this_thread::sleep_for(kEach), ++done;
            });
        std::this_thread::sleep_for(rest);
        mgr.UpdateFrame();
        const int inOneFrame = done;
        EXPECT_LE((inOneFrame - 1) * kEach, (steady_clock::now() - start) / 3);
        while (done < kCount) mgr.UpdateFrame();
        return inOneFrame;
    };
    countDone(milliseconds(5));
    int most = 0; // on a busy machine some frames may do less, but not all
    for (int frame = 0; frame < 20 && most < kCount; ++frame) most = countDone(milliseconds(100));
    EXPECT_EQ(most, kCount);
}

TEST_F(TextureTest, FramesAfterALongLoadCreateFewTextures) {
    using std::chrono::milliseconds;
    constexpr int kCount = 4;
    int done = 0;
    mgr.UpdateFrame();
    for (int i = 0; i < kCount; ++i)
        mgr.CreateEmptyTexture("", {.width = 1, .height = 1})->GetTextureBase()->DeferWork([&] {
            std::this_thread::sleep_for(milliseconds(100)), ++done;
        });
    std::this_thread::sleep_for(milliseconds(900));
    mgr.UpdateFrame();
    EXPECT_LE(done, 2);
    while (done < kCount) mgr.UpdateFrame();
}

TEST_F(TextureTest, ModelsGetMipmapsOfTexturesFromTheUi) {
    files.loader.SetThreadedGPURes(false);
    files.WritePicture("a.png", "rrrr rrrr rrrr rrrr");
    const TexturePtr flat = mgr.CreateTexture("a.png", {.mipLevels = 1});
    AsyncData *task = nullptr;
    const TexturePtr full = mgr.CreateTexture("a.png", {}, AsyncPriority::High, &task);
    const uint32_t left = AsyncData::leftWork;
    task->StartLoad();
    while (AsyncData::leftWork == left) std::this_thread::yield();
    EXPECT_EQ(OnDevice(full).GetLevelCount(), 1u);
    mgr.SetDrawing(true);
    EXPECT_EQ(OnDevice(full).GetLevelCount(), 3u);
    mgr.SetDrawing(false);
    task->Release();
}

TEST_F(TextureTest, ThreadsShareALoad) {
    files.WritePicture("a.png", "rg bw");
    for (int round = 0; round < 50; ++round) {
        const int opened = files.opened;
        AsyncData *task = nullptr;
        TexturePtr texture = mgr.CreateTexture("a.png", {}, AsyncPriority::High, &task);
        task->StartLoad();
        auto other = std::async(std::launch::async, [&] { return mgr.CreateTexture("a.png"); });
        TexturePtr here = mgr.CreateTexture("a.png");
        EXPECT_EQ(here->GetSize(), (TextureSize{2, 2}));
        EXPECT_EQ(here, texture);
        EXPECT_EQ(other.get(), texture);
        EXPECT_EQ(files.opened, opened + 1);
        task->Release();
        here.reset();
        texture.reset();
        mgr.ReleaseUnused();
        EXPECT_TRUE(mgr.GetTextureNames().empty());
    }
}

TEST_F(TextureTest, EmptyTexturesCanBeWrittenInParts) {
    const TextureRequest request{.width = 8, .height = 4, .usage = TextureUsage::Plain};
    TexturePtr texture = mgr.CreateEmptyTexture("py", request);
    EXPECT_THAT(texture->GetName(), testing::StartsWith("<py_empty_tex_"));
    EXPECT_EQ(texture->GetSurfaceMipLevels(), 4) << "a full chain";
    EXPECT_TRUE(texture->CanLock());
    const math3d::IntRect part{5, 1, 7, 3};
    LockedPixels pixels;
    ASSERT_TRUE(texture->Lock(pixels, false, 0, 0, &part));
    for (int y = 0; y < 2; ++y) std::memset(pixels.data + y * pixels.pitch, 10 + y, 8);
    texture->Unlock();
    EXPECT_THAT(OnDevice(texture).writes, ElementsAre("2D level 0 at 5,1: 2x2"));
    EXPECT_EQ(OnDevice(texture).lastBytes[8], 11);
    EXPECT_EQ(ReadPixel(texture, 6, 2), 0x0b0b0b0bu) << "what was written can be read";
    EXPECT_EQ(ReadPixel(texture, 4, 2), 0u);
    EXPECT_EQ(OnDevice(texture).writes.size(), 1u) << "reading writes nothing";
    texture->GenerateMipmap();
    EXPECT_EQ(OnDevice(texture).writes.back(), "2D level 3 at 0,0: 1x1");

    for (const math3d::IntRect outside : {math3d::IntRect{-1, 0, 1, 1}, {0, 0, 9, 1}, {0, 0, 1, 5}, {2, 2, 2, 3}})
        EXPECT_FALSE(texture->Lock(pixels, false, 0, 0, &outside));
    EXPECT_FALSE(texture->Lock(pixels, false, 4));
    EXPECT_FALSE(texture->Lock(pixels, false, 0, 1));

    TexturePtr target = mgr.CreateEmptyTexture("", {.width = 8, .height = 4, .usage = TextureUsage::RenderTarget});
    EXPECT_TRUE(OnDevice(target).IsRenderable());
    EXPECT_FALSE(target->CanLock() || target->Lock(pixels, true));
    EXPECT_TRUE(files.log.Has("Texture Readback not implemented!"));
    EXPECT_FALSE(mgr.CreateEmptyTexture("", {}));
    EXPECT_TRUE(files.log.Has("Failed to create empty texture (0*0)!"));
    EXPECT_FALSE(mgr.CreateEmptyTexture("", {.width = 8, .height = 4, .kind = TextureKind::Volume}));
}

TEST_F(TextureTest, ImagesAreSharedUntilAWrite) {
    const image::PixelFormat format = device.GetColorFormat(true);
    const auto picture = image::SurfaceDataBitmap::Create(3, 2, format, 0); // not a power of two
    std::memset(picture->GetData(), 7, picture->GetSize());
    TexturePtr texture = mgr.CreateFilledTexture("land", picture);
    EXPECT_THAT(texture->GetName(), testing::StartsWith("<land_empty_tex_"));
    EXPECT_EQ(std::tuple(texture->GetSurfaceSize(), texture->GetSurfaceMipLevels(), texture->GetFormat()),
              std::tuple(TextureSize{3, 2}, 1, format));
    LockedPixels pixels;
    ASSERT_TRUE(texture->Lock(pixels, true));
    EXPECT_EQ(pixels.data, picture->GetData());
    texture->Unlock();
    EXPECT_THAT(OnDevice(texture).writes, IsEmpty()) << "it was made from the picture";
    EXPECT_EQ(files.GetWarnings(), "");

    ASSERT_TRUE(texture->Lock(pixels, false));
    EXPECT_EQ(pixels.data[0], 7);
    pixels.data[0] = 8;
    texture->Unlock();
    EXPECT_EQ(OnDevice(texture).lastBytes[0], 8);
    EXPECT_EQ(picture->GetData()[0], 7);
}

TEST_F(TextureTest, LocksOfOneLevelKeepAllWrites) {
    TexturePtr atlas = mgr.CreateEmptyTexture("", {.width = 4, .height = 4, .usage = TextureUsage::Plain});
    TexturePtr left = TextureClip::Create(Hold(atlas.get()), {0, 0, 0.5f, 0.5f});
    TexturePtr right = TextureClip::Create(Hold(atlas.get()), {0.5f, 0, 1, 0.5f});
    LockedPixels first, second, read;
    ASSERT_TRUE(left->Lock(first, false) && right->Lock(second, false) && atlas->Lock(read, true));
    second.data[0] = 2;
    right->Unlock();
    atlas->Unlock();
    first.data[0] = 1;
    left->Unlock();
    left->Unlock(); // one call too many
    EXPECT_THAT(OnDevice(atlas).writes, ElementsAre("2D level 0 at 0,0: 4x2"));
    EXPECT_EQ(OnDevice(atlas).lastBytes[0], 1);
    EXPECT_EQ(OnDevice(atlas).lastBytes[8], 2);
}

TEST_F(TextureTest, RequestsWithDifferentLevelsShareOneTexture) {
    files.WritePicture("a.png", "rrrr rrrr rrrr rrrr");
    const TexturePtr flat = mgr.CreateTexture("a.png", {.mipLevels = 1});
    const uint32_t size = flat->GetTextureBase()->GetMemorySize();
    const TexturePtr full = mgr.CreateTexture("a.png");
    EXPECT_EQ(flat->GetSurfaceMipLevels(), 1);
    EXPECT_EQ(full->GetSurfaceMipLevels(), 3);
    EXPECT_EQ(flat->GetTextureBase(), full->GetTextureBase());
    EXPECT_EQ(full->GetTextureBase()->GetMemorySize() * 16, size * (16 + 4 + 1));
    EXPECT_EQ(OnDevice(flat).viewed, &OnDevice(full)) << "and stays as sharp as it was";
    EXPECT_EQ(mgr.CreateTexture("a.png", {.mipLevels = 1}), flat);
    LockedPixels pixels;
    EXPECT_FALSE(flat->Lock(pixels, false, 1));

    files.folder.Write("own.dds", tests::PaintPicture(4, 4, true, [](float, float) { return math3d::Vector3(); }));
    const TexturePtr own = mgr.CreateTexture("own.dds", {.mipLevels = 1});
    EXPECT_EQ(own->GetSurfaceMipLevels(), 3) << "a file's own levels are for all";
    EXPECT_FALSE(OnDevice(own).viewed);

    const int opened = files.opened;
    EXPECT_EQ(mgr.CreateTexture("a.png"), full);
    EXPECT_EQ(mgr.CreateTexture("own.dds")->GetTextureBase(), own->GetTextureBase());
    EXPECT_EQ(files.opened, opened) << "nothing is left to make";
}

TEST_F(TextureTest, SurfacesShowHiddenLevels) {
    files.WritePicture("a.png", "rrrr rrrr rrrr rrrr");
    const TexturePtr flat = mgr.CreateTexture("a.png", {.mipLevels = kHiddenMipLevels});
    const int opened = files.opened;
    EXPECT_EQ(flat->WithAllLevels().GetSurfaceMipLevels(), 3);
    EXPECT_EQ(flat->GetSurfaceMipLevels(), 1);
    EXPECT_EQ(files.opened, opened);
}

TEST_F(TextureTest, WritesAffectAllLevels) {
    files.WritePicture("a.png", "rrrr rrrr rrrr rrrr");
    auto paint = [](const TexturePtr &texture, int color) {
        LockedPixels pixels;
        ASSERT_TRUE(texture->Lock(pixels, false));
        for (int y = 0; y < 4; ++y) std::memset(pixels.data + y * pixels.pitch, color, size_t(pixels.pitch));
        texture->Unlock();
    };
    enum Order { AtOnce, OnLoaderThread, ByMainThreadForLoader };
    for (const Order order : {AtOnce, OnLoaderThread, ByMainThreadForLoader}) {
        files.loader.SetThreadedGPURes(order != ByMainThreadForLoader);
        TexturePtr flat = mgr.CreateTexture("a.png", {.mipLevels = 1});
        paint(flat, 200);
        AsyncData *task = nullptr;
        const auto priority = order == AtOnce ? AsyncPriority::None : AsyncPriority::High;
        TexturePtr full = mgr.CreateTexture("a.png", {}, priority, &task);
        ASSERT_EQ(task != nullptr, order != AtOnce);
        if (task) {
            task->StartLoad();
            files.loader.WaitTask(task);
            EXPECT_EQ(task->GetProgress(), 0);
            task->Release();
            EXPECT_TRUE(full->HasDeviceTexture()) << "what was there shows until then";
            mgr.UpdateFrame();
        }
        EXPECT_THAT(OnDevice(full).writes,
                    ElementsAre("2D level 0 at 0,0: 4x4", "2D level 1 at 0,0: 2x2", "2D level 2 at 0,0: 1x1"))
            << order;
        EXPECT_EQ(OnDevice(full).lastBytes[0], 200);
        paint(flat, 100);
        EXPECT_EQ(OnDevice(full).writes.back(), "2D level 2 at 0,0: 1x1");
        EXPECT_EQ(OnDevice(full).lastBytes[0], 100);
        EXPECT_EQ(ReadPixel(full, 3, 3), 0x646464u);
        mgr.ReloadTexture("a.png");
        EXPECT_EQ(full->GetSurfaceMipLevels(), 3);
        EXPECT_EQ(ReadPixel(flat, 3, 3), 0xff0000u);
        flat.reset();
        full.reset();
        mgr.ReleaseUnused();
    }
}

TEST_F(TextureTest, CreatesMipmapsOnceAfterAWrite) {
    files.WritePicture("a.png", "rrrr rrrr rrrr rrrr");
    const TexturePtr texture = mgr.CreateTexture("a.png");
    const std::vector<std::string> &writes = OnDevice(texture).writes;
    auto paint = [&](int level) {
        LockedPixels pixels;
        ASSERT_TRUE(texture->Lock(pixels, false, level));
        texture->Unlock(level);
    };
    paint(0);
    texture->GenerateMipmap();
    EXPECT_THAT(writes, ElementsAre("2D level 0 at 0,0: 4x4", "2D level 1 at 0,0: 2x2", "2D level 2 at 0,0: 1x1"));
    paint(1);
    EXPECT_EQ(writes.size(), 4u);
    texture->GenerateMipmap();
    texture->GenerateMipmap();
    EXPECT_EQ(writes.size(), 6u) << "which takes back what was painted on a smaller one";
}

// Also run this test with the thread sanitizer.
TEST_F(TextureTest, WritesDuringMipmapCreationAreKept) {
    files.WritePicture("a.png", "rrrr rrrr rrrr rrrr");
    for (int round = 0; round < 30; ++round) {
        TexturePtr flat = mgr.CreateTexture("a.png", {.mipLevels = 1});
        auto painter = std::async(std::launch::async, [&] {
            for (int color = 1; color <= 100; ++color) {
                LockedPixels pixels;
                if (!flat->Lock(pixels, false)) return;
                for (int y = 0; y < 4; ++y) std::memset(pixels.data + y * pixels.pitch, color, size_t(pixels.pitch));
                flat->Unlock();
            }
        });
        TexturePtr full = mgr.CreateTexture("a.png");
        painter.get();
        EXPECT_EQ(OnDevice(full).lastBytes[0], 100);
        full.reset();
        flat.reset();
        mgr.ReleaseUnused();
    }
}

TEST_F(TextureTest, AWriteIsVisibleAfterItsUnlock) {
    TexturePtr texture = mgr.CreateEmptyTexture("", {.width = 2, .height = 1, .usage = TextureUsage::Plain});
    LockedPixels reader, writer;
    ASSERT_TRUE(texture->Lock(reader, true) && texture->Lock(writer, false));
    std::memset(writer.data, 200, 8);
    EXPECT_EQ(reader.data[0], 0) << "another thread may be half-way through it";
    texture->GenerateMipmap();
    EXPECT_THAT(OnDevice(texture).writes, IsEmpty());
    texture->Unlock();
    texture->Unlock();
    EXPECT_THAT(OnDevice(texture).writes, ElementsAre("2D level 0 at 0,0: 2x1", "2D level 1 at 0,0: 1x1"));
    EXPECT_EQ(OnDevice(texture).lastBytes[0], 200);
    EXPECT_EQ(ReadPixel(texture, 1, 0), 0xc8c8c8c8u);
}

TEST_F(TextureTest, AReplacementReportsItsOwnFormat) {
    TexturePtr lost = mgr.CreateTexture("missing.png");
    EXPECT_EQ(lost->GetFormat(), device.GetColorFormat(true));
    EXPECT_EQ(lost->GetBitsPerPixel(), 32);
    EXPECT_FALSE(lost->CanLock());
}

// Mainly for the thread sanitizer.
TEST_F(TextureTest, AnotherThreadMayWriteDuringAReload) {
    device.recording = false;
    files.WritePicture("a.png", "ww ww");
    TexturePtr texture = mgr.CreateTexture("a.png");
    auto other = std::async(std::launch::async, [&] {
        ITexture *environment = mgr.GetEnvironmentTexture();
        for (int i = 0; i < 200; ++i)
            if (LockedPixels pixels; texture->Lock(pixels, false)) texture->Unlock();
        return environment;
    });
    const ITexture *environment = mgr.GetEnvironmentTexture();
    for (int i = 0; i < 50; ++i) mgr.ReloadTexture("a.png");
    EXPECT_EQ(other.get(), environment);
    EXPECT_EQ(ReadPixel(texture, 1, 1), 0xffffffu);
}

TEST_F(TextureTest, AReloadDiscardsAnUnfinishedWrite) {
    files.WritePicture("a.png", "ww ww");
    TexturePtr texture = mgr.CreateTexture("a.png");
    LockedPixels pixels;
    ASSERT_TRUE(texture->Lock(pixels, false));
    files.WritePicture("a.png", "rgbw rgbw rgbw");
    mgr.ReloadTexture("a.png");
    std::memset(pixels.data, 1, size_t(pixels.pitch * pixels.height));
    texture->Unlock();
    EXPECT_THAT(OnDevice(texture).writes, IsEmpty()) << "it was made for the old picture";
    EXPECT_EQ(ReadPixel(texture, 0, 0), 0xff0000u);
}

TEST_F(TextureTest, AWriteDoesNotWaitForAFrame) {
    device.finishesFrames = false;
    TexturePtr texture = mgr.CreateEmptyTexture("", {.width = 2, .height = 2, .usage = TextureUsage::Plain});
    device.BeginRender();
    texture->GetDeviceTexture()->Commit();
    LockedPixels pixels;
    ASSERT_TRUE(texture->Lock(pixels, false));
    texture->Unlock();
    EXPECT_EQ(OnDevice(texture).writes.size(), 1u);
    device.EndRender();
    rm::ResourceManager::Instance().ProcessCommits(device.frame);
}

TEST_F(TextureTest, DefaultTexturesHaveOneColor) {
    ITexture *gray = mgr.GetDefaultTexture(0xff808182, TextureKind::Normal);
    EXPECT_EQ(gray, mgr.GetDefaultTexture(0xff808182, TextureKind::Normal));
    EXPECT_STREQ(gray->GetId(), "default:-8355454");
    EXPECT_EQ(ReadPixel(Hold(gray), 1, 1), 0xff808182u);
    const TexturePtr cube = Hold(mgr.GetDefaultTexture(0xff808182, TextureKind::Cube));
    EXPECT_EQ(OnDevice(cube).writes.back(), "cube level 0 at 0,0,5: 2x2");
    EXPECT_FALSE(mgr.GetDefaultTexture(0, TextureKind::Volume));
    EXPECT_TRUE(files.log.Has("unsupport default tex type: 5"));
}

TEST_F(TextureTest, HitTestIgnoresTransparentPixels) {
    files.WritePicture("a.png", "r--- rr-- rrrr rrrr");
    TexturePtr texture = mgr.CreateTexture("a.png");
    EXPECT_TRUE(texture->HitTest(0.9f, 0.1f)) << "before the mask is built";
    texture->BuildAlphaMask();
    TexturePtr topRight = TextureClip::Create(Hold(texture.get()), {0.5f, 0, 1, 0.5f});
    TexturePtr topLeft = TextureClip::Create(Hold(texture.get()), {0, 0, 0.5f, 0.5f});
    const struct {
        const TexturePtr &texture;
        float u, v;
        bool isOpaque;
    } cases[] = {
        {texture, 0, 0, true},        {texture, 1, 0, false},       {texture, 0.3f, 0.4f, true},
        {texture, 0.3f, 0.2f, false}, {texture, 1, 1, true},        {texture, 5, 0.9f, false},
        {texture, 0, -0.1f, false},   {texture, NAN, 1, false},     {topRight, 0.5f, 0.5f, false},
        {topLeft, 0.9f, 0.9f, true},  {topLeft, 0.9f, 0.1f, false}, {topLeft, 0.5f, 1.5f, false},
    };
    for (const auto &[clicked, u, v, isOpaque] : cases) EXPECT_EQ(clicked->HitTest(u, v), isOpaque) << u << ' ' << v;
}

TEST_F(TextureTest, FindsVariantsOfFiles) {
    mgr.SetTextureSuffix(".tga");
    mgr.SetTextureAppendix("_hd");
    const char *names[] = {"a_hd.tga", "a_hd.png", "a.tga", "a.png"};
    for (const char *name : names) files.folder.Write(name, "x");
    for (const char *name : names) {
        EXPECT_EQ(mgr.ResolveTextureName("a.png"), name);
        std::filesystem::remove(name);
    }
    EXPECT_EQ(mgr.ResolveTextureName("a.png"), "a.png");
    EXPECT_EQ(mgr.ResolveTextureName("a.b\\c"), "a.b\\c");
    mgr.SetTextureSuffix(nullptr);
    mgr.SetTextureAppendix(nullptr);
    files.folder.Write("a", "no picture");
    files.folder.Write("a.png", "x");
    EXPECT_EQ(mgr.ResolveTextureName("a.png"), "a.png");
}

TEST_F(TextureTest, LocksTheFileThatWasLoaded) {
    files.WritePicture("a.png", "r");
    files.WritePicture("a_hd.png", "gg gg");
    const TexturePtr texture = mgr.CreateTexture("a.png");
    mgr.SetTextureAppendix("_hd");
    EXPECT_EQ(ReadPixel(texture, 0, 0), 0xff0000u);
    mgr.SetTextureAppendix(nullptr);
}

TEST_F(TextureTest, CachesTheSizesOfFiles) {
    for (int i = 0; i < 52; ++i) files.WritePicture(std::to_string(i) + ".png", i % 2 ? "rg" : "rgb");
    for (int i = 0; i < 52; ++i)
        EXPECT_EQ(mgr.GetImageFileSize(std::to_string(i) + ".png"), (TextureSize{i % 2 ? 2 : 3, 1}));
    const int opened = files.opened;
    mgr.GetImageFileSize("50.png");
    EXPECT_EQ(files.opened, opened);
    mgr.GetImageFileSize("0.png");
    EXPECT_EQ(files.opened, opened + 1) << "the oldest was forgotten";
    EXPECT_EQ(mgr.GetImageFileSize("none.png"), TextureSize());
    EXPECT_TRUE(files.log.Has("Texture file none.png is not found!"));
}

TEST_F(TextureTest, CreatesLookupTablesFromSlices) {
    files.WritePicture("strip.png", "rg bw rr gg");
    std::string atlas;
    for (int y = 0; y < 8; ++y) atlas += std::string(y ? " " : "") + "rrrrgggg";
    files.WritePicture("atlas.png", atlas);
    files.WritePicture("wrong.png", "rrrr gggg bbbb wwww");
    for (const auto &[name, edge] : {std::pair("strip.png", 2u), std::pair("atlas.png", 4u)}) {
        TexturePtr table = mgr.CreateLUT(name, image::PF_A8B8G8R8);
        ASSERT_TRUE(table) << name;
        EXPECT_EQ(OnDevice(table).GetDepth(), edge);
        EXPECT_EQ(OnDevice(table).GetWidth(), edge);
        EXPECT_EQ(table->GetFormat(), image::PF_A8B8G8R8);
    }
    EXPECT_FALSE(mgr.CreateLUT("wrong.png", {}));
    EXPECT_TRUE(files.log.Has("create 3d lut error, size not matched wrong.png, 4, 4"));
    EXPECT_FALSE(mgr.CreateLUT("none.png", {}));
}

TEST_F(TextureTest, VideosUseDynamicTextures) {
    struct Player final : dyntex::IDataProviderPBO {
        void GetTransform(float[16]) const override {}
        int32_t GetWidth() const override { return 32; }
        int32_t GetHeight() const override { return 16; }
        image::PixelFormat GetPixelFormat() const override { return image::PF_A8R8G8B8; }
        bool HasData() const override { return true; }
        void CopyTo(void *, int32_t) override {}
        int32_t GetDataSize() const override { return 4 * 32 * 16; }
    };
    struct Screen final : dyntex::IDynamicTexture {
        void Update() override { ++updates; }
        bool Bind(const std::shared_ptr<dyntex::IDataProvider> &film) override {
            size_ = Size{film->GetWidth(), film->GetHeight()};
            return true;
        }
        int updates = 0;
    };
    const auto screen = std::make_shared<Screen>();
    device.dynamicTexture = screen;
    TexturePtr film = mgr.CreateDynamicTexture(std::make_shared<Player>());
    ASSERT_TRUE(film);
    EXPECT_EQ(film->GetSize(), (TextureSize{32, 16}));
    EXPECT_EQ(mgr.CreateTexture(film->GetName()), film) << "its name leads to it";
    EXPECT_EQ(mgr.CreateTexture(film->GetName(), {.mipLevels = 1})->GetTextureBase(), film.get());
    mgr.UpdateFrame();
    EXPECT_EQ(screen->updates, 1);
    film.reset();
    mgr.ReleaseUnused();
    EXPECT_EQ(screen.use_count(), 1);
    mgr.UpdateFrame();
    EXPECT_FALSE(mgr.CreateDynamicTexture(nullptr));
}

TEST_F(TextureTest, RestoresTexturesAfterADeviceLoss) {
    files.WritePicture("a.png", "rg bw");
    TexturePtr file = mgr.CreateTexture("a.png");
    TexturePtr target = mgr.CreateEmptyTexture("", {.width = 8, .height = 4, .usage = TextureUsage::RenderTarget});
    mgr.OnDeviceLost();
    EXPECT_TRUE(file->HasDeviceTexture());
    EXPECT_FALSE(target->HasDeviceTexture());
    file->GetTextureBase()->ReleaseDeviceTexture();
    mgr.RestoreDeviceTextures();
    EXPECT_TRUE(file->HasDeviceTexture());
    EXPECT_TRUE(OnDevice(target).IsRenderable());
}

TEST_F(TextureTest, CountsTheTexturesOfEachFrame) {
    tests::FakeGame game;
    kivo::game::SetCurrent(&game);
    common::g_interfaces.perfSystem = &utils::PerfSystem::Instance();
    files.WritePicture("a.png", "rg bw");
    files.WritePicture("b.png", "rgb");
    TexturePtr drawn = mgr.CreateTexture("a.png"), other = mgr.CreateTexture("b.png");
    TexturePtr lost = mgr.CreateTexture("missing.png");
    drawn->SetFrameMark(game.GetFrameCount());
    other->SetFrameMark(game.GetFrameCount() - 1);
    mgr.UpdateFrameVideoMemory();
    auto read = [](const char *name) { return utils::PerfSystem::Instance().GetCounter(name)->GetValue().first; };
    EXPECT_EQ(read("FrameVRam_Texture"), drawn->GetTextureBase()->GetMemorySize());
    EXPECT_EQ(read("Resource_Texture_Count"), 3);
    common::g_interfaces.perfSystem = nullptr;
    kivo::game::SetCurrent(nullptr);
}

TEST_F(TextureTest, ReportsContainAllTextures) {
    files.WritePicture("a.png", "rg bw");
    TexturePtr texture = mgr.CreateTexture("a.png");
    texture->SetId("mine");
    texture->SetFrameMark(7);
    utils::XmlDoc report;
    report.CreateRoot("Report");
    mgr.WriteReport(report);
    EXPECT_THAT(report->GetXmlText(),
                testing::AllOf(testing::HasSubstr("<TextureMgr>"), testing::HasSubstr("name=\"a.png\" id=\"mine\""),
                               testing::HasSubstr("format=\"R8G8B8\""),
                               testing::HasSubstr(" mem_size=\"0.01\" video_mem_size=\"0.00\""),
                               testing::HasSubstr("ref_count=\"1\""), testing::HasSubstr("mark=\"7\"")));
    // Textures that are still in use are logged. They can be released later without a crash.
    mgr.ReleaseAll();
    EXPECT_TRUE(files.log.Has("Texture file: a.png, id: mine, ref count is 1!"));
    EXPECT_FALSE(texture->HasDeviceTexture());
}

} // namespace
} // namespace kivo::render
