/*
 * Turns the name of one driver extension into a capability flag and function pointers.
 * LoadExtension looks the name up in kExtensions, walks kCommands for the commands of that
 * extension, and passes each address to StoreCommand. The Names rule of the extension decides
 * which pointers receive the address, so that the engine can call glMapBuffer where the driver
 * offers glMapBufferOES. The pointers are shared by the whole program, so extensions loaded
 * earlier influence whether a later one still fills a plain name.
 */
#include "engine/gl/EntryPoints.h"
#include "engine/gl/GLLog.h"
#include "engine/gl/Tables.h"

#include <algorithm>
#include <cstring>
#include <string>

namespace kivo::gl {

namespace {

// The function pointers in which an extension's functions are stored. Plain means the name without the vendor suffix.
enum class Names { None, Own, Plain, OwnAndPlain, ArbAndPlain };

struct Extension {
    std::string_view name;
    Names names;
    // The member of GLCaps to set to true. Null for extensions that only bring functions.
    bool GLCaps::*capability = nullptr;
};

// The search compares whole names, so the order is free. Variants of one feature can set the same
// member: GL_OES_depth_texture and GL_ANGLE_depth_texture both set OES_depth_texture. An entry
// with Names::None stores no functions, so it needs a capability to have an effect.
constexpr Extension kExtensions[] = {
    {"GL_OES_blend_equation_separate", Names::Plain},
    {"GL_OES_blend_func_separate", Names::Plain},
    {"GL_OES_blend_subtract", Names::Plain},
    {"GL_OES_framebuffer_object", Names::Plain},
    {"GL_OES_point_size_array", Names::Own},
    {"GL_OES_single_precision", Names::OwnAndPlain},
    {"GL_OES_texture_cube_map", Names::Plain, &GLCaps::OES_texture_cube_map},
    {"GL_OES_depth24", Names::None, &GLCaps::OES_depth24},
    {"GL_OES_depth32", Names::None, &GLCaps::OES_depth32},
    {"GL_OES_mapbuffer", Names::Plain},
    {"GL_OES_stencil8", Names::None, &GLCaps::OES_stencil8},
    {"GL_OES_texture_float", Names::None, &GLCaps::OES_texture_float},
    {"GL_OES_texture_half_float", Names::None, &GLCaps::OES_texture_float},
    {"GL_OES_texture_npot", Names::None, &GLCaps::OES_texture_npot},
    {"GL_EXT_texture_filter_anisotropic", Names::None, &GLCaps::EXT_texture_filter_anisotropic},
    {"GL_OES_depth_texture", Names::None, &GLCaps::OES_depth_texture},
    {"GL_OES_packed_depth_stencil", Names::None, &GLCaps::OES_packed_depth_stencil},
    {"GL_OES_texture_3D", Names::Plain},
    {"GL_OES_get_program_binary", Names::Plain},
    {"GL_AMD_performance_monitor", Names::Own},
    {"GL_EXT_texture_format_BGRA8888", Names::None, &GLCaps::EXT_texture_format_BGRA8888},
    {"GL_NV_fence", Names::Own},
    {"GL_QCOM_driver_control", Names::Own},
    {"GL_APPLE_texture_2D_limited_npot", Names::None, &GLCaps::APPLE_texture_2D_limited_npot},
    {"GL_EXT_texture_lod_bias", Names::None, &GLCaps::EXT_texture_lod_bias},
    {"GL_QCOM_extended_get", Names::Own},
    {"GL_QCOM_extended_get2", Names::Own},
    {"GL_EXT_discard_framebuffer", Names::OwnAndPlain},
    {"GL_EXT_blend_minmax", Names::None, &GLCaps::EXT_blend_minmax},
    {"GL_EXT_multi_draw_arrays", Names::OwnAndPlain},
    {"GL_QCOM_tiled_rendering", Names::Own},
    {"GL_OES_vertex_array_object", Names::Plain},
    {"GL_NV_coverage_sample", Names::Own},
    {"GL_IMG_multisampled_render_to_texture", Names::OwnAndPlain},
    {"GL_APPLE_framebuffer_multisample", Names::OwnAndPlain},
    {"GL_APPLE_texture_format_BGRA8888", Names::None, &GLCaps::APPLE_texture_format_BGRA8888},
    {"GL_ANGLE_framebuffer_blit", Names::OwnAndPlain},
    {"GL_ANGLE_framebuffer_multisample", Names::OwnAndPlain},
    {"GL_OES_EGL_image_external", Names::None, &GLCaps::OES_EGL_image_external},
    {"GL_QCOM_alpha_test", Names::Plain},
    {"GL_NV_draw_buffers", Names::OwnAndPlain},
    {"GL_NV_read_buffer", Names::OwnAndPlain},
    {"GL_NV_texture_npot_2D_mipmap", Names::None, &GLCaps::NV_texture_npot_2D_mipmap},
    {"GL_EXT_debug_label", Names::Own},
    {"GL_EXT_debug_marker", Names::Own},
    {"GL_EXT_occlusion_query_boolean", Names::Plain},
    {"GL_EXT_separate_shader_objects", Names::Plain},
    {"GL_EXT_multisampled_render_to_texture", Names::OwnAndPlain},
    {"GL_EXT_robustness", Names::ArbAndPlain},
    {"GL_EXT_texture_storage", Names::Plain, &GLCaps::EXT_texture_storage},
    {"GL_ANGLE_instanced_arrays", Names::OwnAndPlain},
    {"GL_ANGLE_translated_shader_source", Names::Own},
    {"GL_KHR_debug", Names::Plain},
    {"GL_EXT_map_buffer_range", Names::Plain},
    {"GL_APPLE_copy_texture_levels", Names::Own},
    {"GL_APPLE_sync", Names::Plain},
    {"GL_EXT_multiview_draw_buffers", Names::Own},
    {"GL_NV_draw_texture", Names::Own},
    {"GL_NV_3dvision_settings", Names::Own},
    {"GL_NV_texture_array", Names::OwnAndPlain},
    {"GL_NV_pixel_buffer_object", Names::None, &GLCaps::NV_pixel_buffer_object},
    {"GL_NV_bgr", Names::None, &GLCaps::NV_bgr},
    {"GL_ANGLE_depth_texture", Names::None, &GLCaps::OES_depth_texture},
    {"GL_NV_draw_instanced", Names::OwnAndPlain},
    {"GL_NV_framebuffer_blit", Names::OwnAndPlain},
    {"GL_NV_framebuffer_multisample", Names::OwnAndPlain},
    {"GL_NV_instanced_arrays", Names::OwnAndPlain},
    {"GL_NV_texture_border_clamp", Names::None, &GLCaps::NV_texture_border_clamp},
    {"GL_EXT_disjoint_timer_query", Names::Plain},
    {"GL_EXT_draw_buffers", Names::ArbAndPlain},
    {"GL_EXT_instanced_arrays", Names::OwnAndPlain},
    {"GL_EXT_draw_instanced", Names::OwnAndPlain},
    {"GL_NV_copy_buffer", Names::OwnAndPlain},
    {"GL_NV_non_square_matrices", Names::OwnAndPlain},
    {"GL_NV_blend_equation_advanced", Names::Own},
    {"GL_NV_blend_equation_advanced_coherent", Names::Own},
    {"GL_INTEL_performance_query", Names::Own},
    {"GL_KHR_blend_equation_advanced", Names::Own},
    {"GL_KHR_blend_equation_advanced_coherent", Names::Own},
    {"GL_OES_sample_shading", Names::ArbAndPlain},
    {"GL_OES_texture_stencil8", Names::None, &GLCaps::OES_texture_stencil8},
    {"GL_OES_texture_storage_multisample_2d_array", Names::OwnAndPlain},
    {"GL_EXT_texture_border_clamp", Names::None, &GLCaps::EXT_texture_border_clamp},
    {"GL_OES_texture_border_clamp", Names::None, &GLCaps::OES_texture_border_clamp},
    {"GL_NV_polygon_mode", Names::Plain},
};

// Functions whose name without the suffix has another meaning.
struct PlainName {
    // The full name with its suffix; it is compared before anything is cut off.
    std::string_view command;
    std::string_view plain; // the pointer to use; empty: none
};
constexpr PlainName kPlainNames[] = {
    {"glDiscardFramebufferEXT", "glInvalidateFramebuffer"},
    {"glTextureStorage1DEXT", ""},
    {"glTextureStorage2DEXT", ""},
    {"glTextureStorage3DEXT", ""},
};

// Binary search, so kCommands must be sorted by name in byte order; otherwise commands that exist
// would not be found. Returns null for an unknown name.
const CommandEntry *FindCommand(std::string_view name) {
    auto found =
        std::lower_bound(kCommands.begin(), kCommands.end(), name,
                         [](const CommandEntry &entry, std::string_view wanted) { return entry.name < wanted; });
    // lower_bound stops at the first name that is not smaller, which can be a different command,
    // so the name is compared once more.
    return found != kCommands.end() && found->name == name ? &*found : nullptr;
}

// The command must end with the suffix, which LoadExtension checks. With suffix OES,
// glMapBufferOES loses its last 3 characters and becomes glMapBuffer. The exceptions in
// kPlainNames come first, and their result may be empty.
std::string PlainNameOf(std::string_view command, std::string_view suffix) {
    for (const PlainName &special : kPlainNames)
        if (special.command == command) return std::string(special.plain);
    return std::string(command.substr(0, command.size() - suffix.size()));
}

// IfEmpty keeps a pointer that is already set, so a function loaded earlier under the plain name
// wins over the extension's version.
enum class Place { Replace, IfEmpty };

// Returns false if the engine has no function pointer of this name.
bool Store(std::string_view name, void *address, Place place) {
    const CommandEntry *command = FindCommand(name);
    if (!command) return false;
    void *present = nullptr;
    // The pointer is read as bytes for the same reason that it is written as bytes: its real type
    // is a function pointer, not void *.
    std::memcpy(&present, command->pointer, sizeof present);
    if (place == Place::Replace || !present) std::memcpy(command->pointer, &address, sizeof address);
    return true;
}

// Applies the Names rule to one address. For glDiscardFramebufferEXT with OwnAndPlain, the address
// replaces the pointer of that name, and also goes to glInvalidateFramebuffer if that one is still
// null.
void StoreCommand(const CommandEntry &command, std::string_view suffix, Names names, void *address) {
    std::string plain = PlainNameOf(command.name, suffix);
    switch (names) {
    case Names::None:
        break;
    case Names::Own:
        Store(command.name, address, Place::Replace);
        break;
    case Names::Plain:
        // If the engine has no pointer with the plain name, the address goes to the name with the
        // suffix instead, so that it is not lost. This is also the way for glTextureStorage2DEXT,
        // whose plain name is empty.
        if (!Store(plain, address, Place::Replace)) Store(command.name, address, Place::Replace);
        break;
    case Names::OwnAndPlain:
        Store(command.name, address, Place::Replace);
        // The result is ignored: the address is already stored under its own name, and a plain
        // pointer need not exist.
        Store(plain, address, Place::IfEmpty);
        break;
    case Names::ArbAndPlain:
        // The ARB name is built from the plain one: glDrawBuffersEXT becomes glDrawBuffers, then
        // glDrawBuffersARB.
        Store(plain + "ARB", address, Place::Replace);
        Store(plain, address, Place::IfEmpty);
        break;
    }
}

} // namespace

void LoadExtension(std::string_view name, GetProcFunction getProc, GLCaps &caps) {
    GLLogInfo(0, "Extension %.*s", static_cast<int>(name.size()), name.data());
    auto extension = std::find_if(std::begin(kExtensions), std::end(kExtensions),
                                  [&](const Extension &known) { return known.name == name; });
    if (extension == std::end(kExtensions)) return;
    // Set as soon as the name is known, whether or not the driver returns addresses for its
    // functions.
    if (extension->capability) caps.*extension->capability = true;

    // Only names from kExtensions get this far, and each has a second underscore. Here it is at
    // index 6, so 6 - 3 = 3 characters are taken from index 3.
    std::string_view suffix = name.substr(3, name.find('_', 3) - 3); // GL_OES_mapbuffer: OES
    for (const CommandEntry &command : kCommands) {
        // A section can also contain commands without the suffix. They are skipped, because
        // PlainNameOf would cut off a part of their real name.
        bool its = kSections[command.section] == name && std::string_view(command.name).ends_with(suffix);
        // The driver is asked for the name with the suffix, even if the address is then stored
        // only under another name.
        if (its) StoreCommand(command, suffix, extension->names, getProc(command.name));
    }
}

} // namespace kivo::gl
