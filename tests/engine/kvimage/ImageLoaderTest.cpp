#include "engine/kvimage/ImageLoader.h"

#include "engine/common/ByteWriter.h"
#include "engine/kvimage/Image.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/kvimage/SurfaceDataBitmap.h"
#include "tests/engine/kvimage/ImageTestSupport.h"

#include <gtest/gtest.h>

namespace kivo::image {
namespace {

std::string Fixture(const std::string &name) { return ReadFile(KIVO_TEST_DATA "/" + name); }

std::shared_ptr<Image> LoadBytes(const std::string &bytes) {
    return ImageLoader::Instance().Load(bytes.data(), uint32_t(bytes.size()));
}

struct Color {
    int red, green, blue;
};

// Returns a pixel of an image in PF_R8G8B8 or PF_A8R8G8B8.
Color At(const SurfaceData &data, uint32_t x, uint32_t y) {
    uint32_t pixels;
    const uint8_t *pixel = data.GetData() + y * data.GetPitch() + x * data.GetPixelFormat().GetBytesPerPixel(pixels);
    return {pixel[2], pixel[1], pixel[0]};
}

void ExpectNear(Color a, Color b, const std::string &what) {
    // JPEG and lossy WebP files are not exact.
    EXPECT_NEAR(a.red, b.red, 12) << what;
    EXPECT_NEAR(a.green, b.green, 12) << what;
    EXPECT_NEAR(a.blue, b.blue, 12) << what;
}

// 32 x 16 pixels: red and green at the top, blue and white at the bottom.
void ExpectQuadrants(const SurfaceData &data, const std::string &what) {
    ASSERT_EQ(data.GetWidth(), 32u) << what;
    ASSERT_EQ(data.GetHeight(), 16u) << what;
    ExpectNear(At(data, 2, 2), {255, 0, 0}, what);
    ExpectNear(At(data, 29, 2), {0, 255, 0}, what);
    ExpectNear(At(data, 2, 13), {0, 0, 255}, what);
    ExpectNear(At(data, 29, 13), {255, 255, 255}, what);
}

class CommonFiles : public testing::TestWithParam<std::pair<const char *, ImageFileType>> {};

TEST_P(CommonFiles, LoadUprightWithTheRightColors) {
    auto [name, type] = GetParam();
    std::shared_ptr<Image> image = LoadBytes(Fixture(name));
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetFileType(), type);
    EXPECT_TRUE(image->IsBottomUp());
    std::shared_ptr<Pyramid> pyramid = image->GetPyramid();
    ASSERT_EQ(pyramid->GetLevelCount(), 1u);
    ASSERT_TRUE(pyramid->IsBottomUp());
    ASSERT_TRUE(pyramid->FlipVertical());
    EXPECT_FALSE(pyramid->IsBottomUp());
    ExpectQuadrants(*pyramid->GetSurface(0)->GetData(), name);
}

TEST_P(CommonFiles, AreSavedUpright) {
    auto [name, type] = GetParam();
    std::shared_ptr<Pyramid> pyramid = LoadBytes(Fixture("quadrants.png"))->GetPyramid();
    ASSERT_TRUE(pyramid->FlipVertical());
    uint32_t size = 0;
    SharedBytes file = pyramid->Save(type, size);
    // FreeImage cannot write true-color GIF files.
    ASSERT_EQ(file != nullptr, type != ImageFileType::GIF);
    if (!file) return;
    std::shared_ptr<Image> image = ImageLoader::Instance().Load(file, size);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetFileType(), type);
    pyramid = image->GetPyramid();
    pyramid->FlipVertical();
    ExpectQuadrants(*pyramid->GetSurface(0)->GetData(), name);
}

INSTANTIATE_TEST_SUITE_P(
    Types, CommonFiles,
    testing::Values(std::pair("quadrants.png", ImageFileType::PNG), std::pair("palette.png", ImageFileType::PNG),
                    std::pair("quadrants.bmp", ImageFileType::BMP), std::pair("quadrants.tga", ImageFileType::TGA),
                    std::pair("quadrants.jpg", ImageFileType::JPG), std::pair("quadrants.gif", ImageFileType::GIF),
                    std::pair("quadrants.webp", ImageFileType::WEBP)));

