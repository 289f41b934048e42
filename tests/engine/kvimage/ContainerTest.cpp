#include "engine/common/ByteWriter.h"
#include "engine/kvimage/Cube.h"
#include "engine/kvimage/ImageCompBlks.h"
#include "engine/kvimage/ImageLoader.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/kvimage/SurfaceDataSharedMemory.h"
#include "engine/kvimage/Volume.h"
#include "tests/engine/kvimage/ContainerFiles.h"
#include "tests/engine/kvimage/ImageTestSupport.h"

#include <gtest/gtest.h>

#include <cstring>

namespace kivo::image {
namespace {

std::shared_ptr<Image> LoadBytes(const std::string &bytes) {
    return ImageLoader::Instance().Load(bytes.data(), uint32_t(bytes.size()));
}

std::string Text(std::span<const uint8_t> bytes) { return {bytes.begin(), bytes.end()}; }
std::string Text(const SurfaceData &data) { return Text({data.GetData(), data.GetSize()}); }

std::string Counting(size_t size) {
    std::string bytes(size, '\0');
    for (size_t i = 0; i < size; ++i) bytes[i] = char(i);
    return bytes;
}

// The file must be valid, but refused if one byte is missing.
void ExpectExactLength(const std::string &file, const std::string &what) {
    EXPECT_TRUE(LoadBytes(file)) << what;
    EXPECT_FALSE(LoadBytes(file.substr(0, file.size() - 1))) << what;
}

TEST(DDS, ReadsAllShapesWithoutCopying) {
    LogCatcher log;
    DDSFile dds;
    dds.width = 8;
    dds.height = 4;
    dds.levels = 3;
    dds.data = Counting(16 + 8 + 8);
    SharedBytes bytes = Share(dds.Bytes());
    std::shared_ptr<Image> image = ImageLoader::Instance().Load(bytes, uint32_t(dds.Bytes().size()));
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetPyramid()->GetPixelFormat(), PF_DXT1);
    EXPECT_EQ(image->GetPyramid(), image->GetPyramid());
    EXPECT_EQ(image->GetPyramid()->GetSurface(1)->GetData()->GetData(), bytes.get() + 128 + 16);
    ExpectExactLength(dds.Bytes(), "2D");

    // A cube is stored face by face, each with all its levels.
    dds.width = dds.height = 8;
    dds.levels = 2;
    dds.caps2 = 0x200 | 0xFC00;
    dds.data = Counting(6 * (32 + 8));
    image = LoadBytes(dds.Bytes());
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetTextureType(), ImageShape::Cube);
    EXPECT_EQ(Text(*image->GetPyramid()->GetSurface(1, 2)->GetData()), dds.data.substr(2 * 40 + 32, 8));
    ExpectExactLength(dds.Bytes(), "cube");
    dds.caps2 = 0x200 | 0x7C00;
    EXPECT_FALSE(LoadBytes(dds.Bytes()));
    EXPECT_TRUE(log.Has("Cube must be created with six non-null surface"));

    dds.caps2 = 0x200000;
    dds.depth = 4;
    dds.data = Counting(4 * 32 + 2 * 8);
    image = LoadBytes(dds.Bytes());
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetTextureType(), ImageShape::Volume);
    EXPECT_EQ(image->GetPyramid()->GetLevel(1)->GetDepth(), 2u);
    EXPECT_EQ(Text(*image->GetPyramid()->GetSurface(1, 1)->GetData()), dds.data.substr(4 * 32 + 8, 8));
    ExpectExactLength(dds.Bytes(), "volume");

    dds.caps2 = dds.depth = 0;
    dds.pixelFlags = 0x44; // flags for a FourCC and for RGB
    dds.fourCC = 0x30315844;
    dds.dxgiFormat = 83;
    dds.elements = 3;
    dds.data = Counting(3 * (64 + 16));
    image = LoadBytes(dds.Bytes());
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetTextureType(), ImageShape::SurfaceArray);
    EXPECT_TRUE(image->IsArray());
    EXPECT_EQ(image->GetPyramid()->GetPixelFormat(), PF_3DC_XY);
    EXPECT_EQ(Text(*image->GetPyramid()->GetSurface(1, 2)->GetData()), dds.data.substr(2 * 80 + 64, 16));
    ExpectExactLength(dds.Bytes(), "array");
    EXPECT_TRUE(log.Has("DDS Array 2, mipmap 1 memory error: start 388, length 387!"));
}

