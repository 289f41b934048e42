/*
 * Checks how textures, buffers and render surfaces behave on the Direct3D 9 device, mainly by
 * drawing them into a small window and comparing the picture with expected colors or letters. Most
 * tests create a resource through the resource manager, change it through an update command, a
 * lock or a new video frame, and draw it again. Calls that must be refused are checked through the
 * returned null and the text taken from the log. That log is shared by a whole test, so expected
 * warnings have to be taken before the test ends.
 */
#include "engine/fx/States.h"
#include "engine/kvdyntex/IDynamicTexture.h"
#include "engine/kvimage/Cube.h"
#include "engine/kvimage/FormatTables.h"
#include "engine/kvimage/SurfaceArray.h"
#include "engine/kvimage/Volume.h"
#include "engine/rm/UpdateCommand.h"
#include "platform/GLContext.h"
#include "tests/engine/d3d9device/Rig.h"

#include <thread>

extern "C" const unsigned char *glGetString(unsigned what);

// Replaces the driver's function, which may jump to address 0 if the extension is missing.
extern "C" [[gnu::visibility("default")]] void glClearTexImage(unsigned texture, int level, unsigned format,
                                                               unsigned type, const void *data) {
    constexpr unsigned extensions = 0x1F03;
    // Aborting makes a call without the extension fail at once. The death test below relies on
    // this, because an aborted child does not exit with code 0.
    if (!std::strstr(reinterpret_cast<const char *>(glGetString(extensions)), "GL_ARB_clear_texture")) std::abort();
    // The lookup runs once, at the first call, and later calls reuse the pointer. The extension
    // check above it runs at every call.
    static const auto clear =
        reinterpret_cast<decltype(&glClearTexImage)>(platform::GLContext::GetFunction("glClearTexImage"));
    clear(texture, level, format, type, data);
}

