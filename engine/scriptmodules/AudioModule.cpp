/*
 * Builds the script module "audio" and forwards its functions to the audio service. A script call
 * enters through a table entry in kFunctions, which leads to an IAudio function directly, to
 * IfAny, or to one of the small functions here that convert arguments, check ranges and warn the
 * script author. Some of these test g_interfaces.audio and have an answer ready when there is no
 * service; the others go through GetAudio(). The only state kept here is s_recordsPaths, which
 * RecordPaths writes and TakePlayedPaths reads. CreateAudioModule ties this together and then
 * passes the module to AddAudioTypes, which adds the object types.
 */
#include "engine/scriptmodules/AudioModule.h"

#include "engine/audio/IAudio.h"
#include "engine/audio/ISound.h"
#include "engine/common/IEvent.h"
#include "engine/common/log/LogPrint.h"
#include "engine/game/IGame.h"
#include "engine/game/IResFileSystem.h"
#include "engine/python/IPython.h"
#include "engine/python/IScriptFactory.h"
#include "engine/script/Flag.h"
#include "engine/script/Mistakes.h"
#include "engine/script/Module.h"
#include "engine/script/PyCallback.h"
#include "engine/script/Services.h"
#include "engine/scriptmodules/MathValues.h"
#include "engine/utils/profiling/IMemMonitor.h"

#include <cmath>

namespace kivo::python {

namespace {

using audio::GroupType;
using audio::IAudio;
using common::g_interfaces;
using math3d::Vector3;

IAudio &GetAudio() { return Service<IAudio>::Get(); }

// Calls a function of the audio service. Without the service, returns `fallback`, or does nothing.
template <auto operation, auto... fallback>
struct IfAny;
// Takes the type of the member function pointer apart, so that Call gets the same result and
// parameters as a plain static function. A const member function does not match this pattern and
// would need a specialization of its own.
template <class Result, class... Parameter, Result (IAudio::*operation)(Parameter...), auto... fallback>
struct IfAny<operation, fallback...> {
    static Result Call(Parameter... arguments) {
        // With no fallback given, Result() is a zero value: False for play_cue, 0 for
        // get_music_parameter. With one it is converted, so get_music_volume, which passes 1,
        // reports full volume. The form also compiles if Result is void.
        return g_interfaces.audio ? (g_interfaces.audio->*operation)(arguments...) : Result(fallback...);
    }
};

// Calls a script when an audio event has ended. The audio service then queues this.
class AudioCallbackEvent final : public common::EventBase {
public:
    explicit AudioCallbackEvent(PyObject *callable) : callback_(std::in_place, callable, nullptr) {}
    // The reset must happen here and not in the implicit member destruction. Members are destroyed
    // after this body, when the lock is already gone, but giving up a Python object needs the GIL.
    // That is why callback_ is an optional: it can be emptied while the lock is held.
    ~AudioCallbackEvent() override {
        const ScopedGIL lock(host_);
        callback_.reset();
    }