TEST(DDS, DetectsThePixelFormat) {
    constexpr uint32_t rgb = 0x40, alpha = 1, alphaOnly = 2, luminance = 0x20000, fourCC = 4;
    struct {
        uint32_t flags, fourCC, bits, red, green, blue, alpha;
        PixelFormat format;
    } const cases[] = {
        {rgb, 0, 32, 0xFF0000, 0xFF00, 0xFF, 0, PF_A8R8G8B8},
        {rgb | alpha, 0, 32, 0xFF, 0xFF00, 0xFF0000, 0xFF000000, PF_A8B8G8R8},
        {rgb, 0, 16, 0xF800, 0x7E0, 0x1F, 0, PF_R5G6B5},
        {luminance | alpha, 0, 16, 0xFF, 0, 0, 0xFF00, PF_A8L8},
        {luminance | alpha, 0, 16, 0xFF, 0xFF, 0xFF, 0xFF00, PF_A8L8}, // as GIMP writes it
        {rgb | alphaOnly, 0, 8, 0, 0, 0, 0xFF, PF_A8},
        {alphaOnly, 0, 8, 0, 0, 0, 0xFF, {}},
        {rgb, 0, 8, 0xFF00, 0xFF, 0, 0, {}}, // more bits than a pixel has
        {rgb, 0, 0xFFFFFFF8, 0xFF0000, 0xFF00, 0xFF, 0, {}},
        {fourCC, 113, 0, 0, 0, 0, 0, PF_A16fB16fG16fR16f},
        {fourCC, 0x31495441, 0, 0, 0, 0, 0, {}}, // "ATI1"
    };
    for (const auto &c : cases) {
        DDSFile dds;
        dds.width = dds.height = 2;
        dds.pixelFlags = c.flags;
        dds.fourCC = c.fourCC;
        dds.bits = c.bits;
        dds.red = c.red;
        dds.green = c.green;
        dds.blue = c.blue;
        dds.alpha = c.alpha;
        dds.data = Counting(32);
        std::shared_ptr<Image> image = LoadBytes(dds.Bytes());
        ASSERT_EQ(bool(image), bool(c.format)) << c.format.ToString();
        if (image) {
            EXPECT_EQ(image->GetPyramid()->GetPixelFormat(), c.format);
        }
    }
}

TEST(DDS, ShowsPixelsWithUnusedBits) {
    using namespace std::string_literals;
    struct {
        uint32_t bits, red, green, blue;
        std::string file, shown;
    } const cases[] = {
        {16, 0x7C00, 0x3E0, 0x1F, "\x1F\x7C\0\0"s, "\x1F\xFC\0\x80"s},
        {16, 0xF00, 0xF0, 0xF, "\x21\x03\0\0"s, "\x21\xF3\0\xF0"s},
        {32, 0xFF0000, 0xFF00, 0xFF, "\1\2\3\0\4\5\6\0"s, "\1\2\3\xFF\4\5\6\xFF"s},
        {32, 0xFF0000, 0xFF00, 0xFF, "\1\2\3\0\4\5\6\x80"s, "\1\2\3\0\4\5\6\x80"s}, // alpha without a mask
        {16, 0xF800, 0x7E0, 0x1F, "\1\2\3\4"s, "\1\2\3\4"s},
    };
    for (const auto &c : cases) {
        DDSFile dds{.width = 2, .height = 1, .pixelFlags = 0x40, .fourCC = 0};
        dds.bits = c.bits, dds.red = c.red, dds.green = c.green, dds.blue = c.blue;
        dds.data = c.file;
        const std::shared_ptr<Image> image = LoadBytes(dds.Bytes());
        ASSERT_TRUE(image);
        const uint8_t *pixels = image->GetPyramid()->GetSurface(0)->GetData()->GetData();
        EXPECT_EQ(std::string(pixels, pixels + c.shown.size()), c.shown) << c.bits << " bits, green " << c.green;
    }
}