namespace kivo::device {
namespace {

using namespace image;
using image::PixelFormat;
using rm::TextureType;
using testing::HasSubstr;

class D3D9Resources : public RigTest {
protected:
    // Hands the command straight to the texture. The update holds plain pointers to pixel data, so
    // the callers keep their surfaces and volumes in local variables until this returns.
    static void Update(const Resource &texture, const rm::TextureUpdate &update) {
        texture->Update(rm::UpdateTextureCommand::Create(update));
    }
};

// Creates a surface with one pixel, or with one compressed block.
std::shared_ptr<Surface> MakeRaw(PixelFormat format, const std::string &bytes) {
    // A block-compressed format cannot store less than a block of 4 x 4 pixels.
    const uint32_t side = format.IsCompressed() ? 4 : 1;
    // Zeroed, so bytes that a sample leaves out are 0. 16 bytes are enough for the largest
    // samples: four 32-bit floats, or an alpha block of 8 bytes followed by a color block of 8
    // bytes. A longer string would write past the end.
    SharedBytes memory(new uint8_t[16]());
    std::ranges::copy(bytes, memory.get());
    return std::make_shared<Surface>(VolumeData::Create(memory, 0, format, side, side, 1, 2)->GetSlice(0));
}

TEST(D3D9Formats, LookLikeOnOpenGL) {
    using namespace std::string_literals;
    // The suffix s keeps the zero bytes, at which a plain literal would end. Both end colors of
    // the block are 0xfc00 in little-endian order: red 31 of 31, green 32 of 63, blue 0, which
    // expands to ff8200. All indices are 0 and choose the first end color. The alpha is 0x88
    // throughout, stored as 4-bit values or as two equal ends.
    const std::string block = "\x00\xfc\x00\xfc\0\0\0\0"s, explicitAlpha(8, '\x88'),
                      smoothAlpha = "\x88\x88\0\0\0\0\0\0"s;
    // Maps a Direct3D format code to a pixel's bytes in memory order and the ARGB color they must
    // show. For R5G6B5, the bytes 02 fc form 0xfc02: red 31, green 32 and blue 2 expand to ff, 82
    // and 10. Formats without alpha expect ff there, and A8 expects black.
    const std::map<uint32_t, std::pair<std::string, uint32_t>> known = {
        {ToD3DFormat(PF_R8G8B8), {"\x10\x80\xff", 0xffff8010}},
        {ToD3DFormat(PF_A8R8G8B8), {"\x10\x80\xff\x40", 0x40ff8010}},
        {ToD3DFormat(PF_X8R8G8B8), {"\x10\x80\xff\x40", 0xffff8010}},
        {ToD3DFormat(PF_A8B8G8R8), {"\xff\x80\x10\x40", 0x40ff8010}},
        {ToD3DFormat(PF_X8B8G8R8), {"\xff\x80\x10\x40", 0xffff8010}},
        {ToD3DFormat(PF_R5G6B5), {"\x02\xfc", 0xffff8210}},
        {ToD3DFormat(PF_X1R5G5B5), {"\x02\x7e", 0xffff8410}},
        {ToD3DFormat(PF_A1R5G5B5), {"\x02\x7e", 0x00ff8410}},
        {ToD3DFormat(PF_A4R4G4B4), {"\x81\x4f", 0x44ff8811}},
        {ToD3DFormat(PF_X4R4G4B4), {"\x81\x4f", 0xffff8811}},
        {ToD3DFormat(PF_R3G3B2), {"\xf1", 0xffff9255}},
        {ToD3DFormat(PF_A8), {"\x40", 0x40000000}},
        {ToD3DFormat(PF_L8), {"\x40", 0xff404040}},
        {ToD3DFormat(PF_A8L8), {"\x40\x80", 0x80404040}},
        {ToD3DFormat(PF_L16), {"\x01\x40", 0xff404040}},
        {ToD3DFormat(PF_A2B10G10R10), {"\xff\x03\x08\x44", 0x55ff8010}},
        {ToD3DFormat(PF_A2R10G10B10), {"\xff\x03\x08\x44", 0x551080ff}},
        {ToD3DFormat(PF_G16R16), {"\xff\xff\x80\x80", 0xffff8000}},
        {ToD3DFormat(PF_A16B16G16R16), {"\xff\xff\x80\x80\x10\x10\x40\x40", 0x40ff8010}},
        {ToD3DFormat(PF_R16f), {"\0\x38"s, 0xff800000}},
        {ToD3DFormat(PF_G16fR16f), {"\0\x3c\0\x38"s, 0xffff8000}},
        {ToD3DFormat(PF_A16fB16fG16fR16f), {"\0\x3c\0\x38\0\x2c\0\x34"s, 0x40ff8010}},
        {ToD3DFormat(PF_R32f), {"\0\0\0\x3f"s, 0xff800000}},
        {ToD3DFormat(PF_G32fR32f), {"\0\0\x80\x3f\0\0\0\x3f"s, 0xffff8000}},
        {ToD3DFormat(PF_A32fB32fG32fR32f), {"\0\0\x80\x3f\0\0\0\x3f\0\0\x80\x3d\0\0\x80\x3e"s, 0x40ff8010}},
        {ToD3DFormat(PF_DXT1), {block, 0xffff8200}},
        {ToD3DFormat(PF_DXT2), {explicitAlpha + block, 0x88ff8200}},
        {ToD3DFormat(PF_DXT3), {explicitAlpha + block, 0x88ff8200}},
        {ToD3DFormat(PF_DXT4), {smoothAlpha + block, 0x88ff8200}},
        {ToD3DFormat(PF_DXT5), {smoothAlpha + block, 0x88ff8200}},
    };
    // The same table must hold on both devices, which is what makes the formats look alike.
    for (const Drawing drawing : {Drawing::AtOnce, Drawing::Direct3D9}) {
        Rig rig(drawing);
        // A code in this range must be supported exactly if the table has it, so a newly supported
        // format needs a sample too. The DXT formats have four-character codes far above 127, and
        // only the drawing below covers them.
        for (uint32_t code = 0; code < 128; ++code) {
            const PixelFormat format = FromD3DFormat(code);
            if (format.IsDepth()) continue;
            EXPECT_EQ(rig.gpu->IsTextureFormatSupported(format), known.contains(code)) << code;
        }
        for (const auto &[code, sample] : known) {
            const PixelFormat format = FromD3DFormat(code);
            SCOPED_TRACE(format.ToString());
            // The left half of the window shows the color, and the right half shows the alpha as a
            // gray, since the pixels are compared without their alpha.
            const Picture picture = rig.gpu.Show([&] {
                rig.DrawTexture(Rig::MakeTexture({MakeRaw(format, sample.first)}),
                                "uv.x < 0.5 ? tex2D(picture, uv) : tex2D(picture, uv).aaaa");
            });
            EXPECT_EQ(picture.At(0, 0), Rgb(sample.second, 1)) << int(drawing);
            // Repeats the alpha byte in red, green and blue: 0x40 becomes 0x404040.
            EXPECT_EQ(picture.At(15, 0), Rgb((sample.second >> 24) * 0x010101, 1)) << int(drawing);
        }
    }
}

TEST_F(D3D9Resources, UpdatesOnlyTheGivenRegion) {
    const auto green = MakeSurface(1, 1, {kGreen}), blue = MakeSurface(3, 1, {kBlue}), red = MakeSurface(4, 2, {kRed});
    // The rows of the three-pixel image have 9 bytes, and are padded to 12.
    ASSERT_TRUE(green->Convert(PF_R8G8B8) && blue->Convert(PF_R8G8B8) && red->Convert(PF_R8G8B8));
    // The texture has 4 x 2 texels, so each letter below stands for one texel.
    const Resource texture = MakeTexture({red});
    EXPECT_EQ(ShowTexture(texture), "rrrr rrrr");
    Update(texture, {.surface = blue->GetData().get()});
    // Only the second texel of the lower row may change. The blue row written before it must stay.
    Update(texture, {.x = 1, .y = 1, .surface = green->GetData().get()});
    EXPECT_EQ(ShowTexture(texture), "bbbr rgrr");
    // Three texels from x = 1 reach exactly to the right edge and cover the green one. A wrong row
    // size would mix up the colors here.
    Update(texture, {.x = 1, .y = 1, .surface = blue->GetData().get()});
    EXPECT_EQ(ShowTexture(texture), "bbbr rbbb");
}

TEST_F(D3D9Resources, FillsAndUpdatesCubesAndVolumes) {
    // The list has one color, which fills all four pixels.
    auto plain = [](uint32_t color) { return MakeSurface(2, 2, {color}); };
    const auto white = MakeSurface(1, 1, {kWhite});
    const Resource cube =
        MakeTexture({Cube::Create({plain(kRed), plain(kGreen), plain(0), plain(0), plain(0), plain(0)})});
    // The left half of the window looks at face 0 and the right half at face 1, each across its
    // full width. Opposite faces run in opposite horizontal directions, so face 1 appears
    // mirrored: its texel 0, 1 is updated below and shows up in the last column of the lower row.
    const char *bothSides = "texCUBE(picture, float3(uv.x < 0.5 ? 1 : -1, 0.5 - uv.y, 0.5 - frac(uv.x * 2)))";
    EXPECT_EQ(ShowTexture(cube, bothSides, "samplerCUBE"), "rrgg rrgg");
    Update(cube, {.type = TextureType::Cube, .y = 1, .face = 1, .surface = white->GetData().get()});
    EXPECT_EQ(ShowTexture(cube, bothSides, "samplerCUBE"), "rrgg rrgw");

    const Resource volume = MakeTexture({std::make_shared<Volume>(std::vector{plain(kRed), plain(kBlue)})});
    // The depth coordinate picks the first slice in the left half and the second in the right
    // half. The doubled x runs past 1 in the right half, and wraps around to show the slice from
    // its start.
    const char *bothSlices = "tex3D(picture, float3(uv.x * 2, uv.y, uv.x))";
    EXPECT_EQ(ShowTexture(volume, bothSlices, "sampler3D"), "rrbb rrbb");
    // The piece is two slices deep, so one update changes the texel 1, 1 in both slices.
    const Volume piece(std::vector{white, white});
    Update(volume, {.type = TextureType::Volume, .x = 1, .y = 1, .volume = piece.GetVolume().get()});
    EXPECT_EQ(ShowTexture(volume, bothSlices, "sampler3D"), "rrbb rwbw");
}

TEST_F(D3D9Resources, CutsLevelsOfTheWrongSize) {
    // Below 16 x 8, the next levels have to be 8 x 4 and 4 x 2. The second surface is far too
    // large and the third too small.
    const Resource texture =
        MakeTexture({MakeSurface(16, 8, {kRed}), MakeSurface(512, 512, {kGreen}), MakeSurface(2, 1, {kBlue})});
    EXPECT_EQ(TakeWarnings(), "[WARNING] Pyramid mipmap level is not completed!\n");
    // The level is filled from the part of the large surface that fits.
    EXPECT_EQ(ShowTexture(texture, "tex2Dlod(picture, float4(uv, 0, 1))"), "gggg gggg");
    // Level 9 is clamped to the last one, which has 4 x 2 texels. The small surface fills two of
    // them at the top left, and the others stay empty.
    EXPECT_EQ(ShowTexture(texture, "tex2Dlod(picture, float4(uv, 0, 9))"), "bb.. ....");
}

TEST_F(D3D9Resources, RefusesUnsupportedResourcesWithAReason) {
    // The height is fixed at 4, so a width of 8 gives the cube case its sides of different length.
    auto texture = [](TextureType type, PixelFormat format, uint32_t width = 4) {
        return rm::TextureDesc{.type = type, .width = width, .height = 4, .format = format};
    };
    // Layers hidden in the levels must be refused like a texture whose type says Array, although
    // that description leaves the type at its default.
    const auto layers = std::make_shared<SurfaceArray>(std::vector{MakeSurface(1, 1, {0}), MakeSurface(1, 1, {0})});
    // Some requests are refused by the engine's own checks, with a text that names the reason, and
    // others by Direct3D, with an error code. The code -2005532671 is 0x88760001 printed as a
    // signed number, the same one that the oversized texture gets. L8 works as a texture, as the
    // format table above shows, but not as a render surface.
    const std::pair<rm::ResourceDesc, const char *> cases[] = {
        {rm::VertexBufferDesc{0}, "[D3D9VertexBuffer::DoInitialize]Failed! Error code -2005532671."},
        {rm::IndexBufferDesc{}, "[D3D9IndexBuffer::DoInitialize]Failed! Error code"},
        {rm::IndexBufferDesc{rm::IndexType(3), 4}, "[D3D9IndexBuffer::DoInitialize]Unsupport index type 3"},
        {texture(TextureType::Array, PF_A8), "DirectX 9 don't support texture array"},
        {rm::TextureDesc{.levels = Pyramid::Create(layers, false)}, "DirectX 9 don't support texture array"},
        {texture(TextureType::Plain, PF_DXT1), "Don't create empty compressed texture!"},
        {texture(TextureType::Plain, PF_P8), "Dx9 don't support texture format P8"},
        {texture(TextureType::Cube, PF_A8, 8), "Cube texture width and height must be the same."},
        {texture(TextureType::Plain, PF_A4L4), "Dx9 Error 0x88760002"},
        {texture(TextureType::Plain, PF_A8, 1 << 20), "Dx9 Error 0x88760001"},
        {rm::RenderSurfaceDesc{4, 4, PF_P8}, "Unsupport dx9 render surface format P8"},
        {rm::RenderSurfaceDesc{4, 4, PF_DXT5}, "Can't init RenderSurface with compress texture format."},
        {rm::RenderSurfaceDesc{4, 4, PF_L8}, "Dx9 Error 0x88760002"},
    };
    for (const auto &[desc, reason] : cases) {
        // Taking the warnings also empties the log, so each case sees its own message only.
        EXPECT_FALSE(Resources().CreateResource(desc)) << reason;
        EXPECT_THAT(TakeWarnings(), HasSubstr(reason));
    }
    // The surface made with a trailing 0 must still report one sample.
    const Resource stencil = Resources().CreateResource(rm::RenderSurfaceDesc{kWidth, kHeight, PF_D24S8, 0});
    EXPECT_EQ(stencil->GetRenderSurfaceImpl()->GetSampleCount(), 1u);
    // A separate stencil surface is reported as an error, but the render target is created all the
    // same.
    EXPECT_TRUE(Resources().CreateRenderTarget(SurfaceOf(MakeTargetTexture()), {}, stencil));
    EXPECT_EQ(TakeWarnings(), "[ERROR] DX9 don't support create separate stencil surface\n");
}

TEST_F(D3D9Resources, EachDrawUsesTheVerticesAsOfItsCall) {
    // The quad covers the left half of the window. Its four vertices have 24 bytes each, so the
    // buffer has 96 bytes.
    const auto draw = MakeDraw({.right = 0, .color = kRed});
    rm::KVResource &buffer = *draw->slots->GetSlot(0).buffer;
    EXPECT_EQ(Show([&] {
                  UsePlain();
                  gpu->Draw(draw);
                  // Moves the left edge from x = -1 to x = 1, so the second draw covers the right
                  // half. If both draws read the final content, the left half would stay empty.
                  const Vertex moved[] = {{1, 1, 0, kRed}, {1, -1, 0, kRed}};
                  // Only the first 48 bytes are written, but the second draw needs the other two
                  // vertices as well. The discard must therefore not lose the rest of the buffer.
                  std::memcpy(buffer.Lock({0, sizeof moved}, {.discard = true}), moved, sizeof moved);
                  buffer.Unlock();
                  // The moved quad runs clockwise and would otherwise be culled.
                  gpu->ApplyRenderState(fx::RS_CullMode, fx::CullNone);
                  gpu->Draw(draw);
              }),
              "rrrr rrrr");
    // An empty range gives null without a message, while the ranges below give null and an error.
    EXPECT_FALSE(buffer.GetImpl().Lock({0, 0}, false));
    EXPECT_EQ(TakeWarnings(), "");
    // The first range ends at byte 97, one past the buffer, and the second starts at its end. In
    // the third, 8 + 0xfffffffc wraps around to 4 in 32 bits, which would pass a check that only
    // compares the sum with the size.
    for (const rm::LockRange range : {rm::LockRange{90, 7}, {96, 1}, {8, ~0u - 3}}) {
        EXPECT_FALSE(buffer.GetImpl().Lock(range, false));
        EXPECT_THAT(TakeWarnings(), HasSubstr("Dx9 Error"));
    }
}

TEST_F(D3D9Resources, CreatesAndReleasesResourcesOnAnotherThread) {
    std::shared_ptr<fx::Effect> effect;
    std::shared_ptr<DrawParam> draw;
    // Drawn once before it is released, so the device has really used it.
    Resource dropped = MakeTexture({MakeSurface(1, 1, {kRed})});
    EXPECT_EQ(ShowTexture(dropped), "rrrr rrrr");
    // Unbinds the texture from the unit it was drawn with, before the other thread drops it.
    gpu->SetTexture(0, nullptr);
    std::atomic<bool> isDone = false;
    // Declared after the variables it captures, so it is destroyed, and thus joined, before them.
    // This also holds if the assertion in the loop below leaves the test early.
    std::jthread loader([&] {
        dropped.reset();
        effect = Fill("tex2D(picture, uv)", "sampler2D picture;", "texture picture; SamplerTexture[0] = picture;");
        effect->SetParamData(1, MakeTexture({MakeSurface(1, 1, {kGreen})}));
        draw = MakeDraw({});
        // Must come last. The main thread reads the effect and the draw only after it has seen
        // this flag.
        isDone = true;
    });
    while (!isDone) ASSERT_EQ(Show([&] { Draw({.color = kBlue}); }), "bbbb bbbb");
    EXPECT_EQ(Show([&] { gpu.Use(*effect), gpu->Draw(draw); }), "gggg gggg");
}

TEST_F(D3D9Resources, CreatesTargetsWithoutClearTexture) {
    // In this style the child process starts the test program anew instead of continuing a fork,
    // so its driver starts with the variable set below already in the environment.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    setenv("MESA_EXTENSION_OVERRIDE", "-GL_ARB_clear_texture", true);
    // The exit skips all destructors, so only the drawing decides the result. If creating or
    // showing the target called glClearTexImage, the function above would abort the child.
    EXPECT_EXIT((ShowTexture(MakeTargetTexture()), std::_Exit(0)), testing::ExitedWithCode(0), "");
    // Gives the extension back to contexts that later tests in this process create.
    unsetenv("MESA_EXTENSION_OVERRIDE");
}

// A video whose frames have one row of pixels.
struct FakeVideo : dyntex::IDataProviderDX9 {
    void GetTransform(float *) const override {}
    // The frame is as wide as the row, so a test changes the size of the video by assigning a
    // longer or shorter row.
    int32_t GetWidth() const override { return int32_t(row.size()); }
    int32_t GetHeight() const override { return 1; }
    PixelFormat GetPixelFormat() const override { return format; }
    // An empty row stands for a video that has no frame ready.
    bool HasData() const override { return !row.empty(); }
    // With a single row, the distance between rows does not matter. The width must not exceed the
    // row's length, and a pixel has four bytes.
    void CopyTo(void *bits, int32_t, int32_t width, int32_t) override {
        std::memcpy(bits, row.data(), size_t(width) * 4);
    }

