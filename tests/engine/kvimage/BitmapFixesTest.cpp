#include "engine/common/ByteWriter.h"
#include "engine/framework/ByteHash.h"
#include "engine/kvimage/Image.h"
#include "engine/kvimage/ImageLoader.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "tests/engine/kvimage/ImageTestSupport.h"

#include <gtest/gtest.h>

namespace kivo::image {
namespace {

using namespace std::literals;

std::string Load(const std::string &file) {
    auto image = ImageLoader::Instance().Load(reinterpret_cast<const uint8_t *>(file.data()), uint32_t(file.size()));
    auto pyramid = image ? image->GetPyramid() : nullptr;
    if (!pyramid) return "refused";
    auto converted = pyramid->CreateConverted(PF_A8R8G8B8); // null if the image already has this format
    return Pixels(*(converted ? converted : pyramid)->GetSurface(0, 0)->GetData());
}

std::string Data(const char *name) { return ReadFile(KIVO_TEST_DATA "/"s + name); }

// An invalid preview: its offset and size add up to 16 in 32 bits.
const std::string kFalseExif = "Exif\0\0II*\0\x08\0\0\0\0\0\x0e\0\0\0\x02\0\x01\x02\x04\0\x01\0\0\0\0\0\0\x80"
                               "\x02\x02\x04\0\x01\0\0\0\x10\0\0\x80\0\0\0\0\0\0\0\0"s;

TEST(BitmapFixes, IgnoresInvalidExifDataInJpeg) {
    const std::string plain = Data("quadrants.jpg");
    ASSERT_NE(Load(plain), "refused");
    for (const std::string &exif : {kFalseExif, "Exif\0\0II*\0\x08\0\0\0\xFF\xFF"s})
        EXPECT_EQ(Load(std::string(plain).insert(2, "\xFF\xE1\0"s + char(exif.size() + 2) + exif)), Load(plain));
    // If the comment is removed, the fill byte before it and the bytes after it must not form a new segment.
    const std::string hidden = "\xFF\xFF\xFE\0\2\xE1\0"s + char(kFalseExif.size() + 2) + kFalseExif;
    EXPECT_EQ(Load(std::string(plain).insert(2, hidden)), Load(plain));
}

TEST(BitmapFixes, IgnoresWhatFollowsAJpeg) {
    const std::string plain = Data("quadrants.jpg");
    for (const std::string &rest : {"text"s, std::string(3, '\0'), Data("quadrants.jpg"), Data("quadrants.png")})
        EXPECT_EQ(Load(plain + rest), Load(plain));
}

TEST(BitmapFixes, IgnoresInvalidExifDataInWebp) {
    const std::string plain = Data("quadrants.webp");
    auto image = ImageLoader::Instance().Load(reinterpret_cast<const uint8_t *>(plain.data()), uint32_t(plain.size()));
    ASSERT_TRUE(image);
    common::ByteWriter body;
    body.WriteText("WEBPVP8X\x0A\0\0\0\x18\0\0\0"sv); // with alpha and Exif
    for (uint32_t side : {image->GetWidth(), image->GetHeight()}) {
        body.Write<uint16_t>(uint16_t(side - 1));
        body.WriteZeros(1);
    }
    body.WriteText(plain.substr(12) + "EXIF");
    body.Write<uint32_t>(uint32_t(kFalseExif.size()));
    body.WriteText(kFalseExif);
    common::ByteWriter file;
    file.WriteText("RIFF");
    file.Write<uint32_t>(uint32_t(body.Size()));
    EXPECT_EQ(Load(file.Bytes() + body.Bytes()), Load(plain));
}

TEST(BitmapFixes, IgnoresWhatFollowsThePixelsOfAPng) {
    const std::string plain = Data("quadrants.png"), end = plain.substr(plain.size() - 12),
                      pixels(plain, 0, plain.size() - 12);
    ASSERT_NE(Load(plain), "refused");
    EXPECT_EQ(Load(pixels + "\0\0\0\0IE\rD\xAE\x42\x60\x82"s), Load(plain));
    EXPECT_EQ(Load(pixels + "\0\0\0\0IHDR????"s + end), Load(plain));
    EXPECT_EQ(Load(pixels + "\0\0\0\1IDAT?????"s + end), "refused"); // a false check sum
}

// Optimizers write white icons like this. The image has 2 x 1 pixels: white, which is transparent, and black.
TEST(BitmapFixes, GrayPngOfFewBitsKeepsItsTransparentColor) {
    const auto chunk = [](const std::string &content) { // name and data
        uint32_t sum = ~0u;
        sys::Crc32Update(sum, content.data(), content.size());
        common::ByteWriter writer(common::ByteOrder::Big);
        writer.Write<uint32_t>(uint32_t(content.size() - 4));
        writer.WriteText(content);
        writer.Write<uint32_t>(~sum);
        return writer.Take();
    };
    for (const int bits : {1, 2, 4, 8}) {
        const auto white = char((1 << bits) - 1);
        const std::string row = "\0"s + char(uint8_t(white) << (8 - bits)) + "\0"s;
        common::ByteWriter sum(common::ByteOrder::Big); // Adler-32
        const auto first = uint8_t(row[1]);
        sum.Write<uint16_t>(uint16_t(3 + 2 * first));
        sum.Write<uint16_t>(uint16_t(1 + first));
        const std::string file = "\x89PNG\r\n\x1A\n" + chunk("IHDR\0\0\0\2\0\0\0\1"s + char(bits) + "\0\0\0\0"s) +
                                 chunk("tRNS\0"s + white) + chunk("IDAT\x78\1\1\3\0\xFC\xFF"s + row + sum.Bytes()) +
                                 chunk("IEND");
        EXPECT_EQ(Load(file), "\xFF\xFF\xFF\0\0\0\0\xFF"s) << bits;
    }
}

// An image of 2 x 2 pixels. `tables` contain the masks and the palette.
std::string MakeBmp(uint32_t headerSize, uint16_t bits, uint32_t compression, std::vector<uint32_t> masks,
                    std::vector<uint32_t> palette, std::string_view pixels) {
    common::ByteWriter header, file;
    for (uint32_t field : {headerSize, 2u, 2u, 1u | bits << 16, compression, uint32_t(pixels.size()), 0u, 0u,
                           uint32_t(palette.size()), 0u})
        header.Write<uint32_t>(field);
    for (uint32_t mask : masks) header.Write<uint32_t>(mask);
    if (header.Size() < headerSize) header.WriteZeros(headerSize - header.Size());
    for (uint32_t color : palette) header.Write<uint32_t>(color);
    file.WriteText("BM");
    for (size_t field : {14 + header.Size() + pixels.size(), size_t(0), 14 + header.Size()})
        file.Write<uint32_t>(uint32_t(field));
    return file.Bytes() + header.Bytes() + std::string(pixels);
}

TEST(BitmapFixes, AllKindsOfBmpHaveTheSamePixels) {
    constexpr auto kRedGreenBlueWhite = "\0\0\xFF\0\xFF\0\0\0\xFF\0\0\xFF\xFF\xFF\0\0"sv;
    const std::string wanted = Load(MakeBmp(40, 24, 0, {}, {}, kRedGreenBlueWhite));
    ASSERT_EQ(wanted.size(), 16u);
    const std::vector<uint32_t> palette = {0xFF0000, 0xFF00, 0xFF, 0xFFFFFF};
    const std::pair<const char *, std::string> cases[] = {
        {"header of 52", MakeBmp(52, 24, 0, {}, {}, kRedGreenBlueWhite)},
        {"header of 124", MakeBmp(124, 24, 0, {}, {}, kRedGreenBlueWhite)},
        {"header of 108 with a palette", MakeBmp(108, 8, 0, {}, palette, "\0\1\0\0\2\3\0\0"sv)},
        {"masks in another order",
         MakeBmp(40, 32, 3, {0xFF000000, 0xFF0, 0xFF0000}, {}, "\0\0\0\xFF\xF0\x0F\0\0\0\0\xFF\0\xF0\x0F\xFF\xFF"sv)},
        {"32 bits without alpha", MakeBmp(40, 32, 0, {}, {}, "\0\0\xFF\0\0\xFF\0\0\xFF\0\0\0\xFF\xFF\xFF\0"sv)},
        {"5-5-5", MakeBmp(40, 16, 0, {}, {}, "\0\x7C\xE0\3\x1F\0\xFF\x7F"sv)},
        {"5-5-5 by masks", MakeBmp(40, 16, 3, {0x7C00, 0x3E0, 0x1F}, {}, "\0\x7C\xE0\3\x1F\0\xFF\x7F"sv)},
        {"a last end of line", MakeBmp(40, 8, 1, {}, palette, "\1\0\1\1\0\0\1\2\1\3\0\0\0\1"sv)},
    };
    for (const auto &[name, file] : cases) EXPECT_EQ(Load(file), wanted) << name;
    EXPECT_EQ(Load(MakeBmp(56, 16, 3, {0xF800, 0x7E0, 0x1F}, {}, "abcdabcd")).substr(0, 4), "\x08\x4C\x60\xFF");
    constexpr auto kHalfHidden = "abc\0abcdabc\0abcd"sv;
    EXPECT_EQ(Load(MakeBmp(40, 32, 0, {}, {}, kHalfHidden)), kHalfHidden);
}

} // namespace
} // namespace kivo::image
