// world.scene: its light, fog, weather and materials, and explicit updates and draws.

#include "engine/common/FrameTimeControl.h"
#include "engine/render/IRenderer.h"
#include "engine/script/Extend.h"
#include "engine/script/Services.h"
#include "engine/scriptmodules/RenderValues.h"
#include "engine/world/scene/SceneEnvironment.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/ScriptValues.h"
#include "engine/world/script/WorldModule.h"

namespace kivo::world {

using namespace python;

namespace {

using Number = Loose<float>;

// --- Environment

Long GetAmbientColor(const IScene &self) { return {self.GetAmbientColor().value}; }
// Ends in the same SetAmbientColor that the ambient_color property uses, so both ways of setting
// the light change the same state. This one adds a warning for the script's author.
void SetAmbientLight(IScene &self, uint32_t color) {
    self.SetAmbientColor(color);
    common::LogWarning("scene.set_ambient_light() will be abandoned, please call scene.ambient_color instead");
}

Long GetBackgroundColor(IScene &self) { return {self.GetEnvironment().backgroundColor.value}; }
// Stores the color and, separately, the fact that a script has chosen one. The flag is needed
// because the value cannot tell this: a script may choose the same color that was there before.
void SetBackgroundColor(IScene &self, Bits color) {
    self.GetEnvironment().backgroundColor = color.value;
    // Nothing in this table clears the flag again, so a script that wants no background has to set
    // a color with alpha 0.
    self.GetEnvironment().isBackgroundSet = true;
}

// Accepts a tenth number, which has no meaning.
void SetFog(IScene &self, uint32_t type, uint32_t mode, uint32_t color, Opt<float> start, Opt<float, 1.0f> end,
            Opt<float, 1.0f> density, Opt<float> lowest, Opt<float> highest, Opt<float, 1.0f> shaderDensity,
            Opt<float>) {
    // The two heights travel in custom0 and custom1, and type and mode are converted to signed
    // numbers without a check of their range. GetFog reads the same fields back, so a parameter
    // that is added here belongs there too.
    self.SetFogParams({.type = int32_t(type),
                       .mode = int32_t(mode),
                       .color = color,
                       .start = start,
                       .end = end,
                       .density = density,
                       .custom0 = lowest,
                       .custom1 = highest,
                       .shaderDensity = shaderDensity});
}
// Returns the values in the parameter order of SetFog, so a script can keep the tuple and later
// pass it back with set_fog(*values). Keep the two orders the same.
auto GetFog(const IScene &self) {
    const FogDesc &fog = self.GetFog();
    // Color, start and custom0 are held with a current part, and that part is what the script
    // gets. The color is packed into one number again, as set_fog takes it.
    return std::tuple(fog.type, fog.mode, TruncateColor(fog.color.current).value, fog.start.current, fog.end,
                      fog.density, fog.custom0.current, fog.custom1, fog.shaderDensity);
}

// The environment keeps four numbers, but the script sees three. The binding must still name the
// fourth, because a structured binding needs one name for each element.
std::array<float, 3> GetWeather(IScene &self) {
    const auto [rain, ripple, snow, unused] = self.GetEnvironment().weather;
    return {rain, ripple, snow};
}
// Replaces the whole value, with 0 in the fourth place that GetWeather leaves out. To change just
// the rain, a script has to read the other two first and pass them again.
void SetWeather(IScene &self, float rain, float ripple, float snow) {
    self.GetEnvironment().weather = {rain, ripple, snow, 0};
}

// If the color is not valid, the times have already been set.
void SetTimeInfo(Self<PyScene> self, PyObject *times, PyObject *color) {
    // The type check must come first, because PyTuple_GET_SIZE reads the size without looking at
    // the type. A list of four numbers is refused with the same message.
    if (!PyTuple_Check(times) || PyTuple_GET_SIZE(times) != 4)
        Raise(PyExc_ValueError, "timeinfo tuple size must be 4!");
    // Converts all four numbers before the first one is stored, so a tuple with a bad element
    // leaves the old times as they were.
    const auto [first, second, third, fourth] = ReadValue<std::array<Number, 4>>(times);
    self->GetEnvironment().timeInfo = {first, second, third, fourth};
    // The color goes through its packed 32-bit form, so each channel is stored with eight bits of
    // precision, even if the script gave it more finely.
    const math3d::Color32 packed = ReadValue<ScriptColor>(color).value.ToARGB32();
    self->GetEnvironment().timeColor = ToColor(packed);
}

// --- Materials

void SetMacros(IScene &scene, PyObject *dictionary) {
    // PyDict_Next below walks nothing but dictionaries, so another mapping is refused here instead
    // of being taken for an empty one.
    if (!PyDict_Check(dictionary)) Raise(PyExc_TypeError, "dict expected!");
    // The pairs are collected here first. A bad pair raises out of the loop, and the scene then
    // still has its earlier macros instead of half of the new ones.
    std::vector<SceneMacro> macros;
    // PyDict_Next fills these with borrowed references, so they are not released here, and they
    // are valid as long as the dictionary keeps its entries.
    PyObject *key, *value;
    // The position has to start at 0 and belongs to PyDict_Next. It is not a count of the entries,
    // so do not use it as an index.
    for (Py_ssize_t position = 0; PyDict_Next(dictionary, &position, &key, &value);) {
        const ScriptText name(key), text(value);
        if (!name) Raise(PyExc_TypeError, "Only PyDict with string keys can be converted to Shader Macro.");
        if (!text) Raise(PyExc_TypeError, "Only PyDict with string values can be converted to Shader Macro.");
        macros.push_back({name.Get(), text.Get()});
    }
    // Hands over the complete list in one call. An empty dictionary gets here too, with an empty
    // list.
    scene.SetMacros(macros);
}

// The index is signed for the script and unsigned for the scene. An index of -1 therefore arrives
// as 4294967295, far above the valid ones, and not as a negative number.
render::IMaterial *GetSkyMaterial(const IScene &scene, Opt<int> index) {
    return scene.GetSkyMaterial(uint32_t(int(index)));
}

// --- Updates and draws

// Uses the time step of the active scene.
void Update(Self<PyScene> self, Arguments) { self->Update(float(FrameTimeControl::GetFrameTime())); }

// Turns the script's tuple into a viewport: four whole numbers, then two depths. For example, (0,
// 0, 640, 360, 0, 1) becomes a rectangle of 640 by 360 pixels with depths from 0 to 1.
render::Viewport ReadViewport(PyObject *value) {
    // As in SetTimeInfo, the type has to be known before the size is read.
    if (!PyTuple_Check(value) || PyTuple_GET_SIZE(value) != 6)
        Raise(PyExc_TypeError, "a (x, y, width, height, min_z, max_z) tuple is required!");
    using Pixels = Loose<int32_t>;
    const auto [x, y, width, height, minDepth, maxDepth] =
        ReadValue<std::tuple<Pixels, Pixels, Pixels, Pixels, Number, Number>>(value);
    return {x, y, width, height, minDepth, maxDepth};
}

// Adds a view of the scene to the current step and, in the cases at the end, draws it immediately.
void Render(Self<PyScene> self, Opt<uint32_t> target, Opt<Ref> area, Opt<bool> clear) {
    RequireWorld();
    // Lives in the whole function, because the description passed to Render holds a pointer to it.
    // Declared inside the if below, it would be gone before Render reads it.
    std::optional<render::Viewport> viewport;
    if (area.value) viewport = ReadViewport(area.value.Get());
    // The id has eight bits: 255 stays 255, but 256 would become 0. Without an area the viewport
    // pointer is null.
    self->Render({.id = uint8_t(target),
                  .viewport = viewport ? &*viewport : nullptr,
                  .clearDepth = clear,
                  .hasBackground = true});
    // Draw the view now, because later changes by the script are meant for the next image. The whole window has only
    // one image, so it waits for everything that is added to it.
    const render::IRenderer &renderer = Service<render::IRenderer>::Get();
    // With a viewport the view is drawn now, even into the window. Without one, it is drawn now if
    // the step's target is not the window. The test asks for the target of the current step and
    // does not look at the id that the script passed.
    if (viewport || renderer.GetCurrentStepTarget() != renderer.GetRenderTarget(render::kBackBuffer)) self->DrawView();
}

// The result is True for both values of the flag, so it says nothing about whether the scene is
// now drawn.
bool EnableRender(IScene &self, Loose<bool> enable) {
    self.EnableRender(enable);
    return true;
}

// Each function is a template argument, and its parameters are the arguments that a script passes.
// Opt parameters may be left out. The help texts repeat the names and defaults by hand, so change
// both together.
constexpr Methods<PyScene> kMethods = {
    Method<SetAmbientLight>("set_ambient_light", "set_ambient_light(color)\n"
                                                 "For older games. Use ambient_color."),
    Method<SetFog>("set_fog", "set_fog(type, mode, color, start = 0, end = 1, density = 1, height_begin = 0, "
                              "height_end = 0, shader_density = 1)\n"
                              "Sets the fog. The mode is 1 for none, 2 exponential, 3 squared exponential, 4 linear "
                              "from start to end, or 5 by height. The type is 1, and the color 0xAARRGGBB."),
    Method<GetFog>("get_fog", "get_fog() -> tuple\n"
                              "Returns the nine values of set_fog."),
    Method<GetWeather>("get_weather_info", "get_weather_info() -> (rain, ripple, snow)\n"
                                           "Returns the values of set_weather_info."),
    Method<SetWeather>("set_weather_info",
                       "set_weather_info(rain, ripple, snow)\n"
                       "Sets three numbers for your own shaders. The engine's shaders show no weather."),
    Method<SetTimeInfo>("set_time_info", "set_time_info(times, color)\n"
                                         "Sets four numbers and a color for your own shaders."),
    Method<SetMacros>("set_macros", "set_macros({name: value})\n"
                                    "Sets shader macros for all models of the scene, including those that are added "
                                    "later. Names and values are strings."),
    Method<GetSkyMaterial>("get_sky_mtl", "get_sky_mtl(idx = 0) -> material or None\n"
                                          "Returns a material of the sky."),
    Method<Update>("update", "update()\n"
                             "Moves everything in the scene by one frame. The active scene does this by itself."),
    Method<Render>(
        "render",
        "render(rt_id = 0, viewport = None, clear = False)\n"
        "Draws what the active camera sees, into a render target. 0 is the target of render.set_render_target, or "
        "otherwise the window, and 255 is the window. Call it from render.render, or from render.post_world_render to "
        "draw over the active scene. viewport is (x, y, width, height, min_z, max_z): four numbers in pixels, and "
        "usually 0 and 1. If clear is True, nothing that is already there hides the scene. This needs a viewport. A "
        "background_color that you have set then fills the viewport, unless its alpha is 0."),
    Method<EnableRender, BadArguments<"enable_render: invalid parameters">>("enable_render",
                                                                            "enable_render(flag) -> True\n"
                                                                            "Sets whether the scene is drawn."),
};

// A property names its getter, its setter and, where needed, the type as which an assigned value
// is read. Free functions and members of IScene can be mixed. The text after the name replaces the
// error message for a wrong value, and nullptr leaves it.
constexpr Attributes<PyScene> kAttributes = {
    Property<GetAmbientColor, &IScene::SetAmbientColor, Bits>("ambient_color", nullptr,
                                                              "int: The light that reaches everything, as 0xAARRGGBB."),
    Property<GetBackgroundColor, SetBackgroundColor>("background_color", nullptr,
                                                     "int: The color behind everything, as 0xAARRGGBB."),
    Property<&IScene::GetSceneTime, &IScene::SetSceneTime, Number>("scene_time", nullptr,
                                                                   "float: Stored, and without effect."),
    Property<&IScene::GetMinLodLevel, &IScene::SetMinLodLevel, Loose<int>>("min_lod_level", nullptr,
                                                                           "int: Stored, and without effect."),
    Property<&IScene::IsRtScene, &IScene::SetRtScene>("is_rt_scene", "bool value is needed!",
                                                      "bool: Stored, and without effect."),
};

} // namespace

// Stops at the first failure: if the methods cannot be added, the attributes are not tried, and
// the caller gets false.
bool AddSceneDrawing(PyObject *) { return AddMethods<PyScene>(kMethods) && AddAttributes<PyScene>(kAttributes); }

} // namespace kivo::world