TEST(DDS, RefusesImpossibleSizes) {
    struct {
        uint32_t width, height, depth, levels, caps2, elements;
        const char *line;
    } const cases[] = {
        // 2^33 bytes, which are 0 in 32 bits.
        {131072, 131072, 0, 1, 0, 0, "DDS mipmap 0 memory error: start 128, length 160!"},
        {1, 1, 0, 0xFFFFFFFF, 0, 0, "DDS has no valid size: 1 x 1 x 1, 4294967295 levels!"},
        {1, 1, 0, 0, 0, 0, "DDS has no valid size: 1 x 1 x 1, 0 levels!"},
        {0, 4, 0, 1, 0, 0, "DDS has no valid size: 0 x 4 x 1, 1 levels!"},
        {1, 1, 0xFFFFFFFF, 1, 0x200000, 0, "DDS has no valid size: 1 x 1 x 4294967295, 1 levels!"},
        {4, 4, 4, 1, 0x200 | 0xFC00, 0, "DDS not support cube volume!"},
        {4, 4, 4, 1, 0x200000, 2, "Unknown texture array type 1"},
        // Every element of an array costs more than its bytes in the file.
        {1, 1, 0, 2, 0, 0xFFFFFFFF, "DDS Array has no valid size: 1 x 1 x 4294967295, 2 levels!"},
    };
    for (const auto &c : cases) {
        LogCatcher log;
        DDSFile dds;
        dds.width = c.width;
        dds.height = c.height;
        dds.depth = c.depth;
        dds.levels = c.levels;
        dds.caps2 = c.caps2;
        if (c.elements) {
            dds.fourCC = 0x30315844;
            dds.dxgiFormat = 71;
            dds.elements = c.elements;
        }
        dds.data = Counting(32);
        EXPECT_FALSE(LoadBytes(dds.Bytes())) << c.line;
        EXPECT_TRUE(log.Has(c.line)) << testing::PrintToString(log.Lines());
    }
}

TEST(KTX, ReadsLevelsMetadataAndOrientation) {
    KTXFile ktx;
    ktx.glFormat = 0x1907; // RGB, bytes
    ktx.glType = 0x1401;
    ktx.width = 3;
    ktx.height = 2;
    ktx.extras = KTXFile::Entry("KTXOrientation", "S=r,T=u") + KTXFile::Entry("AlPitch", std::string("\4\0\0\0", 4)) +
                 KTXFile::Entry("AlChann", "ABC.DEF.");
    ktx.levels = {Counting(24), Counting(4)};
    std::shared_ptr<Image> image = LoadBytes(ktx.Bytes());
    ASSERT_TRUE(image);
    EXPECT_TRUE(image->IsBottomUp());
    EXPECT_EQ(image->GetPyramid()->GetPixelFormat(), PF_B8G8R8);
    EXPECT_EQ(image->GetPyramid()->GetSurface(0)->GetData()->GetPitch(), 12u);
    EXPECT_EQ(Pixels(*image->GetPyramid()->GetSurface(1)->GetData()), std::string("\0\1\2", 3));
    ASSERT_TRUE(image->HasAlphaPyramid());
    EXPECT_EQ(Pixels(*image->GetPyramid(true)->GetSurface(0)->GetData()), "ABCDEF");
    ExpectExactLength(ktx.Bytes(), "2D");

    // If there are two alpha images, the ETC1 image is used.
    ktx.extras += KTXFile::Entry("AlChanl", Counting(8));
    EXPECT_EQ(LoadBytes(ktx.Bytes())->GetPyramid(true)->GetPixelFormat(), PF_ETC1);

    // The size in front of a cube's level counts one face, or in older files all six.
    for (uint32_t sizeFactor : {1, 6}) {
        KTXFile cube;
        cube.internalFormat = 0x8D64;
        cube.width = cube.height = 8;
        cube.faces = 6;
        cube.sizeFactor = sizeFactor;
        cube.levels = {Counting(6 * 32), Counting(6 * 8)};
        image = LoadBytes(cube.Bytes());
        ASSERT_TRUE(image);
        EXPECT_EQ(Text(*image->GetPyramid()->GetSurface(1, 5)->GetData()), cube.levels[1].substr(40));
        ExpectExactLength(cube.Bytes(), "cube");
    }
}

