// world.model: its creation and attributes, and the module's functions and constants for models.

#include "engine/common/Truncate.h"
#include "engine/math3d/AABB.h"
#include "engine/render/IRenderer.h"
#include "engine/script/Extend.h"
#include "engine/script/Flag.h"
#include "engine/script/OneOf.h"
#include "engine/scriptmodules/RenderValues.h"
#include "engine/scriptmodules/ResourceValues.h"
#include "engine/world/WorldController.h"
#include "engine/world/mesh/IMeshData.h"
#include "engine/world/model/Model.h"
#include "engine/world/model/ModelFactory.h"
#include "engine/world/script/LoadingFunctions.h"
#include "engine/world/script/PyModel.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/ScriptValues.h"
#include "engine/world/script/WorldModule.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/IAttribute.h"
#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

using namespace python;
using common::g_interfaces;
using math3d::Vector3;

namespace {

// --- Creation

constexpr Literal kNoSource = "a path, resource object or a model is required!";
using Source = OneOf<const char *, Resource, PyModel>;

// Turns each kind of source into a mesh resource that the caller holds. The result can be empty,
// which Create tests for.
common::Held<SharedObject> LoadMesh(const Source &source) {
    if (const char *path = source.As<const char *>()) return LoadNow(path, ResType::Mesh);
    if (const Resource *resource = source.As<Resource>()) return common::Hold(resource->Get());
    // The other two kinds are ruled out by now, so the source must be a wrapper. The wrapper can
    // outlive its model, in which case Get returns null and the script sees the same message as
    // for a wrong argument.
    const IModel *model = source.As<PyModel>()->Get();
    if (!model) Raise(PyExc_TypeError, "%s", kNoSource.text);
    // The new model is built from the mesh data of the old one, so what a script has set on the
    // old model, such as its alpha, is not copied here.
    return common::Hold<SharedObject>(model->GetMeshData(0));
}

// Used for the trace text alone. The order of the tests does not matter, as a source holds one
// kind at a time.
const char *Describe(const Source &source) {
    return source.As<const char *>() ? "from file" : source.As<PyModel>() ? "from model" : "from resource object";
}

// All arguments are checked before anything is loaded, so a wrong scene costs no loading and
// leaves no model behind. The last parameter is accepted and ignored, as the type's doc string
// says.
void Create(PyModel &self, Arg<Source, kNoSource> source, PyObject *place, Opt<int>) {
    RequireWorld();
    // Python lets a script call __init__ again on an existing object. Without this test a second
    // call would bind another model to the same wrapper.
    if (self.listing.HasEntered()) Raise(PyExc_RuntimeError, "A model is initialised only once!");
    if (place != Py_None && !Instance<PyScene>::Check(place)) Raise(PyExc_TypeError, "Invalid scene!");
    // A null scene stands for None: the model is made in the same way but is not added anywhere.
    IScene *scene = place == Py_None ? nullptr : &ReadValue<IScene>(place);

    const common::TraceLogScope trace("Creating model %s", Describe(source));
    // Held until the function returns, so the resource outlives the call to CreateModel, which
    // gets a bare pointer.
    const common::Held<SharedObject> resource = LoadMesh(source);
    if (!resource) Raise(PyExc_RuntimeError, "Invalid model resource object!");
    // Lives to the end of the function, so it spans making the model, adding it to the scene and
    // binding it.
    GraphOperation operation;
    IModel *model = ModelFactory::Instance().CreateModel(resource.get());
    if (!model) Raise(PyExc_RuntimeError, "failed to create model!");
    // Runs whether or not there is a scene, and before AddObject. SetReflected refuses a model
    // that has no node.
    EnsureSpaceNode(*model);
    if (scene) scene->AddObject(model);
    // Binding comes last, so an error further up leaves the wrapper without a model.
    self.Bind(*model);
}

// The asynchronous counterpart of the CreateModel call in Create. AddModelType registers it for
// ResType::Mesh; unlike Create, it passes on the effect and shader levels of the request.
ISpaceObject *MakeModel(SharedObject &resource, const CreationRequest &request) {
    return ModelFactory::Instance().CreateModel(&resource, {true, request.sfxLevel, request.shaderLevel});
}

// The levels are settled when the script makes the request, so a later change of the world's level
// does not affect a model that is still loading. The priority, the callback and the user data are
// handed on as they are.
Ref CreateModelAsync(const char *path, PyObject *callback, Opt<Ref> userData,
                     Opt<int, int(common::AsyncPriority::Mid)> priority, std::optional<int> sfxLevel,
                     std::optional<int> shaderLevel) {
    RequireWorld();
    // value_or evaluates its argument even if the script gave a level, so the world controller and
    // the renderer must exist in either case.
    return CreateObjectAsync({path, ResType::Mesh, sfxLevel.value_or(WorldController::Instance().GetSfxLevel()),
                              shaderLevel.value_or(g_interfaces.renderer->GetShaderLevel())},
                             priority, callback, userData);
}

// Goes to the world controller, not to a model, which is why these are functions of the module.
void SetSamplerFilter(uint32_t filter, Opt<uint32_t> anisotropy) {
    WorldController::Instance().SetSamplerFilter(filter, anisotropy);
}
void SetSamplerLodBias(float bias) { WorldController::Instance().SetSamplerMipLodBias(bias); }

constexpr PyMethodDef kFunctions[] = {
    Function<CreateModelAsync>(
        "create_model_async",
        "create_model_async(filename, callback, user_data = None, priority = ASYNC_MID, "
        "sfx_level, shader_level) -> task\n"
        "Loads a model beside the game, and then calls callback(model, user_data, task). If loading fails, the model "
        "is the placeholder of set_invalid_resource_replacement. Add it to a scene with add_object."),
    Function<LiveWrappers<PyModel>::GetAll>("get_all_model", "get_all_model() -> tuple\n"
                                                             "Returns all models that scripts refer to."),
    Function<SetSamplerFilter>("set_sampler_filter",
                               "set_sampler_filter(filter, max_anisotropy = 0)\n"
                               "Sets how the textures of new models are filtered: 0 shows hard pixels, 1 is smooth. "
                               "max_anisotropy makes slanted surfaces sharper."),
    Function<SetSamplerLodBias>("set_sampler_mipmap_lod_bias",
                                "set_sampler_mipmap_lod_bias(bias)\n"
                                "Makes the textures of new models sharper (below 0) or softer (above 0)."),
};

// Scripts see these numbers, so changing one changes what existing games ask for. The ANIM_TYPE_
// and TRIGGER_ values are single bits and can be added up: TRIGGER_PLAY_ONCE and TRIGGER_AUTO_STOP
// give 4 + 32 = 36. AddTrigger receives such a sum as its flags and replaces the kind bits in it,
// so a TRIGGER_ value must not overlap those.
constexpr Constant kConstants[] = {
    {"HIT_DEFAULT", HitMask::Default},
    {"HIT_SKIP", HitMask::Skip},
    {"HIT_ENFORCE", HitMask::Enforce},
    {"SPACE_TYPE_PARENT", BoundsSpace::Parent},
    {"SPACE_TYPE_WORLD", BoundsSpace::World},
    {"SPACE_TYPE_LOCAL", BoundsSpace::Local},
    {"ANIM_TYPE_SKELETAL", 1},
    {"ANIM_TYPE_MORPH", 2},
    {"ANIM_TYPE_TRACK", 4},
    {"ANIM_TYPE_SEQUENCE", 8},
    {"ENABLE_PHYSICS", IModel::kEnablePhysics},
    {"BIND_TYPE_DEFAULT", 0},
    {"BIND_TYPE_TRANSLATE", Inherit::kPosition},
    {"BIND_TYPE_ROTATE", Inherit::kRotation},
    {"BIND_TYPE_SCALE", Inherit::kScale},
    {"BIND_TYPE_ALL", Inherit::kPlacement},
    {"BIND_TYPE_TRANSLATE_WORLD", 8},
    {"TRIGGER_PLAY_ONCE", 4},
    {"TRIGGER_FADE_OUT_STOP", 8},
    {"TRIGGER_SMOOTH_STOP", 16},
    {"TRIGGER_AUTO_STOP", 32},
    {"TRIGGER_DO_NOT_ATTACH", 64},
};

// --- Attributes

template <BoundsSpace space>
Vector3 GetCenter(const IModel &self) {
    // The space is a template argument, so that center and center_w share this code, and likewise
    // for the size and the radius below.
    return self.GetBoundingBox(space).GetCenter();
}
// Half the size, measured from the center to a side, so a box 4 wide has 2 here.
template <BoundsSpace space>
Vector3 GetHalf(const IModel &self) {
    return self.GetBoundingBox(space).half;
}
template <BoundsSpace space>
float GetRadius(const IModel &self) {
    const Vector3 half = GetHalf<space>(self);
    // The longest half side, not the distance to a corner. A box with the halves 1, 2 and 3 gives
    // 3, while its corners are about 3.74 from the center, so a sphere of this radius does not
    // enclose the box.
    return std::max({half.x, half.y, half.z});
}

int GetPickType(const IModel &self) { return int(self.GetPickType()); }
void SetPickType(IModel &self, Loose<int> type) { self.SetPickType(PickType(int(type))); }
// The cast makes the number negative for scripts when bit 31 is set: 0x80000000 reads as
// -2147483648.
int32_t GetFlag(const IModel &self) { return int32_t(self.GetFlag()); }
// Replaces all the bits at once. A script that wants to add one has to combine it with the old
// value, as in flag | ENABLE_PHYSICS.
void SetFlag(IModel &self, Bits flags) { self.SetFlag(flags); }

// GetAlpha and SetAlpha both come through here, so that they read and write the same controller.
// The material group must have a controller in this slot, as the pointer is used without a test.
render::IMaterialController &GetController(IModel &self) {
    return *self.GetMaterialGroup().GetController(render::IMaterialGroup::kScriptController);
}
// The controller keeps alpha as a fraction and scripts use whole numbers. With a full alpha of
// 255, a fraction of 0.5 gives 127.5, which is cut to 127.
int GetAlpha(IModel &self) { return common::Truncate<int32_t>(GetController(self).GetAlpha() * kFullAlpha); }
// The conversion to float comes before the division, which keeps the fraction: 51 of 255 becomes
// 0.2, where whole numbers would give 0.
void SetAlpha(IModel &self, Loose<int> alpha) { GetController(self).SetAlpha(float(int(alpha)) / kFullAlpha); }

// Only checks the argument. What a model writes to the stencil buffer depends only on its node's flags.
void SetStencil(Self<PyModel>, PyObject *pair) {
    // This test and the next must come before PyTuple_GET_ITEM, which checks neither the type nor
    // the bounds.
    if (!PyTuple_Check(pair)) Raise(PyExc_TypeError, "a tuple is required!");
    if (PyTuple_GET_SIZE(pair) != 2) Raise(PyExc_TypeError, "tuple size must be 2!");
    // Read for the error that a wrong value raises; the number itself is dropped. The first item
    // is not looked at.
    ReadValue<Loose<int>>(PyTuple_GET_ITEM(pair, 1));
}
void SetStencilValue(IModel &, Loose<int>) {}

// Without a node the answer is False, whereas SetReflected raises an error, since it would have
// nowhere to store the flag.
bool IsReflected(const IModel &self) {
    return self.GetSpaceNode() && (self.GetSpaceNode()->GetFlag() & NodeFlag::kReflected);
}
void SetReflected(IModel &self, bool isReflected) {
    ISpaceNode *node = self.GetSpaceNode();
    if (!node) Raise(PyExc_RuntimeError, "model is not in scene!");
    // Clears the bit and then sets it if wanted, which leaves the node's other flags as they were.
    node->SetFlag((node->GetFlag() & ~NodeFlag::kReflected) | (isReflected ? NodeFlag::kReflected : 0));
}

// The order of the two distances must match SetLodConfig, so that a script can write back the
// tuple it has read.
std::pair<float, float> GetLodConfig(const IModel &self) {
    return {self.GetLodConfig().farAway, self.GetLodConfig().invisible};
}
void SetLodConfig(Self<PyModel> self, PyObject *pair) {
    // The pair is read before self is used, because reading a script's values may run script code,
    // and that may destroy the model.
    const auto [farAway, maxVisible] = ReadValue<std::pair<float, float>>(pair);
    self->SetLodConfig(farAway, maxVisible);
}

// Returns a value that was set in the editor.
const char *GetAttribute(const IModel &self, const char *key) {
    ISpaceNode *node = self.GetSpaceNode();
    // A value on the node wins over one from the mesh file. The test is for null, so an empty text
    // on the node counts as found and the file is not asked.
    if (const char *value = node ? node->GetAttribute().GetValue(key) : nullptr) return value;
    const IMeshData *data = self.GetMeshData(0);
    // get_if accepts a null pointer and then returns null. A missing key and a property that is
    // not a string therefore end the same way, with None for the script.
    const std::string *text = data ? std::get_if<std::string>(data->GetLogicProperty(key)) : nullptr;
    // The text belongs to the mesh data, so the pointer is good only while that data exists and
    // the property is unchanged.
    return text ? text->c_str() : nullptr;
}

constexpr Methods<PyModel> kMethods = {
    Method<GetAttribute>("get_attr", "get_attr(key) -> str or None\n"
                                     "Returns an attribute of the model, or of its file."),
};

// The error text of decal_recievable, cast_shadow, receive_shadow and mirror_reflect when a script
// assigns something else.
constexpr const char *kNoBool = "a bool is required!";

// Attributes ending in _w use the same templates as those without it, with the world box in place
// of the local one. A property whose setter has its own checks, such as lod_config, passes nullptr
// for the error text.
constexpr Attributes<PyModel> kAttributes = {
    ReadOnly<GetCenter<BoundsSpace::Local>>("center", "vector, read-only: The middle of the model, in its own space."),
    ReadOnly<GetRadius<BoundsSpace::Local>>(
        "bounding_radius", "float, read-only: Half the longest side of the model's box, in its own space."),
    ReadOnly<GetHalf<BoundsSpace::Local>>("bounding_box",
                                          "vector, read-only: Half the size of the model's box, in its own space."),
    ReadOnly<GetCenter<BoundsSpace::World>>("center_w", "vector, read-only: The middle of the model in the world."),
    ReadOnly<GetRadius<BoundsSpace::World>>("bounding_radius_w",
                                            "float, read-only: Half the longest side of the model's box in the world."),
    ReadOnly<GetHalf<BoundsSpace::World>>("bounding_box_w",
                                          "vector, read-only: Half the size of the model's box in the world."),
    Property<&IModel::IsPickable, &IModel::SetPickable, Flag>(
        "pickable", nullptr, "bool: Whether scene.pick and scene.pick_ray find the model."),
    Property<GetPickType, SetPickType>("pick_type", nullptr,
                                       "int: What scene.pick with the type 1 tests: 1 for the simple shape in the "
                                       "model's file, or 2 or 3 for its box."),
    ReadOnly<[](IModel &self) { return &self.GetMaterialGroup(); }>(
        "all_materials",
        "render.material_group, read-only: The materials of the model. What you change applies to this model alone."),
    Property<&IModel::IsFogEnable, &IModel::SetFogEnable, Flag>(
        "fog_enable", nullptr, "bool: If False, the model is drawn even where the fog hides it completely."),
    WriteOnly<SetStencil>("stencil", nullptr, "tuple, write-only: Has no effect."),
    WriteOnly<SetStencilValue>("stencil_value", nullptr, "int, write-only: Has no effect."),
    Property<GetAlpha, SetAlpha>(
        "alpha", nullptr, "int: From 0, invisible, to 255. Needs a transparent_mode in all_materials that blends."),
    Property<&IModel::IsRTModel, &IModel::SetRTModel>(
        "is_rt_model", "bool value is needed!",
        "bool: Whether the model also writes its alpha, for pictures with a transparent background."),
    Property<&IModel::IsDecalReceivable, &IModel::SetDecalReceivable>(
        "decal_recievable", kNoBool,
        "bool: Whether pixel decals appear on the model. The renderer does not support them."),
    Property<&IModel::IsCastShadow, &IModel::SetCastShadow>("cast_shadow", kNoBool,
                                                            "bool: Whether the model throws shadows."),
    Property<&IModel::IsReceiveShadow, &IModel::SetReceiveShadow>("receive_shadow", kNoBool,
                                                                  "bool: Whether shadows fall on the model."),
    Property<IsReflected, SetReflected>("mirror_reflect", kNoBool,
                                        "bool: Stored, and without effect. Mirrors do not show models."),
    Property<GetFlag, SetFlag>("flag", nullptr,
                               "int: Bits. With ENABLE_PHYSICS, scene.explode can break the model loose."),
    Property<GetLodConfig, SetLodConfig>("lod_config", nullptr,
                                         "tuple: (distance of the coarse model, distance at which it disappears)."),
};

const char *Print(const PyModel &self) {
    // A script can still print a wrapper after its model is gone. This turns that into a Python
    // error before Get() is dereferenced below.
    if (!self.IsAlive()) self.RaiseDestroyed(Use::Method);
    return self.Get()->GetName().c_str();
}

} // namespace

// Registers the maker for loaded meshes first, so that it is in place before scripts can reach
// create_model_async. The type, the functions and the constants follow, and the first failure ends
// the chain.
bool AddModelType(PyObject *module) {
    SpaceObjectCreationTask::SetMaker(ResType::Mesh, MakeModel);
    return AddKindType<PyModel>(module, TypeId::kModel,
                                {.name = "world.model",
                                 .doc = "model(model_source, scene, sfx_level)\n"
                                        "A model. The source is a path, a game3d.shared_object, or another model. The "
                                        "scene may be None. sfx_level has no effect.",
                                 .methods = kMethods,
                                 .attributes = kAttributes,
                                 .init = Init<Create, "model_source", "scene", "sfx_level">,
                                 .text = Repr<Print>,
                                 .hasWeakReferences = true}) &&
           AddFunctions(module, kFunctions) && AddConstants(module, kConstants);
}

} // namespace kivo::world
