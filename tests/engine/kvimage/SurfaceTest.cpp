#include "engine/kvimage/Surface.h"
#include "engine/kvimage/Cube.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/SurfaceArray.h"
#include "engine/kvimage/SurfaceDataBitmap.h"
#include "engine/kvimage/SurfaceDataSharedMemory.h"
#include "engine/kvimage/Volume.h"
#include "tests/engine/kvimage/ImageTestSupport.h"

#include <gtest/gtest.h>

#include <numeric>

namespace kivo::image {
namespace {

std::shared_ptr<Surface> MakeSurface(uint32_t width, uint32_t height, PixelFormat format = PF_A8R8G8B8) {
    auto surface = std::make_shared<Surface>(width, height, format, 2);
    uint8_t *data = surface->GetData()->GetData();
    std::iota(data, data + surface->GetData()->GetSize(), uint8_t(0));
    return surface;
}

std::shared_ptr<SurfaceDataSharedMemory> MakeView(PixelFormat format, uint32_t width, uint32_t height) {
    return SurfaceDataSharedMemory::Create(SharedBytes(new uint8_t[4096]()), 0, format, width, height, 2);
}

TEST(SurfaceData, StoresRowsWithTheirPitch) {
    std::shared_ptr<SurfaceDataBitmap> bitmap = SurfaceDataBitmap::Create(3, 2, PF_R8G8B8, 2);
    EXPECT_EQ(bitmap->GetPitch(), 12u);
    EXPECT_EQ(bitmap->GetSize(), 24u);
    EXPECT_FALSE(SurfaceDataBitmap::Create(4, 4, PF_DXT1, 2));
    EXPECT_FALSE(SurfaceDataBitmap::Create(0x10000, 0x10000, PF_A8R8G8B8, 2));

    std::shared_ptr<SurfaceData> view = MakeView(PF_DXT5, 7, 5);
    EXPECT_EQ(view->GetPitch(), 0u);
    EXPECT_EQ(view->GetSize(), 64u);
}

TEST(SurfaceData, CanBeReinterpreted) {
    std::shared_ptr<SurfaceDataSharedMemory> view = MakeView(PF_A8R8G8B8, 4, 4);
    EXPECT_FALSE(view->SetPixelFormat(PF_R5G6B5));
    EXPECT_FALSE(view->SetPixelFormat(PixelFormat()));
    EXPECT_TRUE(view->SetPixelFormat(PF_X8R8G8B8));
    EXPECT_EQ(view->GetPixelFormat(), PF_X8R8G8B8);

    std::shared_ptr<SurfaceData> bytes = view->Reinterpret(PF_R8);
    EXPECT_EQ(bytes->GetWidth(), 16u);
    EXPECT_EQ(bytes->GetHeight(), 4u);
    EXPECT_EQ(bytes->GetData(), view->GetData());
}

TEST(SurfaceData, FlipsPixelsOfWholeBytes) {
    std::shared_ptr<Surface> surface = MakeSurface(3, 3, PF_L8);
    SurfaceData &data = *surface->GetData();
    ASSERT_TRUE(data.FlipVertical());
    EXPECT_EQ(Pixels(data), std::string("\x8\x9\xA\x4\x5\x6\0\1\2", 9));
    ASSERT_TRUE(data.FlipHorizontal());
    EXPECT_EQ(Pixels(data), std::string("\xA\x9\x8\x6\x5\x4\2\1\0", 9));
    EXPECT_FALSE(MakeSurface(3, 3, PF_A4)->FlipVertical());
    EXPECT_FALSE(MakeView(PF_DXT1, 8, 8)->FlipHorizontal());
}

TEST(SurfaceData, ScalingKeepsFormatAndColors) {
    struct {
        PixelFormat format;
        std::string pixel;
    } const cases[] = {
        {PF_L8, "\x30"},
        {PF_A8, "\x30"},
        {PF_R8G8B8, "\x10\x20\x30"},
        {PF_s_A8R8G8B8, "\x10\x20\x30\x40"},
        {PF_A8B8G8R8, "\x10\x20\x30\x40"},
        {PF_R5G6B5, "\x34\x12"},
        {PF_A1R5G5B5, "\x34\x92"},
        {PF_A4R4G4B4, "\x34\x12"},
        {PF_A8L8, "\x34\xF2"},
        {PF_R16s, "\x34\xF2"},
        {PF_A2R10G10B10, "\x12\x34\x56\x78"},
        {PF_R32f, std::string("\0\0\x80\x3F", 4)},
    };
    for (const auto &c : cases) {
        std::shared_ptr<SurfaceDataBitmap> data = SurfaceDataBitmap::Create(5, 3, c.format, 2);
        for (uint32_t y = 0; y < 3; ++y)
            for (uint32_t x = 0; x < 5; ++x)
                std::ranges::copy(c.pixel, data->GetData() + y * data->GetPitch() + x * c.pixel.size());
        std::shared_ptr<SurfaceData> smaller = data->Resize(2, 1);
        ASSERT_TRUE(smaller) << c.format.ToString();
        EXPECT_EQ(smaller->GetPixelFormat(), c.format);
        EXPECT_EQ(Pixels(*smaller), c.pixel + c.pixel) << c.format.ToString();
        // Scales the result again, because it was created by FreeImage.
        std::shared_ptr<SurfaceData> smallest = smaller->Resize(1, 1);
        ASSERT_TRUE(smallest);
        EXPECT_EQ(smallest->GetPixelFormat(), c.format);
        EXPECT_EQ(Pixels(*smallest), c.pixel) << c.format.ToString();
    }
    for (PixelFormat format : {PF_A4, PF_A1, PF_A16B16G16R16, PF_D24S8})
        EXPECT_FALSE(SurfaceDataBitmap::Create(8, 8, format, 2)->Resize(4, 4)) << format.ToString();
    EXPECT_FALSE(MakeView(PF_DXT1, 8, 8)->Resize(4, 4));
}

TEST(VolumeData, GivesAccessToItsSlices) {
    SharedBytes block(new uint8_t[256]());
    std::shared_ptr<VolumeData> volume = VolumeData::Create(block, 16, PF_L8, 3, 2, 5, 2);
    EXPECT_EQ(volume->GetSize(), 40u);
    EXPECT_EQ(volume->GetSlicePitch(), 8u);
    EXPECT_EQ(volume->GetSlice(4)->GetData(), block.get() + 16 + 32);
    EXPECT_FALSE(volume->GetSlice(5));
    block[16] = 7;
    ASSERT_TRUE(volume->FlipDepth());
    EXPECT_EQ(block[16 + 32], 7);

    std::shared_ptr<VolumeData> solid = VolumeData::Create(block, 0, PF_ASTC_RGBA_4x4x4, 8, 8, 8, 0);
    EXPECT_EQ(solid->GetSize(), 128u);
    EXPECT_EQ(solid->GetSlicePitch(), 0u);
    EXPECT_TRUE(solid->GetSlices().empty());
    EXPECT_TRUE(solid->SetPixelFormat(PF_s_ASTC_RGBA_4x4x4));
    EXPECT_FALSE(solid->SetPixelFormat(PF_ASTC_RGBA_6x6x6));
}

TEST(VolumeData, JoinsOnlyEqualSlices) {
    std::shared_ptr<SurfaceData> small = MakeSurface(3, 2, PF_L8)->GetData(),
                                 large = MakeSurface(3, 4, PF_L8)->GetData();
    EXPECT_FALSE(VolumeData::Join(std::vector{small, large}));
    EXPECT_FALSE(VolumeData::Join({}));
    // Rows without padding get some.
    std::shared_ptr<SurfaceData> tight = SurfaceDataSharedMemory::Create(Share("abcdef"), 0, PF_L8, 3, 2, 0);
    std::shared_ptr<VolumeData> volume = VolumeData::Join(std::vector{small, tight});
    ASSERT_TRUE(volume);
    EXPECT_EQ(volume->GetDepth(), 2u);
    EXPECT_EQ(Pixels(*volume->GetSlice(1)), "abcdef");
}

TEST(Surface, HalvesItsSizeDownToOnePixel) {
    std::shared_ptr<Surface> surface = MakeSurface(6, 3);
    std::shared_ptr<Mipmap> next = surface->CreateNextMip();
    EXPECT_EQ(next->GetWidth(), 3u);
    EXPECT_EQ(next->GetHeight(), 1u);
    ASSERT_TRUE(surface->Downsample());
    ASSERT_TRUE(surface->Downsample());
    EXPECT_EQ(surface->GetWidth(), 1u);
    EXPECT_FALSE(surface->Downsample());
    EXPECT_FALSE(surface->CreateNextMip());

    surface = MakeSurface(5, 4);
    ASSERT_TRUE(surface->ResizeToPowerOfTwo());
    EXPECT_EQ(surface->GetWidth(), 8u);
    EXPECT_FALSE(surface->ResizeToPowerOfTwo());

    Surface empty(4, 4, PF_DXT1, 2);
    EXPECT_EQ(empty.GetWidth(), 0u);
    EXPECT_FALSE(empty.FlipVertical() || empty.Downsample() || empty.Convert(PF_A8R8G8B8));
}

TEST(SurfaceArray, StoresItsLayersInOneBlock) {
    SurfaceArray array(std::vector{MakeSurface(4, 4), MakeSurface(4, 4), MakeSurface(4, 4)});
    EXPECT_EQ(array.GetSurfaceCount(), 3u);
    EXPECT_EQ(array.GetDepth(), 3u);
    EXPECT_TRUE(array.IsPowerOfTwo());
    EXPECT_EQ(array.GetSurface(1)->GetData()->GetData(), array.GetVolume()->GetData() + 64);
    std::shared_ptr<Mipmap> next = array.CreateNextMip();
    EXPECT_EQ(next->GetWidth(), 2u);
    EXPECT_EQ(next->GetSurfaceCount(), 3u);

    LogCatcher log;
    SurfaceArray mixed(std::vector{MakeSurface(4, 4), MakeSurface(4, 2)});
    EXPECT_EQ(mixed.GetSurfaceCount(), 0u);
    EXPECT_TRUE(log.Has("Surface array must be init with sliceable volume data."));
    EXPECT_FALSE(mixed.GetPixelFormat());
    EXPECT_FALSE(mixed.FlipVertical());
}

TEST(Cube, NeedsAllFaces) {
    Cube::Faces faces;
    for (std::shared_ptr<Surface> &face : faces) face = MakeSurface(4, 4);
    std::shared_ptr<Cube> cube = Cube::Create(faces);
    ASSERT_TRUE(cube);
    EXPECT_EQ(cube->GetFace(5), faces[5]);
    EXPECT_FALSE(cube->GetFace(6));
    EXPECT_EQ(cube->CreateNextMip()->GetWidth(), 2u);

    LogCatcher log;
    faces[3] = nullptr;
    EXPECT_FALSE(Cube::Create(faces));
    EXPECT_TRUE(log.Has("Cube must be created with six non-null surface"));
}

TEST(Pyramid, CreatesMissingLevels) {
    std::shared_ptr<Pyramid> pyramid = Pyramid::Create(MakeSurface(256, 64), false);
    EXPECT_EQ(pyramid->GetFullMipCount(), 9u);
    ASSERT_TRUE(pyramid->GenerateMipmaps());
    ASSERT_EQ(pyramid->GetLevelCount(), 9u);
    EXPECT_EQ(pyramid->GetLevel(8)->GetWidth(), 1u);
    EXPECT_TRUE(pyramid->DropLevels(0));
    EXPECT_FALSE(pyramid->DropLevels(9));
    EXPECT_TRUE(pyramid->DropLevels(8));
    EXPECT_EQ(pyramid->GetLevelCount(), 1u);

    std::vector<std::shared_ptr<Mipmap>> many(12, MakeSurface(256, 256));
    pyramid = Pyramid::Create(many, false);
    EXPECT_TRUE(pyramid->GenerateMipmaps());
    EXPECT_EQ(pyramid->GetLevelCount(), 9u);

    pyramid = Pyramid::Create(std::make_shared<Surface>(MakeView(PF_DXT1, 8, 8)), false);
    EXPECT_FALSE(pyramid->GenerateMipmaps());
    EXPECT_EQ(pyramid->GetLevelCount(), 1u);

    EXPECT_EQ(GetMipLevelCount(256, 256, 1), 9u);
    EXPECT_EQ(GetMipLevelCount(1, 1, 6), 3u);
    EXPECT_EQ(GetMipLevelCount(0, 0, 0), 1u);
}

TEST(Pyramid, FlipsAllLevelsOrNone) {
    std::shared_ptr<Pyramid> pyramid = Pyramid::Create(MakeSurface(4, 4), true);
    EXPECT_TRUE(pyramid->FlipVertical());
    EXPECT_FALSE(pyramid->IsBottomUp());

    std::vector<std::shared_ptr<Mipmap>> levels = {MakeSurface(4, 4),
                                                   std::make_shared<Surface>(MakeView(PF_DXT1, 2, 2))};
    pyramid = Pyramid::Create(levels, true);
    EXPECT_FALSE(pyramid->FlipVertical());
    EXPECT_TRUE(pyramid->IsBottomUp());
}

TEST(Pyramid, ConvertsAllLevels) {
    std::shared_ptr<Pyramid> pyramid = Pyramid::Create(MakeSurface(4, 4, PF_R8G8B8), true);
    ASSERT_TRUE(pyramid->GenerateMipmaps());
    std::shared_ptr<Pyramid> converted = pyramid->CreateConverted(PF_A8B8G8R8);
    ASSERT_TRUE(converted);
    EXPECT_EQ(converted->GetLevelCount(), 3u);
    EXPECT_EQ(converted->GetPixelFormat(), PF_A8B8G8R8);
    EXPECT_TRUE(converted->IsBottomUp());
    EXPECT_EQ(pyramid->GetPixelFormat(), PF_R8G8B8);
    EXPECT_FALSE(pyramid->CreateConverted(PF_DXT1));
    EXPECT_TRUE(pyramid->Convert(PF_A8R8G8B8));
    EXPECT_EQ(pyramid->GetLevel(2)->GetPixelFormat(), PF_A8R8G8B8);
    EXPECT_FALSE(pyramid->Convert(PF_DXT1));
}

TEST(ImageLog, TruncatesLongMessagesAndIgnoresFormatsInArguments) {
    ImageLogError("%s", "no one listens");
    LogCatcher log;
    ImageLogError("%s", std::string(2000, 'x').c_str());
    ImageLogWarning("%s", "100%d");
    ASSERT_EQ(log.Lines().size(), 2u);
    EXPECT_EQ(log.Lines()[0], std::string(1023, 'x'));
    EXPECT_EQ(log.Lines()[1], "100%d");
}

} // namespace
} // namespace kivo::image
