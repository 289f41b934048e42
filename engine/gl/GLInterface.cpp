#include "engine/gl/GLInterface.h"

#include "engine/gl/DriverProbes.h"
#include "engine/gl/EntryPoints.h"
#include "engine/gl/Formats.h"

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

constexpr GLCaps kMobile2Caps{
    .OES_texture_cube_map = true, .OES_stencil8 = true, .APPLE_texture_2D_limited_npot = true};

constexpr GLCaps kMobile3Caps{
    .OES_texture_cube_map = true,
    .OES_depth24 = true,
    .OES_depth32 = true,
    .OES_stencil8 = true,
    .OES_texture_float = true,
    .OES_texture_npot = true,
    .OES_depth_texture = true,
    .OES_packed_depth_stencil = true,
    .EXT_blend_minmax = true,
};

struct Kind {
    GLInterface kind;
    bool (*load)();
    GLCaps caps;
};

constexpr Kind kKinds[] = {
    {GLInterface::GL, LoadEntryPoints, kDesktopCaps},
    {GLInterface::GLES1, LoadGLES1EntryPoints, {}},
    {GLInterface::GLES2, LoadGLES2EntryPoints, kMobile2Caps},
    {GLInterface::GLES3, LoadGLES3EntryPoints, kMobile3Caps},
};

void ShutDown() {
    ResetEntryPoints();
    s_interface = GLInterface::NONE;
    s_caps = {};
}

// Ends at the first empty name.
void LoadExtensions(GetProcFunction getProc) {
    auto *text = reinterpret_cast<const char *>(glGetString(GL_EXTENSIONS));
    std::string_view rest = text ? text : "";
    while (!rest.empty() && rest.front() != ' ') {
        size_t end = std::min(rest.find(' '), rest.size());
        LoadExtension(rest.substr(0, end), getProc, s_caps);
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
}

} // namespace

bool InitGLInterface(GLInterface kind, GetProcFunction getProc) {
    auto known =
        std::find_if(std::begin(kKinds), std::end(kKinds), [&](const Kind &each) { return each.kind == kind; });
    if (known == std::end(kKinds) || !known->load()) {
        ShutDown();
        return kind == GLInterface::NONE;
    }
    s_interface = kind;
    s_caps = known->caps;
    if (getProc) LoadExtensions(getProc);
    SetUpFormats(kind, s_caps);
    ProbeDriver(kind, s_caps);
    return true;
}

GLInterface GetGLInterface() { return s_interface; }
const GLCaps &GetGLCaps() { return s_caps; }

} // namespace kivo::gl
