// Shader levels, lighting and the window's mode.
#include "engine/device/KivoDevice.h"
#include "engine/game/IGame.h"
#include "engine/math3d/ColorChannels.h"
#include "engine/scriptmodules/render/Shared.h"
#include "engine/world/IWorld.h"
#include "engine/world/scene/IScene.h"

namespace kivo::python::render_module {

namespace {

// One body serves all functions that exist only by name. The name is a template argument, so each
// instance logs its own, such as render.enable_INTZ. The other types only describe the arguments
// to accept: enable_INTZ takes a bool, and get_weather takes nothing.
template <Literal name, class... Ignored>
void WarnUnsupported(Ignored...) {
    common::LogWarning("render.%s is not supported by this client!", name.text);
}

// Updates the lights, because some only cast a shadow with deferred lighting.
void EnableDeferredLighting(bool enable) {
    // The mode has to change before the lights are refreshed, or they would be updated for the old
    // one.
    Renderer().EnableDeferredLighting(enable);
    // Without a world or an active scene there are no lights to update, and only the renderer's
    // mode changes.
    const world::IWorld *world = common::g_interfaces.world;
    if (world::IScene *scene = world ? world->GetActiveScene() : nullptr) scene->RefreshLights();
}

// Changes the window first, so that the UI and the scripts already find the new size when they are notified of the
// device's reset. The picture gets the actual size of the window, because a full-screen window keeps that of the
// desktop.
int SetRenderMode(int width, int height, int depth, bool isWindowed, std::optional<int> samples) {
    game::IGame &game = Service<game::IGame>::Get();
    // This is a copy, so the changes below do not reach the game before SetResolution. Settings
    // that the script does not pass, such as verticalSync, keep their current values.
    game::RenderSettings window = game.GetRenderSettings();
    window.clientWidth = width;
    window.clientHeight = height;
    window.windowed = isWindowed;
    // Only a missing argument keeps the current number of samples. A 0 from the script is a value
    // and replaces it.
    window.multiSample = samples.value_or(window.multiSample);
    // Use all settings of the window, so that the device is not reset again.
    render::DeviceMode mode{width, height, depth, isWindowed, window.multiSample, window.verticalSync};
    ID3DDevice &service = Service<ID3DDevice>::Get();
    service.CheckDevice();
    // The mode is tested before the window is touched, so a refused mode leaves the window as it
    // was. At this point `mode` still has the size that the script asked for.
    if (!service.CheckMode(mode)) return -1;
    // If the window cannot change, the renderer is not called, and its mode stays as it is.
    if (!game.SetResolution(window)) return -1;
    // Reads the settings again, because `window` still holds the requested size. If a script asks
    // for 1280 x 720 in full screen on a desktop of 1920 x 1080, and the window keeps the size of
    // the desktop, the mode passed on is 1920 x 1080.
    mode.width = game.GetRenderSettings().clientWidth;
    mode.height = game.GetRenderSettings().clientHeight;
    // The renderer's own result goes to the script, so success up to here does not yet decide what
    // the script gets.
    return Renderer().SetRenderMode(mode);
}

// The index of the adapter is accepted but not used: the facts are those of the first adapter in
// the list, whichever number is passed.
Ref GetAdapterInfo(Opt<uint32_t>) {
    // The depth in the result is this fixed number. It is not read from the display mode.
    constexpr int colorDepth = 32;
    const device::AdapterInfoList &list = Require(Service<ID3DDevice>::Get().GetDevice()).GetAdapterInfoList();
    // An empty list gives a default AdapterInfo, so scripts still get a tuple of the usual length.
    const device::AdapterInfo adapter = list.adapters.empty() ? device::AdapterInfo() : list.adapters.front();
    // A default AdapterInfo, or an adapter that lists no modes, must not reach GetMode, because
    // there is no entry that currentMode could stand for.
    const device::DisplayMode mode =
        adapter.modes.empty() ? device::DisplayMode() : adapter.GetMode(adapter.currentMode);
    // Scripts unpack this tuple by position, so its order and length must match the help text of
    // get_adapter_info.
    return MakeTuple(mode.width, mode.height, mode.refreshRate, colorDepth, adapter.description, list.apiName);
}

std::pair<int, int> GetViewportSize() {
    // The default constructor of the pair sets both numbers to 0, so they are defined even before
    // the renderer writes to them through its reference parameters.
    std::pair<int, int> size;
    Renderer().GetViewportSize(size.first, size.second);
    return size;
}

// Scripts pass one integer, and the renderer takes a color with separate channels. In 0xFF804020,
// alpha is 0xFF, red 0x80, green 0x40 and blue 0x20.
void SetPointLightRef(uint32_t argb) { Renderer().SetPointLightRef(math3d::ToColor(argb)); }

// Does nothing, but stays so that scripts that call set_d3d_mark do not fail.
void SetD3DMark(const char *) {}
void ShowVideoTexture(bool isShown) { Renderer().EnableVideoPrimitive(isShown); }

// Some script names are misspelled, such as enable_defered_lighting. They are the names that
// scripts call, so correcting them here would break those scripts. In set_shader_level, the
// default of enable_specific is part of its Opt type and has to agree with the help text.
constexpr PyMethodDef kFunctions[] = {
    Function<&IRenderer::IsDeferredLightingEnabled>("is_defered_lighting_enable",
                                                    "is_defered_lighting_enable() -> bool\n"
                                                    "Returns whether deferred lighting is on."),
    Function<EnableDeferredLighting>("enable_defered_lighting",
                                     "enable_defered_lighting(enable)\n"
                                     "Switches deferred lighting on or off, which is faster with many lights."),
    Function<&IRenderer::ReloadDeferredShader>(
        "reload_deferred_shader", "reload_deferred_shader()\n"
                                  "Reads the shaders of deferred lighting again, after you have edited them."),
    Function<&IRenderer::SetShaderLevel, int, Opt<bool, true>>(
        "set_shader_level", "set_shader_level(level, enable_specific = True)\n"
                            "Sets the quality of shaders, for materials that are loaded from now on. Level 0 uses the "
                            "shaders of the materials, and the others those of init_shader_config. On Direct3D, this "
                            "only works if enable_specific is False."),
    Function<&IRenderer::GetShaderLevel>("get_shader_level", "get_shader_level() -> int\n"
                                                             "Returns the level of set_shader_level."),
    Function<&IRenderer::InitShaderConfig>("init_shader_config",
                                           "init_shader_config(filename)\n"
                                           "Loads the file that lists the shaders for each level of set_shader_level."),
    Function<WarnUnsupported<"enable_INTZ", bool>>("enable_INTZ", "enable_INTZ(enable)\n"
                                                                  "Logs a warning, and has no other effect."),
    Function<WarnUnsupported<"enable_reflect_water", bool>>("enable_reflect_water",
                                                            "enable_reflect_water(enable)\n"
                                                            "Logs a warning, and has no other effect."),
    Function<WarnUnsupported<"enable_weather", bool>>("enable_weather", "enable_weather(enable)\n"
                                                                        "Logs a warning, and has no other effect."),
    Function<WarnUnsupported<"get_weather">>("get_weather", "get_weather() -> None\n"
                                                            "Logs a warning, and has no other effect."),
    Function<SetRenderMode>(
        "set_render_mode",
        "set_render_mode(width, height, depth, windowed, multisample = as before) -> 0 or -1\n"
        "Sets the size of the window. Returns -1 if this is not possible. game3d.set_window_size does the same."),
    Function<GetAdapterInfo>(
        "get_adapter_info",
        "get_adapter_info(adapter_idx = 0) -> (width, height, refresh_rate, depth, description, driver)\n"
        "Returns facts about the screen and the graphics card."),
    Function<&IRenderer::SetBackgroundColor, uint32_t>(
        "set_background_color",
        "set_background_color(color)\n"
        "Sets the color of the window while no scene is active, as 0xAARRGGBB. A scene has its own background_color."),
    Function<GetViewportSize>("get_viewport_size", "get_viewport_size() -> (width, height)\n"
                                                   "Returns the size of the window in pixels."),
    Function<&IRenderer::GetFrameTime>("get_frametime", "get_frametime() -> milliseconds\n"
                                                        "Returns how long the game has been running."),
    Function<SetPointLightRef>(
        "set_point_light_ref",
        "set_point_light_ref(color)\n"
        "Sets a color, 0xAARRGGBB, that shaders get for the point lights that are created from now on."),
    Function<SetD3DMark>("set_d3d_mark", "set_d3d_mark(mark)\n"
                                         "Has no effect."),
    Function<ShowVideoTexture>("show_video_texture", "show_video_texture(show)\n"
                                                     "Shows or hides the picture of a video camera behind everything "
                                                     "else. It is black, because this client uses no camera."),
};

} // namespace

// Gives the table to code outside this file, where the unnamed namespace hides everything else.
// The array is static, so it outlives the call.
FunctionTable ShadingFunctions() { return kFunctions; }

} // namespace kivo::python::render_module
