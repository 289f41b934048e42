#include "GLWindow.h"

#include "engine/device/RenderThread.h"
#include "engine/gl/Formats.h"
#include "engine/gles2device/GLES2RenderSurface.h"
#include "engine/gles2device/GLES2RenderTarget.h"
#include "engine/gles2device/GLES2Texture.h"
#include "engine/kvimage/PixelFormats.h"

#include <deque>
#include <thread>

namespace kivo::device {
namespace {

using namespace gl;
using rm::TextureDesc;
using rm::TextureType;
using testing::Each;

constexpr uint32_t kRed = 0xFFFF0000, kGreen = 0xFF00FF00;

class RenderTargetTest : public GLWindow {
protected:
    ~RenderTargetTest() override {
        for (GLES2RenderSurface &surface : surfaces_) surface.Release();
        for (GLES2Texture &texture : textures_) texture.Release();
    }

    GLES2Texture &MakeTexture(TextureDesc desc) {
        desc.renderable = true;
        if (!desc.width) desc.width = desc.height = 8;
        GLES2Texture &texture = textures_.emplace_back();
        EXPECT_TRUE(texture.Initialize({}, desc));
        return texture;
    }
    GLES2RenderSurface *View(GLES2Texture &texture, uint32_t level = 0, uint32_t face = 0) {
        GLES2RenderSurface &surface = surfaces_.emplace_back();
        surface.InitFromTexture(texture, level, face);
        surface.SetReady({});
        return &surface;
    }
    GLES2RenderSurface *MakeSurface(image::PixelFormat format, uint32_t samples = 0, uint32_t size = 8) {
        GLES2RenderSurface &surface = surfaces_.emplace_back();
        EXPECT_TRUE(surface.Initialize({}, rm::RenderSurfaceDesc{size, size, format, samples})) << format.ToString();
        return &surface;
    }
    void Bind(GLES2RenderTarget &target, GLsizei size = 8) {
        target.GetFramebuffer().Commit();
        glBindFramebuffer(GL_FRAMEBUFFER, target.GetFramebuffer().GetName());
        glViewport(0, 0, size, size);
    }

private:
    std::deque<GLES2Texture> textures_;
    std::deque<GLES2RenderSurface> surfaces_;
};

TEST_F(RenderTargetTest, DrawsToSeveralTexturesAtOnce) {
    std::vector<GLES2Texture *> textures;
    std::vector<rm::RenderSurfaceImpl *> colors;
    for (int i = 0; i < 4; ++i) {
        textures.push_back(&MakeTexture({.format = image::PF_A8R8G8B8}));
        colors.push_back(View(*textures.back()));
    }
    GLES2RenderTarget target;
    ASSERT_TRUE(target.Initialize(colors, MakeSurface(image::PF_D24S8), nullptr));
    Bind(target);
    RunShader("void main() { for (int i = 0; i < 4; ++i) gl_FragData[i] = vec4(i == 0, i == 1, i == 2, 1); }");
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    const uint32_t expected[] = {kRed, kGreen, 0xFF0000FF, 0xFF000000};
    for (int i = 0; i < 4; ++i) {
        Read(*textures[size_t(i)]);
        EXPECT_THAT(Shade("sampler2D", "texture(t, uv)", 8, 8), Each(expected[i])) << i;
    }
}

TEST_F(RenderTargetTest, DrawsDepthWithoutColor) {
    for (image::PixelFormat format : {image::PF_D16, image::PF_D24X8, image::PF_D24S8, image::PF_D32}) {
        GLES2Texture &depth = MakeTexture({.format = format});
        GLES2RenderTarget target;
        ASSERT_TRUE(target.Initialize({}, View(depth), nullptr)) << format.ToString();
        Bind(target);
        glEnable(GL_DEPTH_TEST);
        glDepthFunc(GL_ALWAYS);
        RunShader("void main() { gl_FragDepth = 0.5; }");
        glDisable(GL_DEPTH_TEST);
        glBindFramebuffer(GL_FRAMEBUFFER, 0);
        Read(depth, {}, true);
        EXPECT_EQ(ShadeOne("sampler2DShadow", "vec4(texture(t, vec3(uv, 0.4)), texture(t, vec3(uv, 0.6)), 0, 1)"),
                  kRed);
        Read(depth);
        EXPECT_EQ(ShadeOne("sampler2D", "vec4(abs(texture(t, uv).r - 0.5) < 0.01, 0, 0, 1)"), kRed);
    }
}

// New memory on a graphics card contains old data.
TEST_F(RenderTargetTest, NewTargetsAreCleared) {
    static const auto allocate = glTexStorage2D;
    ReplacedCommand dirty(glTexStorage2D,
                          [](GLenum target, GLsizei levels, GLenum format, GLsizei width, GLsizei height) {
                              allocate(target, levels, format, width, height);
                              const std::vector<uint32_t> old(size_t(width * height), kRed);
                              for (GLint level = 0; level < levels; ++level)
                                  glTexSubImage2D(target, level, 0, 0, width >> level, height >> level, GL_BGRA,
                                                  GL_UNSIGNED_BYTE, old.data());
                          });
    Read(MakeTexture({.mipmaps = true, .format = image::PF_A8R8G8B8}));
    for (const char *level : {"0", "3"})
        EXPECT_EQ(ShadeOne("sampler2D", std::string("textureLod(t, uv, ") + level + ")"), 0u) << level;
}

// Simulates a driver without immutable storage.
TEST_F(RenderTargetTest, DrawsToTexturesWithoutImmutableStorage) {
    ReplacedCommand none(glTexStorage2D, nullptr);
    for (image::PixelFormat format : {image::PF_D16, image::PF_D24X8, image::PF_D24S8, image::PF_D32}) {
        rm::RenderSurfaceImpl *colors[] = {View(MakeTexture({.mipmaps = true, .format = image::PF_A8R8G8B8}), 3)};
        GLES2RenderTarget target;
        EXPECT_TRUE(target.Initialize(colors, View(MakeTexture({.mipmaps = true, .format = format}), 3), nullptr))
            << format.ToString();
    }
}

TEST_F(RenderTargetTest, DrawsToOneLevelAndFace) {
    GLES2Texture &plain = MakeTexture({.mipmaps = true, .format = image::PF_A8B8G8R8});
    GLES2Texture &cube = MakeTexture({.type = TextureType::Cube, .mipmaps = true, .format = image::PF_A8R8G8B8});
    GLES2RenderSurface *views[] = {View(plain, 1), View(cube, 1, 3)};
    for (GLES2RenderSurface *view : views) {
        EXPECT_EQ(view->GetWidth(), 4u);
        EXPECT_EQ(view->GetHeight(), 4u);
        rm::RenderSurfaceImpl *colors[] = {view};
        GLES2RenderTarget target;
        ASSERT_TRUE(target.Initialize(colors, nullptr, nullptr));
        Bind(target, 4);
        glClearColor(1, 0, 0, 1);
        glClear(GL_COLOR_BUFFER_BIT);
    }
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    Read(plain);
    EXPECT_EQ(ShadeOne("sampler2D", "textureLod(t, uv, 1)"), kRed);
    EXPECT_NE(ShadeOne("sampler2D", "textureLod(t, uv, 0)"), kRed);
    Read(cube);
    EXPECT_EQ(ShadeOne("samplerCube", "textureLod(t, vec3(0, -1, 0), 1)"), kRed);
    EXPECT_NE(ShadeOne("samplerCube", "textureLod(t, vec3(0, 1, 0), 1)"), kRed);
}

TEST_F(RenderTargetTest, DrawsToRenderSurfaces) {
    for (uint32_t samples : {1u, 4u}) {
        GLES2RenderSurface *color = MakeSurface(image::PF_A8R8G8B8, samples);
        EXPECT_EQ(color->GetSampleCount(), samples);
        rm::RenderSurfaceImpl *colors[] = {color};
        for (image::PixelFormat depth : {image::PF_D16, image::PF_D24X8, image::PF_D24S8, image::PF_D32}) {
            GLES2RenderTarget target;
            ASSERT_TRUE(target.Initialize(colors, MakeSurface(depth, samples), nullptr)) << depth.ToString();
            Bind(target);
            RunShader("void main() { gl_FragColor = vec4(0, 1, 0, 1); }");
            glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
            glBlitFramebuffer(0, 0, 8, 8, 0, 0, 8, 8, GL_COLOR_BUFFER_BIT, GL_NEAREST);
            glBindFramebuffer(GL_READ_FRAMEBUFFER, 0);
            EXPECT_THAT(ReadPixels(8, 8), Each(kGreen));
        }
    }
    ReplacedCommand none(glRenderbufferStorageMultisample, nullptr);
    EXPECT_EQ(MakeSurface(image::PF_A8R8G8B8, 4)->GetSampleCount(), 1u);
    EXPECT_TRUE(log.Has("Don't support multisample RenderStorage!"));
}

TEST_F(RenderTargetTest, InitializeKeepsTheBoundTarget) {
    rm::RenderSurfaceImpl *colors[] = {MakeSurface(image::PF_A8R8G8B8)};
    GLES2RenderTarget first, second;
    ASSERT_TRUE(first.Initialize(colors, nullptr, nullptr));
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, first.GetFramebuffer().GetName());
    ASSERT_TRUE(second.Initialize(colors, nullptr, nullptr));
    GLint draw = 0, read = 0;
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &draw);
    glGetIntegerv(GL_READ_FRAMEBUFFER_BINDING, &read);
    EXPECT_EQ(GLuint(draw), first.GetFramebuffer().GetName());
    EXPECT_EQ(read, 0);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
}