TEST(KTX, DoesNotChangeACachedFile) {
    KTXFile ktx;
    ktx.glFormat = 0x1903; // red, bytes
    ktx.glType = 0x1401;
    ktx.width = 4;
    ktx.height = 2;
    ktx.levels = {"abcdefgh"};
    for (bool bottomUp : {false, true}) {
        if (bottomUp) ktx.extras = KTXFile::Entry("KTXOrientation", "T=u");
        const std::string bytes = ktx.Bytes();
        auto file = std::make_shared<const std::string>(bytes);
        std::shared_ptr<Pyramid> pyramid =
            ImageLoader::Instance().Load({file, file->data()}, uint32_t(file->size()))->GetPyramid();
        const uint8_t *pixels = pyramid->GetSurface(0)->GetData()->GetData();
        bool shared = pixels == reinterpret_cast<const uint8_t *>(file->data() + file->size() - 8);
        EXPECT_EQ(shared, !bottomUp);
        if (pyramid->IsBottomUp()) {
            EXPECT_TRUE(pyramid->FlipVertical());
        }
        EXPECT_EQ(Pixels(*pyramid->GetSurface(0)->GetData()), bottomUp ? "efghabcd" : "abcdefgh");
        EXPECT_EQ(*file, bytes);
    }
}

TEST(KTX, RefusesContradictions) {
    auto refuse = [](auto change, const char *line) {
        LogCatcher log;
        KTXFile ktx;
        ktx.internalFormat = 0x8D64;
        ktx.width = ktx.height = 4;
        ktx.levels = {Counting(8)};
        EXPECT_TRUE(LoadBytes(ktx.Bytes()));
        change(ktx);
        EXPECT_FALSE(LoadBytes(ktx.Bytes())) << line;
        EXPECT_TRUE(log.Has(line)) << testing::PrintToString(log.Lines());
    };
    refuse([](KTXFile &f) { f.byteOrderMark = 0x01020304; }, "KTX File Created in different endianness!");
    refuse([](KTXFile &f) { f.depth = 8, f.elements = 2; }, "Unknown texture array type 1");
    refuse([](KTXFile &f) { f.faces = 6, f.elements = 4; }, "Ktx cube array not implemented!");
    refuse([](KTXFile &f) { f.levelCount = 0xFFFFFFFF; }, "KTX has no valid size: 4 x 4 x 1, 4294967295 levels!");
    refuse([](KTXFile &f) { f.extras = std::string("\xFF\xFF\xFF\xFF", 4); }, "KTX key-value data is broken!");
    refuse([](KTXFile &f) { f.extras = KTXFile::Entry("AlChanl", "short"); },
           "KTX alpha mipmap 0 memory error: start 84, length 81!");
}

TEST(PVR, ReadsNamedChannelsAndCodes) {
    auto channels = [](const char *letters, uint32_t bits) {
        uint32_t names;
        std::memcpy(&names, letters, 4);
        return uint64_t(bits) << 32 | names;
    };
    struct {
        uint64_t code;
        uint32_t colorSpace;
        PixelFormat format;
    } const cases[] = {
        {channels("rgba", 0x08080808), 0, PF_A8B8G8R8},
        {channels("abgr", 0x08080808), 1, PF_s_A8B8G8R8},
        {channels("bgra", 0x08080808), 0, PF_A8R8G8B8},
        {channels("rgb\0", 0x00050605), 0, PF_R5G6B5},
        {channels("rx\0\0", 0x0808), 0, PF_R8},
        {channels("xrgb", 0x08080808), 1, {}},
        {6, 1, PixelFormat(0xD03)}, // s_ETC1
        {11, 0, PF_DXT5},
        {12, 0, {}},
        {18, 0, PF_A1},
        {34, 0, PF_ASTC_RGBA_8x8},
    };
    for (const auto &c : cases) {
        PVRFile pvr;
        pvr.code = c.code;
        pvr.colorSpace = c.colorSpace;
        pvr.width = pvr.height = 4;
        pvr.data = Counting(64);
        std::shared_ptr<Image> image = LoadBytes(pvr.Bytes());
        ASSERT_EQ(bool(image), bool(c.format)) << c.format.ToString();
        if (image) {
            EXPECT_EQ(image->GetPyramid()->GetPixelFormat(), c.format) << c.format.ToString();
        }
    }
}

