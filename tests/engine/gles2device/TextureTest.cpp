#include "GLWindow.h"

#include "engine/fx/States.h"
#include "engine/gl/Formats.h"
#include "engine/gles2device/GLES2Texture.h"
#include "engine/kvdyntex/IDynamicTexture.h"
#include "engine/kvimage/Cube.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/kvimage/SurfaceArray.h"
#include "engine/kvimage/SurfaceDataBitmap.h"
#include "engine/kvimage/SurfaceDataSharedMemory.h"
#include "engine/kvimage/Volume.h"
#include "tests/support/RecordedCommands.h"

#include <cstring>
#include <thread>

namespace kivo::device {
namespace {

using namespace gl;
using image::PixelFormat;
using image::Pyramid;
using rm::TextureDesc;
using rm::TextureType;
using testing::Each;
using testing::ElementsAre;

constexpr uint32_t kRed = 0xFFFF0000, kGreen = 0xFF00FF00, kBlue = 0xFF0000FF, kWhite = 0xFFFFFFFF;
constexpr uint32_t kColors[] = {kRed, kGreen, kBlue, kWhite, 0xFFFFFF00, 0xFF00FFFF};

platform::gl::SamplerStates States(uint32_t filter, uint32_t mipFilter, uint32_t address) {
    platform::gl::SamplerStates states{};
    states[fx::SS_MinFilter] = states[fx::SS_MagFilter] = filter;
    states[fx::SS_MipFilter] = mipFilter;
    states[fx::SS_AddressU] = states[fx::SS_AddressV] = states[fx::SS_AddressW] = address;
    return states;
}

std::shared_ptr<image::Surface> Plain(uint32_t width, uint32_t height, uint32_t color) {
    auto surface = std::make_shared<image::Surface>(width, height, image::PF_A8R8G8B8, 2);
    std::fill_n(reinterpret_cast<uint32_t *>(surface->GetData()->GetData()), width * height, color);
    return surface;
}

// Returns mip levels of 8 x 8 and smaller, with a different color each.
std::shared_ptr<Pyramid> Levels(uint32_t count) {
    std::vector<std::shared_ptr<image::Mipmap>> levels;
    for (uint32_t i = 0; i < count; ++i) levels.push_back(Plain(8 >> i, 8 >> i, kColors[i]));
    return Pyramid::Create(levels, false);
}

class TextureTest : public GLWindow {
protected:
    ~TextureTest() override { texture.Release(); }

    bool Make(const TextureDesc &desc) {
        texture.Release();
        texture.~GLES2Texture();
        new (&texture) GLES2Texture;
        return texture.Initialize({}, desc);
    }
    void Update(const rm::TextureUpdate &update) { texture.Update(update, false); }