// The file has one color for each 2 x 2 pixels. The decoder must interpolate the others.
TEST(ImageLoader, InterpolatesTheColorsOfAJpeg) {
    const std::shared_ptr<Pyramid> pyramid = LoadBytes(Fixture("quadrants.png"))->GetPyramid();
    pyramid->Convert(PF_A8R8G8B8);
    SurfaceData &ramp = *pyramid->GetSurface(0)->GetData();
    for (uint32_t y = 0; y < ramp.GetHeight(); ++y)
        for (uint32_t x = 0; x < ramp.GetWidth(); ++x) {
            const uint8_t red = uint8_t(8 * x), pixel[] = {uint8_t(250 - red), 0, red, 255};
            std::ranges::copy(pixel, ramp.GetData() + y * ramp.GetPitch() + 4 * x);
        }
    uint32_t size;
    const SharedBytes file = pyramid->Save(ImageFileType::JPG, size);
    const auto read = ImageLoader::Instance().Load(file, size)->GetPyramid()->GetSurface(0)->GetData();
    for (uint32_t x = 0; x < ramp.GetWidth(); ++x) {
        const Color color = At(*read, x, 5);
        EXPECT_NEAR(color.red, 8 * int(x), 6);
        EXPECT_NEAR(color.blue, 250 - 8 * int(x), 6);
    }
}

TEST(ImageLoader, DetectsFileTypesInAFixedOrder) {
    using namespace std::string_literals;
    std::string tgaHeader(18, '\0');
    tgaHeader[2] = 2;
    tgaHeader[16] = 32;
    std::string bmpLikeTga = tgaHeader;
    bmpLikeTga.replace(0, 2, "BM");
    std::string footer = "TRUEVISION-XFILE.\0"s;
    struct {
        std::string bytes;
        ImageFileType type;
    } const cases[] = {
        {"", ImageFileType::Unknown},
        {"B", ImageFileType::Unknown},
        {"BM", ImageFileType::BMP},
        {tgaHeader, ImageFileType::TGA},
        {bmpLikeTga, ImageFileType::TGA},
        {"anything" + footer, ImageFileType::TGA},
        {"\x89PNG\r\n\x1A\n" + footer, ImageFileType::PNG},
        {"\xFF\xD8..\xFF\xD9", ImageFileType::JPG},
        {"\xFF\xD8..\xFF\xD9, and a video", ImageFileType::JPG},
        {"\xFF\xD8\xFF\xE1\0\4\xFF\xD9, incomplete after a preview"s, ImageFileType::Unknown},
        {"DDS ", ImageFileType::DDS},
        {"PVR\3" + std::string(48, '\0'), ImageFileType::Unknown},
        {"PVR\3" + std::string(49, '\0'), ImageFileType::PVR},
        {"PKM", ImageFileType::PKM},
        {"GIF", ImageFileType::Unknown},
        {"GIF8", ImageFileType::GIF},
        {"\x13\xAB\xA1\x5C", ImageFileType::ASTC},
        {"CompBlks", ImageFileType::CompBlks},
        {"RIFF....WEBP", ImageFileType::WEBP},
    };
    for (const auto &c : cases)
        EXPECT_EQ(ImageLoader::DetectFileType({reinterpret_cast<const uint8_t *>(c.bytes.data()), c.bytes.size()}),
                  c.type)
            << c.bytes;
    EXPECT_STREQ(ImageLoader::GetFileTypeName(ImageFileType::CompBlks), "COMPBLKS");
    EXPECT_THROW(ImageLoader::GetFileTypeName(ImageFileType(13)), std::out_of_range);
}

// 2 x 2 pixels, numbered 1 to 4 in file order, with a comment and a palette of four grays.
std::string Targa(uint8_t type, uint8_t bits, uint8_t directions, const std::string &pixels) {
    common::ByteWriter file;
    for (uint8_t value : {3, 1, int(type), 0, 0, 5, 0, 24, 0, 0, 0, 0, 2, 0, 2, 0, int(bits), int(directions)})
        file.Write<uint8_t>(value);
    file.WriteText("???");
    for (int gray : {0, 10, 20, 30, 40}) file.WriteText(std::string(3, char(gray)));
    file.WriteText(pixels);
    return file.Take();
}