TEST(PVR, ReadsShapesAndOrientation) {
    PVRFile pvr;
    pvr.code = 6;
    pvr.width = pvr.height = 8;
    pvr.levels = 2;
    pvr.faces = 6;
    pvr.data = Counting(6 * 32 + 6 * 8);
    pvr.metadata = PVRFile::Orientation(std::string("\0\1\0", 3));
    std::shared_ptr<Image> image = LoadBytes(pvr.Bytes());
    ASSERT_TRUE(image);
    EXPECT_TRUE(image->IsBottomUp());
    EXPECT_EQ(image->GetTextureType(), ImageShape::Cube);
    EXPECT_EQ(Text(*image->GetPyramid()->GetSurface(1, 5)->GetData()), pvr.data.substr(6 * 32 + 40));
    ExpectExactLength(pvr.Bytes(), "cube");

    pvr.faces = 4;
    pvr.surfaces = 3;
    pvr.metadata = PVRFile::Orientation(std::string(1, '\1'));
    image = LoadBytes(pvr.Bytes());
    ASSERT_TRUE(image);
    EXPECT_FALSE(image->IsBottomUp());
    EXPECT_EQ(image->GetTextureType(), ImageShape::SurfaceArray);
    EXPECT_EQ(Text(*image->GetPyramid()->GetSurface(1, 2)->GetData()), pvr.data.substr(3 * 32 + 16, 8));

    LogCatcher log;
    pvr.faces = 6;
    EXPECT_FALSE(LoadBytes(pvr.Bytes()));
    EXPECT_EQ(std::ranges::count_if(
                  log.Lines(), [](auto &line) { return line.find("PVR cube array not implemented!") != line.npos; }),
              2)
        << "once a level";
    pvr.faces = 1;
    pvr.metadata = std::string("\0\0\0\0\0\0\0\0\xFF\xFF\xFF\xFF", 12);
    EXPECT_FALSE(LoadBytes(pvr.Bytes()));
    EXPECT_TRUE(log.Has("PVR metadata is broken!"));
}

TEST(PKM, ReadsETC1Images) {
    std::string header("PKM 10\0\0\0\x20\0\x14\0\x1E\0\x11", 16); // 32 x 20 in blocks, 30 x 17 pixels
    std::string file = header + Counting(8 * 5 * 8);
    std::shared_ptr<Image> image = LoadBytes(file);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetWidth(), 30u);
    EXPECT_EQ(image->GetHeight(), 17u);
    EXPECT_EQ(image->GetPyramid()->GetPixelFormat(), PF_ETC1);
    ExpectExactLength(file, "PKM");
    for (auto [at, value] : {std::pair(4, '2'), {7, '\1'}, {9, '\x24'}, {9, '\x1C'}}) {
        std::string broken = file;
        broken[size_t(at)] = value;
        EXPECT_FALSE(LoadBytes(broken)) << at;
    }
}