    GLES2Texture texture;
};

TEST_F(TextureTest, ShowsPixelsOfEveryFormat) {
    // Two pixels, in rows that are padded to 4 bytes.
    const struct {
        PixelFormat format;
        std::vector<uint8_t> row;
        uint32_t first, second;
    } cases[] = {
        {image::PF_A8R8G8B8, {1, 2, 3, 4, 5, 6, 7, 8}, 0x04030201, 0x08070605},
        {image::PF_A8B8G8R8, {1, 2, 3, 4, 5, 6, 7, 8}, 0x04010203, 0x08050607},
        {image::PF_R8G8B8, {1, 2, 3, 4, 5, 6}, 0xFF030201, 0xFF060504},
        {image::PF_B8G8R8, {1, 2, 3, 4, 5, 6}, 0xFF010203, 0xFF040506},
        {image::PF_R5G6B5, {0x00, 0xF8, 0x1F, 0x00}, kRed, kBlue},
        {image::PF_A8, {0x80, 0x40}, 0x80000000, 0x40000000},
        {image::PF_L8, {0x80, 0x40}, 0xFF808080, 0xFF404040},
        {image::PF_A8L8, {0x80, 0x10, 0x40, 0x20}, 0x10808080, 0x20404040},
        {image::PF_R8, {0x80, 0x40}, 0xFF800000, 0xFF400000},
        {image::PF_R16f, {0x00, 0x3C, 0x00, 0x00}, kRed, 0xFF000000},
        {image::PF_R32f, {0x00, 0x00, 0x80, 0x3F, 0x00, 0x00, 0x00, 0x00}, kRed, 0xFF000000},
    };
    for (const auto &[format, row, first, second] : cases) {
        auto surface = std::make_shared<image::Surface>(2, 2, format, 2);
        for (int y = 0; y < 2; ++y)
            std::ranges::copy(row, surface->GetData()->GetData() + y * int(surface->GetData()->GetPitch()));
        ASSERT_TRUE(Make({.levels = Pyramid::Create(surface, false)})) << format.ToString();
        EXPECT_EQ(texture.GetPixelFormat(), format);
        Read(texture);
        EXPECT_THAT(Shade("sampler2D", "texture(t, uv)", 2, 2), ElementsAre(first, second, first, second))
            << format.ToString();
    }
}

TEST_F(TextureTest, ShowsCompressedPixels) {
    const std::vector<uint8_t> colors{0x00, 0xF8, 0x1F, 0x00, 0x00, 0x00, 0x00, 0x55}; // red, the last row blue
    std::vector<uint8_t> explicitAlpha(16, 0x88);
    std::ranges::copy(colors, explicitAlpha.begin() + 8);
    const struct {
        PixelFormat format;
        std::vector<uint8_t> block;
        uint32_t first, last;
    } cases[] = {
        {image::PF_DXT1, colors, kRed, kBlue},
        {image::PF_DXT3, explicitAlpha, 0x88FF0000, 0x880000FF},
    };
    for (const auto &[format, block, first, last] : cases) {
        image::SharedBytes bytes(new uint8_t[32]);
        std::ranges::copy(block, bytes.get());
        std::ranges::copy(block, bytes.get() + block.size());
        auto data = image::VolumeData::Create(bytes, 0, format, 4, 4, 2, 0);
        ASSERT_TRUE(data);
        auto picture = std::make_shared<image::Surface>(data->GetSlice(0));
        ASSERT_TRUE(Make({.levels = Pyramid::Create(picture, false)}));
        Read(texture);
        EXPECT_EQ(ShadeOne("sampler2D", "texture(t, vec2(0))"), first);
        EXPECT_EQ(ShadeOne("sampler2D", "texture(t, vec2(0.99))"), last);

        ASSERT_TRUE(Make({.levels = Pyramid::Create(std::make_shared<image::SurfaceArray>(data), false)}));
        EXPECT_EQ(texture.GetArraySize(), 2u);
        Read(texture);
        EXPECT_EQ(ShadeOne("sampler2DArray", "texture(t, vec3(0, 0, 1))"), first);
    }
}

TEST_F(TextureTest, AcceptsIncompleteMipmapChains) {
    for (uint32_t count = 1; count <= 4; ++count) {
        log.Clear();
        ASSERT_TRUE(Make({.levels = Levels(count)}));
        EXPECT_EQ(texture.GetLevelCount(), count);
        EXPECT_EQ(log.Has("Pyramid mipmap level is not completed!"), count == 2 || count == 3);
        Read(texture);
        EXPECT_EQ(ShadeOne("sampler2D", "textureLod(t, uv, 0)"), kRed);
        EXPECT_EQ(ShadeOne("sampler2D", "textureLod(t, uv, 9)"), kColors[count - 1]);
    }
    // A level of the wrong size ends the chain.
    ASSERT_TRUE(Make({.levels = Pyramid::Create({Plain(8, 8, kRed), Plain(4, 4, kGreen), Plain(4, 2, kBlue)}, false)}));
    EXPECT_EQ(texture.GetLevelCount(), 2u);
    Read(texture);
    EXPECT_EQ(ShadeOne("sampler2D", "textureLod(t, uv, 9)"), kGreen);
}

// Textures of 2 x 2 texels, created from a pyramid, and by updates of an empty texture.
TEST_F(TextureTest, HasFacesSlicesAndLayers) {
    image::Cube::Faces faces;
    std::vector<std::shared_ptr<image::Surface>> slices;
    for (uint32_t i = 0; i < 6; ++i) slices.push_back(faces[i] = Plain(2, 2, kColors[i]));
    slices.resize(4);
    const struct {
        TextureType type;
        std::shared_ptr<image::Mipmap> level;
        const char *sampler;
        std::vector<std::string> places;
    } cases[] = {
        {TextureType::Cube,
         image::Cube::Create(faces),
         "samplerCube",
         {"vec3(1, 0, 0)", "vec3(-1, 0, 0)", "vec3(0, 1, 0)", "vec3(0, -1, 0)", "vec3(0, 0, 1)", "vec3(0, 0, -1)"}},
        {TextureType::Volume,
         std::make_shared<image::Volume>(slices),
         "sampler3D",
         {"vec3(0, 0, 0.1)", "vec3(0, 0, 0.3)", "vec3(0, 0, 0.6)", "vec3(0, 0, 0.9)"}},
        {TextureType::Array,
         std::make_shared<image::SurfaceArray>(slices),
         "sampler2DArray",
         {"vec3(0, 0, 0)", "vec3(0, 0, 1)", "vec3(0, 0, 2)", "vec3(0, 0, 3)"}},
    };
    for (const auto &[type, level, sampler, places] : cases) {
        auto check = [&, &type = type, &sampler = sampler, &places = places] {
            EXPECT_EQ(texture.GetTextureType(), type);
            Read(texture);
            for (size_t i = 0; i < places.size(); ++i)
                EXPECT_EQ(ShadeOne(sampler, "texture(t, " + places[i] + ")"), kColors[i]) << sampler << i;
        };
        ASSERT_TRUE(Make({.levels = Pyramid::Create(level, false)}));
        EXPECT_EQ(texture.GetDepth(), type == TextureType::Volume ? 4u : 1u);
        EXPECT_EQ(texture.GetArraySize(), type == TextureType::Array ? 4u : 1u);
        check();

        const uint32_t depth = type == TextureType::Cube ? 1 : 4;
        ASSERT_TRUE(Make(
            {.type = type, .width = 2, .height = 2, .depth = depth, .mipmaps = true, .format = image::PF_A8R8G8B8}));
        EXPECT_EQ(texture.GetLevelCount(), type == TextureType::Volume ? 3u : 2u);
        for (uint32_t i = 0; i < places.size(); ++i) {
            if (type != TextureType::Volume) {
                Update({.type = type, .z = i, .face = i, .surface = faces[i]->GetData().get()});
                continue;
            }
            const std::shared_ptr<image::SurfaceData> slice[] = {faces[i]->GetData()};
            Update({.type = type, .z = i, .volume = image::VolumeData::Join(slice).get()});
        }
        check();
        if (type != TextureType::Volume) continue;
        Update({.type = type, .volume = image::VolumeData::Join(std::vector(4, faces[4]->GetData())).get()});
        EXPECT_EQ(ShadeOne("sampler3D", "texture(t, vec3(0.9))"), kColors[4]);
    }
}

TEST_F(TextureTest, UpdatesRegionsFromRowsOfAnyPitch) {
    ASSERT_TRUE(Make({.width = 4, .height = 4, .format = image::PF_R8G8B8}));
    for (uint32_t alignShift : {0u, 2u, 4u}) {
        auto data = image::SurfaceDataBitmap::Create(4, 4, image::PF_R8G8B8, alignShift);
        std::memset(data->GetData(), int(alignShift), data->GetSize());
        Update({.surface = data.get()});
        auto spot = image::SurfaceDataBitmap::Create(1, 2, image::PF_R8G8B8, alignShift);
        std::memset(spot->GetData(), 0x80, spot->GetSize());
        for (uint32_t y = 0; y < 2; ++y) spot->GetData()[y * spot->GetPitch()] = 0x70;
        Update({.x = 2, .y = 1, .surface = spot.get()});
        Read(texture);
        std::vector<uint32_t> expected(16, 0xFF000000 | alignShift * 0x010101);
        expected[4 + 2] = expected[8 + 2] = 0xFF808070;
        EXPECT_EQ(Shade("sampler2D", "texture(t, uv)", 4, 4), expected) << alignShift;
    }
}

TEST_F(TextureTest, LogsWhyCreationFails) {
    auto compressed = std::make_shared<image::Surface>(std::make_shared<image::SurfaceDataSharedMemory>(
        image::SharedBytes(new uint8_t[32]), 0, 32, image::PF_PVRTC_4bpp_RGB, 8, 8, 0));
    const struct {
        TextureDesc desc;
        const char *message;
    } cases[] = {
        {{.type = TextureType::Dynamic, .width = 4, .height = 4, .format = image::PF_A8R8G8B8},
         "Unknown GL texture target 0!"},
        {{.levels = Pyramid::Create(std::vector<std::shared_ptr<image::Mipmap>>{}, false)},
         "Unknown GL texture target 0!"},
        {{.width = 4, .height = 4, .format = image::PF_P8}, "Failed to map format P8 to gl format"},
        {{.width = 4, .height = 4, .format = image::PF_R16G16B16}, "Don't support format R16G16B16"},
        {{.width = 4, .height = 4, .format = image::PF_D24S8}, "Format D24S8 can only be initialized as renderable"},
        {{.width = 4, .height = 4, .format = image::PF_DXT1}, "Cannot create empty compress format texture"},
        {{.width = 4, .height = 4, .format = image::PF_DXT1, .renderable = true},
         "Compress texture format cannot be used as renderable"},
        {{.levels = Pyramid::Create(compressed, false)}, "Don't supprt compress format PVRTC_4bpp_RGB"},
        {{.width = 1 << 20, .height = 4, .format = image::PF_A8R8G8B8},
         "Init texture failed: 0x0501(GL_INVALID_VALUE)"},
    };
    for (const auto &[desc, message] : cases) {
        log.Clear();
        EXPECT_FALSE(Make(desc)) << message;
        EXPECT_TRUE(log.Has(message)) << message;
        EXPECT_EQ(texture.GetName(), 0u);
    }
}

TEST_F(TextureTest, FollowsTheSamplerStatesOfItsUnit) {
    auto picture = Plain(2, 1, kRed);
    reinterpret_cast<uint32_t *>(picture->GetData()->GetData())[1] = kBlue;
    ASSERT_TRUE(Make({.levels = Pyramid::Create(picture, false)}));
    platform::gl::SamplerStates border = States(fx::FilterNearest, fx::FilterNone, fx::AddressBorder);
    border[fx::SS_BorderColor] = 0x80FF0000;
    const struct {
        platform::gl::SamplerStates states;
        std::vector<uint32_t> pixels; // for texture coordinates from 0 to 2
    } cases[] = {
        {States(fx::FilterNearest, fx::FilterNone, fx::AddressClamp), {kRed, kBlue, kBlue, kBlue}},
        {States(fx::FilterNearest, fx::FilterNone, fx::AddressWrap), {kRed, kBlue, kRed, kBlue}},
        {States(fx::FilterNearest, fx::FilterNone, fx::AddressMirror), {kRed, kBlue, kBlue, kRed}},
        {border, {kRed, kBlue, 0x80FF0000, 0x80FF0000}},
    };
    for (const auto &[states, pixels] : cases) {
        Read(texture, states);
        EXPECT_EQ(Shade("sampler2D", "texture(t, uv * vec2(2, 1))", 4, 1), pixels);
    }
    Read(texture, States(fx::FilterLinear, fx::FilterNone, fx::AddressClamp));
    EXPECT_THAT(ShadeOne("sampler2D", "texture(t, vec2(0.5))"), testing::AnyOf(0xFF7F007F, 0xFF800080));
}

// A video with frames of one color each. Its textures are created and deleted all the time.
class FakeVideo final : public dyntex::IDynamicTextureGL {
public:
    struct Provider final : dyntex::IDataProvider {
        void GetTransform(float *) const override {}
        int32_t GetWidth() const override { return 4; }
        int32_t GetHeight() const override { return 2; }
        PixelFormat GetPixelFormat() const override { return image::PF_A8R8G8B8; }
        dyntex::DeviceType GetDeviceType() const override { return {}; }
        bool HasData() const override { return true; }
    };
    ~FakeVideo() override { glDeleteTextures(1, &name_); }
    void Update() override {
        const GLuint old = name_;
        glGenTextures(1, &name_);
        glBindTexture(GL_TEXTURE_2D, name_);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 1, 1, 0, GL_BGRA, GL_UNSIGNED_BYTE, &kColors[frame_++]);
        glDeleteTextures(1, &old);
    }
    dyntex::GLTexture GetTexture() const override { return {name_, GL_TEXTURE_2D}; }

private:
    bool Bind(const std::shared_ptr<dyntex::IDataProvider> &) override { return true; }
    GLuint name_ = 0;
    uint32_t frame_ = 0;
};

TEST_F(TextureTest, ShowsADynamicTexture) {
    struct Direct3DVideo : dyntex::IDynamicTexture {
        void Update() override {}
        bool Bind(const std::shared_ptr<dyntex::IDataProvider> &) override { return true; }
    };
    EXPECT_FALSE(texture.AttachDynamicTexture(std::make_shared<Direct3DVideo>()));
    auto video = std::make_shared<FakeVideo>();
    video->SetDataProvider(std::make_shared<FakeVideo::Provider>());
    ASSERT_TRUE(texture.AttachDynamicTexture(video));
    texture.SetReady({});
    EXPECT_EQ(texture.GetWidth(), 4u);
    EXPECT_EQ(texture.GetHeight(), 2u);
    EXPECT_EQ(texture.GetTextureType(), TextureType::Dynamic);
    for (uint32_t frame = 0; frame < 3; ++frame) {
        video->Update();
        Read(texture);
        EXPECT_EQ(ShadeOne("sampler2D", "texture(t, uv)"), kColors[frame]);
    }
}

TEST_F(TextureTest, CreatesATextureOnAnotherThread) {
    const uint32_t context = chain->CloneMainContext();
    std::thread([&] {
        ASSERT_TRUE(chain->BindContext(context));
        ASSERT_TRUE(Make({.levels = Levels(4)}));
        chain->ReleaseContext();
    }).join();
    AwaitPublishedGLWork();
    Read(texture);
    EXPECT_EQ(ShadeOne("sampler2D", "textureLod(t, uv, 3)"), kWhite);
}

TEST_F(TextureTest, WaitsForTheThreadThatCreatedTheTexture) {
    std::thread([&] {
        ASSERT_TRUE(chain->BindContext(0));
        ASSERT_TRUE(Make({.levels = Levels(1)}));
        chain->ReleaseContext();
    }).join();
    tests::RecordedCommands<&glWaitSync, &glTexImage2D> commands;
    Update({.surface = Plain(8, 8, kGreen)->GetData().get()});
    EXPECT_THAT(commands.Take(), ElementsAre(testing::StartsWith("glWaitSync"), testing::StartsWith("glTexImage2D")));
}

} // namespace
} // namespace kivo::device
