/*
 * Holds the process-wide OpenGL interface and its capabilities, and sets both up in
 * InitGLInterface. The steps build on each other: the functions are loaded first, then the basic
 * capabilities are chosen, extensions may add to them, and the format tables and driver probes
 * receive the result. If loading fails, everything is reset to NONE.
 */
#include "engine/gl/GLInterface.h"

#include "engine/gl/DriverProbes.h"
#include "engine/gl/EntryPoints.h"
#include "engine/gl/MobileDevices.h"

#include <algorithm>
#include <string_view>

namespace kivo::gl {

namespace {

GLInterface s_interface = GLInterface::NONE;
GLCaps s_caps;

constexpr GLCaps kDesktopCaps{
    .OES_texture_cube_map = true,
    .OES_depth24 = true,
    .OES_depth32 = true,
    .OES_stencil8 = true,
    .OES_texture_float = true,
    .OES_texture_npot = true,
    .OES_depth_texture = true,
    .OES_packed_depth_stencil = true,
    .EXT_texture_lod_bias = true,
    .EXT_blend_minmax = true,
    .APPLE_texture_format_BGRA8888 = true,
    .NV_texture_border_clamp = true,
    .EXT_texture_border_clamp = true,
    .OES_texture_border_clamp = true,
};

bool LoadCommands(GLInterface kind) {
    switch (kind) {
    case GLInterface::GL:
        return LoadEntryPoints();
    case GLInterface::GLES1:
        return LoadGLES1EntryPoints();
    case GLInterface::GLES2:
        return LoadGLES2EntryPoints();
    case GLInterface::GLES3:
        return LoadGLES3EntryPoints();
    default:
        return false;
    }
}

void ShutDown() {
    ResetEntryPoints();
    s_interface = GLInterface::NONE;
    s_caps = {};
}

// Stops at the first empty name.
void LoadExtensions(GetProcFunction getProc) {
    auto *text = reinterpret_cast<const char *>(glGetString(GL_EXTENSIONS));
    std::string_view rest = text ? text : "";
    while (!rest.empty() && rest.front() != ' ') {
        // For "GL_A GL_B", the first pass takes 4 characters and removes 5, including the space.
        // In the second, find returns npos, so min limits both lengths to the 4 that are left.
        size_t end = std::min(rest.find(' '), rest.size());
        LoadExtension(rest.substr(0, end), getProc, s_caps);
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
}

} // namespace

bool InitGLInterface(GLInterface kind, GetProcFunction getProc) {
    // NONE has no commands to load, so it also ends up here. For NONE the reset is the wanted
    // result and counts as success.
    if (!LoadCommands(kind)) {
        ShutDown();
        return kind == GLInterface::NONE;
    }
    s_interface = kind;
    s_caps = kind == GLInterface::GL ? kDesktopCaps : GetMobileCaps(kind);
    if (getProc) LoadExtensions(getProc);
    SetUpFormats(kind, s_caps);
    ProbeDriver(kind, s_caps);
    return true;
}

GLInterface GetGLInterface() { return s_interface; }
const GLCaps &GetGLCaps() { return s_caps; }

} // namespace kivo::gl