TEST(ASTC, ReadsFlatAndVolumeBlocks) {
    LogCatcher log;
    auto load = [](int x, int y, int z, int depth, size_t blocks) {
        common::ByteWriter file;
        file.WriteText("\x13\xAB\xA1\x5C");
        for (int side : {x, y, z}) file.Write<uint8_t>(uint8_t(side));
        for (int side : {8, 8, depth}) {
            file.Write<uint16_t>(uint16_t(side));
            file.Write<uint8_t>(0);
        }
        file.WriteZeros(blocks * 16);
        return LoadBytes(file.Bytes());
    };
    std::shared_ptr<Image> image = load(4, 4, 1, 1, 4);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetFileType(), ImageFileType::DDS);
    EXPECT_EQ(image->GetPyramid()->GetPixelFormat(), PF_ASTC_RGBA_4x4);
    EXPECT_FALSE(load(4, 4, 1, 1, 3));

    image = load(4, 4, 1, 4, 16);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetPyramid()->GetLevel(0)->GetSurfaceCount(), 4u);
    image = load(6, 6, 6, 7, 8);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetTextureType(), ImageShape::Volume);
    EXPECT_EQ(image->GetPyramid()->GetPixelFormat(), PF_ASTC_RGBA_6x6x6);

    size_t lines = log.Lines().size();
    EXPECT_FALSE(load(3, 3, 1, 1, 64));
    EXPECT_FALSE(load(6, 5, 6, 1, 64));
    EXPECT_EQ(log.Lines().size(), lines);
    EXPECT_FALSE(load(4, 4, 2, 1, 64));
    EXPECT_TRUE(log.Has("Unsupport astc block 4 4 2"));
}

TEST(CompBlks, ReadsBlocksAndAlpha) {
    CompBlksFile file;
    file.colorCode = 0x8D64; // ETC1
    file.alphaCode = 0x803C; // 8-bit alpha
    file.region = {16, 8, 8, 4, 4, 2};
    file.data = Counting(8 * 8 + 16 * 8);
    std::shared_ptr<Image> image = LoadBytes(file.Bytes());
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetPyramid()->GetPixelFormat(), PF_ETC1);
    ASSERT_TRUE(image->HasAlphaPyramid());
    EXPECT_EQ(Text(*image->GetPyramid(true)->GetSurface(0)->GetData()), file.data.substr(64));
    const auto &blocks = dynamic_cast<const ImageCompBlks &>(*image);
    EXPECT_EQ(Text(blocks.GetColorData()), file.data.substr(0, 64));
    EXPECT_EQ(Text(blocks.GetAlphaData()), file.data.substr(64));
    ExpectExactLength(file.Bytes(), "current");

    // An older file stores the content's size alone.
    CompBlksFile old;
    old.colorCode = 14;
    old.alphaCode = 30;
    old.oldHeight = 30;
    old.data = Counting(800);
    image = LoadBytes(old.Bytes());
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetWidth(), 40u);
    EXPECT_FALSE(image->GetPyramid(true));
    ExpectExactLength(old.Bytes(), "old");
}

TEST(CompBlks, PadsPVRTCToASquare) {
    CompBlksFile file;
    file.colorCode = 0x8C02; // PVRTC, 4 bits
    file.alphaCode = 0x803C;
    file.region = {12, 8, 4, 0, 4, 4};
    file.data = Counting(6 * 8) + std::string(12 * 8, 'a');
    std::shared_ptr<Image> image = LoadBytes(file.Bytes());
    ASSERT_TRUE(image);
    std::shared_ptr<SurfaceData> data = image->GetPyramid()->GetSurface(0)->GetData();
    EXPECT_EQ(data->GetWidth(), 16u);
    EXPECT_EQ(data->GetHeight(), 16u);
    const std::string plain("\xAA\xAA\xAA\xAA\xFE\xFF\xFF\xFF");
    // The blocks are in Morton order: the bits of row and column alternate, starting with the lowest bit of the row.
    EXPECT_EQ(Text(*data).substr(1 * 8, 8), file.data.substr(3 * 8, 8));
    EXPECT_EQ(Text(*data).substr(2 * 8, 8), file.data.substr(1 * 8, 8));
    EXPECT_EQ(Text(*data).substr(8 * 8, 8), file.data.substr(2 * 8, 8));
    EXPECT_EQ(Text(*data).substr(10 * 8, 8), plain);
    EXPECT_EQ(Text(*data).substr(4 * 8, 8), plain);

    std::shared_ptr<SurfaceData> alpha = image->GetPyramid(true)->GetSurface(0)->GetData();
    EXPECT_EQ(Text(*alpha).substr(0, 16), "aaaaaaaaaaaa\xFF\xFF\xFF\xFF");
    EXPECT_EQ(Text(*alpha).substr(8 * 16), std::string(8 * 16, '\xFF'));
}