TEST_F(RenderTargetTest, CreatesAndDeletesOnTheThreadThatDraws) {
    rm::RenderSurfaceImpl *colors[] = {MakeSurface(image::PF_A8R8G8B8)};
    auto target = std::make_unique<GLES2RenderTarget>();
    const uint32_t context = chain->CloneMainContext();
    std::thread([&] {
        ASSERT_TRUE(chain->BindContext(context));
        ASSERT_TRUE(target->Initialize(colors, nullptr, nullptr));
        EXPECT_EQ(target->GetFramebuffer().GetName(), 0u);
        chain->ReleaseContext();
    }).join();
    Bind(*target);
    const GLuint name = target->GetFramebuffer().GetName();
    EXPECT_EQ(glCheckFramebufferStatus(GL_FRAMEBUFFER), GLenum(GL_FRAMEBUFFER_COMPLETE));
    std::thread([&] { target.reset(); }).join();
    EXPECT_TRUE(glIsFramebuffer(name));
    chain->Present();
    EXPECT_FALSE(glIsFramebuffer(name));
}

TEST_F(RenderTargetTest, LogsWhyCreationFails) {
    GLES2RenderSurface *color = MakeSurface(image::PF_A8R8G8B8), *depth = MakeSurface(image::PF_D24S8),
                       *small = MakeSurface(image::PF_D24S8, 4);
    GLES2RenderSurface *volume = View(
        MakeTexture({.type = TextureType::Volume, .width = 8, .height = 8, .depth = 8, .format = image::PF_A8R8G8B8}));
    using Surfaces = std::vector<rm::RenderSurfaceImpl *>;
    const struct {
        Surfaces colors;
        GLES2RenderSurface *depth;
        GLES2RenderSurface *stencil;
        const char *message;
    } cases[] = {
        {Surfaces(100, color), nullptr, nullptr, "Init RenderTarget with 100 color surfaces, but most available"},
        {{volume}, nullptr, nullptr, "Texture type 2 cannot be used as rendertexture"},
        {{color}, color, nullptr, "Internal format 0x8058(GL_RGBA8) can't be used as depth attachment!"},
        {{color}, nullptr, depth, "Internal format 0x88f0(GL_DEPTH24_STENCIL8) can't be used as stencil attachment!"},
        {{color}, small, nullptr, "Init FrameBufferObject failed: 0x8d56("},
        {{}, nullptr, nullptr, "Init FrameBufferObject failed: 0x8cd7("},
    };
    for (const auto &[colors, depthSurface, stencil, message] : cases) {
        log.Clear();
        GLES2RenderTarget target;
        EXPECT_FALSE(target.Initialize(colors, depthSurface, stencil)) << message;
        EXPECT_TRUE(log.Has(message)) << message;
    }
    const std::pair<rm::RenderSurfaceDesc, const char *> surfaces[] = {
        {{8, 8, image::PF_DXT1}, "Can't init RenderSurface with compress texture format."},
        {{8, 8, image::PF_P8}, "Can't convert format P8 to gl format!"},
        {{8, 8, image::PF_R16G16B16}, "Don't support Format GL_BGR, Type GL_UNSIGNED_SHORT"},
        {{1 << 20, 8, image::PF_A8R8G8B8}, "RenderbufferStorage failed: 0x0501(GL_INVALID_VALUE)"},
    };
    for (const auto &[desc, message] : surfaces) {
        GLES2RenderSurface surface;
        EXPECT_FALSE(surface.Initialize({}, desc)) << message;
        EXPECT_TRUE(log.Has(message)) << message;
    }
}

// Simulates a driver that cannot combine depth and stencil.
TEST_F(RenderTargetTest, FallsBackToDepthWithoutStencil) {
    SetUpFormats(GLInterface::GLES2, {.OES_depth24 = true});
    GLES2RenderSurface *surface = MakeSurface(image::PF_D24S8);
    EXPECT_EQ(surface->GetPixelFormat(), image::PF_D24X8);
    EXPECT_EQ(surface->GetSizedFormat(), GLenum(GL_DEPTH_COMPONENT24));
    EXPECT_TRUE(log.Has("Fallback D24S8 to D24X8"));
    GLES2Texture &texture = MakeTexture({.format = image::PF_D24S8});
    EXPECT_EQ(texture.GetSizedFormat(), GLenum(GL_DEPTH_COMPONENT24));
    SetUpFormats(GLInterface::GLES2, {});
    GLES2RenderSurface refused;
    EXPECT_FALSE(refused.Initialize({}, rm::RenderSurfaceDesc{8, 8, image::PF_D24S8}));
    EXPECT_TRUE(log.Has("Fallback D24S8 failed!"));
    SetUpFormats(GLInterface::GL, GetGLCaps());
}

} // namespace
} // namespace kivo::device
