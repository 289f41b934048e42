/*
 * Times pixel format conversion, loading of image files and the making of mipmap levels. Except
 * for the DDS files, the input is noise from RandomPicture(), built before the timed loop.
 * Convert() runs the engine's own code, while SquishDXT1 and AstcEncoder6x6 decode the same noise
 * with other libraries, to be read beside the DXT1 and ASTC_6x6 lines. Results go through
 * DoNotOptimize, so the compiler cannot remove the work.
 */
#include "engine/common/ByteWriter.h"
#include "engine/kvimage/Image.h"
#include "engine/kvimage/ImageLoader.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/kvimage/SurfaceDataBitmap.h"
#include "engine/kvimage/SurfaceDataSharedMemory.h"

#define ASTCENC_DYNAMIC_LIBRARY
#include <astcenc.h>
#include <benchmark/benchmark.h>
#include <squish.h>

#include <random>

// Images of 1024 x 1024 pixels. Bytes per second are those of the decoded pixels.

// Squish would use all cores.
extern "C" void omp_set_num_threads(int count);

using namespace kivo::image;

namespace {

constexpr uint32_t kSide = 1024;

// Fills an image of any format with noise, for compressed formats directly as blocks. The fixed
// seed gives the same bytes in every run, so results can be compared, and both decoders of a
// format get equal input.
std::shared_ptr<SurfaceData> RandomPicture(PixelFormat format) {
    uint32_t size = format.GetDataSize(kSide, kSide, 0);
    SharedBytes bytes(new uint8_t[size]);
    std::mt19937 random(1);
    for (uint32_t i = 0; i < size; ++i) bytes[i] = uint8_t(random());
    return SurfaceDataSharedMemory::Create(std::move(bytes), 0, format, kSide, kSide, 0);
}

void Convert(benchmark::State &state, PixelFormat from, PixelFormat to) {
    std::shared_ptr<SurfaceData> source = RandomPicture(from);
    for (auto _ : state) benchmark::DoNotOptimize(source->Convert(to));
    // Counts the target's bytes: 4,194,304 per round for a format of 32 bits, but 3,145,728 for
    // one of 24 bits. Lines with different targets therefore differ in bytes per second even at
    // equal time per pixel.
    state.SetBytesProcessed(int64_t(state.iterations()) * to.GetDataSize(kSide, kSide, 0));
}

BENCHMARK_CAPTURE(Convert, DXT1, PF_DXT1, PF_A8R8G8B8);
void SquishDXT1(benchmark::State &state) {
    omp_set_num_threads(1);
    std::shared_ptr<SurfaceData> source = RandomPicture(PF_DXT1);
    for (auto _ : state) {
        // A new buffer each round, so the time includes allocating the output.
        std::unique_ptr<uint8_t[]> pixels(new uint8_t[kSide * kSide * 4]);
        squish::DecompressImage(pixels.get(), kSide, kSide, source->GetData(), squish::kDxt1);
        benchmark::DoNotOptimize(pixels);
    }
    state.SetBytesProcessed(int64_t(state.iterations()) * kSide * kSide * 4);
}
BENCHMARK(SquishDXT1);
BENCHMARK_CAPTURE(Convert, DXT5, PF_DXT5, PF_A8R8G8B8);
BENCHMARK_CAPTURE(Convert, 3DC_XY, PF_3DC_XY, PF_A8R8G8B8);
BENCHMARK_CAPTURE(Convert, ATC, PF_ATC_RGB, PF_A8R8G8B8);
BENCHMARK_CAPTURE(Convert, ETC1, PF_ETC1, PF_B8G8R8);
BENCHMARK_CAPTURE(Convert, ETC2_RGBA8, PF_ETC2_RGBA8, PF_A8B8G8R8);
BENCHMARK_CAPTURE(Convert, EAC_RG11, PF_EAC_RG11, PF_G16R16);
BENCHMARK_CAPTURE(Convert, PVRTC_4bpp, PF_PVRTC_4bpp_RGBA, PF_A8R8G8B8);

BENCHMARK_CAPTURE(Convert, 24To32, PF_R8G8B8, PF_A8R8G8B8);
BENCHMARK_CAPTURE(Convert, 32To24, PF_A8R8G8B8, PF_R8G8B8);
BENCHMARK_CAPTURE(Convert, SwapRedAndBlue24, PF_R8G8B8, PF_B8G8R8);
BENCHMARK_CAPTURE(Convert, SwapRedAndBlue32, PF_A8R8G8B8, PF_A8B8G8R8);
BENCHMARK_CAPTURE(Convert, 8To32, PF_L8, PF_A8R8G8B8);
BENCHMARK_CAPTURE(Convert, 4444To8888, PF_A4R4G4B4, PF_A8R8G8B8);
BENCHMARK_CAPTURE(Convert, 565To888, PF_R5G6B5, PF_R8G8B8);
BENCHMARK_CAPTURE(Convert, 64To32, PF_A16B16G16R16, PF_A8B8G8R8);
BENCHMARK_CAPTURE(Convert, 48To24, PF_B16G16R16, PF_B8G8R8);
BENCHMARK_CAPTURE(Convert, G16R16To24, PF_G16R16, PF_B8G8R8);
BENCHMARK_CAPTURE(Convert, 1To8, PF_A1, PF_A8);

BENCHMARK_CAPTURE(Convert, ASTC_6x6, PF_ASTC_RGBA_6x6, PF_A8R8G8B8);
void AstcEncoder6x6(benchmark::State &state) {
    std::shared_ptr<SurfaceData> source = RandomPicture(PF_ASTC_RGBA_6x6);
    astcenc_config config;
    // The block size must be that of the source format. 1024 is not a multiple of 6, so a row has
    // 171 blocks, and the last one reaches past the edge.
    astcenc_config_init(ASTCENC_PRF_LDR, 6, 6, 1, ASTCENC_PRE_FASTEST, ASTCENC_FLG_DECOMPRESS_ONLY, &config);
    astcenc_context *context;
    // One thread, which is why the decoder below is called with thread index 0.
    astcenc_context_alloc(&config, 1, &context);
    // Writes blue first and alpha last, the order in which PF_A8R8G8B8 lies in memory on a
    // little-endian machine.
    const astcenc_swizzle order = {ASTCENC_SWZ_B, ASTCENC_SWZ_G, ASTCENC_SWZ_R, ASTCENC_SWZ_A};
    for (auto _ : state) {
        std::unique_ptr<uint8_t[]> pixels(new uint8_t[kSide * kSide * 4]);
        // The library expects an array with one pointer per slice. The image is one slice deep, so
        // the address of a single pointer will do.
        void *slice = pixels.get();
        astcenc_image image = {kSide, kSide, 1, ASTCENC_TYPE_U8, &slice};
        astcenc_decompress_image(context, source->GetData(), source->GetSize(), &image, &order, 0);
        benchmark::DoNotOptimize(pixels);
    }
    astcenc_context_free(context);
    state.SetBytesProcessed(int64_t(state.iterations()) * kSide * kSide * 4);
}
BENCHMARK(AstcEncoder6x6);

// Loads a file from memory, with all mipmap levels. The pixels are not copied, so their size does not matter.
void LoadDDS(benchmark::State &state) {
    uint32_t side = uint32_t(state.range(0)), levels = 0, size = 0;
    // Halves the side until it reaches zero, so the chain ends with 1 x 1: a side of 64 has 7
    // levels, and 8192 has 14.
    for (uint32_t s = side; s; s /= 2, ++levels) size += PF_DXT1.GetDataSize(s, s, 0);
    kivo::common::ByteWriter file;
    file.WriteText("DDS ");
    for (uint32_t value : {124u, 0x21007u, side, side, 0u, 0u, levels}) file.Write<uint32_t>(value);
    file.WriteZeros(44);
    for (uint32_t value : {32u, 4u, 0x31545844u}) file.Write<uint32_t>(value);
    // Fills the header up to 128 bytes and adds room for all levels. So far 4 + 28 + 44 + 12 = 88
    // bytes are written, so 40 zeros complete the header.
    file.WriteZeros(128 - file.Size() + size);
    SharedBytes bytes(new uint8_t[file.Size()]);
    std::copy(file.Bytes().begin(), file.Bytes().end(), bytes.get());
    for (auto _ : state) benchmark::DoNotOptimize(ImageLoader::Instance().Load(bytes, uint32_t(file.Size())));
}
BENCHMARK(LoadDDS)->Arg(64)->Arg(8192);

// Decodes a file without mipmap levels, and then makes them.
void DecodeFile(benchmark::State &state, ImageFileType type) {
    uint32_t size = 0;
    // Save() also sets `size`, which the loader needs below. Noise hardly compresses, so a PNG
    // stays large and is slow to decode compared with a usual picture.
    const SharedBytes file = RandomPicture(PF_A8R8G8B8)->Save(type, size);
    for (auto _ : state) benchmark::DoNotOptimize(ImageLoader::Instance().Load(file, size)->GetPyramid());
    state.SetBytesProcessed(int64_t(state.iterations()) * kSide * kSide * 4);
}
BENCHMARK_CAPTURE(DecodeFile, PNG, ImageFileType::PNG);
BENCHMARK_CAPTURE(DecodeFile, JPG, ImageFileType::JPG);
BENCHMARK_CAPTURE(DecodeFile, TGA, ImageFileType::TGA);
void GenerateMipmaps(benchmark::State &state, PixelFormat format) {
    const auto largest = std::make_shared<Surface>(RandomPicture(format));
    // A new pyramid each round, because one that already has its levels would not show the cost of
    // making them. The largest surface is shared.
    for (auto _ : state) benchmark::DoNotOptimize(Pyramid::Create(largest, false)->GenerateMipmaps());
    // Counts only the largest level. The smaller ones together would add about a third.
    state.SetBytesProcessed(int64_t(state.iterations()) * format.GetDataSize(kSide, kSide, 0));
}
BENCHMARK_CAPTURE(GenerateMipmaps, 32, PF_A8R8G8B8);
BENCHMARK_CAPTURE(GenerateMipmaps, 24, PF_R8G8B8);

} // namespace