TEST(CompBlks, RefusesRegionsThatDoNotFit) {
    struct {
        uint32_t colorCode, alphaCode;
        CompBlksRegion region;
        const char *line;
    } const cases[] = {
        {0x8D64, 0, {65532, 65532, 0, 0, 0, 0}, "Invalid CompBlks format, Size not match!"},
        {0x8D64, 0, {8, 8, 8, 8, 1, 0}, "CmpBlks size unmatch"},
        {0x8D64, 0, {8, 8, 8, 8, 65535, 65535}, "CmpBlks size unmatch"},
        {0x8D64, 0, {9, 8, 8, 8, 0, 0}, "CmpBlks size must be integer multiple of compress format block size"},
        {0x1908, 0, {8, 8, 8, 8, 0, 0}, "CompBlks container only support compressed pixel format"},
        {0x8D64,
         5,
         {8, 8, 8, 8, 0, 0},
         "CompBlks container with separate alpha format must be A8 or of the same compress format as rgb component"},
        {0x93C0, 0, {8, 8, 8, 8, 0, 0}, "Can't determine compress format block dimension!"},
    };
    for (const auto &c : cases) {
        LogCatcher log;
        CompBlksFile file;
        file.colorCode = c.colorCode;
        file.alphaCode = c.alphaCode;
        file.region = c.region;
        file.data = Counting(64);
        EXPECT_FALSE(LoadBytes(file.Bytes())) << c.line;
        EXPECT_TRUE(log.Has(c.line)) << testing::PrintToString(log.Lines());
    }
}

std::shared_ptr<Surface> Blocks(PixelFormat format, uint32_t width, uint32_t height) {
    return std::make_shared<Surface>(SurfaceDataSharedMemory::Create(
        Share(Counting(format.GetDataSize(width, height, 0))), 0, format, width, height, 0));
}

TEST(CompBlks, LoadsWhatItSaves) {
    std::shared_ptr<Surface> color = Blocks(PF_PVRTC_4bpp_RGB, 16, 16);
    CompBlksRegion region = {16, 16, 8, 8, 4, 4};
    std::shared_ptr<ImageCompBlks> image = ImageCompBlks::Create(color, nullptr, region);
    ASSERT_TRUE(image);
    uint32_t size;
    SharedBytes file = image->GetFile(size);
    EXPECT_EQ(size, 28u + 128);
    std::shared_ptr<ImageCompBlks> loaded = ImageCompBlks::Load(file, size);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->GetRegion(), region);
    // Saving and loading restores the order of the blocks.
    EXPECT_EQ(Text(*loaded->GetPyramid(false)->GetSurface(0)->GetData()), Text(*color->GetData()));

    color = Blocks(PF_ETC1, 64, 64);
    std::shared_ptr<Surface> alpha = Blocks(PF_A8, 64, 64);
    image = ImageCompBlks::Create(color, alpha, {32, 32, 24, 24, 4, 4});
    ASSERT_TRUE(image);
    EXPECT_EQ(Text(*image->GetPyramid(false)->GetSurface(0)->GetData()).substr(64, 64),
              Text(*color->GetData()).substr(128, 64));
    EXPECT_EQ(Text(*image->GetPyramid(true)->GetSurface(0)->GetData()).substr(32, 32),
              Text(*alpha->GetData()).substr(64, 32));

    LogCatcher log;
    EXPECT_FALSE(ImageCompBlks::Create(color, Blocks(PF_A8, 32, 64), region));
    EXPECT_TRUE(log.Has("Alpha surface must be of the same size as color surface"));
    EXPECT_FALSE(ImageCompBlks::Create(color, nullptr, {128, 64, 0, 0, 0, 0}));
    EXPECT_TRUE(log.Has("CmpBlks size must not exceed surface size"));
}

