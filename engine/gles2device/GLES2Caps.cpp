/*
 * Fills the device's capabilities and its adapter description from what the current GL context
 * reports. QueryCaps combines numeric limits, the extension string, the presence of entry points,
 * and the flags from GetGLCaps; it then derives the texture formats and shader models.
 * QueryAdapters describes the one driver in use as a list with a single adapter and a single
 * display mode. A context must be current, since the values come from GL queries.
 */
#include "engine/gles2device/GLES2Caps.h"

#include "engine/common/log/DebugPrintf.h"
#include "engine/common/log/LogPrint.h"
#include "engine/gl/GLInterface.h"
#include "platform/Window.h"

#include <cstdio>
#include <string_view>

namespace kivo::device {

using namespace gl;

namespace {

uint32_t GetNumber(GLenum what) {
    // Stays 0 if the driver rejects the query, so an unknown limit reads as "not available".
    // QueryCaps relies on this for its fallback.
    GLint value = 0;
    glGetIntegerv(what, &value);
    return uint32_t(value);
}

const char *GetText(GLenum what) {
    auto *text = reinterpret_cast<const char *>(glGetString(what));
    // glGetString returns null on an error, and neither string_view nor sscanf accepts null.
    return text ? text : "";
}

struct ApiName {
    GLInterface interface;
    ApiKind kind;
    const char *name;
};
constexpr ApiName kApiNames[] = {
    {GLInterface::GL, ApiKind::GL, "GL"},
    {GLInterface::GLES1, ApiKind::GLES, "GLES"},
    {GLInterface::GLES2, ApiKind::GLES2, "GLES2"},
    {GLInterface::GLES3, ApiKind::GLES3, "GLES3"},
};

struct FormatExtension {
    const char *name; // part of the extension's name
    std::initializer_list<PixelFormat::Id> formats;
};
// The names omit the vendor prefix, so a substring search finds an extension under any vendor's
// name, for example GL_IMG_texture_compression_pvrtc.
const FormatExtension kFormatExtensions[] = {
    {"texture_compression_pvrtc",
     {PixelFormat::IdPVRTC_RGB2, PixelFormat::IdPVRTC_RGBA2, PixelFormat::IdPVRTC_RGB4, PixelFormat::IdPVRTC_RGBA4}},
    {"texture_compression_dxt1", {PixelFormat::IdDXT1}},
    {"texture_compression_s3tc", {PixelFormat::IdDXT1, PixelFormat::IdDXT3, PixelFormat::IdDXT5}},
    {"compressed_ETC1_RGB8_texture", {PixelFormat::IdETC1_RGB8}},
};

void QueryFormats(DeviceCaps &caps, std::string_view extensions) {
    // Clearing is a separate pass because DXT1 is listed under two extensions. In a single pass, a
    // driver with only the dxt1 extension would get DXT1 set and then cleared again by the missing
    // s3tc entry. Formats outside the table keep their value.
    for (const FormatExtension &extension : kFormatExtensions)
        for (PixelFormat::Id format : extension.formats) caps.formatSupport[format] = false;
    for (const FormatExtension &extension : kFormatExtensions)
        if (extensions.find(extension.name) != extensions.npos)
            for (PixelFormat::Id format : extension.formats) caps.formatSupport[format] = true;
}

} // namespace

void AddShaderModels(DeviceCaps &caps, const char *languageVersion) {
    int major = 0, minor = 0;
    // Each number is read as one digit, so "3.30" gives major 3 and minor 3, not 30. Text that
    // does not start with a number adds no models.
    if (std::sscanf(languageVersion, "%1d.%1d", &major, &minor) != 2) return;
    auto add = [&](const char *vertex, const char *pixel) {
        caps.AddVertexProfile(vertex);
        caps.AddPixelProfile(pixel);
    };
    // The models add up, highest first: "3.30" adds 4_0, 3_0, and 2_0, while "1.20" adds only 2_0.
    if (major == 4) add("vs_5_0", "ps_5_0");
    if ((major == 3 || major == 4) && minor >= 3) add("vs_4_0", "ps_4_0");
    if (major == 3 || major == 4) add("vs_3_0", "ps_3_0");
    if (major == 1 || major == 3 || major == 4) add("vs_2_0", "ps_2_0");
}

void QueryCaps(DeviceCaps &caps) {
    const GLCaps &gl = GetGLCaps();
    const std::string_view extensions = GetText(GL_EXTENSIONS);
    auto has = [&](const char *name) { return extensions.find(name) != extensions.npos; };

    caps.textureUnits = caps.maxTextureBlendStages = GetNumber(GL_MAX_TEXTURE_IMAGE_UNITS);
    caps.maxVertexConstants = GetNumber(GL_MAX_VERTEX_UNIFORM_VECTORS);
    // Fallback for drivers that do not know the vector query. Components are single floats, four
    // to a vector, so 4096 components give 1024 vectors, and maxVertexShaderConstants below
    // becomes 256.
    if (!caps.maxVertexConstants) caps.maxVertexConstants = GetNumber(GL_MAX_VERTEX_UNIFORM_COMPONENTS) / 4;
    caps.maxVertexShaderConstants = caps.maxVertexConstants / 4;
    caps.depthBits = GetNumber(GL_DEPTH_BITS);
    caps.maxUserClipPlanes = GetNumber(GL_MAX_CLIP_DISTANCES);
    caps.maxSamples = GetNumber(GL_MAX_SAMPLES);
    caps.maxTextureSize = GetNumber(GL_MAX_TEXTURE_SIZE);
    common::DebugPrintf("The Z-Buffer bits is %d", int(caps.depthBits));
    common::LogPrint(0, "GL_MAX_TEXTURE_IMAGE_UNITS %d", int(caps.textureUnits));
    common::LogPrint(0, "Maximum vertex attribs is %d", int(GetNumber(GL_MAX_VERTEX_ATTRIBS)));
    common::LogPrint(0, "Maximum uniform vector is %d", int(caps.maxVertexConstants));

    caps.nonPowerOfTwoTextures = caps.twoSidedStencil = caps.separateAlphaBlend = true;
    caps.bottomLeftTargets = true;
    // A driver without this query reports 0 and so gets no light prepass.
    caps.lightPrepass = GetNumber(GL_MAX_DRAW_BUFFERS) >= 4;
    caps.desktopOrES3 = GetGLInterface() == GLInterface::GL || GetGLInterface() == GLInterface::GLES3;
    // 32-bit indices are a core feature of desktop GL and GLES3; GLES2 needs the extension.
    caps.indices32 = caps.desktopOrES3 || has("element_index_uint");
    caps.lodBias = has("texture_lod_bias");
    // The GL functions are pointers, so a null one shows that the driver lacks the feature.
    caps.mapBuffer = glMapBuffer != nullptr;
    caps.mapBufferRange = glMapBufferRange != nullptr;
    caps.mappableBuffers = caps.mapBuffer || caps.mapBufferRange;
    caps.instancing = glDrawElementsInstanced != nullptr;
    caps.packedDepthStencil = gl.OES_packed_depth_stencil;
    caps.depth24 = gl.OES_depth24;
    caps.depthTextures = gl.OES_depth_texture;
    caps.floatTextures = gl.OES_texture_float;
    // Inverted, because the flag reports a driver bug.
    caps.fillWhileDrawing = !gl.BUG_FillWhileDrawing;
    caps.programBinaries = has("get_program_binary");
    QueryFormats(caps, extensions);
    AddShaderModels(caps, GetText(GL_SHADING_LANGUAGE_VERSION));

    // Only logs; the caps are already filled and the device carries on.
    if (!gl.EXT_texture_format_BGRA8888 && !gl.APPLE_texture_format_BGRA8888)
        common::LogError("Device do not support BGRA color format! Textures can not be created correctly!");
}

AdapterInfoList QueryAdapters() {
    const platform::Size screen = platform::GetScreenSize();
    // A width or height of 0 falls back to 640 or 480, each on its own. Refresh rate and format
    // are fixed values, not queried.
    const DisplayMode desktop{.width = screen.width ? uint32_t(screen.width) : 640,
                              .height = screen.height ? uint32_t(screen.height) : 480,
                              .flags = DisplayMode::kWindowed | DisplayMode::kFullScreen,
                              .refreshRate = 60,
                              .format = PixelFormat::X8R8G8B8()};
    AdapterInfoList list;
    list.adapters.push_back({.driverProduct = 1,
                             .driverVersion = 1,
                             .driverVersionText = GetText(GL_VERSION),
                             .vendorName = GetText(GL_VENDOR),
                             .description = GetText(GL_RENDERER),
                             .modes = {desktop}});
    for (const ApiName &api : kApiNames) {
        // If no entry matches the interface, apiKind and apiName keep their defaults.
        if (api.interface != GetGLInterface()) continue;
        list.apiKind = api.kind;
        list.apiName = api.name;
    }
    return list;
}

} // namespace kivo::device