    std::vector<uint32_t> row;
    PixelFormat format = PF_X8R8G8B8;
};

TEST_F(D3D9Resources, ShowsFramesOfADynamicTexture) {
    const auto film = std::make_shared<FakeVideo>();
    const Resource texture = Resources().CreateDynamicTexture(film);
    dyntex::IDynamicTexture &dynamic = *texture->GetTextureImpl()->GetDynamicTexture();
    // Sets the next frame, lets the texture fetch it, and draws the result.
    auto show = [&](std::vector<uint32_t> row) {
        film->row = std::move(row);
        dynamic.Update();
        return ShowTexture(texture);
    };
    EXPECT_EQ(show({}), ".... ....");
    EXPECT_EQ(show({kRed}), "rrrr rrrr");
    EXPECT_EQ(show({kGreen}), "gggg gggg");
    // The frame grows from one pixel to two, so the texture has to follow the new size.
    EXPECT_EQ(show({kBlue, kWhite}), "bbww bbww");
    // Without a new frame, the update must leave the last one in place.
    EXPECT_EQ(show({}), "bbww bbww");
    dynamic.ReleaseTexture();
    EXPECT_EQ(show({}), "bbww bbww"); // the last frame stays when the texture is released
    dynamic.ReleaseTexture();
    // A release must not stop later frames from arriving.
    EXPECT_EQ(show({kRed, kBlue}), "rrbb rrbb");

    // The format is checked when the texture is created, so the row left from above is not the
    // cause of the refusal.
    film->format = PF_R8;
    EXPECT_FALSE(Resources().CreateDynamicTexture(film));
    EXPECT_THAT(TakeWarnings(), HasSubstr("Unsupport d3d format R8"));
}

} // namespace
} // namespace kivo::device
