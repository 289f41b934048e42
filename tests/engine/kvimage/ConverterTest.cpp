#include "engine/common/ByteWriter.h"
#include "engine/kvimage/ConverterRegistry.h"
#include "engine/kvimage/Image.h"
#include "engine/kvimage/ImageLoader.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/kvimage/SurfaceDataBitmap.h"
#include "engine/kvimage/SurfaceDataSharedMemory.h"
#include "tests/engine/kvimage/ImageTestSupport.h"

#include <gtest/gtest.h>

#include <thread>

namespace kivo::image {
namespace {

using namespace std::string_literals;

std::shared_ptr<SurfaceData> Wrap(const std::string &bytes, PixelFormat format, uint32_t width, uint32_t height) {
    return SurfaceDataSharedMemory::Create(Share(bytes), 0, format, width, height, 0);
}

// Converts a row of pixels to another format.
std::string ConvertRow(const std::string &bytes, PixelFormat from, PixelFormat to, uint32_t width) {
    std::shared_ptr<SurfaceData> converted = Wrap(bytes, from, width, 1)->Convert(to);
    return converted ? Pixels(*converted) : "none";
}

TEST(PlainConverters, ConvertPixelsExactly) {
    struct {
        PixelFormat from, to;
        std::string source, target;
    } const cases[] = {
        {PF_R8G8B8, PF_A8R8G8B8, "abcdef",
         "abc\xFF"
         "def\xFF"},
        {PF_A8B8G8R8, PF_B8G8R8, "abc1def2", "abcdef"},
        {PF_X8R8G8B8, PF_A8R8G8B8, "abc1", "abc\xFF"},
        {PF_A8B8G8R8, PF_X8R8G8B8, "abc1", "cba\xFF"},
        {PF_R8G8B8, PF_B8G8R8, "abcdef", "cbafed"},
        {PF_A8R8G8B8, PF_A8B8G8R8,
         "\x10\x20\x30\x40"
         "abcd",
         "\x30\x20\x10\x40"
         "cbad"},
        {PF_R8G8B8A8, PF_A8B8G8R8, "abcdefgh", "dcbahgfe"},
        {PF_R4G4B4A4, PF_A4B4G4R4,
         "\x34\x12"
         "\x78\x56",
         "\x21\x43"
         "\x65\x87"},
        {PF_A4R4G4B4, PF_R4G4B4A4,
         "\x34\x12"
         "\x78\x56",
         "\x41\x23"
         "\x85\x67"},
        {PF_R4G4B4A4, PF_A4R4G4B4,
         "\x41\x23"
         "\x85\x67",
         "\x34\x12"
         "\x78\x56"},
        {PF_A4R4G4B4, PF_A8R8G8B8,
         "\x0F\xF0"
         "\x34\x12",
         "\xF0\0\0\xF0"
         "\x40\x30\x20\x10"s},
        {PF_R5G6B5, PF_R8G8B8,
         "\xFF\xFF"
         "\x1F\x08",
         "\xF8\xFC\xF8"
         "\xF8\0\x08"s},
        {PF_A8, PF_A8R8G8B8, "\x40\x80", "\x40\x40\x40\x40\x80\x80\x80\x80"},
        {PF_R5G5B5A1, PF_A8R8G8B8,
         "\x01\x84"
         "\x3E\0"s,
         "\0\x80\x80\xFF"
         "\xF8\0\0\0"s},
        {PF_L8, PF_A8R8G8B8, "\x40\x80", "\x40\x40\x40\xFF\x80\x80\x80\xFF"},
        {PF_R16, PF_A8B8G8R8, "\xFF\x40", "\x40\x40\x40\xFF"},
        {PF_R16, PF_A8,
         "\xFF\x12"
         "\x00\xFF"s,
         "\x12\xFF"},
        {PF_A16s, PF_A8,
         "\x00\x80"
         "\x00\x00"
         "\xFF\x7F"s,
         "\x00\x80\xFF"s},
        {PF_G16R16, PF_B8G8R8, "1a2b3c4d",
         "ab\xFF"
         "cd\xFF"},
        {PF_G16sR16s, PF_B8G8R8, "\0\x80\0\0\0\x80\0\0"s, "\0\x80\xFF\0\x80\xFF"s},
        {PF_B16G16R16, PF_B8G8R8, "1a2b3c4d5e6f", "abcdef"},
        {PF_A16R16G16B16, PF_A8R8G8B8, "1a2b3c4d5e6f7g8h", "abcdefgh"},
        // Alpha, red, green, blue in memory to alpha, blue, green, red.
        {PF_B16G16R16A16, PF_R8G8B8A8, "1a2r3g4b5a6r7g8b", "abgrabgr"},
        {PF_A1, PF_A8, "\xA7", "\xFF\0\xFF\0\0"s},
        {PF_A1, PF_A8R8G8B8, "\x80", "\xFF\xFF\xFF\xFF\0\0\0\xFF"s},
    };
    for (const auto &c : cases) {
        uint32_t unit;
        uint32_t width = uint32_t(c.target.size()) / c.to.GetBytesPerPixel(unit);
        EXPECT_EQ(ConvertRow(c.source, c.from, c.to, width), c.target) << c.from.ToString() << c.to.ToString();
    }
}

TEST(PlainConverters, ShareDataIfOnlyTheNameChanges) {
    std::shared_ptr<SurfaceData> source = Wrap(std::string(8, 'x'), PF_DXT1, 4, 4);
    std::shared_ptr<SurfaceData> renamed = source->Convert(PF_DXT1_A1);
    EXPECT_EQ(renamed->GetPixelFormat(), PF_DXT1_A1);
    EXPECT_EQ(renamed->GetData(), source->GetData());
    EXPECT_EQ(source->GetPixelFormat(), PF_DXT1);
}

TEST(PlainConverters, KeepTheBytesOfAlphaStoredAsRed) {
    EXPECT_EQ(ConvertRow("abc", PF_A8, PF_R8, 3), "abc");
    std::shared_ptr<SurfaceData> padded = SurfaceDataBitmap::Create(3, 2, PF_A8, 2);
    std::ranges::copy("abc?def"s, padded->GetData());
    EXPECT_EQ(Pixels(*padded->Convert(PF_L8)), "abcdef");
}

TEST(ConverterRegistry, FindsTheShortestChainAndLogsIt) {
    struct {
        PixelFormat from, to;
        std::vector<std::string> lines;
    } const cases[] = {
        {PF_DXT5, PF_R8G8B8, {"Convert From DXT5 To A8R8G8B8", "Convert From A8R8G8B8 To R8G8B8"}},
        {PF_ETC1,
         PF_A8R8G8B8,
         {"Convert From ETC1 To B8G8R8", "Convert From B8G8R8 To R8G8B8", "Convert From R8G8B8 To A8R8G8B8"}},
        {PF_EAC_R11, PF_A8R8G8B8, {"Convert From EAC_R11 To R16", "Convert From R16 To A8R8G8B8"}},
        {PF_A4R4G4B4, PF_A8B8G8R8, {"Convert From A4R4G4B4 To A8R8G8B8", "Convert From A8R8G8B8 To A8B8G8R8"}},
        {PF_DXT1, PF_A8R8G8B8, {}},
    };
    ConverterRegistry &registry = ConverterRegistry::Instance();
    for (const auto &c : cases) {
        LogCatcher log;
        EXPECT_TRUE(registry.GetConverter(c.from, c.to));
        EXPECT_EQ(log.Lines(), c.lines);
    }
    EXPECT_FALSE(registry.GetConverter(PF_R8G8B8, PF_R8G8B8));
    EXPECT_FALSE(registry.GetConverter(PF_A8R8G8B8, PF_DXT1));
    EXPECT_FALSE(registry.GetConverter(PF_DXT2, PF_A8R8G8B8));
}

class Fixtures : public testing::TestWithParam<std::pair<const char *, int>> {};

// The expected images were made by another decoder.
TEST_P(Fixtures, MatchAnotherDecoder) {
    auto load = [](const std::string &name) {
        std::string bytes = ReadFile(KIVO_TEST_DATA "/" + name);
        std::shared_ptr<Pyramid> pyramid =
            ImageLoader::Instance().Load(bytes.data(), uint32_t(bytes.size()))->GetPyramid();
        if (pyramid->IsBottomUp()) pyramid->FlipVertical();
        return pyramid;
    };
    auto [name, tolerance] = GetParam();
    std::shared_ptr<Pyramid> expected = load(name + ".png"s);
    std::shared_ptr<Pyramid> decoded = load(name + ".ktx"s)->CreateConverted(expected->GetPixelFormat());
    ASSERT_TRUE(decoded);
    std::string a = Pixels(*decoded->GetSurface(0)->GetData()), b = Pixels(*expected->GetSurface(0)->GetData());
    ASSERT_EQ(a.size(), b.size());
    int difference = 0;
    for (size_t i = 0; i < a.size(); ++i) difference = std::max(difference, std::abs(uint8_t(a[i]) - uint8_t(b[i])));
    EXPECT_LE(difference, tolerance);
}
// DXT5: the other decoder does not round alpha.
INSTANTIATE_TEST_SUITE_P(Blocks, Fixtures,
                         testing::Values(std::pair("dxt1", 0), std::pair("dxt5", 1), std::pair("etc2_rgba8", 0),
                                         std::pair("etc2_rgb8a1", 0), std::pair("pvrtc4", 0)));

TEST(BlockDecoders, HandleSpecialCasesOfEachFormat) {
    const std::string white = "\xFF\xFF\xFF\xFF", rest(6, '\0');
    const std::string opaqueAlpha = "\xFF\xFF" + rest;
    // If the first end value is larger, there are eight steps. If both are equal, there are six steps, 0, and 255.
    // All pixels have index 6 or 7.
    const std::string index6("\xB6\x6D\xDB\xB6\x6D\xDB"), index7(6, '\xFF');
    struct {
        const char *what;
        PixelFormat format;
        std::string block;
        std::string pixel; // all 16 of them, in PF_A8R8G8B8
    } const cases[] = {
        {"DXT1: the fourth of three colours", PF_DXT1, white + white, "\0\0\0\0"s},
        {"DXT5: the same under an alpha", PF_DXT5, opaqueAlpha + white + white, "\0\0\0\xFF"s},
        {"DXT1: a third", PF_DXT1, "\xFF\xFF\0\0\xAA\xAA\xAA\xAA"s, "\xAA\xAA\xAA\xFF"},
        {"DXT3: four bits of alpha", PF_DXT3, std::string(8, '\x99') + "\xFF\xFF\0\0\0\0\0\0"s, "\xFF\xFF\xFF\x99"},
        {"DXT5: equal ends, 0", PF_DXT5, "dd" + index6 + "\0\0\0\0\0\0\0\0"s, "\0\0\0\0"s},
        {"DXT5: equal ends, 255", PF_DXT5, "dd" + index7 + "\0\0\0\0\0\0\0\0"s, "\0\0\0\xFF"s},
        {"ATC: 16 of 31 is cut off", PF_ATC_RGB, "\x10\x42\0\0\0\0\0\0"s, "\x83\x83\x83\xFF"},
        {"ATC: a quarter below black", PF_ATC_RGB, "\0\x80\xFF\xFF\x55\x55\x55\x55"s, "???\xFF"},
        {"ATC: equal ends have eight steps", PF_ATC_RGBA_INTERPOLATED_ALPHA, "dd" + index6 + "\0\0\0\0\0\0\0\0"s,
         "\0\0\0d"s},
        {"ATC: four bits of alpha", PF_ATC_RGBA_EXPLICIT_ALPHA, std::string(8, '\x99') + "\0\0\0\0\0\0\0\0"s,
         "\0\0\0\x99"s},
        {"3DC: one channel", PF_3DC_X, "\xC8\xC8" + rest, "\xC8\xC8\xC8\xC8"},
        {"3DC: flat", PF_3DC_XY, std::string(16, '\0'), "\xFF\0\0\xFF"s},
        {"3DC: between", PF_3DC_XY, "\x80\x80" + rest + "\x80\x80" + rest, "\xB3\x80\x80\xFF"},
        {"3DC: longer than 1", PF_3DC_XY, "\xFF\xFF" + rest + "\xFF\xFF" + rest, "\0\xFF\xFF\xFF"s},
    };
    for (const auto &c : cases) {
        std::shared_ptr<SurfaceData> data = Wrap(c.block, c.format, 4, 4)->Convert(PF_A8R8G8B8);
        ASSERT_TRUE(data) << c.what;
        std::string expected;
        for (int i = 0; i < 16; ++i) expected += c.pixel;
        EXPECT_EQ(Pixels(*data), expected) << c.what;
    }
}

TEST(BlockDecoders, ScaleElevenBitsToSixteen) {
    const std::string largest = "\xFF\xFF\xFF"; // three bits a pixel
    struct {
        PixelFormat format, target;
        std::string block, pixel;
    } const cases[] = {
        {PF_EAC_R11, PF_R16, "\xFF\xF0" + largest + largest, "\xFF\xFF"},
        {PF_EAC_R11, PF_R16, "\0\0"s + largest + largest, "\x40\x02"},             // a factor of 0: 4 + 14
        {PF_EAC_SIGNED_R11, PF_R16s, "\x80\x00"s + largest + largest, "\xA1\x82"}, // -127 * 8 + 14 = -1002
        {PF_EAC_SIGNED_R11, PF_R16s, "\x80\xF0" + std::string(6, '\0'), "\x01\x80"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(Pixels(*Wrap(c.block, c.format, 4, 4)->Convert(c.target)).substr(0, 2), c.pixel)
            << c.format.ToString();
}

TEST(BlockDecoders, CropTheLastBlocks) {
    // Two blocks, white and then blue.
    std::string blocks = "\xFF\xFF\0\0\0\0\0\0"s + "\x1F\0\0\0\0\0\0\0"s;
    std::shared_ptr<SurfaceData> data = Wrap(blocks, PF_DXT1, 5, 3)->Convert(PF_A8R8G8B8);
    std::string row = std::string(16, '\xFF') + "\xFF\0\0\xFF"s;
    EXPECT_EQ(Pixels(*data), row + row + row);
    data = Wrap(std::string(32, '\0'), PF_ETC1, 6, 6)->Convert(PF_B8G8R8);
    EXPECT_EQ(data->GetPitch(), 20u);
    EXPECT_EQ(data->GetHeight(), 6u);
}

TEST(PVRTC, BlendsWeightsAcrossBlocks) {
    // All blocks interpolate between black and white, so the brightness of a pixel is its weight.
    auto decode = [](uint32_t weights, bool mode, PixelFormat format) {
        common::ByteWriter file;
        for (int i = 0; i < 4; ++i) {
            file.Write<uint32_t>(weights);
            file.Write<uint32_t>(0xFFFF8000 | mode);
        }
        bool small = format == PF_PVRTC_2bpp_RGB;
        std::string pixels = Pixels(*Wrap(file.Take(), format, small ? 16 : 8, 8)->Convert(PF_A8R8G8B8));
        return pixels;
    };
    auto weightAt = [](const std::string &pixels, size_t at) { return uint8_t(pixels[4 * at]) * 8 / 255; };

    std::string pixels = decode(0xE4E4E4E4, false, PF_PVRTC_4bpp_RGB); // 0, 1, 2, 3 from the left
    for (auto [x, weight] : {std::pair(0, 0), {1, 2}, {2, 4}, {3, 8}}) EXPECT_EQ(weightAt(pixels, size_t(x)), weight);
    pixels = decode(0xE4E4E4E4, true, PF_PVRTC_4bpp_RGB);
    for (auto [x, alpha] : {std::pair(0, 255), {1, 255}, {2, 0}, {3, 255}})
        EXPECT_EQ(uint8_t(pixels[4 * size_t(x) + 3]), alpha) << x;

    // One bit a pixel.
    pixels = decode(0x0000000F, false, PF_PVRTC_2bpp_RGB);
    EXPECT_EQ(weightAt(pixels, 3), 8);
    EXPECT_EQ(weightAt(pixels, 4), 0);
    // Every other pixel is stored: here full in even rows and empty in odd ones. The rest is made of its neighbors:
    // all four, those beside it, or those above and below.
    constexpr uint32_t fullRows = 0x00FF00FF;
    struct {
        uint32_t weights;
        int inFullRow, inEmptyRow;
    } const cases[] = {{fullRows & ~1u, 4, 4}, {(fullRows | 1) & ~(1u << 20), 8, 0}, {fullRows | 1 | 1u << 20, 0, 8}};
    for (const auto &c : cases) {
        pixels = decode(c.weights, true, PF_PVRTC_2bpp_RGB);
        EXPECT_NEAR(weightAt(pixels, 3), c.inFullRow, 1) << c.weights;
        EXPECT_NEAR(weightAt(pixels, 16 + 2), c.inEmptyRow, 1) << c.weights;
    }
}

TEST(PVRTC, RefusesUnsupportedSizes) {
    EXPECT_FALSE(Wrap(std::string(4096, 'x'), PF_PVRTC_4bpp_RGB, 24, 16)->Convert(PF_A8R8G8B8));
    std::shared_ptr<SurfaceData> small = Wrap(std::string(32, '\xFF'), PF_PVRTC_4bpp_RGB, 4, 4)->Convert(PF_A8B8G8R8);
    ASSERT_TRUE(small);
    EXPECT_EQ(Pixels(*small), std::string(64, '\xFF'));
}

TEST(ASTC, DecodesColorsFloatsAndErrors) {
    // One color for a whole block: 16 bits a channel, red first.
    std::string block = "\xFC\xFD\xFF\xFF\xFF\xFF\xFF\xFF"
                        "\xFF\xFF"
                        "\0\0"
                        "\x80\x80"
                        "\xFF\xFF"s;
    std::string blocks = block + block + block + block;
    auto decode = [&](const std::string &data, PixelFormat format) {
        return Pixels(*Wrap(data, PF_ASTC_RGBA_4x4, 5, 5)->Convert(format));
    };
    EXPECT_EQ(decode(blocks, PF_A8B8G8R8).substr(96), "\xFF\0\x80\xFF"s);
    EXPECT_EQ(decode(blocks, PF_A8R8G8B8).substr(96), "\x80\0\xFF\xFF"s);
    std::string halfFloats = decode(blocks, PF_A16B16G16R16).substr(192);
    EXPECT_EQ(halfFloats.substr(0, 2), "\0\x3C"s);
    EXPECT_EQ(halfFloats.substr(6, 2), "\0\x3C"s);

    std::string reserved(64, '\0');
    EXPECT_EQ(decode(reserved, PF_A8R8G8B8).substr(0, 4), "\xFF\0\xFF\xFF"s);
    EXPECT_EQ(decode(reserved, PF_A16R16G16B16).substr(0, 8), std::string(8, '\xFF'));
}

TEST(Converters, AreThreadSafe) {
    std::string blocks(16 * 16 * 16, '\x5A');
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            for (PixelFormat format : {PF_ASTC_RGBA_4x4, PF_DXT5, PF_ETC2_RGBA8, PF_PVRTC_4bpp_RGB})
                EXPECT_TRUE(Wrap(blocks, format, 64, 64)->Convert(PF_A8R8G8B8));
        });
    for (std::thread &thread : threads) thread.join();
}

} // namespace
} // namespace kivo::image
