#include "engine/common/memory/Held.h"
#include "engine/python/IPython.h"
#include "engine/python/IScriptFactory.h"
#include "engine/scriptmodules/game3d/Functions.h"
#include "engine/scriptmodules/game3d/MainWindow.h"
#include "engine/world/IWorld.h"
#include "engine/world/scene/IScene.h"

#include <memory>

namespace kivo::python::game3d {

namespace {

using toolkit::KivoWindow;

KivoWindow &Window() { return Service<KivoWindow>::Get(); }

// A script's function for the toolkit, which may call it between two frames.
class Callback {
public:
    Callback() = default;
    explicit Callback(PyObject *callable) : callable_(callable ? ScriptFactory->NewCallable(callable) : nullptr) {}

    explicit operator bool() const { return callable_ != nullptr; }
    template <class... T>
    void operator()(const T &...values) const {
        IPython *host = common::g_interfaces.python;
        if (!callable_ || !host || !host->IsStarted()) return;
        ScopedGIL lock(*host);
        callable_->Call(MakeTuple(values...).Get());
    }

private:
    common::Held<script::ICallableScriptObject> callable_;
};

// None, 0 and empty objects mean that there is no function.
Callback MakeOptional(PyObject *callable) {
    const int isThere = callable ? PyObject_IsTrue(callable) : 0;
    Checked(isThere);
    return Callback(isThere ? callable : nullptr);
}

// --- message box and text input

class MyMessageBoxCallback final : public toolkit::MessageBoxCallback {
public:
    MyMessageBoxCallback(Callback ok, Callback cancel) : ok_(std::move(ok)), cancel_(std::move(cancel)) {}
    void OnResult(int result) override { result == 0 ? ok_() : cancel_(); }

private:
    Callback ok_, cancel_;
};

using Handler = Opt<PyObject *>;

void ShowMessageBox(const char *text, OptText<"错误"> title, Handler ok, Handler cancel, OptText<"确定"> okText,
                    OptText<"取消"> cancelText) {
    Callback onOk = MakeOptional(ok), onCancel = MakeOptional(cancel);
    using platform::MessageBoxButtons;
    const auto buttons = onCancel ? MessageBoxButtons::OkCancel : MessageBoxButtons::Ok;
    const toolkit::MessageBoxParams box = {.text = text,
                                           .caption = title.value,
                                           .buttons = buttons,
                                           .okText = okText.value,
                                           .cancelText = cancelText.value};
    KivoWindow &window = Window();
    int result;
    Py_BEGIN_ALLOW_THREADS; // the scripts' other threads continue while the player reads
    result = window.ShowMessageBox(box);
    Py_END_ALLOW_THREADS;
    MyMessageBoxCallback(std::move(onOk), std::move(onCancel)).OnResult(result);
}

class MyInputFinishCallback final : public toolkit::InputFinishCallback {
public:
    explicit MyInputFinishCallback(Callback callback) : callback_(std::move(callback)) {}
    void OnInputFinish(const std::string &text, bool confirmed) override { callback_(text, confirmed); }

private:
    Callback callback_;
};

bool ShowInputView(const char *text, int type, PyObject *onFinish, Opt<bool, true> isHint, Opt<int, -1> x,
                   Opt<int, -1> y, Opt<int> width, Opt<int> height, OptText<""> fontName, Opt<float> fontSize,
                   Opt<uint32_t> fontColor) {
    return Window().ShowInputView({.text = text,
                                   .inputType = type,
                                   .callback = std::make_shared<MyInputFinishCallback>(MakeOptional(onFinish)),
                                   .isHint = isHint,
                                   .x = x,
                                   .y = y,
                                   .width = width,
                                   .height = height,
                                   .fontName = fontName.value,
                                   .fontSize = fontSize,
                                   .fontColor = fontColor});
}

// --- images and videos

class MyPickImageCallback final : public toolkit::PickImageCallback {
public:
    explicit MyPickImageCallback(PyObject *callable) : callback_(callable) {}
    void OnPickImage(int status, const std::string &smallPath, const std::string &bigPath) override {
        callback_(status, smallPath, bigPath);
    }

private:
    Callback callback_;
};

bool PickImage(int smallWidth, int smallHeight, int bigWidth, int bigHeight, PyObject *callable) {
    auto callback = std::make_shared<MyPickImageCallback>(callable);
    return Window().PickImage(smallWidth, smallHeight, bigWidth, bigHeight, std::move(callback));
}

bool PickImageEx(PyObject *options, PyObject *callable) {
    if (!PyDict_Check(options) || !PyCallable_Check(callable)) RaisePending();
    toolkit::PickImageOptions wanted;
    auto read = [&](const char *name, int &value) {
        PyObject *number = PyDict_GetItemString(options, name);
        if (number) value = Value<int32_t>::Read(number, nullptr);
    };
    read("thumb_width", wanted.thumbWidth);
    read("thumb_height", wanted.thumbHeight);
    read("max_length", wanted.maxLength);
    read("image_format", wanted.imageFormat);
    read("quality", wanted.quality);
    PyObject *editable = PyDict_GetItemString(options, "editable");
    wanted.editable = editable && PyObject_IsTrue(editable) == 1;
    return Window().PickImageEx(wanted, std::make_shared<MyPickImageCallback>(callable));
}

void StopSceneSounds() {
    const world::IWorld *world = common::g_interfaces.world;
    if (world::IScene *scene = world ? world->GetActiveScene() : nullptr) scene->StopSounds();
}

// Ignores the callback, because the window only plays videos on hand-held devices.
bool PlayVideo(const char *file, Handler, Opt<int> videoMode, Opt<int, 1> scaleMode, Opt<int, 2> controlMode,
               Opt<int> left, Opt<int> top, Opt<int> width, Opt<int> height, Opt<bool, true> stopSceneSound) {
    if (stopSceneSound) StopSceneSounds();
    return Window().PlayVideo({.fileName = file,
                               .videoMode = videoMode,
                               .scaleMode = scaleMode,
                               .controlMode = controlMode,
                               .left = left,
                               .top = top,
                               .width = width,
                               .height = height});
}

// --- web pages and broadcasting

class MyUrlCallback final : public toolkit::UrlCallback {
public:
    explicit MyUrlCallback(Callback callback) : callback_(std::move(callback)) {}
    void OnUrl(const std::string &url) override { callback_(url); }

private:
    Callback callback_;
};

void SetWebViewUrlCallback(PyObject *callable) {
    Service<client::IClient>::Get().SetWebViewUrlCallback(std::make_shared<MyUrlCallback>(MakeOptional(callable)));
}

struct PyBroadcastLiveListener final : toolkit::IBroadcastLiveListener {
    void OnStart(bool success) override { onStart(success); }
    void OnStop() override { onStop(); }

