/*
 * Builds the script module for video and carries results back to scripts. Calls from scripts start
 * work: TranscodeVideo reads a dictionary into a task, RetrieveInfo waits for the probe, and
 * picking a video goes to the plugin. Work that ends later arrives as posted media events, which
 * ProcessMediaEvents takes from the queue and Deliver turns into callback calls, choosing the
 * callback by the payload's type and the event's kind. The callbacks in static variables are
 * shared by the setters, the getters and Deliver until DropMediaCallbacks clears them.
 */
#include "engine/common/log/LogPrint.h"
#include "engine/kvmedia/KVMediaPlugin.h"
#include "engine/kvmedia/Transcoder.h"
#include "engine/kvmedia/VideoPlayerWindowed.h"
#include "engine/kvmedia/script/MediaScript.h"
#include "engine/script/Errors.h"
#include "engine/script/Module.h"
#include "engine/script/PyCallback.h"
#include "engine/video/VideoLog.h"

namespace kivo::media {

using namespace python;

namespace {

// Deliver gets these values by subtracting event kinds, and scripts see them as constants, so
// their order must not change on its own.
enum Status { SUCCEEDED, FAILED, CANCELLED };

Ref s_pickCallback, s_captureCallback, s_transcodeCallback;

// The reference parameter gives each stored callback its own function, which the table below can
// name without a capture.
template <Ref &callback>
void SetCallback(Callable callable) {
    callback = Ref::Share(callable);
}
template <Ref &callback>
Ref GetCallback() {
    return callback;
}

// A task as scripts write and read it.
using Task = TranscodeVideoParam;
// TranscodeVideo and Describe both walk these tables, so a new row is accepted as input and also
// reported in the result.
constexpr std::pair<const char *, std::string Task::*> kTaskPaths[] = {
    {"input_path", &Task::input_path}, {"output_path", &Task::output_path}, {"thumbnail_path", &Task::thumbnail_path}};
constexpr std::pair<const char *, int32_t Task::*> kTaskNumbers[] = {{"start_time", &Task::start_time},
                                                                     {"duration_limit", &Task::duration_limit},
                                                                     {"bit_rate", &Task::bit_rate},
                                                                     {"output_width", &Task::output_width},
                                                                     {"output_height", &Task::output_height}};

// PyDict_GetItemString reports no error for another type, so a wrong argument would look like an
// empty dictionary.
void RequireDictionary(PyObject *param) {
    if (!PyDict_Check(param)) Raise(PyExc_TypeError, "a dict is required");
}

template <class T>
void SetEntry(const Ref &dictionary, const char *key, const T &value) {
    // PyDict_SetItemString takes its own reference, so the temporary value can be released at the
    // end of the statement.
    Checked(PyDict_SetItemString(dictionary.Get(), key, MakeValue(value).Get()));
}

// Ignores entries of the wrong type.
int32_t TranscodeVideo(PyObject *param) {
    RequireDictionary(param);
    // Starts with the defaults of the struct, which stay for entries that are absent or ignored.
    Task task;
    for (const auto &[key, path] : kTaskPaths)
        if (const ScriptText entry{PyDict_GetItemString(param, key)}) task.*path = entry.Get();
    // PyInt_Check accepts bool, a subclass of int, but not Python's long. A number outside int32_t
    // is ignored too, not cut.
    for (const auto &[key, number] : kTaskNumbers)
        if (PyObject *entry = PyDict_GetItemString(param, key); entry && PyInt_Check(entry))
            if (std::in_range<int32_t>(PyInt_AS_LONG(entry))) task.*number = int32_t(PyInt_AS_LONG(entry));
    // An explicit 0 means the default bit rate, while 0 in the other numbers is passed on.
    if (task.bit_rate == 0) task.bit_rate = Task().bit_rate;
    if (const Ref entry = Ref::Share(PyDict_GetItemString(param, "keep_aspect")))
        task.keep_aspect = ReadValue<Loose<bool>>(entry.Get());
    return StartTranscode(std::move(task));
}

Ref Describe(const Task &task) {
    const Ref result = Checked(PyDict_New());
    // Empty paths are left out, so a script must not expect their keys. The numbers are present
    // even when they are 0.
    for (const auto &[key, path] : kTaskPaths)
        if (!(task.*path).empty()) SetEntry(result, key, task.*path);
    for (const auto &[key, number] : kTaskNumbers) SetEntry(result, key, task.*number);
    SetEntry(result, "keep_aspect", int(task.keep_aspect));
    SetEntry(result, "task_id", task.task_id);
    SetEntry(result, "is_successful", task.is_successful);
    return result;
}

// The desktop has no recorder.
bool CaptureVideo(PyObject *param) {
    // The argument is still checked, so a wrong type raises an error here instead of returning
    // False.
    RequireDictionary(param);
    LogWarning("CaptureVideo has not been implemented on win32.");
    return false;
}

Ref RetrieveInfo(const char *path) {
    // Declared before the macro, because Py_BEGIN_ALLOW_THREADS opens a block that
    // Py_END_ALLOW_THREADS closes. No Python function may be called between the two.
    std::optional<VideoInfo> info;
    Py_BEGIN_ALLOW_THREADS; // a program reads the file, or waits for a server
    info = RetrieveVideoInfo(path);
    Py_END_ALLOW_THREADS;
    if (!info) return {};
    return Checked(Py_BuildValue("{sisisisi}", "width", info->width, "height", info->height, "duration", info->duration,
                                 "bitrate", info->bitrate));
}

constexpr PyMethodDef kFunctions[] = {
    Function<[] { return KVMediaPlugin::Instance()->StartPickVideo(); }>(
        "pick_video",
        "pick_video()\n让玩家选择一个视频文件，结果交给set_pick_video_callback设置的回调\n返回是否成功开始选择"),
    Function<CaptureVideo>("capture_video",
                           "capture_video(param)\n录制视频（桌面上不可用）\nparam: dict，quality 质量，0为最低；"
                           "duration_limit 最长时间（毫秒）；storage_limit 最大字节数\n返回是否成功开始录制"),
    Function<TranscodeVideo>(
        "transcode_video",
        "transcode_video(param)\n把视频转码为H.264，结果交给set_transcode_video_callback设置的回调\n"
        "param: dict，input_path 源文件；output_path 输出文件；thumbnail_path 首帧图片，可省略；start_time "
        "起点（毫秒）；"
        "duration_limit 最长时间（毫秒），0为到结尾；bit_rate 码率（kbit/s），默认1000；"
        "output_width, output_height 输出大小（像素），0为与源相同；keep_aspect 是否裁剪以保持宽高比\n"
        "返回任务id，0表示未能开始"),
    Function<RetrieveInfo>("retrieve_video_info",
                           "retrieve_video_info(path)\n读取视频文件的信息\n返回dict：width, height（像素），"
                           "duration（毫秒），bitrate（kbit/s）；失败时返回None"),
    Function<[] { return true; }>("support_video_player_textured",
                                  "support_video_player_textured()\n返回是否支持video_player_textured"),
    Function<SetCallback<s_pickCallback>>("set_pick_video_callback",
                                          "set_pick_video_callback(callback)\ncallback(status, path)，可为None\n"
                                          "status为SUCCEEDED/FAILED/CANCELLED，不成功时path为None"),
    Function<GetCallback<s_pickCallback>>("get_pick_video_callback",
                                          "get_pick_video_callback()\n返回选择视频的回调或None"),
    Function<SetCallback<s_captureCallback>>("set_capture_video_callback",
                                             "set_capture_video_callback(callback)\ncallback(status, path)，可为None\n"
                                             "status为SUCCEEDED/FAILED，不成功时path为None"),
    Function<GetCallback<s_captureCallback>>("get_capture_video_callback",
                                             "get_capture_video_callback()\n返回录制视频的回调或None"),
    Function<SetCallback<s_transcodeCallback>>("set_transcode_video_callback",
                                               "set_transcode_video_callback(callback)\ncallback(result)，可为None\n"
                                               "result: dict，实际使用的各项参数，以及task_id和is_successful"),
    Function<GetCallback<s_transcodeCallback>>("get_transcode_video_callback",
                                               "get_transcode_video_callback()\n返回转码的回调或None"),
};

constexpr Constant kConstants[] = {
    {"SM_NO_SCALE", SM_NO_SCALE},   {"SM_SHOW_ALL", SM_SHOW_ALL}, {"SM_EXACT_FIT", SM_EXACT_FIT},
    {"SM_NO_BORDER", SM_NO_BORDER}, {"SUCCEEDED", SUCCEEDED},     {"FAILED", FAILED},
    {"CANCELLED", CANCELLED},
};

void Deliver(const MediaEvent &event) {
    if (const auto *playerEvent = std::get_if<VideoPlayerEvent>(&event.payload))
        return DeliverPlayerEvent(event.kind, *playerEvent);
    if (const auto *task = std::get_if<Task>(&event.payload))
        return PyCallback(s_transcodeCallback.Get(), MakeTuple(Describe(*task)).Get()).Invoke();
    // The event kinds for picking a video, and those for capturing one, have the same order as the statuses.
    const bool isPick = event.kind < MEDIA_EVENT_CAPTURE_VIDEO_SUCCEEDED;
    // A kind one above MEDIA_EVENT_CAPTURE_VIDEO_SUCCEEDED gives 1, which is FAILED.
    const int status = event.kind - (isPick ? MEDIA_EVENT_PICK_VIDEO_SUCCEEDED : MEDIA_EVENT_CAPTURE_VIDEO_SUCCEEDED);
    // Without a string in the payload the script gets None as the path.
    const auto *path = std::get_if<std::string>(&event.payload);
    PyCallback((isPick ? s_pickCallback : s_captureCallback).Get(),
               MakeTuple(status, path ? path->c_str() : nullptr).Get())
        .Invoke();
}

} // namespace

void CreateMediaModule() {
    if (PyObject *module = CreateModule(
            {.name = "media", .doc = "kivo media module", .functions = kFunctions, .constants = kConstants}))
        AddPlayerTypes(module);
    // Runs in both cases, since creating the module and adding the types can each leave a Python
    // error.
    CheckScriptError();
}

void ProcessMediaEvents() {
    for (const MediaEvent &event : DrainMediaEvents()) {
        common::LogPrint(0, "Process Media Event %d", event.kind);
        // Each event has its own CheckRaised, so an error is handled before the next callback
        // runs.
        CheckRaised([&] { Deliver(event); });
    }
}

void DropMediaCallbacks() {
    DropPlayerCallbacks();
    for (Ref *callback : {&s_pickCallback, &s_captureCallback, &s_transcodeCallback}) *callback = {};
}

} // namespace kivo::media
