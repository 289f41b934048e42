/*
 * Offers the voice service to Python scripts as the module `voice`. Script calls go through a
 * table of thin functions to the `Voice` singleton, and play states come back the other way, from
 * `Voice` through `OnPlayState` to one script callback. The callback and the recognizer wrappers
 * are kept in file-level references without a lock of their own, so calls have to be made under
 * the interpreter's lock. `InitScriptModule` connects both directions, and `ReleaseScriptModule`
 * has to cut them again while Python objects can still be released.
 */
#include "engine/voice/script/ScriptModule.h"

#include "engine/script/Module.h"
#include "engine/script/PyCallback.h"
#include "engine/voice/Voice.h"
#include "engine/voice/script/RecognizerType.h"

namespace kivo::voice {

using namespace python;

namespace {

Ref s_callback;
// Holds one wrapper for each kind that was found, so repeated calls give scripts the same object,
// and `ReleaseScriptModule` can reach each wrapper to detach it.
std::map<std::string, Ref> s_recognizers; // by kind

Ref GetRecognizer(const char *kind) {
    if (const auto known = s_recognizers.find(kind); known != s_recognizers.end()) return known->second;
    // An unknown kind gives None and leaves no entry in the map, so the next call asks `Voice`
    // again and can succeed if the recognizer exists by then.
    IVoiceRecognizer *recognizer = Voice::Instance().GetRecognizer(kind);
    return recognizer ? s_recognizers[kind] = WrapRecognizer(*recognizer) : Ref::Share(Py_None);
}

// Ignores the number of channels: the microphone is always opened with two, and only the first one is written.
bool StartRecording(const char *filename, const char *format, int /*channel*/, int sampleRate,
                    Opt<float, 1.0f> amplifier) {
    return Voice::Instance().StartRecording(filename, format, 2, sampleRate, amplifier);
}

void StopRecording() { Voice::Instance().StopRecording(); }
bool IsRecording() { return Voice::Instance().IsRecording(); }
int PlayVoice(const char *path, Opt<float, 10.0f> volume) { return Voice::Instance().PlayVoice(path, volume); }
void StopVoice(int voice) { Voice::Instance().StopVoice(voice); }
void WaitAllConvertTasks() { Voice::Instance().WaitAllConvertTasks(); }
void ConvertAsync(const char *from, const char *to) { Voice::Instance().ConvertVoiceAsync(from, to); }
void ConvertSync(const char *from, const char *to) { Voice::Instance().ConvertVoiceSync(from, to); }

// None removes the callback without an error. Any other value that cannot be called removes it
// too, and then raises TypeError, so the earlier callback does not survive a failed call.
void SetCallback(PyObject *callback) {
    const bool isCallable = PyCallable_Check(callback);
    s_callback = Ref::Share(isCallable ? callback : nullptr);
    if (!isCallable && callback != Py_None) Raise(PyExc_TypeError, "Invalid callback");
}

// Without a callback the state is dropped. States are not queued, so a script that sets its
// callback late does not get the earlier ones.
void OnPlayState(int state, int voice) {
    if (s_callback) PyCallback(s_callback.Get(), MakeTuple(state, voice).Get()).Invoke();
}

constexpr PyMethodDef kFunctions[] = {
    Function<GetRecognizer>("get_recognizer", "获取指定类型的语音识别服务, 可能为None\n"
                                              "get_recognizer(rec)\n"
                                              "rec: 服务的类型, 例如ostrel或baidu"),
    Function<StartRecording>("start_recording",
                             "开始录音\n"
                             "start_recording(filename, format, channel, samplerate, amplifier = 1.0)\n"
                             "format: 文件格式, 例如wav或amr\n"
                             "channel: 声道数, 1或2, 语音识别一般需要单声道\n"
                             "samplerate: 采样率, 语音识别一般为8k或16k\n"
                             "amplifier: 录音增益"),
    Function<StopRecording>("stop_recording", "停止录音\nstop_recording()"),
    Function<IsRecording>("is_recording", "是否正在录音\nis_recording()"),
    Function<PlayVoice>("play_voice", "播放语音, 返回语音的id\n"
                                      "play_voice(path, volume = 1.0)\n"
                                      "path: 绝对路径或URL\n"
                                      "volume: 音量, 可以大于1.0"),
    Function<StopVoice>("stop_voice", "停止播放语音\nstop_voice(voice_id)"),
    Function<SetCallback>("set_voice_cb", "设置播放回调\n"
                                          "set_voice_cb(callback)\n"
                                          "callback(int voice_state, int voice_id)"),
    Function<WaitAllConvertTasks>("wait_all_convert_tasks", "等待格式转换完成\nwait_all_convert_tasks()"),
    Function<ConvertAsync>("convert_voice_async", "转换格式\nconvert_voice_async(from_str, to_str)"),
    Function<ConvertSync>("convert_voice_sync", "同步转换格式\nconvert_voice_sync(from_str, to_str)"),
};

// The values that scripts compare with the first argument of their callback. Note that the script
// name INIT stands for `kPlayStarted`.
constexpr Constant kConstants[] = {
    {"VOICE_PLAYSTATE_INIT", kPlayStarted},
    {"VOICE_PLAYSTATE_PLAYING", kPlayPlaying},
    {"VOICE_PLAYSTATE_STOP", kPlayStopped},
    {"VOICE_PLAYSTATE_END", kPlayEnded},
};

} // namespace

void InitScriptModule() {
    PyObject *module = CreateModule(
        {.name = "voice", .doc = "Voice recorder and recognizer", .functions = kFunctions, .constants = kConstants});
    // The type needs a module to live in. If there is none, the play state function is still set,
    // which does nothing while no script has set a callback.
    if (module) RegisterRecognizerType(module);
    Voice::Instance().playStateCallback = OnPlayState;
}

void ReleaseScriptModule() {
    // The exchange empties the map first, and the old map lives until the loop ends. Each wrapper
    // therefore still exists while it is detached, even if no script holds it.
    for (const auto &[kind, object] : std::exchange(s_recognizers, {})) DetachRecognizer(object.Get());
    s_callback = {};
    Voice::Instance().playStateCallback = nullptr;
}

} // namespace kivo::voice
