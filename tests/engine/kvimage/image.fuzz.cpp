#include "engine/kvimage/Image.h"
#include "engine/kvimage/ImageLoader.h"
#include "engine/kvimage/JpegSegments.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "tests/engine/kvimage/ContainerFiles.h"
#include "tests/engine/kvimage/ImageTestSupport.h"
#include "tests/support/Fuzz.h"

using namespace kivo::image;

namespace {

// Reads all bytes that the pyramid claims to have.
uint32_t Sum(Pyramid &pyramid) {
    uint32_t sum = 0;
    for (uint32_t level = 0; level < pyramid.GetLevelCount(); ++level)
        for (uint32_t i = 0; i < pyramid.GetLevel(level)->GetSurfaceCount(); ++i) {
            const SurfaceData &data = *pyramid.GetSurface(level, i)->GetData();
            for (uint32_t at = 0; at < data.GetSize(); ++at) sum += data.GetData()[at];
        }
    return sum;
}

} // namespace

std::vector<std::string> FuzzSeeds() {
    std::string data(6 * 40, 'x');
    DDSFile cube, volume, array, colors;
    cube.caps2 = 0xFE00;
    volume.caps2 = 0x200000;
    volume.depth = 4;
    array.fourCC = 0x30315844; // "DX10"
    array.dxgiFormat = 71;
    array.elements = array.levels = 3;
    colors.pixelFlags = 0x41;
    colors.bits = 32;
    colors.red = 0xFF0000;
    colors.green = 0xFF00;
    colors.blue = 0xFF;
    KTXFile ktx, ktxCube;
    ktx.glFormat = 0x1907;
    ktx.glType = 0x1401;
    ktx.extras = KTXFile::Entry("KTXOrientation", "T=u") + KTXFile::Entry("AlPitch", std::string("\4\0\0\0", 4)) +
                 KTXFile::Entry("AlChann", std::string(16, 'a')) + KTXFile::Entry("AlChanl", std::string(8, 'a'));
    ktx.levels = {std::string(48, 'x'), std::string(16, 'x')};
    ktxCube.internalFormat = 0x8D64;
    ktxCube.faces = 6;
    ktxCube.levels = {std::string(48, 'x')};
    PVRFile pvr, pvrCube;
    pvr.code = 0x0808080861626772; // "rgba", 8 bits each
    pvr.metadata = PVRFile::Orientation("ab");
    pvrCube.code = 6;
    pvrCube.faces = 6;
    CompBlksFile blocks, pvrtc, old;
    blocks.colorCode = 0x8D64;
    blocks.alphaCode = 0x803C;
    blocks.region = {8, 8, 0, 0, 4, 4};
    pvrtc.colorCode = pvrtc.alphaCode = 0x8C02;
    pvrtc.region = {12, 8, 4, 0, 4, 4};
    old.colorCode = 14;
    old.alphaCode = old.oldHeight = 8;
    for (std::string *file : {&cube.data, &volume.data, &array.data, &colors.data, &pvr.data, &pvrCube.data,
                              &blocks.data, &pvrtc.data, &old.data})
        *file = data;
    std::vector<std::string> seeds = {cube.Bytes(), volume.Bytes(), array.Bytes(), colors.Bytes(), ktx.Bytes(),
                                      ktxCube.Bytes(), pvr.Bytes(), pvrCube.Bytes(), blocks.Bytes(), pvrtc.Bytes(),
                                      old.Bytes(),
                                      // TGA: run lengths, a palette.
                                      std::string("\0\0\x0A\0\0\0\0\0\0\0\0\0\x20\0\4\0\x18\0\x9F", 19) + data,
                                      std::string("\2\1\1\0\0\2\0\x20\0\0\0\0\x8\0\4\0\x8\x30", 18) + data,
                                      std::string("PKM 10\0\0\0\4\0\4\0\4\0\4", 16) + data,
                                      std::string("\x13\xAB\xA1\x5C\4\4\1\x8\0\0\x8\0\0\2\0\0", 16) + data,
                                      std::string("\x13\xAB\xA1\x5C\4\4\4\x8\0\0\x8\0\0\x8\0\0", 16) + data};
    colors.width = 15; // with two bytes for each pixel, the image fills the file exactly
    colors.height = 8;
    std::tie(colors.bits, colors.alpha, colors.red, colors.green, colors.blue) = std::tuple(16, 0xFF00, 0xE0, 0x1C, 3);
    seeds.push_back(colors.Bytes());
    for (const char *name : {"quadrants.bmp", "quadrants.gif", "quadrants.jpg", "quadrants.png", "quadrants.webp"})
        seeds.push_back(ReadFile(std::string(KIVO_TEST_DATA "/") + name));
    const std::string exif("\xFF\xE1\0\x12"
                           "Exif\0\0II*\0\x08\0\0\0\1\0",
                           20);
    seeds.push_back(ReadFile(KIVO_TEST_DATA "/quadrants.jpg").insert(2, exif));
    return seeds;
}

void FuzzOne(std::span<const uint8_t> input) {
    ReadJpegOrientation({reinterpret_cast<const char *>(input.data()), input.size()});
    std::shared_ptr<Image> image = ImageLoader::Instance().Load(input.data(), uint32_t(input.size()));
    if (!image) return;
    for (bool alpha : {false, true})
        if (std::shared_ptr<Pyramid> pyramid = image->GetPyramid(alpha)) {
            volatile uint32_t used = Sum(*pyramid);
            (void)used;
            pyramid->CreateConverted(PF_A8R8G8B8);
            if (image->GetWidth() > 64 || image->GetHeight() > 64) continue; // it would take too long
            pyramid->FlipVertical();
            pyramid->GenerateMipmaps();
            uint32_t size;
            for (ImageFileType type : {ImageFileType::PNG, ImageFileType::DDS, ImageFileType::KTX, ImageFileType::PVR})
                pyramid->Save(type, size);
        }
}