std::shared_ptr<Pyramid> MakePyramid(PixelFormat format, ImageShape shape) {
    std::vector<std::shared_ptr<Mipmap>> levels;
    for (uint32_t side : {8, 4}) {
        if (shape == ImageShape::Cube) {
            Cube::Faces faces;
            for (std::shared_ptr<Surface> &face : faces) face = Blocks(format, side, side);
            levels.push_back(Cube::Create(faces));
        } else if (shape == ImageShape::Volume) {
            levels.push_back(std::make_shared<Volume>(
                VolumeData::Create(Share(Counting(format.GetVolumeDataSize(side, side, side / 2, 0))), 0, format, side,
                                   side, side / 2, 0)));
        } else {
            levels.push_back(Blocks(format, side, side));
        }
    }
    return Pyramid::Create(levels, false);
}

TEST(Containers, LoadWhatTheySave) {
    using Type = ImageFileType;
    using Shape = ImageShape;
    struct {
        ImageFileType type;
        ImageShape shape;
        PixelFormat format, readAs;
    } const cases[] = {
        {Type::DDS, Shape::Surface, PF_DXT1_A1, PF_DXT1},
        {Type::DDS, Shape::Surface, PF_X8R8G8B8, PF_A8R8G8B8},
        {Type::DDS, Shape::Surface, PF_A16fB16fG16fR16f, PF_A16fB16fG16fR16f},
        {Type::DDS, Shape::Cube, PF_DXT5, PF_DXT5},
        {Type::DDS, Shape::Volume, PF_R5G6B5, PF_R5G6B5},
        {Type::DDS, Shape::Surface, PF_ETC1, {}},
        {Type::DDS, Shape::Surface, PF_L8, {}},
        {Type::KTX, Shape::Surface, PF_B8G8R8, PF_B8G8R8},
        {Type::KTX, Shape::Surface, PF_B16G16R16, PF_B16G16R16},
        {Type::KTX, Shape::Cube, PF_ETC2_RGBA8, PF_ETC2_RGBA8},
        {Type::KTX, Shape::Surface, PF_s_DXT1, {}},
        {Type::KTX, Shape::Volume, PF_DXT1, {}},
        {Type::PVR, Shape::Surface, PF_s_A8B8G8R8, PF_s_A8B8G8R8},
        {Type::PVR, Shape::Surface, PF_A4R4G4B4, PF_A4R4G4B4},
        {Type::PVR, Shape::Cube, PF_PVRTC_2bpp_RGBA, PF_PVRTC_2bpp_RGBA},
        {Type::PVR, Shape::Volume, PF_A8, PF_A8},
        {Type::PVR, Shape::Surface, PF_D16, {}},
    };
    for (const auto &c : cases) {
        std::string what = std::string(ImageLoader::GetFileTypeName(c.type)) + " " + c.format.ToString();
        std::shared_ptr<Pyramid> pyramid = MakePyramid(c.format, c.shape);
        uint32_t size = 0;
        SharedBytes file = pyramid->Save(c.type, size);
        ASSERT_EQ(bool(file), bool(c.readAs)) << what;
        if (!file) continue;
        std::shared_ptr<Image> image = ImageLoader::Instance().Load(file, size);
        ASSERT_TRUE(image) << what;
        EXPECT_EQ(image->GetFileType(), c.type);
        EXPECT_EQ(image->GetTextureType(), c.shape) << what;
        std::shared_ptr<Pyramid> read = image->GetPyramid();
        EXPECT_EQ(read->GetPixelFormat(), c.readAs) << what;
        ASSERT_EQ(read->GetLevelCount(), 2u);
        for (uint32_t level : {0, 1})
            for (uint32_t i = 0; i < pyramid->GetLevel(level)->GetSurfaceCount(); ++i) {
                const SurfaceData &a = *pyramid->GetSurface(level, i)->GetData(),
                                  &b = *read->GetSurface(level, i)->GetData();
                EXPECT_EQ(c.format.IsCompressed() ? Text(a) : Pixels(a), c.format.IsCompressed() ? Text(b) : Pixels(b))
                    << what << level << i;
            }
    }
}

} // namespace
} // namespace kivo::image
