// world.sfx, its end events, and the module's functions and constants for effects.

#include "engine/game/FindEvent.h"
#include "engine/render/IRenderer.h"
#include "engine/script/Flag.h"
#include "engine/script/OneOf.h"
#include "engine/script/PyCallback.h"
#include "engine/script/Services.h"
#include "engine/scriptmodules/ResourceValues.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/World.h"
#include "engine/world/WorldController.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/script/LoadingFunctions.h"
#include "engine/world/script/ModelArguments.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/PySfx.h"
#include "engine/world/script/ScriptValues.h"
#include "engine/world/script/WorldModule.h"
#include "engine/world/sfx/SfxBase.h"
#include "engine/world/sfx/SfxFactory.h"
#include "engine/world/space/GraphOperation.h"

namespace kivo::world {

using namespace python;
using common::g_interfaces;
using math3d::Vector3;

namespace {

// --- Creation

int LevelOf(std::optional<int> level) { return level.value_or(WorldController::Instance().GetSfxLevel()); }

using Source = OneOf<const char *, Resource>;

// Accepts both forms of the source argument. A path is loaded on the spot, so the caller waits for
// the file, while a shared_object hands over the resource it already refers to. Either way the
// result is a Held, so Create need not know which form it was given.
common::Held<SharedObject> LoadData(const Source &source) {
    if (const char *path = source.As<const char *>()) return LoadNow(path, ResType::Sfx);
    return common::Hold(source.As<Resource>()->Get());
}

// Turns the fresh wrapper into a working effect: it checks the arguments, loads the data, lets the
// factory build the effect, binds it, and at last puts it into the scene. The type checks come
// before the load, so that a wrong argument costs no file access and leaves no half-made effect
// behind. The two unnamed parameters are accepted and dropped, but they must keep their places,
// because Init matches its names to the parameters by position.
void Create(PySfx &self, Arg<Source, "a path or a shared_object is required!"> source, Opt<PyObject *> loop,
            Opt<bool> /*isShutDown*/, Opt<bool, true> isVisible, Opt<bool> /*showsWhenShutDown*/, Opt<PyObject *> place,
            std::optional<int> level) {
    RequireWorld();
    // Python lets a script call __init__ again on an existing object. Without this test, a second
    // call would bind another effect to a wrapper that already has one.
    if (self.listing.HasEntered()) Raise(PyExc_RuntimeError, "An sfx is initialised only once!");
    // Catches a scene passed by position: sfx(path, scene) puts it into loop, where it would
    // otherwise be ignored without a word. In Python 2, bool is a subclass of int, so True, False
    // and plain numbers pass. The value is not used after this test.
    if (loop.value && loop.value != Py_None && !PyInt_Check(loop.value))
        Raise(PyExc_TypeError, "loop must be True or False. A scene has a name: sfx(path, scene = scene)");
    // A missing scene and an explicit None mean the same: the effect is created outside any scene,
    // and the script adds it later.
    const bool hasScene = place.value && place.value != Py_None;
    if (hasScene && !Instance<PyScene>::Check(place.value)) Raise(PyExc_TypeError, "Invalid scene!");
    IScene *scene = hasScene ? &ReadValue<IScene>(place.value) : nullptr;

    // Covers the load, the creation and the entry into the scene as one operation. Because data is
    // declared after it, data is released first when the function ends, while the operation is
    // still open.
    GraphOperation operation;
    const common::Held<SharedObject> data = LoadData(source);
    // A level given by the script goes to the factory as it is. Without one, LevelOf takes the
    // level that the WorldController has at this moment, so a later change of that setting does
    // not alter this choice.
    ISfxBase *effect = SfxFactory::Instance().CreateFromData(data.get(), {LevelOf(level)});
    if (!effect) Raise(PyExc_RuntimeError, "sfx create error!");
    self.Bind(*effect);
    // Done before AddObject, so that an effect created with init_visible = False is already hidden
    // when it enters the scene. For True nothing is called, and the effect keeps the visibility
    // that the factory gave it.
    if (!isVisible.value) effect->SetVisible(false);
    if (scene) scene->AddObject(effect);
}

// Counterpart of Create for effects that may arrive later. Both quality levels are read now and
// travel with the request, so a change of settings while the file loads does not affect it. The
// request names ResType::Sfx itself, so the kind does not depend on the file name. No scene is
// involved: the callback has to add the effect to one.
Ref CreateAsync(const char *path, PyObject *callback, Opt<Ref> userData,
                Opt<int, int(common::AsyncPriority::Mid)> priority, std::optional<int> level) {
    RequireWorld();
    return CreateObjectAsync({path, ResType::Sfx, LevelOf(level), g_interfaces.renderer->GetShaderLevel()}, priority,
                             callback, userData);
}

// These belong to the module and not to an effect, so scripts call them as
// world.create_sfx_async(...). AddSfxType registers them apart from kMethods.
constexpr PyMethodDef kFunctions[] = {
    Function<CreateAsync>(
        "create_sfx_async",
        "create_sfx_async(filename, callback, user_data = None, priority = ASYNC_MID, level) -> task\n"
        "Loads an effect beside the game, and then calls callback(sfx, user_data, task). If loading fails, the effect "
        "is the placeholder of set_invalid_resource_replacement. Add it to a scene with add_object."),
    Function<LiveWrappers<PySfx>::GetAll>("get_all_sfx", "get_all_sfx() -> tuple\n"
                                                         "Returns all effects that scripts refer to."),
    Function<[] { RequireWorld().ReloadSfxTechnique(); }>(
        "reload_sfx_technique", "reload_sfx_technique()\n"
                                "Reads the shaders of effects again, after you have edited them."),
};

// Scripts look these names up exactly as spelled here, so the spelling is part of the interface,
// even where it differs from the enumerator, as in FX_TYPE_PFORCE_WAVE for ForceWave. The
// FX_STATE_ values are what get_state and get_sub_state return and what set_state takes. The
// FX_TYPE_ values come from get_sub_type and go into sub_sfx_disable_by_type.
constexpr Constant kConstants[] = {
    {"FX_STATE_INACTIVE", SfxState::Inactive},
    {"FX_STATE_ACTIVE", SfxState::Active},
    {"FX_STATE_SHUTTINGDOWN", SfxState::ShuttingDown},
    {"FX_STATE_SHUTDOWN", SfxState::Shutdown},
    {"FX_TYPE_PARTICLEPOLY", SfxType::ParticlePoly},
    {"FX_TYPE_PARTICLEMODEL", SfxType::ParticleModel},
    {"FX_TYPE_PARTILCERES", SfxType::ParticleRes},
    {"FX_TYPE_PARTILCEPOLYTUBE", SfxType::ParticlePolyTube},
    {"FX_TYPE_MODEL", SfxType::Model},
    {"FX_TYPE_VEGCOLLISION", SfxType::VegCollision},
    {"FX_TYPE_SPRITE", SfxType::Sprite},
    {"FX_TYPE_LEADING", SfxType::Leading},
    {"FX_TYPE_LEADINGEX", SfxType::LeadingEx},
    {"FX_TYPE_LIGHT", SfxType::Light},
    {"FX_TYPE_SOUND_COMMON", SfxType::SoundCommon},
    {"FX_TYPE_SOUND_FMOD", SfxType::SoundFmod},
    {"FX_TYPE_POLYTUBE", SfxType::PolyTube},
    {"FX_TYPE_POLYTUBEEX", SfxType::PolyTubeEx},
    {"FX_TYPE_DUMMY", SfxType::Dummy},
    {"FX_TYPE_GROUP", SfxType::Group},
    {"FX_TYPE_SPEEDRATE", SfxType::SpeedRate},
    {"FX_TYPE_MTLCTRL", SfxType::MtlCtrl},
    {"FX_TYPE_SHADERCTRL", SfxType::ShaderCtrl},
    {"FX_TYPE_CAMERASHAKE", SfxType::CameraShake},
    {"FX_TYPE_LENSFLARE", SfxType::LensFlare},
    {"FX_TYPE_POSTPROCESS", SfxType::PostProcess},
    {"FX_TYPE_GPUPARTILCE", SfxType::GpuParticle},
    {"FX_TYPE_WANDER_CLUSTER", SfxType::WanderCluster},
    {"FX_TYPE_GROUP_CLUSTER", SfxType::GroupCluster},
    {"FX_TYPE_PFORCE_MAGNET", SfxType::ForceMagnet},
    {"FX_TYPE_PFORCE_VORTEX", SfxType::ForceVortex},
    {"FX_TYPE_PFORCE_WAVE", SfxType::ForceWave},
    {"FX_TYPE_PFORCE_SCALE", SfxType::ForceScale},
    {"FX_TYPE_PHY_EXPLODE", SfxType::PhyExplode},
};

// --- End events

// Calls a script when an effect has ended. Registered with the game until the effect is released. Its arguments keep
// the effect's wrapper alive.
class SfxEndEvent final : public common::EventBase {
public:
    // The callable is borrowed from the script's call, so Share takes a reference of its own. The
    // argument tuple was made for this event and is moved in.
    SfxEndEvent(const ISfxBase &effect, PyObject *callable, Ref arguments, bool isMultiple)
        : effect_(effect), callable_(Ref::Share(callable)), arguments_(std::move(arguments)), isMultiple_(isMultiple) {}
    // May run during a GraphOperation, so the references are released later.
    ~SfxEndEvent() override {
        // Release empties the Ref and hands over its reference, so the member's own destructor has
        // nothing left to drop. Dropping it here directly could destroy a Python object and run
        // script code in the middle of the operation.
        GraphOperation::ReleaseLater(callable_.Release());
        GraphOperation::ReleaseLater(arguments_.Release());
    }