TEST(Targa, ReadsAllTypesAndOrientations) {
    using namespace std::string_literals;
    struct {
        uint8_t type, bits, directions;
        std::string pixels;
        PixelFormat format;
        std::string rows; // bottom row first
    } const cases[] = {
        {3, 8, 0, "\1\2\3\4", PF_A8R8G8B8, "\n\n\n\xFF\x14\x14\x14\xFF\x1E\x1E\x1E\xFF(((\xFF"},
        {3, 16, 8, "a1b2c3d4", PF_A8R8G8B8, "aaa1bbb2ccc3ddd4"},
        {2, 24, 0, "aaabbbcccddd", PF_R8G8B8, "aaabbbcccddd"},
        {2, 24, 0x20, "aaabbbcccddd", PF_R8G8B8, "cccdddaaabbb"},
        {2, 24, 0x10, "aaabbbcccddd", PF_R8G8B8, "bbbaaadddccc"},
        {2, 32, 0, "aaaabbbbccccdddd", PF_A8R8G8B8, "aaaabbbbccccdddd"},
        {2, 16, 1, "a1b2c3d4", PF_A1R5G5B5, "a1b2c3d4"},
        {2, 16, 0, "a1b2c3d4", PF_A1R5G5B5,
         "a\xB1"
         "b\xB2"
         "c\xB3"
         "d\xB4"}, // no bit of alpha: opaque
        // Run-length encoded: one color three times, and then another color.
        {10, 24, 0,
         "\x82"
         "aaa\0"
         "ddd"s,
         PF_R8G8B8, "aaaaaaaaaddd"},
    };
    for (const auto &c : cases) {
        std::string file = Targa(c.type, c.bits, c.directions, c.pixels);
        std::shared_ptr<Image> image = LoadBytes(file);
        ASSERT_TRUE(image) << c.pixels;
        const SurfaceData &data = *image->GetPyramid()->GetSurface(0)->GetData();
        EXPECT_EQ(data.GetPixelFormat(), c.format);
        EXPECT_EQ(Pixels(data), c.rows);
        EXPECT_FALSE(LoadBytes(file.substr(0, file.size() - 1))) << c.pixels;
    }
}

// 8 x 2 pixels with a palette that starts with black and gets brighter. `rows` are in file order, with the bottom row
// first.
std::string GrayBitmap(uint16_t bits, uint8_t step, const std::string &rows) {
    const uint32_t colors = 1u << bits, start = 54 + 4 * colors;
    common::ByteWriter file;
    file.WriteText("BM");
    for (uint32_t value : {start + uint32_t(rows.size()), 0u, start, 40u, 8u, 2u, uint32_t(bits) << 16 | 1, 0u,
                           uint32_t(rows.size()), 0u, 0u, colors, 0u})
        file.Write<uint32_t>(value);
    for (uint32_t i = 0; i < colors; ++i) file.Write<uint32_t>(i * step * 0x010101);
    file.WriteText(rows);
    return file.Take();
}

TEST(ImageLoader, FlipsAndScalesGraysWithFewBits) {
    using namespace std::string_literals;
    std::shared_ptr<Pyramid> bits = LoadBytes(GrayBitmap(1, 255, "\xF0\0\0\0\x0F\0\0\0"s))->GetPyramid();
    EXPECT_EQ(bits->GetPixelFormat(), PF_A1);
    ASSERT_TRUE(bits->FlipVertical());
    EXPECT_EQ(Pixels(*bits->GetSurface(0)->GetData()), "\x0F\xF0");
    ASSERT_TRUE(bits->FlipHorizontal());
    EXPECT_EQ(Pixels(*bits->GetSurface(0)->GetData()), "\xF0\x0F");

    std::shared_ptr<Pyramid> greys = LoadBytes(GrayBitmap(4, 1, "\0\0\0\0\xFF\xFF\xFF\xFF"s))->GetPyramid();
    EXPECT_EQ(greys->GetPixelFormat(), PF_A8R8G8B8);
    EXPECT_TRUE(greys->GenerateMipmaps());
    ASSERT_TRUE(greys->FlipVertical());
    EXPECT_EQ(Pixels(*greys->GetSurface(0)->GetData()).substr(0, 4), "\x0F\x0F\x0F\xFF");
}

TEST(ImageLoader, KeepsTransparencyInGrayscaleImages) {
    using namespace std::string_literals;
    std::shared_ptr<Pyramid> greys = LoadBytes(Fixture("grey_key.png"))->GetPyramid();
    greys->FlipVertical();
    EXPECT_EQ(Pixels(*greys->GetSurface(0)->GetData()).substr(0, 16),
              "\0\0\0\xFF@@@\xFF\x80\x80\x80\0\xFF\xFF\xFF\xFF"s);
}

