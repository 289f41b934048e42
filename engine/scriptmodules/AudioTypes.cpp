// The types audio.sound and audio.event. Both own the object that they wrap, and can be used safely without one.

#include "engine/audio/IAudio.h"
#include "engine/audio/IAudioEvent.h"
#include "engine/audio/IEventProject.h"
#include "engine/audio/ISound.h"
#include "engine/common/Hash.h"
#include "engine/common/log/LogPrint.h"
#include "engine/common/memory/Held.h"
#include "engine/loading/IEventRecorder.h"
#include "engine/loading/ITaskHost.h"
#include "engine/loading/RecordData.h"
#include "engine/script/Mistakes.h"
#include "engine/script/Module.h"
#include "engine/script/Services.h"
#include "engine/script/WeakWrapper.h"
#include "engine/scriptmodules/AudioModule.h"
#include "engine/scriptmodules/MathValues.h"
#include "engine/utils/profiling/IMemMonitor.h"

namespace kivo::python {

namespace {

using audio::IAudioEvent;
using audio::ISound;
using math3d::Vector3;

audio::IAudio &GetAudio() { return Service<audio::IAudio>::Get(); }

// The pointer is null after sound() without a file name, or if the file could not be played.
// CallSound, GetSoundValue and SetPosition therefore test it each time. init_from_raw can fill it
// later.
struct Sound {
    common::Held<ISound> sound;
};

void CreateSound(Sound &self, Opt<const char *> file, Opt<int, audio::kSound2D> type) {
    // No file name is not a mistake: this is how a script makes an empty object for init_from_raw.
    if (!file.value) return;
    const utils::ScopedMemMonitor monitor("Create sound \"%s\"", file.value);
    // Unlike play_sound, this keeps the loop flag, because the script holds the object and can
    // call stop(). The reset also happens with null, so a failure leaves no earlier sound behind.
    self.sound.reset(GetAudio().CreateSound(file, uint32_t(type.value), audio::GroupType::Scene));
    if (!self.sound) WarnOfSilentFile(file);
}

bool InitFromRaw(Sound &self, Bytes samples, int length, int sampleRate, int channels) {
    audio::RawSoundInfo info;
    info.sampleRate = sampleRate;
    info.channels = channels;
    // Limits the length to the bytes that are really there, so the service does not read past the
    // buffer. With 1000 bytes, a length of 4000 becomes 1000, and -1 becomes 0. The signed type
    // keeps a negative length negative in the comparison.
    info.length = uint32_t(std::clamp<ptrdiff_t>(length, 0, std::ssize(samples.value)));
    // The name identifies the sound, so it contains the format, too: the same samples at another rate are a different
    // sound.
    char name[64];
    // For example, 4000 bytes of mono at 22050 Hz with the hash 1a2b3c4d give
    // "raw:1a2b3c4d:4000:22050:1". The hash covers only the limited length. Even with the longest
    // numbers the text has 47 characters, so it fits into the buffer without being cut off.
    std::snprintf(name, sizeof name, "raw:%08x:%u:%d:%d", common::HashBytes(samples.value.data(), info.length),
                  info.length, info.sampleRate, info.channels);
    info.name = name;
    ISound *made = GetAudio().InitFromRaw(samples.value.data(), info, audio::GroupType::Scene);
    // Replaces the old sound only on success, so after a failed call the object still plays what
    // it had before.
    if (made) self.sound.reset(made);
    return made;
}

void SetPosition(Sound &self, PyObject *position) {
    // The position is converted only if there is a sound. Without one, the call does nothing, and
    // even an argument of the wrong type raises no error.
    if (self.sound) self.sound->Set3DAttributes(Value<Vector3>::Read(position, "a math3d.vector is required!"), {});
}

template <auto operation, class... Parameter>
void CallSound(Sound &self, Parameter... arguments) {
    // The star binds more tightly than the member pointer operator, so this calls the function on
    // the held sound. Its result is dropped, so play() tells the script nothing about success.
    if (self.sound) (*self.sound.*operation)(arguments...);
}

template <auto getter, auto fallback>
auto GetSoundValue(Sound &self) {
    // The result has the common type of the getter and the fallback, so give the fallback the type
    // of the getter, such as 0.0f for a float.
    return self.sound ? (*self.sound.*getter)() : fallback;
}

constexpr Methods<Sound> kSoundMethods = {
    Method<CallSound<&ISound::PlaySound>>("play", "play()\n"
                                                  "Plays the sound from the start."),
    Method<CallSound<&ISound::Stop>>("stop", "stop()\n"
                                             "Stops the sound."),
    Method<SetPosition>("set_pos", "set_pos(pos)\n"
                                   "Places a 3D sound in the world."),
    Method<InitFromRaw>("init_from_raw",
                        "init_from_raw(raw_stream, length, sample_rate, channel_count) -> bool\n"
                        "Makes the sound from signed 16-bit samples. The length is in bytes, the sample rate in Hz."),
};
// The setters spell out their parameter type, because the compiler cannot deduce it from the
// member function pointer. On an empty object the getters return their fallback, and the setters
// do nothing.
constexpr Attributes<Sound> kSoundAttributes = {
    Property<GetSoundValue<&ISound::GetFrequency, 0.0f>, CallSound<&ISound::SetFrequency, float>>(
        "frequency", nullptr,
        "float: Samples per second. A higher number plays faster and sounds higher. Set it after play()."),
    Property<GetSoundValue<&ISound::GetPriority, 0>, CallSound<&ISound::SetPriority, int>>(
        "priority", nullptr,
        "int: From 0, the most important, to 256. If too many sounds play, the least important one stops. Set it after "
        "play()."),
    Property<GetSoundValue<&ISound::GetVolume, 1.0f>, CallSound<&ISound::SetVolume, float>>("volume", nullptr,
                                                                                            "float: From 0 to 1."),
    ReadOnly<GetSoundValue<&ISound::IsPlaying, false>>("is_playing", "bool, read-only: Whether the sound is playing."),
};

// In contrast to Sound, the wrapped event can vanish while the script still has the object, for
// example through audio.unload_events. Ask Get() in each call, and do not keep the pointer.
struct Event : Owner<IAudioEvent> {};

void CreateEvent(Event &self, const char *path) {
    const utils::ScopedMemMonitor monitor("Create FMOD event \"%s\"", path);
    // Ends the old event first if the object is initialized again. If the new path is unknown, the
    // object is therefore empty and does not fall back to the old event.
    self.End();
    if (IAudioEvent *event = GetAudio().CreateEvent(path))
        self.Attach(*event, &event->GetScriptLink());
    else
        WarnAuthor("audio event %s not found", path);
}

// Turns a function of the event into a method. If there is no event, the method logs a warning and returns False.
template <auto function>
struct OnEvent;
// Matches free functions that take the event first; the remaining parameters become those of the
// script method. This is why the short functions below exist instead of direct pointers to members
// of IAudioEvent.
template <class Result, class... Parameter, Result (*function)(IAudioEvent &, Parameter...)>
struct OnEvent<function> {
    static Ref Call(Event &self, Parameter... arguments) {
        IAudioEvent *event = self.Get();
        if (!event) {
            common::LogWarning("Invalid audio.event, probably released by audio.unload_events()");
            // This is the answer for every method and also for reading the volume, whatever type
            // they normally return. The script goes on without an exception.
            return Ref::Share(Py_False);
        }
        // A void call has no value that could be passed to MakeValue, so the two cases need
        // separate branches, and the unused one is not instantiated. Scripts see None for the void
        // functions.
        if constexpr (std::is_void_v<Result>) {
            function(*event, arguments...);
            return Ref::Share(Py_None);
        } else {
            return MakeValue(function(*event, arguments...));
        }
    }
};

// Returns int and not bool, so that scripts get the number 0 or 1. Stop and IsPlaying do the same.
int Start(IAudioEvent &event) { return event.Play(); }
int Stop(IAudioEvent &event) { return event.Stop(); }
void Pause(IAudioEvent &event) { event.Pause(); }
void Resume(IAudioEvent &event) { event.Resume(); }
float GetLength(IAudioEvent &event) { return event.GetLength(); }
float GetVolume(IAudioEvent &event) { return event.GetVolume(); }
void SetVolume(IAudioEvent &event, float volume) { event.SetVolume(volume); }
bool SetParameter(IAudioEvent &event, const char *name, float value) {
    // There are two quiet failures, in which the script just gets False: the value is out of
    // range, or the parameter belongs to another event of the project. Only a name that the whole
    // project lacks gives a warning.
    const bool isSet = event.SetParameter(name, value);
    if (!isSet && !event.GetProject()->HasParameter(name)) // scripts may set a parameter that only some events have
        WarnAuthor("no event of %s has a parameter %s", event.GetProject()->GetName(), name);
    return isSet;
}
const char *GetProjectName(IAudioEvent &event) { return event.GetProject() ? event.GetProject()->GetName() : nullptr; }

void SetPlace(IAudioEvent &event, PyObject *position, PyObject *velocity) {
    constexpr const char *kError = "audio_event.set_3d_setting: invalid paramters";
    // Both vectors are converted before the event is touched, so if either is invalid, the event
    // keeps its place and velocity.
    event.Set3DAttributes(Value<Vector3>::Read(position, kError), Value<Vector3>::Read(velocity, kError));
}

bool KeyOff(IAudioEvent &event, const char *parameter) {
    event.KeyOff(parameter);
    // True only means that there was an event to call; without one, OnEvent returns False.
    return true;
}

// The end of a sound depends on the sound card, so a replay returns the recorded result.
int IsPlaying(IAudioEvent &event) {
    const game::ITaskHost *game = common::g_interfaces.taskHost;
    // Must come before the real query. Each call takes the next recorded value, so a replay has to
    // make the same calls in the same order as the recording. OnEvent returns earlier if there is
    // no event, and then nothing is recorded or taken.
    if (game && game->GetRecordMode() == game::RecordMode::Replaying) return common::ReplayPopBool();
    bool isPlaying = event.IsPlaying();
    // Only an active recorder stores the value. In a normal game the script simply gets the
    // current state.
    if (game::IEventRecorder *recorder = game::GetActiveRecorder())
        recorder->Record(common::BoolRecordData::kKind, new common::BoolRecordData(isPlaying), &isPlaying);
    return isPlaying;
}

constexpr Methods<Event> kEventMethods = {
    Method<OnEvent<Start>::Call>(
        "start", "start() -> 0 or 1\n"
                 "Plays the event from the start, or continues it if it is paused. Returns 0 if its file cannot be "
                 "played, if too many more important sounds play, or if audio.limit_events blocks the restart."),
    Method<OnEvent<Stop>::Call>(
        "stop", "stop() -> 0 or 1\n"
                "Stops the event, and resets its volume and parameters. Returns 0 if it was not started."),
    Method<OnEvent<SetPlace>::Call>(
        "set_3d_setting",
        "set_3d_setting(position, velocity)\n"
        "Places a 3D event in the world, also before start(). The velocity, in units per second, changes its pitch."),
    Method<OnEvent<IsPlaying>::Call>("is_playing",
                                     "is_playing() -> 0 or 1\n"
                                     "Returns whether the event is playing. A paused event also counts as playing."),
    Method<OnEvent<GetProjectName>::Call>("get_project_name",
                                          "get_project_name() -> str\n"
                                          "Returns the name of the project that defines the event."),
    Method<OnEvent<SetParameter>::Call>("set_parameter",
                                        "set_parameter(name, value) -> bool\n"
                                        "Sets a parameter of the event. Returns False if the event has no such "
                                        "parameter, or if the value is out of its range. stop() resets the parameter."),
    Method<OnEvent<Pause>::Call>("pause", "pause()\n"
                                          "Pauses the event."),
    Method<OnEvent<Resume>::Call>("resume", "resume()\n"
                                            "Continues the event after pause()."),
    Method<OnEvent<KeyOff>::Call>(
        "key_off", "key_off(param_name) -> True\n"
                   "Lets a looped event end after its current pass. The name is that of any parameter of the event."),
    Method<OnEvent<GetLength>::Call>("get_length_seconds", "get_length_seconds() -> float\n"
                                                           "Returns the length in seconds, or -1 for a loop."),
};
constexpr Attributes<Event> kEventAttributes = {
    Property<OnEvent<GetVolume>::Call, OnEvent<SetVolume>::Call>(
        "volume", nullptr, "float: From 0 to 1. Set it after start(): before, it is 0 and cannot be changed."),
};

} // namespace

void AddAudioTypes(PyObject *module) {
    // The names given to Init are the keyword arguments of the script, in the order of the
    // parameters of CreateSound after self. Both may be left out there, whereas the path of
    // audio.event is required.
    AddType<Sound>(module,
                   {.name = "audio.sound",
                    .doc = "sound(sound_filename = None, sound_type = SOUND_TYPE_2D)\n"
                           "A sound that you can stop, place, and play again. The type is a SOUND_TYPE_ constant, for "
                           "example SOUND_TYPE_3D_LOOPED. The sound stops when nothing refers to it anymore.",
                    .methods = kSoundMethods,
                    .attributes = kSoundAttributes,
                    .init = Init<CreateSound, "sound_filename", "sound_type">,
                    .text = "sound"});
    AddType<Event>(module, {.name = "audio.event",
                            .doc = "event(event_tag)\n"
                                   "An event of an event project, by its full path, for example "
                                   "\"project/group/event\". It stops when nothing refers to it anymore.",
                            .methods = kEventMethods,
                            .attributes = kEventAttributes,
                            .init = Init<CreateEvent, "event_tag">,
                            .text = "audio.event"});
}

} // namespace kivo::python
