/*
 * Makes the video players available to scripts as a base type and two types derived from it. All
 * three keep their player in the same object layout, Base, and the derived ones differ in the cast
 * that reaches the concrete class. An initializer gets a new player from KVMediaPlugin and stores
 * it in the object, after which methods and attributes forward to it. Events come back through
 * DeliverPlayerEvent, which passes on the player's id and the event kind to find the callback.
 * AddPlayerTypes must register the base type first, because the others name it as their parent.
 */
#include "engine/kvmedia/KVMediaPlugin.h"
#include "engine/kvmedia/VideoPlayerTextured.h"
#include "engine/kvmedia/VideoPlayerWindowed.h"
#include "engine/kvmedia/script/MediaScript.h"
#include "engine/scriptmodules/PlayerObject.h"

namespace kivo::media {

using namespace python;

namespace {

using Base = PlayerObject<VideoPlayerBase, kPlayerEventCount>;

// A script's class may derive from both types. Its player is the one that was created last by an initializer.
template <class Player>
struct Derived : Base {
    // Null if the object holds no player or one of the other class. Derived must not get fields of
    // its own: the two types would then have different layouts, and Python refuses a class that
    // derives from both in that case.
    Player *Get() const { return dynamic_cast<Player *>(player.get()); }
};
using Windowed = Derived<VideoPlayerWindowed>;
using Textured = Derived<VideoPlayerTextured>;

// Scripts cannot create objects of the base type. The message for that is about the end of the object.
int InitBase(PyObject *self, PyObject *, PyObject *) {
    // The first message is for the base type itself, the second for a script's subclass that
    // inherits this initializer.
    PyErr_SetString(PyExc_RuntimeError, Py_TYPE(self) == g_type<Base>
                                            ? "Can't dealloc media.video_player_base directly!"
                                            : "Can't init media.video_player_base directly!");
    return -1;
}

// Accepts any arguments.
template <auto create, Literal failure>
int InitPlayer(PyObject *self, PyObject *, PyObject *) {
    std::shared_ptr<VideoPlayerBase> player = std::invoke(create, KVMediaPlugin::Instance());
    // Must be read before the move, which leaves player null.
    const bool isMade = player != nullptr;
    Instance<Base>::Of(self).Adopt(std::move(player));
    if (!isMade) PyErr_SetString(PyExc_RuntimeError, failure.text);
    return isMade ? 0 : -1;
}

Ref GetVideoSize(const VideoPlayerBase &self) {
    return MakeTuple(self.GetVideoSize().width, self.GetVideoSize().height);
}

// Open goes through a lambda, which takes the path as a C string and returns the result to the
// script; the other entries name the player's methods directly.
constexpr Methods<Base> kBaseMethods = {
    Method<[](VideoPlayerBase &self, const char *path) { return self.Open(path); }, Refused<"Invalid open path.">>(
        "open", "open(path)\n打开视频文件，返回是否成功"),
    Method<&VideoPlayerBase::Pause>("pause", "pause()\n暂停"),
    Method<&VideoPlayerBase::Prepare>("prepare", "prepare()\n准备播放，之后调用prepared_callback"),
    Method<&VideoPlayerBase::Reset>("reset", "reset()\n关闭文件"),
    Method<&VideoPlayerBase::SeekTo, Refused<"must seek to a valid time">>("seek_to",
                                                                           "seek_to(time)\n跳到指定时间（毫秒）"),
    Method<&VideoPlayerBase::Start>("start", "start()\n开始或继续播放；结束或停止后从头播放"),
    Method<&VideoPlayerBase::Stop>("stop", "stop()\n停止"),
    Method<&VideoPlayerBase::PrepareAndStart>("prepare_and_start", "prepare_and_start()\n准备并从头播放"),
    Method<&VideoPlayerBase::SetVolume, Refused<"must set volume as valid float">>(
        "set_volume", "set_volume(left, right)\n设置音量，0到1.0；只有一个音量的播放器使用left"),
};
// A callback attribute is tied to one event kind. Its last two arguments are the numbers of the
// VideoPlayerEvent, such as the width and height after a size change, or 0 where Post gets none.
constexpr Attributes<Base> kBaseAttributes = {
    ReadOnly<&VideoPlayerBase::GetCurrentPosition>("current_position", "当前位置（毫秒），只读"),
    ReadOnly<&VideoPlayerBase::GetDuration>("duration", "总时长（毫秒），只读"),
    ReadOnly<GetVideoSize>("video_size", "视频大小(width, height)（像素），只读"),
    Property<&VideoPlayerBase::IsLooping, &VideoPlayerBase::SetLooping, Loose<bool>>("looping", nullptr,
                                                                                     "是否循环播放"),
    ReadOnly<&VideoPlayerBase::IsPlaying>("playing", "是否正在播放，只读"),
    PlayerCallback<Base, MEDIA_EVENT_VIDEOPLAYER_COMPLETION>("completion_callback",
                                                             "播放结束的回调：callback(player, 0, 0)"),
    PlayerCallback<Base, MEDIA_EVENT_VIDEOPLAYER_ERROR>("error_callback", "出错的回调：callback(player, what, extra)"),
    PlayerCallback<Base, MEDIA_EVENT_VIDEOPLAYER_PREPARED>("prepared_callback",
                                                           "准备完成的回调：callback(player, 0, 0)"),
    PlayerCallback<Base, MEDIA_EVENT_VIDEOPLAYER_SEEK_COMPLETE>("seek_complete_callback",
                                                                "跳转完成的回调：callback(player, 0, 0)"),
    PlayerCallback<Base, MEDIA_EVENT_VIDEOPLAYER_VIDEO_SIZE_CHANGED>(
        "video_size_changed_callback", "视频大小改变的回调：callback(player, width, height)"),
};

// Returns the window's real area, so a full-screen player gives the size it covers and not None.
// The casts narrow the area's wider integers for the tuple.
Ref GetPlace(const VideoPlayerWindowed &self) {
    const platform::Area &rect = self.GetVideoPlayerSize();
    return MakeTuple(int(rect.x), int(rect.y), int(rect.width), int(rect.height));
}

void SetPlace(Self<Windowed> self, PyObject *value) {
    if (value == Py_None) return self->RequestFullScreen();
    int x, y, width, height;
    if (!PyTuple_Check(value) || !Arguments{value}.TryParse("iiii", &x, &y, &width, &height))
        Raise(PyExc_TypeError, "Type of video_player_size must be (x, y, width, height)");
    self->SetVideoPlayerSize(x, y, width, height);
}

// ScaleMode has a fixed underlying type, so the cast is defined for any int. The default case of
// FitPicture handles the unknown ones.
void SetScaleMode(VideoPlayerWindowed &self, Loose<int> mode) { self.SetScaleMode(ScaleMode(mode.value)); }

constexpr Methods<Windowed> kWindowedMethods = {
    Method<&VideoPlayerWindowed::RequestFullScreen>("request_full_screen", "request_full_screen()\n铺满主窗口"),
    Method<&VideoPlayerWindowed::SetVisible, Loose<bool>>("show", "show(visible)\n显示或隐藏播放窗口"),
};
// The touch callbacks are stored through Base like the others, so that Base::Call can find them
// without knowing the player's class.
constexpr Attributes<Windowed> kWindowedAttributes = {
    Property<GetPlace, SetPlace>("video_player_size", nullptr,
                                 "播放窗口在主窗口中的(x, y, width, height)（像素）；None为铺满"),
    ReadOnly<&VideoPlayerWindowed::IsFullScreen>("full_screen", "是否铺满主窗口，只读"),
    Property<&VideoPlayerWindowed::GetScaleMode, SetScaleMode>(
        "scale_mode", nullptr, "缩放方式：SM_NO_SCALE/SM_SHOW_ALL/SM_EXACT_FIT/SM_NO_BORDER"),
    PlayerCallback<Base, MEDIA_EVENT_VIDEOPLAYER_TOUCH_INSIDE>("touch_inside_callback",
                                                               "点击播放窗口的回调：callback(player, 0, 0)"),
    PlayerCallback<Base, MEDIA_EVENT_VIDEOPLAYER_TOUCH_OUTSIDE>("touch_outside_callback",
                                                                "点击主窗口的回调：callback(player, 0, 0)"),
};

Ref FetchDataProvider(Self<Textured> self) {
    // The held object supplies the device type, and the lambda asks the player for that device's
    // provider.
    return self.Held().FetchProvider([&](dyntex::DeviceType device) { return self->FetchDataProvider(device); });
}

constexpr Methods<Textured> kTexturedMethods = {
    Method<FetchDataProvider>(
        "fetch_data_provider",
        "fetch_data_provider()\n返回用于render.texture的dyntex.data_provider；第一帧之前返回None"),
};

// Returns false on failure, at which AddPlayerTypes stops. A type that exists already is put into
// the new module as it is, so its spec is not used.
template <class T, class Parent = void>
bool AddPlayerType(PyObject *module, TypeSpec<T> spec) {
    if (g_type<T>) return AddType(module, g_type<T>); // the library has been loaded before
    spec.text = spec.name;
    return AddType<T, Parent>(module, spec);
}

} // namespace

void AddPlayerTypes(PyObject *module) {
    if (!AddPlayerType<Base>(module, {.name = "media.video_player_base",
                                      .doc = "media.video_player_base\n视频播放器基类\n__init__()",
                                      .methods = kBaseMethods,
                                      .attributes = kBaseAttributes,
                                      .init = InitBase}))
        return;
    if (!AddPlayerType<Windowed, Base>(
            module, {.name = "media.video_player_windowed",
                     .doc = "media.video_player_windowed\n窗口视频播放器\n__init__()",
                     .methods = kWindowedMethods,
                     .attributes = kWindowedAttributes,
                     .init = InitPlayer<&KVMediaPlugin::CreateWindowedPlayer, "video_player_windowed init failed">}))
        return;
    // No attributes are given, as this type inherits them from the base. Nothing after this
    // depends on the result, so it is not checked.
    AddPlayerType<Textured, Base>(
        module, {.name = "media.video_player_textured",
                 .doc = "media.video_player_textured\n纹理视频播放器\n__init__()",
                 .methods = kTexturedMethods,
                 .init = InitPlayer<&KVMediaPlugin::CreateTexturedPlayer, "video_player_textured init failed">});
}

void DeliverPlayerEvent(MediaEventKind kind, const VideoPlayerEvent &event) {
    Base::Call(event.player, kind, event.first, event.second);
}

void DropPlayerCallbacks() { Base::DropAllCallbacks(); }

} // namespace kivo::media