    const char *GetTypeName() const override { return " AudioEndEvent"; }
    bool IsReady() override { return true; }
    // Takes the GIL itself, so whoever runs the event queue does not need to hold it. The script
    // function gets no arguments.
    void Fire() override {
        const ScopedGIL lock(host_);
        callback_->Invoke();
    }
    bool IsScriptCall() const override { return true; }
    // Compares by the script function and not by the event, so an event can be found by someone
    // who knows only the callable.
    bool Find(const void *callable) const override { return callback_->IsSame(callable); }

private:
    // Declared before callback_, so it is bound first and outlasts it. The destructor and Fire
    // both need it for locking.
    IPython &host_ = Require(g_interfaces.python);
    std::optional<PyCallback> callback_;
};

using VectorArg = Arg<Vector3, "a math3d.vector is required!">;

// The arguments are already converted to vectors here; anything else is rejected with the message
// in VectorArg. The empty second argument is a zero vector that scripts cannot set.
void SetListener(VectorArg position, VectorArg forward, VectorArg up) {
    GetAudio().Set3DAttribute(position, {}, forward, up);
}

void LoadEvents(const char *file) {
    // Without the service, loading is skipped silently, and no memory monitor is started for it.
    if (!g_interfaces.audio) return;
    // Measures until the end of the function, so it has to stand before the load.
    const utils::ScopedMemMonitor monitor("Load events \"%s\"", file);
    // The service has already logged the reason.
    if (!g_interfaces.audio->LoadEvents(file)) common::LogPrint(common::LogLevel::Info, "Failed to load fev %s", file);
}

void LimitEvents(Arguments arguments) {
    unsigned char enable = 0;
    unsigned long frames = 0;
    // The types of the variables must fit the format: b writes an unsigned char and k an unsigned
    // long. What follows the bar is optional, so frames keeps its 0 if the script passes only one
    // argument.
    arguments.Parse("b|k", &enable, &frames);
    // The code k does not check for overflow, so -1 arrives as the largest unsigned long. The cast
    // to int turns it back into -1, and max makes it 0, which is the same as passing no interval.
    GetAudio().LimitEvents(enable, std::max(int(frames), 0));
}

std::string GetEventName(int index) {
    char name[256];
    // The buffer is not initialized, so it may be read only if the service reports success. The
    // result is a std::string because the buffer ends with this function.
    return GetAudio().GetEventName(index, name, sizeof name) ? name : "";
}

GroupType ToGroupType(int type) {
    // Valid types run from 0 to kGroupTypeCount - 1. The check stands before the cast because an
    // enum value outside this range would reach the service unnoticed.
    if (type < 0 || type >= audio::kGroupTypeCount)
        Raise(PyExc_TypeError, "set_group_volume_by_type: no such group type");
    return GroupType(type);
}

// Mind the order: the script passes the type first, but the service takes the volume first.
// SetVolumeByName keeps the order of the script.
void SetVolumeByType(int type, float volume) { GetAudio().SetGroupVolumeByType(volume, ToGroupType(type)); }

float GetVolumeByType(int type) {
    // The service writes its answer into this variable. If it writes nothing, the script gets 1,
    // the normal volume.
    float volume = 1;
    GetAudio().GetGroupVolumeByType(volume, ToGroupType(type));
    return volume;
}

void SetVolumeByName(const char *name, float volume) { GetAudio().SetGroupVolume(name, volume); }

float GetVolumeByName(const char *name) {
    // This initial value is what a script gets for an unknown category, so it must agree with the
    // description of get_group_volume_by_name.
    float volume = 1;
    GetAudio().GetGroupVolume(name, volume);
    return volume;
}

void StopGroup(const char *name) { GetAudio().StopGroup(name); }

bool PlaySound(const char *file, Opt<int, audio::kSound2D> type) {
    // The game and the factory are fetched before the sound is created. If either cannot be had,
    // there is no sound yet that would be left without anyone to look after it.
    game::IGame &game = Service<game::IGame>::Get();
    script::IScriptFactory &factory = Require(ScriptFactory);
    // Removes the loop flag and keeps the others, so SOUND_TYPE_3D_LOOPED plays like
    // SOUND_TYPE_3D. A looped sound would not come to an end, and the script has no object with
    // which to stop it. The group is fixed, so the volume of CHANNEL_GROUP_SCENE applies.
    audio::ISound *sound = GetAudio().CreateSound(file, uint32_t(type.value) & ~audio::kSoundLooped, GroupType::Scene);
    if (!sound) {
        WarnOfSilentFile(file);
        return false;
    }
    sound->PlaySound();
    // The script gets only a bool, so the end event is what still knows the sound after this
    // function returns. It is registered only for a sound that was created and told to play.
    game.RegisterEvent(factory.NewAudioEndEvent(sound));
    return true;
}

bool PlayEvent(const char *name, Opt<float, 1.0f> volume,
               Opt<Arg<const Vector3 *, "position is not math3d.vector3 or use None">> position,
               Opt<Arg<Callable, "callback is not callable!">> callback) {
    if (!g_interfaces.audio) return false;
    // Null if the script gives no position; the service then receives a zero vector.
    const Vector3 *place = position.value;
    PyObject *callable = callback.value.value;
    // Has to exist before the event starts, because the service takes it together with the name.
    // Without a callback no object is made, and null is passed.
    common::IEvent *end = callable ? new AudioCallbackEvent(callable) : nullptr;
    const bool exists = g_interfaces.audio->PlayEvent(name, volume, place ? *place : Vector3{}, nullptr, end);
    // If the event was started, the service keeps the end event and must not lose it here. If not,
    // nobody else has taken it, so it is given back at once, which also lets go of the script
    // function.
    if (!exists && end) end->Release();
    // Warns only while the sound system works. Otherwise a correct name would be reported as
    // missing, too.
    if (!exists && g_interfaces.audio->IsInitialized()) WarnAuthor("audio event %s not found", name);
    return exists;
}

void SetMusicVolume(float volume) {
    // For example, 1.5 passes fmax unchanged and becomes 1 in fmin, and -0.2 becomes 0. The order
    // matters for NaN: fmax returns its other argument, 0, while std::clamp would let NaN through
    // to the service.
    const float possible = std::fmin(std::fmax(volume, 0.f), 1.f); // 0 for NaN
    // NaN differs from every number, so it is reported like a value that is out of range. Values
    // from 0 to 1 come back unchanged and give no warning.
    if (possible != volume) WarnAuthor("volume %g is out of range (0 to 1), using %g", volume, possible);
    GetAudio().SetMusicVolume(possible);
}

void SetMusicParameter(const char *name, float value) {
    IAudio &audio = GetAudio();
    // The same rule as in PlayEvent: a failure is the script's mistake only if the sound system
    // works.
    if (!audio.SetCueParameter(name, value) && audio.IsInitialized())
        WarnAuthor("no cue has a parameter %s that accepts this value", name);
}

// A game without the audio service counts as muted.
bool IsMute() { return !g_interfaces.audio || g_interfaces.audio->IsMute(); }

// The last choice of the script. TakePlayedPaths needs it because it can clear the list only by
// setting the recording again.
bool s_recordsPaths = false;

// GetAudio() is evaluated before the assignment, so if it throws, the remembered choice stays as
// it was.
void RecordPaths(Flag enable) { GetAudio().RecordSoundPath(s_recordsPaths = enable); }

Ref TakePlayedPaths() {
    std::vector<std::string> paths;
    if (IAudio *audio = g_interfaces.audio) {
        // The paths are copied into strings before the next statement clears the record. In the
        // opposite order there would be nothing left to return. Without the service the script
        // gets an empty tuple.
        for (uint32_t i = 0; i < audio->GetSoundPathCount(); ++i) paths.push_back(audio->GetSoundPathPlayed(i));
        audio->RecordSoundPath(s_recordsPaths); // clears the record, and continues or stays off as before
    }
    return TupleOf(paths);
}

bool SetGlobalReverb(PyObject *reverb) {
    IAudio *audio = g_interfaces.audio;
    if (!audio) return false;
    // None is tested first, and the null pointer stands for no reverb. Names come next, and
    // numbers last.
    if (reverb == Py_None) return audio->SetGlobalReverb(nullptr);
    // The text object lives as long as this if statement, so the name stays valid during the call.
    // For an object that is not text the condition is false, and the number is tried.
    if (const ScriptText name{reverb}) return audio->SetGlobalReverb(name);
    // In Python 2 this accepts plain ints and also bools, so True means index 1. A Python long is
    // refused with the TypeError, even if its value is small.
    if (!PyInt_Check(reverb)) Raise(PyExc_TypeError, "use None or reverb name!");
    // Where long has 64 bits, a plain cast would turn 4294967296 into 0, which is REVERB_GENERIC.
    // Clamping gives INT_MAX instead, and every negative number becomes -1, so a wrong number
    // cannot wrap around to a valid index.
    return audio->SetGlobalReverbByIndex(int(std::clamp<long>(PyInt_AS_LONG(reverb), -1, INT_MAX)));
}

// An entry that names an IAudio function directly states no answer for a missing service; use
// IfAny or a function above if one is needed. The table has static storage, which suits CPython,
// as its function objects point to their definitions and do not copy them.
constexpr PyMethodDef kFunctions[] = {
    Function<&IAudio::IsInitialized>("init_succeed",
                                     "init_succeed() -> bool\n"
                                     "Returns whether the sound system works. It also works without a sound card: then "
                                     "nothing is heard, but sounds take as long as usual."),
    Function<&IAudio::Set3DSetting>(
        "set_3d_setting", "set_3d_setting(doppler_scale, distance_factor, rolloff_scale)\n"
                          "Sets how strongly movement changes the pitch of 3D sounds, how many units a meter has for "
                          "this effect, and how fast sounds get quieter with distance. All three are 1 at first."),
    Function<SetListener>(
        "set_3d_listener",
        "set_3d_listener(position, forward, up)\n"
        "Sets where the player listens from, as three vectors. Call it in every frame in which the camera moves."),
    Function<LoadEvents>("load_events", "load_events(filename)\n"
                                        "Loads an event project (.fev). Its events can then be played by name."),
    Function<IfAny<&IAudio::UnloadEvents>::Call>(
        "unload_events", "unload_events(filename) -> bool\n"
                         "Unloads an event project that has only music and reverbs. Returns False if the project "
                         "defines events, because these stay until the game ends, or if it is not loaded."),
    Function<LimitEvents>(
        "limit_events",
        "limit_events(enable, frame_interval = 0)\n"
        "Prevents events from restarting too soon. After the first start() of an event object, each further start() of "
        "this event returns 0 until the next frame, or for up to frame_interval frames. After stop(), the next start() "
        "counts as the first. play_event and set_parameter() also count as a first start()."),
    Function<&IAudio::GetEventCount>("get_event_count", "get_event_count() -> int\n"
                                                        "Returns the number of events in all loaded projects."),
    Function<GetEventName>(
        "get_event_name",
        "get_event_name(index) -> str\n"
        "Returns the path of an event inside its project, or an empty string if there is no such index."),
    Function<SetVolumeByType>("set_group_volume_by_type",
                              "set_group_volume_by_type(type, volume)\n"
                              "Sets the volume of a group of sounds, from 0 to 1. The type is a CHANNEL_GROUP_ "
                              "constant; sounds that scripts play are in CHANNEL_GROUP_SCENE."),
    Function<GetVolumeByType>("get_group_volume_by_type",
                              "get_group_volume_by_type(type) -> float\n"
                              "Returns the volume of a group of sounds. The type is a CHANNEL_GROUP_ constant."),
    Function<SetVolumeByName>(
        "set_group_volume_by_name",
        "set_group_volume_by_name(name, volume)\n"
        "Sets the volume of a category of events, from 0 to 1. All categories are part of \"Master\"."),
    Function<GetVolumeByName>("get_group_volume_by_name",
                              "get_group_volume_by_name(name) -> float\n"
                              "Returns the volume of a category of events, or 1 if there is no such category."),
    Function<StopGroup>("stop_group_volume_by_name", "stop_group_volume_by_name(name)\n"
                                                     "Stops all events of a category. Its volume does not change."),
    Function<PlaySound>(
        "play_sound",
        "play_sound(filename, sound_type = SOUND_TYPE_2D) -> bool\n"
        "Plays a sound file once, even if the type is a looped one. Returns False if the file cannot be played."),
    Function<PlayEvent>(
        "play_event",
        "play_event(event_name, volume = 1.0, position = None, callback = None) -> bool\n"
        "Plays an event once, for example \"project/group/event\". The callback is called without "
        "arguments when the event ends or is stopped. A 3D event without a position plays at (0, 0, 0). Returns "
        "False if there is no such event."),
    Function<IfAny<&IAudio::PlayCue>::Call>(
        "play_cue", "play_cue(name) -> bool\n"
                    "Starts a piece of music, by the name of its cue in an event project. Unless the project says "
                    "otherwise, the music repeats until stop_cue. Returns False if there is no such cue."),
    Function<&IAudio::StopCue>("stop_cue", "stop_cue(name)\n"
                                           "Stops a piece of music, even if a scene still uses it."),
    Function<&IAudio::StopAllCues>("stop_all_cue", "stop_all_cue()\n"
                                                   "Stops all music that scripts and scenes have started."),
    Function<IfAny<&IAudio::GetMusicVolume, 1>::Call>("get_music_volume", "get_music_volume() -> float\n"
                                                                          "Returns the volume of all cues."),
    Function<SetMusicVolume>("set_music_volume", "set_music_volume(volume)\n"
                                                 "Sets the volume of all cues, from 0 to 1."),
    Function<&IAudio::PreloadGroup>("preload_group",
                                    "preload_group(event_group_name) -> bool\n"
                                    "Has no effect and returns True: events start quickly without it."),
    Function<&IAudio::SetMute, Flag>("set_mute", "set_mute(mute)\n"
                                                 "Silences all sounds, events, and music, or makes them audible again. "
                                                 "They continue to play. Videos and voice messages are not affected."),
    Function<IsMute>("is_mute", "is_mute() -> bool\n"
                                "Returns whether set_mute has silenced the game."),
    Function<&IAudio::PrintMemoryStatus>("print_memory_status", "print_memory_status()\n"
                                                                "Logs how much memory sounds and event projects use."),
    Function<IfAny<&IAudio::GetMusicParameter>::Call>("get_music_parameter",
                                                      "get_music_parameter(name) -> float\n"
                                                      "Returns the value of a music parameter, or 0 if no cue has it."),
    Function<SetMusicParameter>("set_music_parameter",
                                "set_music_parameter(name, value)\n"
                                "Sets a parameter that the cues of event projects share, for example to fade one piece "
                                "of music. The value is limited to the range of the parameter."),
    Function<RecordPaths>("record_sound_path",
                          "record_sound_path(enable)\n"
                          "Starts or stops a list of the events that are played. get_sound_path_played returns it."),
    Function<TakePlayedPaths>("get_sound_path_played",
                              "get_sound_path_played() -> tuple\n"
                              "Returns the paths of the first 100 different events since the last call, and clears the "
                              "list. Call record_sound_path(True) first."),
    Function<IfAny<&IAudio::IsEventExist>::Call>("is_event_exist", "is_event_exist(path) -> bool\n"
                                                                   "Returns whether a loaded project has this event."),
    Function<&IAudio::PrintPlayingEvents>(
        "print_playing_events",
        "print_playing_events(limit) -> bool\n"
        "Logs the events that are playing, if there are at least this many. Returns whether it has logged any."),
    Function<&IAudio::MixerSuspend>("mixer_suspend", "mixer_suspend() -> bool\n"
                                                     "Pauses all sounds, events, and music for the next 20 frames."),
    Function<&IAudio::MixerResume>("mixer_resume",
                                   "mixer_resume() -> bool\n"
                                   "Has no effect: the sound continues by itself 20 frames after mixer_suspend."),
    Function<&IAudio::SetPause>("set_pause", "set_pause(flag)\n"
                                             "Pauses the events that are playing, or continues them. Events that start "
                                             "later, sounds, and music are still heard."),
    Function<SetGlobalReverb>(
        "set_global_reverb",
        "set_global_reverb(name_or_type) -> bool\n"
        "Adds a reverb to all sounds and events, but not to music. Takes the name of a reverb in an event project, a "
        "REVERB_ constant, or None for no reverb. Returns False if there is no such reverb."),
};

// The names are what scripts use, so they must stay even where two share a value: SOUND_TYPE_MUSIC
// equals SOUND_TYPE_2D and does not select another group. The looped types matter for audio.sound,
// because play_sound removes that flag. The REVERB_ numbers go to SetGlobalReverbByIndex as they
// are, so they must match the order that the service uses.
constexpr Constant kConstants[] = {
    {"SOUND_TYPE_LOOPED", audio::kSoundLooped},
    {"SOUND_TYPE_STREAM", audio::kSoundStream},
    {"SOUND_TYPE_2D", audio::kSound2D},
    {"SOUND_TYPE_3D", audio::kSound3D},
    {"SOUND_TYPE_HARDWARE", audio::kSoundHardware},
    {"SOUND_TYPE_SOFTWARE", audio::kSoundSoftware},
    {"SOUND_TYPE_2D_LOOPED", audio::kSound2D | audio::kSoundLooped},
    {"SOUND_TYPE_3D_LOOPED", audio::kSound3D | audio::kSoundLooped},
    {"SOUND_TYPE_MUSIC", audio::kSound2D},
    {"SOUND_TYPE_MUSIC_LOOPED", audio::kSound2D | audio::kSoundLooped},
    {"CHANNEL_GROUP_FX", GroupType::Fx},
    {"CHANNEL_GROUP_UI", GroupType::Ui},
    {"CHANNEL_GROUP_SCENE", GroupType::Scene},
    {"CHANNEL_GROUP_CHARACTER", GroupType::Character},
    {"REVERB_GENERIC", 0},
    {"REVERB_PADDEDCELL", 1},
    {"REVERB_ROOM", 2},
    {"REVERB_BATHROOM", 3},
    {"REVERB_LIVINGROOM", 4},
    {"REVERB_STONEROOM", 5},
    {"REVERB_AUDITORIUM ", 6}, // the space is part of this name, and of REVERB_CARPETTEDHALLWAY
    {"REVERB_CONCERTHALL", 7},
    {"REVERB_CAVE", 8},
    {"REVERB_ARENA", 9},
    {"REVERB_HANGAR", 10},
    {"REVERB_CARPETTEDHALLWAY ", 11},
    {"REVERB_HALLWAY", 12},
    {"REVERB_STONECORRIDOR", 13},
    {"REVERB_ALLEY", 14},
    {"REVERB_FOREST", 15},
    {"REVERB_CITY", 16},
    {"REVERB_MOUNTAINS", 17},
    {"REVERB_QUARRY", 18},
    {"REVERB_PLAIN", 19},
    {"REVERB_PARKINGLOT", 20},
    {"REVERB_SEWERPIPE", 21},
    {"REVERB_UNDERWATER", 22},
};

} // namespace

// Called after the service has failed to make a sound from the file, and used by audio.sound, too.
// It only chooses the text of the warning; without a file system the text is "not found".
void WarnOfSilentFile(const char *file) {
    const bool exists = g_interfaces.resFileSystem && g_interfaces.resFileSystem->Exists(file);
    WarnAuthor("%s %s", file, exists ? "cannot be played" : "not found");
}

void CreateAudioModule() {
    // The types can be added only to a module that exists, so they are skipped if its creation
    // gives null.
    if (PyObject *module =
            CreateModule({.name = "audio", .doc = "audio manager.", .functions = kFunctions, .constants = kConstants}))
        AddAudioTypes(module);
}

} // namespace kivo::python
