// The methods of world.model for the effects and sounds that its animations start.

#include "engine/common/Hash.h"
#include "engine/script/Extend.h"
#include "engine/script/Flag.h"
#include "engine/world/WorldController.h"
#include "engine/world/script/ModelArguments.h"

namespace kivo::world {

using namespace python;

namespace {

// kNone for None, and for a socket that does not exist.
uint16_t ResolveOptionalSocket(IModel &self, PyObject *value) {
    // The null test is needed as well as the one for None, because PlaySoundOnTrigger passes
    // nullptr for the socket.
    return value && value != Py_None ? uint16_t(ResolveSocketArg(self, value)) : ModelBinding::kNone;
}

// Shared by effects and sounds, which differ in the kind bit. False means that nothing was added:
// the animation was not found, or the path or the event name is empty.
bool AddTrigger(ModelSkeletal &self, uint32_t kind, const char *path, PyObject *animValue, const char *event,
                PyObject *socket, int flags, int inheritFlags) {
    const AnimIndex anim = ExpectAnimArg(self, animValue);
    if (anim == kNoAnim || !*path || !*event) return false;
    // If GetAnim returns null, the event name goes unchecked and the trigger is added all the
    // same. The result of ExpectKey is not used either.
    if (GetPlayer(self).GetAnim(anim)) ExpectKey(self, anim, event, false); // triggers ignore event groups
    // The event is stored as a hash, not as text. Both kind bits are cleared from the script's
    // flags before the caller's kind is put in, so a script cannot turn a sound into an effect, or
    // ask for both, through its flag argument.
    self.AddRuntimeTrigger({path, anim, common::HashString(event), ResolveOptionalSocket(self, socket),
                            (uint32_t(flags) & ~(TriggerRequest::kEffect | TriggerRequest::kSound)) | kind,
                            uint32_t(inheritFlags)});
    return true;
}

// Without inherit_prs the effect takes Inherit::kPlacement, which scripts know as BIND_TYPE_ALL.
bool PlaySfxOnTrigger(ModelSkeletal &self, const char *path, PyObject *anim, const char *event, Opt<PyObject *> socket,
                      Opt<int> flags, Opt<int, int(Inherit::kPlacement)> inheritFlags) {
    return AddTrigger(self, TriggerRequest::kEffect, path, anim, event, socket, flags, inheritFlags);
}

// A sound has no socket and inherits nothing, hence nullptr, which becomes kNone, and 0.
bool PlaySoundOnTrigger(ModelSkeletal &self, const char *path, PyObject *anim, const char *event, Opt<int> flags) {
    return AddTrigger(self, TriggerRequest::kSound, path, anim, event, nullptr, flags, 0);
}

// True means that the animation was found, not that a trigger was removed.
bool ClearTrigger(ModelSkeletal &self, PyObject *animValue, PyObject *event, Opt<PyObject *> socket) {
    const ScriptText name(event);
    // Stops a value that is not text from passing as None. Both leave name empty, and an empty
    // name asks for the triggers of all events to be removed. The test comes before the animation
    // is looked up, so a bad event raises even if the animation is unknown.
    if (event != Py_None && !name) Raise(PyExc_RuntimeError, "Invalid parameter for trigger");
    const AnimIndex anim = FindAnimArg(self, animValue);
    if (anim == kNoAnim) return false;
    // A socket that the model lacks becomes kNone here, the same as passing None.
    self.ClearTrigger(anim, name, ResolveOptionalSocket(self, socket));
    return true;
}

// Takes any model, not just a skeletal one, so that scripts can call it without knowing the kind.
// Models that are not skeletal have nothing to clear and return True too.
bool ClearAllTriggers(IModel &self) {
    if (ModelSkeletal *character = ModelSkeletal::Of(&self)) character->ClearAllTriggers();
    return true;
}

// The field is a pointer to a member of Model, so one template gives the getters of volume and
// async_socket.
template <auto field>
auto Get(IModel &self) {
    return Model::Of(&self)->*field;
}
// Value is spelled out by the user of the template because it decides what the script's argument
// is converted to: float for volume, int for the priority. The value is stored as it comes,
// without clamping.
template <auto field, class Value>
void Set(IModel &self, Value value) {
    Model::Of(&self)->*field = value;
}

// A skeletal model has a level of its own. Other models report the level of the world.
int GetSfxLevel(IModel &self) {
    return self.IsSkeletal() ? Model::Of(&self)->GetEffectLevel() : WorldController::Instance().GetSfxLevel();
}
// Takes the raw object so that a wrong type gives this message. PyInt_Check lets True and False
// through, since bool derives from int, but refuses floats and longs.
void SetSfxLevel(Self<PyModel> self, PyObject *level) {
    if (!PyInt_Check(level)) Raise(PyExc_TypeError, "invalid parameter");
    // On a model that is not skeletal the value is dropped, and GetSfxLevel goes on reporting the
    // level of the world.
    if (ModelSkeletal *character = ModelSkeletal::Of(&*self)) character->SetEffectLevel(int(PyInt_AS_LONG(level)));
}

constexpr Methods<PyModel> kMethods = {
    Method<PlaySfxOnTrigger>(
        "play_sfx_on_trigger",
        "play_sfx_on_trigger(sfx_filename, animation, trigger, socket = None, flag = 0, inherit_prs = 7) -> bool\n"
        "Plays an effect on a socket whenever an animation reaches an event. flag adds up TRIGGER_ constants."),
    Method<PlaySoundOnTrigger>("play_sound_on_trigger",
                               "play_sound_on_trigger(audio_event_name, animation, trigger, flag = 0) -> bool\n"
                               "Plays a sound event whenever an animation reaches an event."),
    Method<ClearTrigger>("clear_trigger",
                         "clear_trigger(animation, trigger, socket = None) -> bool\n"
                         "Removes the effects and sounds of an event, or of all events if trigger is None."),
    Method<ClearAllTriggers>("clear_all_triggers", "clear_all_triggers() -> True\n"
                                                   "Removes all effects and sounds that scripts have added to events."),
    Method<&ModelSkeletal::PauseSound>("pause_sound", "pause_sound(paused)\n"
                                                      "Pauses the sounds of the model, or continues them."),
    Method<Set<&Model::soundPriority, int>>(
        "set_sound_priority", "set_sound_priority(priority)\n"
                              "Sets the priority of the model's sounds, from 0, the most important, to 256."),
};
constexpr Attributes<PyModel> kAttributes = {
    Property<Get<&Model::volume>, Set<&Model::volume, float>>("volume", nullptr,
                                                              "float: The volume of the model's sounds, from 0 to 1."),
    Property<Get<&Model::asyncSocket>, Set<&Model::asyncSocket, bool>, Flag>(
        "async_socket", nullptr,
        "bool: Whether the effects and models that animations start are loaded beside the game."),
    Property<GetSfxLevel, SetSfxLevel>("sfx_level", nullptr,
                                       "int: The quality of the effects that animations start, from 0 to 4."),
};

} // namespace

// If the methods cannot be added, the attributes are not tried.
bool AddModelTriggerMethods(PyObject *) { return AddMethods<PyModel>(kMethods) && AddAttributes<PyModel>(kAttributes); }

} // namespace kivo::world
