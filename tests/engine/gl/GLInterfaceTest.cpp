#include "MainContext.h"

#include "engine/gl/DriverProbes.h"
#include "engine/gl/EntryPoints.h"
#include "engine/gl/Formats.h"
#include "engine/gl/GLEnumName.h"
#include "engine/gl/Tables.h"
#include "platform/gl/Formats.h"

#include <gmock/gmock.h>

namespace kivo::gl {
namespace {

using testing::Contains;
using testing::ElementsAre;

TEST(GLEnumName, ListsUpToFourNames) {
    const std::pair<uint32_t, const char *> expected[] = {
        {0x0, "GL_ZERO|GL_FALSE|GL_NONE|GL_NO_ERROR"},
        {0x1, "GL_CURRENT_BIT|GL_TRUE|GL_ONE|GL_CLIENT_PIXEL_STORE_BIT"},
        {0x4, "GL_LINE_BIT|GL_TRIANGLES|GL_QUERY_STENCIL_FAIL_EVENT_BIT_AMD|GL_MAP_INVALIDATE_RANGE_BIT"},
        {0x20, "GL_PIXEL_MODE_BIT|GL_COMPUTE_SHADER_BIT|GL_MAP_UNSYNCHRONIZED_BIT|GL_SHADER_IMAGE_ACCESS_BARRIER_BIT"},
        {0x506, "GL_INVALID_FRAMEBUFFER_OPERATION"},
        {0xDE1, "GL_TEXTURE_2D"},
        {0x140B, "GL_HALF_APPLE|GL_HALF_FLOAT_ARB|GL_HALF_FLOAT|GL_HALF_FLOAT_NV"},
        {0x83F0, "GL_COMPRESSED_RGB_S3TC_DXT1_ANGLE|GL_COMPRESSED_RGB_S3TC_DXT1_EXT"},
        {0x8814, "GL_RGBA32F|GL_RGBA_FLOAT32_APPLE|GL_RGBA32F_ARB|GL_RGBA_FLOAT32_ATI"},
        {0x8892, "GL_ARRAY_BUFFER"},
        {0x8B89, "GL_ACTIVE_ATTRIBUTES|GL_OBJECT_ACTIVE_ATTRIBUTES_ARB"},
        {0x8D40, "GL_FRAMEBUFFER"},
        {0x8D61, "GL_HALF_FLOAT_OES"},
        {0x8D64, "GL_ETC1_RGB8_OES"},
        {0x93B0, "GL_COMPRESSED_RGBA_ASTC_4x4_KHR"},
        {0x20000000, "GL_MULTISAMPLE_BIT|GL_MULTISAMPLE_BIT_3DFX|GL_MULTISAMPLE_BIT_ARB|GL_MULTISAMPLE_BIT_EXT"},
        {0xFFFFFFFF, "GL_CLIENT_ALL_ATTRIB_BITS|GL_QUERY_ALL_EVENT_BITS_AMD|GL_ALL_SHADER_BITS|GL_ALL_BARRIER_BITS"},
    };
    for (const auto &[value, text] : expected) EXPECT_STREQ(GLEnumName(value), text);
    EXPECT_EQ(GLEnumName(0x9501), nullptr);
    EXPECT_EQ(GLEnumName(0x10001), nullptr);
}

TEST(GLFormats, DependOnTheInterface) {
    using enum GLInterface;
    auto find = [](GLInterface kind, GLCaps caps, bool storage, FormatKey key) {
        FormatTable table = BuildFormatTable(kind, caps, storage);
        auto found = table.find(key);
        return found == table.end() ? InternalFormatPair{} : found->second;
    };
    const FormatKey depth{GL_DEPTH_COMPONENT, GL_UNSIGNED_INT};
    const GLCaps mobileDepth{.OES_depth32 = true, .OES_depth_texture = true};
    EXPECT_EQ(find(GL, {}, true, {GL_BGRA, GL_UNSIGNED_BYTE}), (InternalFormatPair{GL_RGBA8, GL_RGBA8}));
    EXPECT_EQ(find(GL, {}, true, {GL_ALPHA, GL_UNSIGNED_BYTE}), (InternalFormatPair{GL_ALPHA, 0}));
    EXPECT_EQ(find(GL, {}, true, {GL_RGB, GL_UNSIGNED_BYTE}), (InternalFormatPair{GL_RGB8, GL_RGB8}));
    EXPECT_EQ(find(GL, {}, true, {GL_DEPTH_COMPONENT, GL_UNSIGNED_SHORT}),
              (InternalFormatPair{GL_DEPTH_COMPONENT16, GL_DEPTH_COMPONENT16}));
    EXPECT_EQ(find(GLES2, {}, true, {GL_RGBA, GL_FLOAT}), InternalFormatPair{});
    EXPECT_EQ(find(GLES2, mobileDepth, true, depth), (InternalFormatPair{GL_DEPTH_COMPONENT, 0}));
    EXPECT_EQ(find(GLES2, {.OES_depth32 = true}, true, depth),
              (InternalFormatPair{GL_DEPTH_COMPONENT, GL_DEPTH_COMPONENT32}));
    EXPECT_EQ(find(GLES2, {.OES_depth32 = true}, false, depth), (InternalFormatPair{GL_DEPTH_COMPONENT, 0}));
    EXPECT_EQ(find(GLES2, {.OES_texture_float = true}, true, {GL_RGB, GL_HALF_FLOAT_OES}),
              (InternalFormatPair{GL_RGB, GL_RGB16F}));
    EXPECT_EQ(find(GLES3, {.EXT_texture_format_BGRA8888 = true}, true, {GL_BGRA, GL_UNSIGNED_BYTE}),
              (InternalFormatPair{GL_BGRA, 0}));
}

TEST(GLDialects, DependOnTheInterfaceAndTheEffect) {
    using enum GLInterface;
    const auto version = [](GLInterface kind, bool isNewer) {
        const Dialect *dialect = GetDialect(kind, isNewer);
        return dialect ? std::string(dialect->version) : "";
    };
    EXPECT_EQ(version(GL, false) + version(GLES2, true) + version(GLES3, true) + version(GLES3, false),
              "#version 330\n#version 100\n#version 300 es\n#version 100\n");
    EXPECT_EQ(version(GLES1, true) + version(NONE, true), "");
}

TEST(GLFormats, ReadTheListOfCompressedFormatsUpToTheFirstError) {
    using platform::gl::CompleteCompressedFormats;
    EXPECT_THAT(CompleteCompressedFormats(std::vector{0x83F3, 0, 0x8C00}), ElementsAre(0x83F3u));
    EXPECT_THAT(CompleteCompressedFormats(std::vector{0x83F0, 0x10001, 0x8C00}), ElementsAre(0x83F0u, 0x83F1u));
}

class GLInterfaceTest : public MainContext {};

TEST_F(GLInterfaceTest, LoadsOnlyCommandsOfTheDriver) {
    EXPECT_EQ(GetGLInterface(), GLInterface::GL);
    EXPECT_NE(glBindVertexArray, nullptr);
    EXPECT_NE(glGetProgramBinary, nullptr);
    EXPECT_NE(glFenceSync, nullptr);
    EXPECT_EQ(glCoverageMaskNV, nullptr);
    EXPECT_EQ(glTexStorage3DMultisampleOES, nullptr);
    EXPECT_GT(kCommands.size(), 2687u);

    GLCaps desktop = GetGLCaps();
    EXPECT_TRUE(desktop.OES_packed_depth_stencil);
    EXPECT_FALSE(desktop.EXT_texture_filter_anisotropic);
    EXPECT_FALSE(desktop.BUG_ActiveAttributeCount || desktop.BUG_ActiveUniformArraySize);
    EXPECT_EQ(desktop.NpotLevel(), 3u);

    GLenum format = 0, type = 0;
    EXPECT_TRUE(IsFormatSupported(GL_RGBA, GL_FLOAT));
    EXPECT_TRUE(IsCompressedFormatSupported(GL_COMPRESSED_RGBA_S3TC_DXT1_EXT));
    EXPECT_TRUE(GetFormatOfInternalFormat(GL_DEPTH_COMPONENT32, format, type));
    EXPECT_EQ(format, GLenum(GL_DEPTH_COMPONENT));
    EXPECT_FALSE(GetFormatOfInternalFormat(GL_ZERO, format, type));
    EXPECT_THAT(TakeLog(), testing::HasSubstr("Supported Compress Format 0x83f3(GL_COMPRESSED_RGBA_S3TC_DXT5"));
}

TEST_F(GLInterfaceTest, IsNoneWithoutCommands) {
    EXPECT_FALSE(InitGLInterface(GLInterface::GLES3, nullptr));
    EXPECT_EQ(GetGLInterface(), GLInterface::NONE);
    EXPECT_EQ(glBindTexture, nullptr);
    EXPECT_FALSE(InitGLInterface(static_cast<GLInterface>(7), nullptr));
    EXPECT_TRUE(InitGLInterface(GLInterface::NONE, nullptr));
    manager_.MakeCurrent(0);
    EXPECT_FALSE(InitGLInterface(GLInterface::GL, nullptr)) << "no context";
}

// --- extensions of mobile drivers

char s_driver; // address of all commands of the fake driver
void *HasAll(const char *) { return &s_driver; }
void *HasNone(const char *) { return nullptr; }

template <class Function>
void *AddressOf(Function *command) {
    return reinterpret_cast<void *>(command);
}

class ExtensionTest : public testing::Test {
protected:
    ExtensionTest() { ResetEntryPoints(); }
    ~ExtensionTest() override { ResetEntryPoints(); }
    GLCaps caps_;
};

TEST_F(ExtensionTest, SetCapabilitiesByTheirExactName) {
    for (const char *name : {"GL_OES_texture_half_float", "GL_ANGLE_depth_texture", "GL_OES_depth24_more"})
        LoadExtension(name, HasAll, caps_);
    EXPECT_EQ(caps_, (GLCaps{.OES_texture_float = true, .OES_depth_texture = true}));
}

TEST_F(ExtensionTest, SetTheCommandsThatTheEngineUses) {
    LoadExtension("GL_OES_vertex_array_object", HasAll, caps_);
    EXPECT_EQ(AddressOf(glBindVertexArray), &s_driver);
    LoadExtension("GL_OES_vertex_array_object", HasNone, caps_);
    EXPECT_EQ(glBindVertexArray, nullptr) << "replaced";

    LoadExtension("GL_ANGLE_framebuffer_blit", HasAll, caps_);
    EXPECT_EQ(AddressOf(glBlitFramebufferANGLE), &s_driver);
    EXPECT_EQ(AddressOf(glBlitFramebuffer), &s_driver);
    LoadExtension("GL_NV_framebuffer_blit", HasNone, caps_);
    EXPECT_EQ(AddressOf(glBlitFramebuffer), &s_driver) << "taken only when empty";

    LoadExtension("GL_EXT_texture_storage", HasAll, caps_);
    EXPECT_EQ(AddressOf(glTexStorage2D), &s_driver);
    EXPECT_EQ(AddressOf(glTextureStorage2DEXT), &s_driver);
    EXPECT_EQ(glTextureStorage2D, nullptr) << "takes other arguments";
    LoadExtension("GL_EXT_draw_buffers", HasAll, caps_);
    EXPECT_EQ(AddressOf(glDrawBuffersARB), &s_driver);
    LoadExtension("GL_EXT_discard_framebuffer", HasAll, caps_);
    EXPECT_EQ(AddressOf(glInvalidateFramebuffer), &s_driver);
}

TEST(GLLog, TruncatesLongLines) {
    auto log = std::make_shared<TextLog>();
    GLLogInfo(0, "nobody hears");
    SetGLLog(log);
    GLLogInfo(0, "%s", std::string(2000, 'x').c_str());
    SetGLLog(nullptr);
    EXPECT_EQ(log->text, std::string(1023, 'x') + "\n");
}

} // namespace
} // namespace kivo::gl