TEST(ImageLoader, RefusesBrokenAndHugeFiles) {
    LogCatcher log;
    std::string png = Fixture("quadrants.png");
    std::string bmp = Fixture("quadrants.bmp");
    EXPECT_FALSE(LoadBytes(bmp.substr(0, bmp.size() - 100)));
    EXPECT_TRUE(log.Has("BMP file ends too early!"));
    // The file claims that a text of 2 GB follows the pixels.
    size_t end = png.size() - 12;
    EXPECT_FALSE(LoadBytes(png.substr(0, end) + "\x7F\xFF\xFF\xFFtEXt???"));
    EXPECT_TRUE(log.Has("PNG file ends too early!"));
    EXPECT_TRUE(LoadBytes(png + "and more"));
    // A GIF of 44 bytes that claims 65535 x 65535 pixels.
    std::string gif = Fixture("quadrants.gif");
    size_t picture = gif.find(',', 13 + 12);
    ASSERT_NE(picture, gif.npos);
    gif.replace(picture + 5, 4, "\xFF\xFF\xFF\xFF");
    EXPECT_FALSE(LoadBytes(gif));
    EXPECT_TRUE(log.Has("Image of 4294836225 pixels in 136 bytes can't be loaded!"));
    // A progressive JPEG that claims 65535 x 65534.
    std::string jpeg = Fixture("quadrants.jpg");
    const size_t frame = jpeg.find("\xFF\xC0");
    ASSERT_NE(frame, jpeg.npos);
    jpeg[frame + 1] = '\xC2';
    jpeg.replace(frame + 5, 4, "\xFF\xFE\xFF\xFF");
    EXPECT_FALSE(LoadBytes(jpeg));
    EXPECT_TRUE(log.Has("Image of 4294770690 pixels in 662 bytes can't be loaded!"));
    jpeg[frame + 9] = 5; // channels
    EXPECT_FALSE(LoadBytes(jpeg));
    EXPECT_TRUE(log.Has("Image of 0 pixels in 662 bytes can't be loaded!"));
}

// An image of 2 x 1 pixels with 24-bit colors: red, blue.
std::shared_ptr<SurfaceDataBitmap> RedAndBlue(PixelFormat format, std::string pixels) {
    std::shared_ptr<SurfaceDataBitmap> data = SurfaceDataBitmap::Create(2, 1, format, 2);
    std::ranges::copy(pixels, data->GetData());
    return data;
}

TEST(ImageLoader, SavesColorsOfAnyLayout) {
    using namespace std::string_literals;
    struct {
        PixelFormat format;
        std::string pixels;
        int full = 255;
    } const cases[] = {
        {PF_R8G8B8, "\0\0\xFF\xFF\0\0"s},
        {PF_B8G8R8, "\xFF\0\0\0\0\xFF"s},
        {PF_A8B8G8R8, "\xFF\0\0\xFF\0\0\xFF\xFF"s},
        {PF_X8R8G8B8, "\0\0\xFF\0\xFF\0\0\0"s},
        {PF_A4R4G4B4, "\0\xFF\x0F\xF0"s, 240},
        {PF_s_A8R8G8B8, "\0\0\xFF\xFF\xFF\0\0\xFF"s},
        {PF_R5G6B5, "\0\xF8\x1F\0"s},
        {PF_X1R5G5B5, "\0\x7C\x1F\0"s},
    };
    for (const auto &c : cases)
        for (ImageFileType type : {ImageFileType::PNG, ImageFileType::TGA, ImageFileType::JPG, ImageFileType::WEBP}) {
            std::string what = c.format.ToString() + " " + ImageLoader::GetFileTypeName(type);
            uint32_t size;
            SharedBytes file = RedAndBlue(c.format, c.pixels)->Save(type, size);
            ASSERT_TRUE(file) << what;
            // These formats mix the colors of adjacent pixels.
            if (type == ImageFileType::JPG || type == ImageFileType::WEBP) continue;
            std::shared_ptr<SurfaceData> data =
                ImageLoader::Instance().Load(file, size)->GetPyramid()->GetSurface(0)->GetData();
            ExpectNear(At(*data, 0, 0), {c.full, 0, 0}, what);
            ExpectNear(At(*data, 1, 0), {0, 0, c.full}, what);
            if (data->GetPixelFormat() == PF_A8R8G8B8) {
                EXPECT_GE(data->GetData()[3], 240) << what;
            }
        }
    uint32_t size = 7;
    EXPECT_FALSE(RedAndBlue(PF_R8G8B8, "")->Save(ImageFileType::DDS, size));
    EXPECT_EQ(size, 0u);
}

} // namespace
} // namespace kivo::image
