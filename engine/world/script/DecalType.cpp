// world.decal, and the members of world.scene and world.model for decals.

#include "engine/render/pipeline/ICameraBase.h"
#include "engine/script/Extend.h"
#include "engine/script/Flag.h"
#include "engine/scriptmodules/RenderValues.h"
#include "engine/world/decal/DecalObjFactory.h"
#include "engine/world/decal/IDecalObject.h"
#include "engine/world/script/PyModel.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/ScriptValues.h"

namespace kivo::world {

struct PyDecal : PyKind<PyDecal, IDecalObject, PyVisibleObject, "Decal object has been destroy already!"> {
    render::ICameraBase &Reach(python::View<render::ICameraBase>, python::Use) const {
        if (render::ICameraBase *projector = Get()->GetProjector()) return *projector;
        python::Raise(PyExc_RuntimeError, "A pixel decal has no projector!");
    }
    using PyKind::Reach;
};

} // namespace kivo::world

template <>
struct kivo::python::Value<kivo::world::IDecalObject> : NativeValue<world::PyDecal> {};

namespace kivo::world {

using namespace python;
using math3d::Vector3;
using Projector = render::ICameraBase;

namespace {

using Place = VectorArg<"a math3d.vector is required!">;

void SetPlacement(Projector &self, Place position, Place forward, Place up) {
    if (forward.value.IsZero() || up.value.IsZero()) Raise(PyExc_TypeError, "forward or up must be a non-zero vector!");
    math3d::Matrix placement;
    placement.MakeOrient(forward, up);
    placement.SetRow(3, position);
    self.SetWorldMatrix(placement);
}

std::pair<float, float> GetZRange(const Projector &self) {
    float zNear = 0, zFar = 0;
    self.GetZRange(zNear, zFar);
    return {zNear, zFar};
}
void SetZRange(Projector &self, ZRange range) { self.SetZRange(range.zNear, range.zFar); }

int GetAlpha(const IDecalObject &self) { return self.GetColor().Alpha(); }
void SetAlpha(IDecalObject &self, FlagWord alpha) { self.SetColor(WithAlpha(self.GetColor(), alpha.value)); }

void IgnoreBlendMode(IDecalObject &, Flag) { common::LogWarning("decal.blend_mode property has been removed!!"); }

constexpr Methods<PyDecal> kMethods = {
    Method<&Projector::SetPerspective, float, float, Opt<float>, Opt<float>>(
        "set_perspect", "set_perspect(angle, aspect, min_z = 0, max_z = 0)\n"
                        "Sets the projection of the texture, until the decal moves. The angle is in degrees."),
    Method<&Projector::SetOrtho>("set_ortho", "set_ortho(width, height, min_z, max_z)\n"
                                              "Sets the projection of the texture, until the decal moves."),
    Method<SetPlacement>("set_placement", "set_placement(pos, forward, up)\n"
                                          "Sets from where the texture is projected, until the decal moves."),
};

constexpr Attributes<PyDecal> kAttributes = {
    Property<&Projector::GetAspect, &Projector::SetAspect, Loose<float>>("aspect", nullptr,
                                                                         "float: Width / height of the projection."),
    Property<GetZRange, SetZRange>("z_range", nullptr, "tuple: (nearest, furthest) depth of the projection."),
    WriteOnly<IgnoreBlendMode>("blend_mode", nullptr, "int, write-only: Has no effect."),
    Property<GetAlpha, SetAlpha>("alpha", nullptr, "int: From 0, invisible, to 255."),
    Property<&IDecalObject::IsDebugDrawEnabled, &IDecalObject::EnableDebugDraw, Flag>(
        "debug_draw", nullptr, "bool: Whether the box of the decal is shown."),
};

// --- Scenes and the module

IDecalObject *CreateDecal(IScene &scene, PyObject *texture) {
    return scene.CreateDecal(&ReadValue<render::ITexture>(texture, "a render.texture is required!").WithAllLevels());
}

constexpr Methods<PyScene> kSceneMethods = {
    Method<CreateDecal>(
        "create_decal",
        "create_decal(texture) -> decal or None\n"
        "Creates a decal with this texture. Its scale is the size of its box, and its position is the middle."),
};
constexpr Attributes<PyScene> kSceneAttributes = {
    Property<&IScene::IsDecalEnabled, &IScene::EnableDecal>("enable_decal", "bool value is needed!",
                                                            "bool: Whether the decals of the scene are shown."),
};
constexpr PyMethodDef kFunctions[] = {
    Function<[](Flag on) { DecalObjFactory::Instance().EnablePixelDecal(on); }>(
        "enable_pixel_decal",
        "enable_pixel_decal(enable)\n"
        "Sets whether new decals color every surface in their box, if the renderer supports this."),
};

// --- Models

IDecalObject *GetShadowRound(const IModel &self) {
    if (!self.GetSpaceNode()) Raise(PyExc_RuntimeError, "model is not in scene, can't have shadow round!");
    return self.GetShadowRound();
}

// Only `size` is used.
IDecalObject *AddShadowRound(Self<PyModel> self, Opt<bool, true>, Opt<PyObject *> size, Opt<PyObject *>,
                             Opt<PyObject *> lightDirection) {
    const auto isGiven = [](PyObject *value) { return value && value != Py_None; };
    std::optional<math3d::Vector2> extent;
    if (isGiven(size)) {
        if (!PyTuple_Check(size.value) || PyTuple_GET_SIZE(size.value) != 2)
            Raise(PyExc_TypeError, "a tuple with size 2 is required!");
        extent = ReadValue<NumberPair>(size).value;
    }
    if (isGiven(lightDirection)) ReadValue<Vector3>(lightDirection, "a vector is required!");
    self->AddShadowRound(extent);
    return GetShadowRound(*self);
}

constexpr Methods<PyModel> kModelMethods = {
    Method<AddShadowRound>(
        "add_shadow_round",
        "add_shadow_round(elliptical = True, size = None, bone = None, light_dir = None) -> decal\n"
        "Gives the model a round, dark spot below it. size is (width, length). The other arguments have no effect."),
};
constexpr Attributes<PyModel> kModelAttributes = {
    ReadOnly<GetShadowRound>("shadow_round", "decal, read-only: The spot that add_shadow_round has made, or None.")};

} // namespace

bool AddDecalType(PyObject *module) {
    return AddKindType<PyDecal>(
               module, TypeId::kDecal,
               {.name = "world.decal",
                .doc = "A texture that lies on the ground, made by scene.create_decal. It stays until destroy().",
                .methods = kMethods,
                .attributes = kAttributes,
                .refusal = {&PyExc_TypeError, "render.decal can't be instantiated alone!"},
                .text = Repr<GetNameOrRaise<PyDecal, "Invalid decal which has been destroyed!">>,
                .hasWeakReferences = true}) &&
           AddFunctions(module, kFunctions) && AddMethods<PyScene>(kSceneMethods) &&
           AddAttributes<PyScene>(kSceneAttributes) && AddMethods<PyModel>(kModelMethods) &&
           AddAttributes<PyModel>(kModelAttributes);
}

} // namespace kivo::world
