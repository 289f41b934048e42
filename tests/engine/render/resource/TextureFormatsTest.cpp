#include "engine/kvimage/FormatTables.h"
#include "engine/kvimage/GLNumbers.h"
#include "engine/kvimage/Image.h"
#include "engine/kvimage/ImageLoader.h"
#include "tests/engine/d3d9device/Rig.h"
#include "tests/engine/kvimage/ContainerFiles.h"
#include "tests/engine/render/resource/TextureFixture.h"

#include <random>
#include <set>

namespace kivo::render {
namespace {

using device::Drawing;
using device::Rig;
using image::PixelFormat;
using tests::Picture;
using tests::Rgb;

constexpr uint32_t kSide = 16; // pixels

// Random bytes, with two exceptions: floats must be valid numbers, and ASTC blocks have one color each, because most
// random ASTC blocks are invalid.
std::string MakePixels(PixelFormat format) {
    std::mt19937 random(7);
    std::string bytes(format.GetDataSize(kSide, kSide, 0), '\0');
    const bool hasFloats = format.ToString().find('f') != std::string::npos;
    for (char &byte : bytes) byte = char(hasFloats ? 0x38 + random() % 8 : random());
    if (format.GetCompressionType() >= image::CompressionType::ASTC_RGBA_4x4)
        for (size_t block = 0; block < bytes.size(); block += 16)
            bytes.replace(block, 8, "\xFC\xFD\xFF\xFF\xFF\xFF\xFF\xFF");
    return bytes;
}

// Creates a file for each pixel format that image files can have. The keys are the formats' names.
std::map<std::string, std::string> MakeFiles() {
    std::map<std::string, std::string> files;
    auto add = [&](const std::string &name, PixelFormat format, auto file) {
        if (!format || format.IsDepth()) return;
        file.width = file.height = kSide;
        if constexpr (requires { file.data; })
            file.data = MakePixels(format);
        else
            file.levels = {MakePixels(format)};
        files[name + "-" + format.ToString()] = file.Bytes();
    };
    for (uint32_t code = 1; code < 128; ++code)
        add("d3d" + std::to_string(code) + ".dds", image::FromD3DFormat(code), image::DDSFile{.fourCC = code});
    for (const char *name : {"DXT1", "DXT2", "DXT3", "DXT4", "DXT5"}) {
        uint32_t code;
        std::memcpy(&code, name, 4);
        add(std::string(name) + ".dds", image::FromD3DFormat(code), image::DDSFile{.fourCC = code});
    }
    for (uint32_t code = 1; code < 132; ++code) {
        image::DDSFile file{.width = kSide, .height = kSide, .fourCC = 0x30315844, .dxgiFormat = code, .elements = 1};
        file.data.resize(16 * kSide * kSide); // enough for all formats
        const std::string bytes = file.Bytes();
        if (const auto read = image::ImageLoader::Instance().Load(bytes.data(), uint32_t(bytes.size())))
            add("dxgi" + std::to_string(code) + ".dds", read->GetPyramid()->GetPixelFormat(), file);
    }
    for (uint32_t format : {0x1903, 0x1906, 0x1907, 0x1908, 0x1909, 0x190A, 0x80E0, 0x80E1})
        for (uint32_t type = 0x1400; type < 0x8370; ++type)
            add("gl" + std::to_string(format) + "-" + std::to_string(type) + ".ktx", image::FromGLFormat(format, type),
                image::KTXFile{.glType = type, .glFormat = format});
    for (uint32_t code = 0x8000; code < 0x9400; ++code)
        add("gl" + std::to_string(code) + ".ktx", image::FromGLInternalFormat(code),
            image::KTXFile{.internalFormat = code});
    return files;
}

struct Shown {
    Picture picture; // colors on the left, alpha on the right
    bool isLost;     // the engine cannot show the file
};

std::map<std::string, Shown> ShowAll(Drawing drawing, const std::map<std::string, std::string> &contents) {
    Rig rig(drawing);
    TextureFiles files;
    TextureMgr &mgr = TextureMgr::Instance();
    mgr.Init();
    std::map<std::string, Shown> shown;
    for (const auto &[name, content] : contents) {
        files.folder.Write(name, content);
        const TexturePtr texture = mgr.CreateTexture(name.c_str());
        shown[name] = {rig.gpu.Show([&] {
                           mgr.UpdateFrame();
                           rig.DrawTexture(texture->GetDeviceTexture(),
                                           "uv.x < 0.5 ? tex2D(picture, uv) : tex2D(picture, uv).aaaa");
                       }),
                       files.log.Has("cannot convert to")};
        files.log.Clear();
    }
    mgr.ReleaseAll();
    files.loader.Shutdown();
    return shown;
}

TEST(TextureFormats, AllFormatsLookTheSameOnBothDevices) {
    const auto contents = MakeFiles();
    const auto onOpenGL = ShowAll(Drawing::AtOnce, contents), onDirect3D = ShowAll(Drawing::Direct3D9, contents);
    std::set<std::string> lost;
    for (const auto &[name, shown] : onOpenGL) {
        const Shown &other = onDirect3D.at(name);
        EXPECT_EQ(shown.isLost, other.isLost) << name;
        if (shown.isLost) lost.insert(name.substr(name.rfind('-') + 1));
        for (uint32_t y = 0; y < Rig::kHeight; ++y)
            for (uint32_t x = 0; x < Rig::kWidth; ++x)
                ASSERT_EQ(shown.picture.At(x, y), Rgb(other.picture.Argb(x, y), 1)) << name << ' ' << x << ' ' << y;
    }
    std::string names;
    for (const std::string &name : lost) names += name + ' ';
    EXPECT_EQ(names, "A16sB16sG16sR16s A1B5G5R5 A32B32G32R32 A32sB32sG32sR32s A4L4 A8R3G3B2 A8sB8sG8sR8s "
                     "B10G10R10A2 B2G3R3 B32G32R32 B32sG32sR32s B3G3R2 B4G4R4A4 B5G5R5A1 B8G8R8A8 B8G8R8G8 G32R32 "
                     "G32sR32s G8B8G8R8 G8R24 G8X24 G8sR8s PVRTC2_2bpp PVRTC2_4bpp R1 R10G10B10A2 R2G3B3 R32 "
                     "R32G32B32 R32s R8s X24G8R32 X24G8X32 X32R32f X8R24 ");
}

} // namespace
} // namespace kivo::render
