#pragma once

#include "engine/gl/GL.h"

namespace kivo::gl {

// The kind of OpenGL that runs. A desktop has the first only.
enum class GLInterface : int { NONE = 0, GL = 1, GLES1 = 2, GLES2 = 3, GLES3 = 4 };

// What the driver offers beyond the least, and what it is known to do wrong.
struct GLCaps {
    bool OES_texture_cube_map = false;
    bool OES_depth24 = false;
    bool OES_depth32 = false;
    bool OES_stencil8 = false;
    bool OES_texture_float = false;
    bool OES_texture_npot = false;
    bool EXT_texture_filter_anisotropic = false;
    bool OES_depth_texture = false;
    bool OES_packed_depth_stencil = false;
    bool EXT_texture_format_BGRA8888 = false;
    bool APPLE_texture_2D_limited_npot = false;
    bool EXT_texture_lod_bias = false;
    bool EXT_blend_minmax = false;
    bool APPLE_texture_format_BGRA8888 = false;
    bool OES_EGL_image_external = false;
    bool NV_texture_npot_2D_mipmap = false;
    bool EXT_texture_storage = false;
    bool NV_pixel_buffer_object = false;
    bool NV_bgr = false;
    bool NV_texture_border_clamp = false;
    bool OES_texture_stencil8 = false;
    bool EXT_texture_border_clamp = false;
    bool OES_texture_border_clamp = false;
    bool BUG_ActiveUniformArraySize = false; // tells how much of an array is used, not its size
    bool BUG_ActiveAttributeCount = false;   // leaves one attribute out
    bool BUG_MapUnsynchronizedBit = false;   // buffers mapped without waiting come out wrong
    bool BUG_FillWhileDrawing = false;       // may crash when one thread makes a texture while another one draws

    // How textures may be sized that are no power of two: 0 not at all, 1 without mipmaps and repetition, 2 with
    // mipmaps, 3 like all others.
    unsigned NpotLevel() const {
        return OES_texture_npot ? 3 : NV_texture_npot_2D_mipmap ? 2 : APPLE_texture_2D_limited_npot ? 1 : 0;
    }
    bool operator==(const GLCaps &) const = default;
};

// Gives the address of a command by its name, or null.
using GetProcFunction = void *(*)(const char *name);

// Fills the command pointers, the capabilities and the format tables (Formats.h) from the context that is current; NONE
// empties the pointers again. With `getProc` the driver's extensions are gone through one by one, as mobile drivers
// need it. False, with NONE left, when there are no commands of that kind.
bool InitGLInterface(GLInterface kind, GetProcFunction getProc);

// Read by all threads while there is a context.
GLInterface GetGLInterface();
const GLCaps &GetGLCaps();

} // namespace kivo::gl
