// world.light, and a scene's lights.

#include "engine/script/Extend.h"
#include "engine/script/Flag.h"
#include "engine/script/Mistakes.h"
#include "engine/world/World.h"
#include "engine/world/WorldState.h"
#include "engine/world/script/PyLight.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/ScriptValues.h"
#include "engine/world/script/WorldModule.h"
#include "engine/world/space/GraphOperation.h"

namespace kivo::world {

using namespace python;
using math3d::Vector3;

namespace {

// Sets the depth bias of a sun, which scripts cannot do. With the renderer's default, shadows do not touch the feet of
// a character. With half of this value, there are spots on the faces as soon as the map covers 100 m.
ILight *WithCloseShadows(ILight *light) {
    if (light && light->GetType() == LightType::Directional) light->SetShadowDepthBias(0.0002f);
    return light;
}

// Null if `source` is not valid.
ILight *CreateLight(PyObject *source) {
    World &world = RequireWorld();
    if (const ScriptText path{source}) return world.CreateLightFromFile(path);
    if (!PyInt_Check(source) || !std::in_range<int32_t>(PyInt_AS_LONG(source))) return nullptr;
    return WithCloseShadows(world.CreateLight(LightType(PyInt_AS_LONG(source))));
}

void Create(PyLight &self, PyObject *source, PyObject *place) {
    GraphOperation operation;
    IScene *scene = PyScene::ReadIfScene(place);
    ILight *light = CreateLight(source);
    if (!light) Raise(PyExc_TypeError, "invalid light type or light file!");
    if (scene) scene->AddObject(light);
    self.Bind(*light);
}

bool SetShadowCasterInfo(ILight &self, float center, float radius) {
    self.SetShadowCasterInfo(center, radius);
    return true;
}

int GetIndex(const ILight &) {
    common::LogWarning("We don't support light index anymore!");
    return 0;
}

void SetDirection(ILight &self, const Vector3 &direction) {
    if (direction.IsZero()) Raise(PyExc_TypeError, "direction must be a non-zero vector!");
    self.SetDirection(direction);
}

void SetAttenuation(Self<PyLight> self, PyObject *factors) {
    if (!PyTuple_Check(factors) || PyTuple_GET_SIZE(factors) < 3) Raise(PyExc_TypeError, "a tuple is required!");
    const auto factor = [&](int index) { return ReadValue<Loose<float>>(PyTuple_GET_ITEM(factors, index)).value; };
    const float constant = factor(0), linear = factor(1), quadratic = factor(2);
    self->SetAttenuation(constant, linear, quadratic);
}

void SetUse(ILight &self, int32_t use, bool on) { self.SetUsage(on ? self.GetUsage() | use : self.GetUsage() & ~use); }

void EnableShadow(ILight &self, Flag on) {
    ShadowMapChoice &choice = g_worldSettings.shadowMapChoice;
    if (on && self.GetType() == LightType::Spot)
        WarnAuthor("spot lights cannot cast shadows: use another light type");
    else if (on && choice == ShadowMapChoice::None)
        choice = ShadowMapChoice::NoneButRequested;
    SetUse(self, LightUse::kShadow, on);
    self.SetShadowMapEnable(on);
}
void EnableLit(ILight &self, Flag on) { SetUse(self, LightUse::kUnlit, !on); }

// Scripts write alpha first, shaders last.
ILight::Four GetShaderParam(const ILight &self) {
    const auto [r, g, b, a] = self.GetCustomAttr2();
    return {a, r, g, b};
}
void SetShaderParam(Self<PyLight> self, PyObject *value) {
    float a = 0, r = 0, g = 0, b = 0;
    if (!PyTuple_Check(value) || !Arguments{value}.TryParse("ffff", &a, &r, &g, &b))
        Raise(PyExc_TypeError, "Invalid value for light.shader_param, 4 float tuple (a, r, g, b)");
    self->SetCustomAttr2({r, g, b, a});
}

ScriptColor GetDiffuse(const ILight &self) { return {self.GetDiffuse()}; }
Long GetChannel(const ILight &self) { return {uint32_t(self.GetLightChannel())}; }

constexpr Methods<PyLight> kMethods = {
    Method<SetShadowCasterInfo>("set_shadow_caster_info",
                                "set_shadow_caster_info(center, radius) -> True\n"
                                "Sets which objects throw shadows: those within this radius around a point this far "
                                "ahead of the camera. With a radius of 0, all models whose cast_shadow is True."),
    Method<&ILight::SetPriority>("set_priority", "set_priority(priority)\n"
                                                 "Stores the value, and has no other effect."),
};

using Number = Loose<float>;

constexpr Attributes<PyLight> kAttributes = {
    Property<&ILight::IsEnable, &ILight::SetEnable, Flag>("enable", nullptr, "bool: Whether the light is on."),
    ReadOnly<&ILight::GetType>("type", "int, read-only: A LIGHT_TYPE_ constant."),
    ReadOnly<GetIndex>("index", "int, read-only: Always 0."),
    ReadOnly<[](const ILight &self) { return self.GetName().c_str(); }>("name",
                                                                        "str, read-only: The name of the light."),
    Property<&ILight::GetDirection, SetDirection>("direction", nullptr,
                                                  "vector: Where the light shines, in the world."),
    Property<GetDiffuse, &ILight::SetDiffuse, ScriptColor>(
        "diffuse", nullptr, "tuple: The color as (red, green, blue) from 0 to 255. You can also set 0xAARRGGBB."),
    Property<&ILight::GetIntensity, &ILight::SetIntensity, Number>("intensity", nullptr,
                                                                   "float: The brightness, where 1 is normal."),
    Property<&ILight::GetRange, &ILight::SetRange, Number>("range", nullptr,
                                                           "float: How far a point light or a spotlight reaches."),
    WriteOnly<SetAttenuation>("attenuation", nullptr,
                              "tuple, write-only: (constant, linear, quadratic). Has no effect. Use cutoff_power."),
    Property<&ILight::GetCutoffPower, &ILight::SetCutoffPower, Number>(
        "cutoff_power", nullptr,
        "float: How a point light or a spotlight fades toward its range: 1 evenly, higher values faster."),
    Property<&ILight::IsLit, EnableLit>("enable_lit", nullptr,
                                        "bool: Whether the light lights objects. If False, it only throws shadows."),
    Property<&ILight::IsGlobal, &ILight::SetGlobal, Flag>("is_global", nullptr,
                                                          "bool: If False, the engine leaves the light out for objects "
                                                          "beyond its range, which is faster with many lights."),
    Property<GetChannel, &ILight::SetLightChannel, Bits>(
        "light_channel", nullptr, "int: Bits. A model gets the light if its own channels share a bit with them."),
    Property<GetShaderParam, SetShaderParam>("shader_param", nullptr,
                                             "tuple: (a, r, g, b): four numbers for your own shaders."),
    Property<&ILight::IsShadowEnabled, EnableShadow>("enable_shadow", nullptr,
                                                     "bool: Whether the light throws shadows. Spotlights do not."),
    Property<&ILight::GetShadowBias, &ILight::SetShadowBias>(
        "shadow_bias", "math3d.vector is needed!",
        "vector: For a point light, how far from it the shadows are seen from."),
    Property<&ILight::GetShadowQuality, &ILight::SetShadowQuality, Loose<int>>("shadow_quality", nullptr,
                                                                               "int: A SHADOWMAP_QUALITY_ constant."),
    Property<&ILight::GetShadowWidth, &ILight::SetShadowWidth, Number>("shadow_width", nullptr,
                                                                       "float: Stored, and without effect."),
    Property<&ILight::GetShadowAlpha, &ILight::SetShadowAlpha, Number>("shadow_alpha", nullptr,
                                                                       "float: How dark the shadows are, from 0 to 1."),
    Property<&ILight::IsShadowBlendAll, &ILight::SetShadowBlendAll, Flag>("shadow_blend_all", nullptr,
                                                                          "bool: A switch that shaders get."),
};

constexpr Constant kConstants[] = {
    {"LIGHT_TYPE_POINT", LightType::Point},
    {"LIGHT_TYPE_SPOT", LightType::Spot},
    {"LIGHT_TYPE_DIRECTION", LightType::Directional},
};

ILight *CreateInScene(IScene &scene, Byte type) {
    ILight *light = WithCloseShadows(scene.CreateLight(LightType(type.value)));
    if (!light) WarnAuthor("unknown light type %d: use a world.LIGHT_TYPE_... constant", type.value);
    return light;
}

constexpr Methods<PyScene> kSceneMethods = {
    Method<CreateInScene>("create_light", "create_light(type) -> light or None\n"
                                          "Creates a light in the scene. The type is a LIGHT_TYPE_ constant."),
};

} // namespace

bool AddLightType(PyObject *module) {
    return AddKindType<PyLight>(module, TypeId::kLight,
                                {.name = "world.light",
                                 .doc = "light(source, scene)\n"
                                        "A light, which shines along its z axis. The source is a LIGHT_TYPE_ constant "
                                        "or the path of a file. The scene may be None.",
                                 .methods = kMethods,
                                 .attributes = kAttributes,
                                 .init = Init<Create, "source", "scene">,
                                 .text = "light",
                                 .hasWeakReferences = true}) &&
           AddConstants(module, kConstants) && AddMethods<PyScene>(kSceneMethods);
}

} // namespace kivo::world
