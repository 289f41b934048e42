// Render targets, which scripts know by their ids.
#include "engine/device/KivoDevice.h"
#include "engine/scriptmodules/render/Shared.h"
#include "engine/utils/profiling/IMemMonitor.h"

namespace kivo::python::render_module {

namespace {

using TextureArg = Arg<ITexture, "a texture is required!", &PyExc_ValueError>;
using TextureOrNone = Arg<ITexture *, "a texture is required!", &PyExc_ValueError>;

// Used as the default of create_render_target and as the fixed depth format of
// create_back_buffer_viewport. It has to be constexpr because it is a template argument of Opt.
constexpr uint32_t kD24S8 = 21; // the number of the format in scripts

// Lets the functions that create a target check the new id and set up the target in one
// expression. It must get an id that was just created: the check covers only kNoTarget, and the
// pointer from GetRenderTarget is used without a test.
IRenderTarget &RequireTarget(TargetId made, const char *failure) {
    if (made == kNoTarget) Raise(PyExc_ValueError, "%s", failure);
    return *Renderer().GetRenderTarget(made);
}

// The id that is returned stands for a target that lives on in the renderer until ReleaseTarget
// gets it, so the script has to keep it.
int CreateTarget(PyObject *destination, Opt<PyObject *> drawnInto, Opt<uint32_t, kD24S8> depthFormat, Opt<int> cubeFace,
                 Opt<uint32_t> color) {
    // The monitor covers everything up to the end of the function, so it has to be created before
    // the target is.
    utils::ScopedMemMonitor monitor("Create render target");
    ITexture &texture = ReadValue<TextureArg>(destination);
    // A missing argument is a null pointer, which must not be passed to ReadValue. If the script
    // passes None itself, TextureOrNone handles it, and both ways mean that there is no second
    // texture.
    ITexture *other = drawnInto.value ? ReadValue<TextureOrNone>(drawnInto).value : nullptr;
    const TargetId id = Renderer().CreateTextureTargetWithDepth(
        &texture, other, image::PixelFormatFromId(int(depthFormat)), uint32_t(cubeFace));
    RequireTarget(id, "create render target error!").SetClearColor(color.value);
    return id;
}

// cubeFace is not used, but its place must stay: color comes after it, and would otherwise be read
// from the wrong argument.
int CreateSurfaceTarget(PyObject *destination, uint32_t width, uint32_t height, uint32_t format, uint32_t depthFormat,
                        uint32_t samples, Opt<int> /*cubeFace*/, Opt<uint32_t> color) {
    utils::ScopedMemMonitor monitor("Create render target");
    ITexture &texture = ReadValue<TextureArg>(destination);
    // Only the color format goes through ToColorFormat, where id 2 selects the default
    // PixelFormat. The depth format is looked up directly, so the same id has no special meaning
    // there.
    const TargetId id = Renderer().CreateTextureTarget(&texture, int(width), int(height), ToColorFormat(int(format)),
                                                       image::PixelFormatFromId(int(depthFormat)), int(samples));
    RequireTarget(id, "register render target error!").SetClearColor(color.value);
    return id;
}

// Both textures are null, because this target is a part of the window. The viewport is what limits
// it to the given rectangle.
int CreateBackBufferViewport(int x, int y, int width, int height) {
    const TargetId id = Renderer().CreateTextureTargetWithDepth(nullptr, nullptr, image::PixelFormatFromId(kD24S8));
    RequireTarget(id, "create render target error!").SetViewport({x, y, width, height});
    return id;
}

void ReleaseTarget(int id) {
    // An id outside the valid range, such as -1, becomes kNoTarget and is ignored without an
    // error, so scripts can release an id that they never got.
    if (ToTargetId(id) != kNoTarget) Renderer().ReleaseRenderTarget(ToTargetId(id));
}

void SetTarget(int id) {
    // An id that ToTargetId has to change is an error here, while ReleaseTarget ignores it. The
    // test compares with `id` and not with kNoTarget, so the number of kNoTarget itself is passed
    // on, and the renderer decides about it.
    if (ToTargetId(id) != id || !Renderer().SetRenderTarget(ToTargetId(id)))
        Raise(PyExc_ValueError, "set render target error!");
}

// Does nothing. The optional argument keeps calls with and without a mode working.
void ClearScreen(Opt<int>) {}
void InvalidateFbo() { Require(Service<ID3DDevice>::Get().GetDevice()).InvalidateFBO(); }

// The help texts promise ValueError for targets that cannot be created or set. This comes from
// RequireTarget and SetTarget, so keep the type of the exception when you change them.
constexpr PyMethodDef kFunctions[] = {
    Function<CreateTarget>(
        "create_render_target",
        "create_render_target(dest_texture, rt_texture = None, depth_format = PIXEL_FMT_D24S8, cube_map_idx = 0, color "
        "= 0) -> id\n"
        "Lets scene.render draw into a texture. color is the background, as 0xAARRGGBB. On OpenGL, the texture begins "
        "with its last row. There can be 254 targets: release those that you no longer need."),
    Function<CreateSurfaceTarget>(
        "create_render_target_surface",
        "create_render_target_surface(dest_texture, width, height, format, depth_format, multisample, cube_map_idx = "
        "0, color = 0) -> id\n"
        "Like create_render_target, with smooth edges. multisample is the number of samples."),
    Function<CreateBackBufferViewport>("create_back_buffer_viewport",
                                       "create_back_buffer_viewport(x, y, width, height) -> id\n"
                                       "Makes a render target of a part of the window, in pixels."),
    Function<ReleaseTarget>("release_render_target", "release_render_target(id)\n"
                                                     "Releases a render target."),
    Function<SetTarget>("set_render_target",
                        "set_render_target(id)\n"
                        "Sets where scene.render draws by default, for the rest of this frame. 255 is the window. "
                        "Raises ValueError if there is no render target with this id."),
    Function<ClearScreen>("clear_screen", "clear_screen(mode = CLEAR_ALL)\n"
                                          "Has no effect."),
    Function<InvalidateFbo>(
        "invalidate_fbo",
        "invalidate_fbo()\n"
        "Connects the window to the graphics device again in the next frame. Has no effect on Direct3D."),
};

} // namespace

// Hands out the static table, which can be read at any time after this call.
FunctionTable TargetFunctions() { return kFunctions; }

} // namespace kivo::python::render_module