    const char *GetTypeName() const override { return " SfxEndEvent"; }
    // Reads the state instead of waiting for a signal. It stays true for as long as the effect is
    // shut down, which is why an event with multiple = True fires again and again, and why a
    // restart silences it.
    bool IsReady() override { return effect_.GetState() == SfxState::Shutdown; }
    void Fire() override { GetCallback().Invoke(); }
    bool IsOnce() const override { return !isMultiple_; }
    bool IsScriptCall() const override { return true; }
    // Compares bare addresses, so the caller must pass a pointer to ISfxBase. A pointer to another
    // base class of the same effect could hold a different address and would not match.
    bool Matches(const void *object) const override { return object == &effect_; }
    // Only the callable counts here, and not the data registered with it.
    bool Find(const void *callable) const override { return GetCallback().IsSame(callable); }

private:
    // Built anew for each Fire and each Find from the two members, which keep the Python objects
    // alive in between. Holding them as separate Refs is what lets the destructor pass them to
    // ReleaseLater.
    PyCallback GetCallback() const { return {callable_.Get(), arguments_.Get()}; }

    // Not owned. IsReady reads through it, so the event has to leave the game before the effect is
    // freed.
    const ISfxBase &effect_;
    Ref callable_, arguments_;
    const bool isMultiple_;
};

// An event must belong to this effect and call this callable, so one callback used for two effects
// has two separate events. The result is null if there is none, and both callers test for that.
common::IEvent *FindEvent(const ISfxBase &effect, const PyObject *callable) {
    const auto callsIt = [&](const common::IEvent &event) { return event.Find(callable); };
    return game::FindEvent<common::IEvent>(Service<game::IGame>::Get(), &effect, callsIt);
}

// The callback must accept what the tuple holds: register_event(f) leads to f(sfx), and
// register_event(f, 5) to f(sfx, 5).
void RegisterEvent(Self<PySfx> self, PyObject *callback, Opt<Ref> data, Opt<bool, true> isMultiple) {
    if (!PyCallable_Check(callback)) Raise(PyExc_TypeError, "Invalid callback");
    const Ref wrapper = Ref::Share(self.Object());
    Ref arguments = data.value ? MakeTuple(wrapper, data.value) : MakeTuple(wrapper);
    // Checked before the event is created, so a refused call changes nothing. The same callback
    // with other data is refused too. This keeps the pair of effect and callback unique, and
    // unregister_event, which removes one event per call, can rely on it.
    if (FindEvent(*self, callback)) Raise(PyExc_TypeError, "do not register same callback for the sfx twice!");
    SfxBase::Of(&*self)->SetHasEvents();
    // The game receives the event as a raw pointer, and nothing here keeps a copy. From now on,
    // UnregisterEvent reaches it only by searching with FindEvent.
    g_interfaces.game->RegisterEvent(new SfxEndEvent(*self, callback, std::move(arguments), isMultiple));
}

// A callback that was not registered is no error. Only for a group is it mentioned in the log; for
// other effects the call passes in silence.
bool UnregisterEvent(ISfxBase &self, PyObject *callback) {
    if (common::IEvent *event = FindEvent(self, callback))
        g_interfaces.game->RemoveEvent(event);
    else if (self.IsGroup())
        common::LogWarning("callback is not registered to this sfx :%s", self.GetName().c_str());
    // The result is the same whether or not an event was removed, so a script cannot read success
    // from it.
    return false;
}

// --- Methods

const ISfxBase &RequireSubSfx(const ISfxBase &self, PyObject *key) {
    // Stays null if the key is neither a number nor text, or if no part matches. All these cases
    // end in the same TypeError, so the callers always get a real part.
    const ISfxBase *found = nullptr;
    // A Python 2 int is a C long, which has 64 bits on some platforms, and a plain cast to int
    // could turn a wrong key into a valid index: 4294967297 would become 1. Clamping makes it
    // 2147483647, and -5 becomes -1, so a key that is out of range stays out of range.
    if (PyInt_Check(key))
        found = self.GetSubSfx(int(std::clamp<long>(PyInt_AS_LONG(key), -1, INT32_MAX)));
    else if (const ScriptText name{key})
        found = self.GetSubSfxByName(name);
    if (!found) Raise(PyExc_TypeError, "cannot find the child sfx");
    return *found;
}
// A failed lookup raises before the state is read, so a script never gets a made-up state for a
// part that does not exist. GetSubType works the same way.
SfxState GetSubState(ISfxBase &self, PyObject *key) { return RequireSubSfx(self, key).GetState(); }
SfxType GetSubType(ISfxBase &self, PyObject *key) { return RequireSubSfx(self, key).GetSfxType(); }
using NeedsSubSfx = BadArguments<"a child sfx index or name is needed!">;

// Does nothing, and raises nothing, if the effect is in no scene or its scene has no context to
// draw with. The pass is fixed to Transparent, whatever the effect consists of.
void Render(ISfxBase &self) {
    const Scene *scene = Scene::Of(SfxBase::Of(&self)->GetScene());
    if (render::ISceneContext *context = scene ? scene->GetSceneContext() : nullptr)
        self.Render(*context, RenderPass::Transparent);
}

void AttachEndPos(ISfxBase &self, PyObject *target, PyObject *socketKey, Opt<bool, true> resetsEndPos) {
    // Two different mistakes get two messages: an argument that is no model at all, and the
    // wrapper of a model that no longer exists, for which Get returns null.
    if (!Instance<PyModel>::Check(target)) Raise(PyExc_TypeError, "not a model object!");
    IModel *model = Instance<PyModel>::Of(target).Get();
    if (!model) Raise(PyExc_TypeError, "invalid model object!");
    // Socket 0 is valid, so only a negative result means that there is nothing to attach to. In
    // that case the beams keep their present end.
    if (const int socket = ResolveSocketArg(*model, socketKey); socket >= 0)
        self.AttachEndPos(model, socket, resetsEndPos);
}

using PlaneVector = VectorArg<"math3d.vector is required!">;
// Stands between the script and the member function so that both vectors are checked through
// PlaneVector, with its error text, and so that in_model_space may be left out.
void SetPortal(ISfxBase &self, int index, PlaneVector normal, PlaneVector point, Opt<bool, true> inModelSpace) {
    self.SetPortal(index, normal, point, inModelSpace);
}

// Scripts pass only the two bone indexes. Null fills the first argument, and the bones are those
// of the model that carries the effect.
void AttachToBone(ISfxBase &self, int startBone, int endBone) { self.AttachToBone(nullptr, startBone, endBone); }

// The root must exist before WriteDebugInfo adds to the document. The text is returned as a copy,
// because the document ends with this function.
std::string GetDebugInfo(ISfxBase &self) {
    utils::XmlDoc document;
    document.CreateRoot("sfxinfo");
    self.WriteDebugInfo(document);
    return document->GetXmlText();
}

// Accepts any arguments, and ignores them.
template <auto get>
auto Lenient(Self<PySfx> self, Arguments) {
    // Lets a getter without parameters tolerate surplus ones: get_subfx_count(1) gives the same
    // number as get_subfx_count(). A getter bound directly in kMethods does not pass through here.
    return ((*self).*get)();
}

// An entry binds a member of ISfxBase directly where the arguments can go through unchanged. It
// binds one of the functions above where they need a check, a default or a conversion first.
constexpr Methods<PySfx> kMethods = {
    Method<&ISfxBase::Restart>("restart", "restart()\n"
                                          "Plays the effect from the start. It must be in a scene."),
    Method<&ISfxBase::Shutdown>("shutdown", "shutdown()\n"
                                            "Ends the effect at once."),
    Method<Render>("render", "render()\n"
                             "Draws the effect once more in this frame. Call it from render.post_world_render."),
    Method<&ISfxBase::GetState>("get_state",
                                "get_state() -> int\n"
                                "Returns an FX_STATE_ constant. FX_STATE_SHUTDOWN means that the effect has ended."),
    Method<&ISfxBase::SetState>("set_state", "set_state(state)\n"
                                             "Sets the state. FX_STATE_SHUTTINGDOWN lets the effect fade out."),
    Method<GetSubState, NeedsSubSfx>(
        "get_sub_state", "get_sub_state(sub) -> int\n"
                         "Returns the FX_STATE_ constant of a part of the effect. Takes its index or name."),
    Method<GetSubType, NeedsSubSfx>("get_sub_type",
                                    "get_sub_type(sub) -> int\n"
                                    "Returns the FX_TYPE_ constant of a part of the effect. Takes its index or name."),
    Method<Lenient<&ISfxBase::GetSubSfxCount>>("get_subfx_count", "get_subfx_count() -> int\n"
                                                                  "Returns the number of parts."),
    Method<&ISfxBase::SetCurTimeDirectly>("set_curtime_directly",
                                          "set_curtime_directly(seconds)\n"
                                          "Continues the effect from this time. Particles do not move."),
    Method<Lenient<&ISfxBase::GetParticleMaxCount>>("get_particle_max_count",
                                                    "get_particle_max_count() -> int\n"
                                                    "Returns how many particles the effect can have."),
    Method<&ISfxBase::DisableSubSfxByType>(
        "sub_sfx_disable_by_type", "sub_sfx_disable_by_type(type)\n"
                                   "Ends the parts of a type, which is an FX_TYPE_ constant, until the next restart."),
    Method<AttachEndPos>("endpos_attach", "endpos_attach(model, socket, is_reset_endpos = True)\n"
                                          "Lets the beams of the effect end at a socket of a model."),
    Method<&ISfxBase::DetachEndPos>("endpos_detach", "endpos_detach()\n"
                                                     "Ends endpos_attach. The beams stay where they end now."),
    Method<SetPortal>(
        "set_portal",
        "set_portal(index, normal, dis_point, in_model_space = True)\n"
        "Cuts off the models of the effect behind a plane, which is given by a normal and a point. There are two "
        "planes, 0 and 1. If in_model_space is True, the plane moves with each model, otherwise it is in the world."),
    Method<&ISfxBase::SetCollisionPlaneY>("set_collision_plane_y", "set_collision_plane_y(y)\n"
                                                                   "Sets the height at which particles bounce."),
    Method<Lenient<&ISfxBase::Is2D>>("is_2d", "is_2d() -> bool\n"
                                              "Returns whether the effect is part of a 2D world."),
    Method<&ISfxBase::SetSoundPriority>("set_sound_priority",
                                        "set_sound_priority(priority)\n"
                                        "Sets the priority of the effect's sounds, from 0, the most important, to 256. "
                                        "-1 uses the priority of each sound."),
    Method<RegisterEvent>("register_event",
                          "register_event(callback, data = None, multiple = True)\n"
                          "Calls callback(sfx[, data]) when the effect has ended. If multiple is True, it is called in "
                          "every frame until the effect is destroyed or restarted."),
    Method<UnregisterEvent>("unregister_event", "unregister_event(callback) -> False\n"
                                                "Ends the calls of register_event."),
    Method<AttachToBone>(
        "attach_to_bone",
        "attach_to_bone(start_bone, end_bone)\n"
        "Lets the beams of the effect run between two bones of the model that carries it. Takes indexes."),
    Method<GetDebugInfo>("get_debug_info", "get_debug_info() -> str\n"
                                           "Returns the state of the effect as XML."),
};

// --- Attributes

Vector3 GetEndPos(ISfxBase &self) {
    // The member function writes into its argument, while a property needs a getter that returns
    // the value.
    Vector3 position;
    self.GetEndPos(position);
    return position;
}

// Repr in AddSfxType uses this, so an effect printed by a script shows its name.
const char *Print(ISfxBase &self) { return self.GetName().c_str(); }

// The error text for a value that is not a vector. Attributes with nullptr in this place bring no
// text of their own.
constexpr char kNoVector[] = "a math3d.vector is required!";

// A script cannot read back emitter_speed, shake_percent or custom_shake_offset, because WriteOnly
// has no getter. cur_time has no setter here; set_curtime_directly changes it. To repeat an
// effect, scripts must set loop on the finished object, since the constructor's argument of that
// name has no effect.
constexpr Attributes<PySfx> kAttributes = {
    ReadOnly<&ISfxBase::GetLifeSpan>("life_span", "float, read-only: The length in seconds."),
    ReadOnly<&ISfxBase::GetCurTime>("cur_time", "float, read-only: The time since the start, in seconds."),
    Property<&ISfxBase::GetPlayRate, &ISfxBase::SetPlayRate, Loose<float>>("frame_rate", nullptr,
                                                                           "float: The speed, where 1 is normal."),
    Property<&ISfxBase::IsFogEnable, &ISfxBase::SetFogEnable, Flag>(
        "fog_enable", nullptr, "bool: Whether fog covers the effect. At first it does not."),
    WriteOnly<&ISfxBase::SetEmitterSpeed>("emitter_speed", kNoVector,
                                          "vector, write-only: The speed of the emitter in the world, with which new "
                                          "particles are spread along its way."),
    Property<GetEndPos, &ISfxBase::SetEndPos>("end_pos", kNoVector, "vector: Where the beams of the effect end."),
    WriteOnly<&ISfxBase::SetShakePercent, Loose<float>>(
        "shake_percent", nullptr, "float, write-only: How strongly the effect shakes the camera, where 1 is normal."),
    WriteOnly<&ISfxBase::SetCustomShakeOffset>(
        "custom_shake_offset", kNoVector, "vector, write-only: How far a camera shake of the type 5 moves the camera."),
    Property<&ISfxBase::GetAlphaPercent, &ISfxBase::SetAlphaPercent, Loose<float>>(
        "alpha_percent", nullptr, "float: How solid the effect is, from 0 to 1."),
    Property<&ISfxBase::GetSpritePercent, &ISfxBase::SetSpritePercent, Loose<float>>(
        "sprite_percent", nullptr, "float: The share of particles that the effect emits, from 0 to 1."),
    Property<&ISfxBase::GetVolume, &ISfxBase::SetVolume, Loose<float>>(
        "volume", nullptr, "float: The volume of the effect's sounds, from 0 to 1."),
    Property<&ISfxBase::IsLoop, &ISfxBase::SetLoop, Flag>("loop", nullptr,
                                                          "bool: Whether the effect starts again at its end."),
    ReadOnly<&ISfxBase::GetLevel>("level", "int, read-only: The quality of the effect, from 0 to 4."),
    ReadOnly<&ISfxBase::IsEndless>("endless", "bool, read-only: Whether the effect has no end."),
};

} // namespace

bool AddSfxType(PyObject *module) {
    // The names in Init follow the parameters of Create after self, in the same order:
    // "init_visible" is isVisible, and "scene" is place. A parameter added to one list needs its
    // partner at the same position in the other.
    const TypeSpec<PySfx> spec = {
        .name = "world.sfx",
        .doc = "sfx(source, loop = None, def_shutdown = False, init_visible = True, shutdown_visible = False, scene = "
               "None, level)\n"
               "An effect, such as fire or smoke. The source is a path or a game3d.shared_object. loop, def_shutdown, "
               "and shutdown_visible have no effect.",
        .methods = kMethods,
        .attributes = kAttributes,
        .init = Init<Create, "source", "loop", "def_shutdown", "init_visible", "shutdown_visible", "scene", "level">,
        .text = Repr<Print>,
        .hasWeakReferences = true,
    };
    // The type goes first, and each further step runs only if the one before it succeeded. False
    // therefore reports the first failure.
    return AddKindType<PySfx>(module, TypeId::kSfx, spec) && AddFunctions(module, kFunctions) &&
           AddConstants(module, kConstants);
}

} // namespace kivo::world