    Callback onStart, onStop;
};

template <Callback PyBroadcastLiveListener::*callback>
void SetBroadcastCallback(PyObject *callable) {
    // Never freed, because the window may call it until the process ends.
    static auto &listener = *new std::shared_ptr<PyBroadcastLiveListener>;
    Callback wanted = MakeOptional(callable);
    if (!listener) listener = std::make_shared<PyBroadcastLiveListener>();
    (*listener).*callback = std::move(wanted);
    Window().SetBroadcastLiveListener(listener);
}

constexpr PyMethodDef kFunctions[] = {
    Function<ShowMessageBox>("show_msg_box",
                             "show_msg_box(text, title = 'Error' in Chinese, ok_func = None, cancel_func = None, "
                             "ok_text = '', cancel_text = '')\n"
                             "Shows a message box, waits until it is closed, and then calls ok_func() or "
                             "cancel_func(). Without cancel_func, the box has only an OK button, and closing it also "
                             "calls ok_func. The texts of the buttons are for hand-held devices."),
    Function<ShowInputView>("show_inputview",
                            "show_inputview(text, input_type, finish_func, is_hint = True, x = -1, y = -1, w = 0, h = "
                            "0, font_name = '', font_size = 0, font_color = 0) -> bool\n"
                            "Shows a field in which the player edits the text, then calls finish_func(text, "
                            "confirmed). The place is in pixels; without a size, the field is at the upper edge. The "
                            "color is 0xRRGGBB. input_type, is_hint, and font_name are for hand-held devices."),
    Function<&KivoWindow::SetInputViewLocation>("set_inputview_location",
                                                "set_inputview_location(x, y, w, h)\n"
                                                "Moves the field of show_inputview. All values are in pixels."),
    Function<&KivoWindow::SetInputViewBgColor>("set_inputview_bg_color",
                                               "set_inputview_bg_color(color)\n"
                                               "Sets the background color of the field of show_inputview."),
    Function<PickImage>("pick_image",
                        "pick_image(small_w, small_h, big_w, big_h, callback) -> bool\n"
                        "Lets the player choose an image file, and saves a small and a big copy of these sizes. Then "
                        "calls callback(status, small_path, big_path). The status is a PICK_ constant."),
    Function<PickImageEx>("pick_image_ex", "pick_image_ex({'thumb_width': 32, 'thumb_height': 32, 'max_length': 1024, "
                                           "'image_format': 2, 'quality': 0, 'editable': False}, callback) -> bool\n"
                                           "Like pick_image, with options. max_length limits the longer side of the "
                                           "big copy. image_format is 1 for BMP, 2 for JPEG, 3 for PNG, or 4 for TGA."),
    Function<PlayVideo>(
        "play_video",
        "play_video(filename, callback = None, video_mode = VM_FULLSCREEN, scale_mode = SM_SHOW_ALL, ctrl_mode = "
        "CM_ONLY_SKIP, left = 0, top = 0, width = 0, height = 0, stop_scene_sound = True) -> bool\n"
        "For hand-held devices. On the desktop, use the module media."),
    Function<&KivoWindow::StopVideo>("stop_video", "stop_video() -> bool\n"
                                                   "For hand-held devices."),
    Function<StopSceneSounds>("stop_cur_scene_sound", "stop_cur_scene_sound()\n"
                                                      "Stops the sounds of the active scene."),
    Function<&KivoWindow::OpenSms>("open_sms", "open_sms(text) -> bool\n"
                                               "For hand-held devices."),
    Function<SetWebViewUrlCallback>("web_view_url_cb", "web_view_url_cb(callback)\n"
                                                       "For hand-held devices."),
    Function<SetBroadcastCallback<&PyBroadcastLiveListener::onStart>>(
        "set_broadcast_live_start_callback", "set_broadcast_live_start_callback(callback)\n"
                                             "For hand-held devices. Sets the function callback(success)."),
    Function<SetBroadcastCallback<&PyBroadcastLiveListener::onStop>>("set_broadcast_live_stop_callback",
                                                                     "set_broadcast_live_stop_callback(callback)\n"
                                                                     "For hand-held devices."),
};

} // namespace

FunctionTable DialogFunctions() { return kFunctions; }

} // namespace kivo::python::game3d
