#pragma once

#include "engine/gl/GL.h"

namespace kivo::gl {

// The kind of OpenGL in use. Desktop systems always have GL.
enum class GLInterface : int { NONE = 0, GL = 1, GLES1 = 2, GLES2 = 3, GLES3 = 4 };

// Optional features that the driver supports, and its known bugs (BUG_).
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
    bool BUG_ActiveUniformArraySize = false; // reports how many elements of an array are used, not its size
    bool BUG_ActiveAttributeCount = false;   // reports one attribute too few
    bool BUG_MapUnsynchronizedBit = false;   // buffers that are mapped without synchronization get wrong contents
    bool BUG_FillWhileDrawing = false;       // may crash if one thread creates a texture while another one draws

    // Support for textures whose size is not a power of two. 0: none, 1: without mipmaps and repeat, 2: with mipmaps,
    // 3: full.
    unsigned NpotLevel() const {
        return OES_texture_npot ? 3 : NV_texture_npot_2D_mipmap ? 2 : APPLE_texture_2D_limited_npot ? 1 : 0;
    }
    bool operator==(const GLCaps &) const = default;
};

// Returns the address of a GL function, or null.
using GetProcFunction = void *(*)(const char *name);

// Sets the function pointers, the capabilities, and the format tables (Formats.h) from the current context. NONE clears
// the pointers again. `getProc` is only needed for mobile drivers, whose extensions are loaded one by one. If the
// functions are not available, returns false and leaves the interface at NONE.
bool InitGLInterface(GLInterface kind, GetProcFunction getProc);

// Can be called on all threads while there is a context.
GLInterface GetGLInterface();
const GLCaps &GetGLCaps();

} // namespace kivo::gl
