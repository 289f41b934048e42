#include "engine/game/IGame.h"
#include "engine/game/IGestureMgr.h"
#include "engine/python/IScriptFactory.h"
#include "engine/script/Mistakes.h"
#include "engine/scriptmodules/game3d/Functions.h"
#include "engine/scriptmodules/game3d/MainWindow.h"
#include "engine/toolkit/KivoApp.h"

#include <algorithm>

namespace kivo::python::game3d {

namespace {

using client::IClient;
using game::IGestureMgr;
using toolkit::Point;

IGestureMgr &Gestures() { return Service<IGestureMgr>::Get(); }

void ActivateGesture(int type, PyObject *callback) {
    Gestures().ActivateGesture(type, ScriptFactory->NewGestureEvent(type, callback));
}

enum class Kind { Int, Float, Point };
struct Property {
    int type;
    std::string_view name;
    Kind kind;
};
constexpr Property kReadable[] = {
    {IGestureMgr::kSweep, "start", Kind::Point},   {IGestureMgr::kSweep, "end", Kind::Point},
    {IGestureMgr::kSweep, "direction", Kind::Int}, {IGestureMgr::kTaps, "taps", Kind::Int},
    {IGestureMgr::kTaps, "point", Kind::Point},
};
constexpr Property kWritable[] = {
    {IGestureMgr::kSweep, "min_dist_ratio", Kind::Float},
    {IGestureMgr::kSweep, "dir_count", Kind::Int},
    {IGestureMgr::kTaps, "max_dist_ratio", Kind::Float},
    {IGestureMgr::kTaps, "max_taps", Kind::Int},
};

Kind FindProperty(std::span<const Property> properties, int type, std::string_view name) {
    if (type != IGestureMgr::kSweep && type != IGestureMgr::kTaps) Raise(PyExc_ValueError, "Invalid gesture type");
    auto found = std::find_if(properties.begin(), properties.end(),
                              [&](const Property &each) { return each.type == type && each.name == name; });
    if (found == properties.end()) Raise(PyExc_ValueError, "Invalid property");
    return found->kind;
}

Ref GetGestureProperty(int type, const char *name) {
    if (FindProperty(kReadable, type, name) == Kind::Point) {
        Point point{};
        Gestures().GetGestureProperty(type, name, &point);
        return MakeTuple(point.x, point.y);
    }
    int number = type; // what scripts get before the gesture is activated
    Gestures().GetGestureProperty(type, name, &number);
    return MakeValue(number);
}

template <class T>
void Store(int type, const char *name, T value) {
    if (PyErr_Occurred()) RaisePending();
    if (!Gestures().SetGestureProperty(type, name, &value))
        WarnAuthor("cannot set %s: call activate_gesture first", name);
}

void SetGestureProperty(int type, const char *name, PyObject *value) {
    if (FindProperty(kWritable, type, name) == Kind::Int)
        Store(type, name, ScriptFactory->ToInt(value));
    else
        Store(type, name, ScriptFactory->ToFloat(value));
}

void EnableGameGesture(bool enable) { Require(toolkit::KivoApp::GetCurrent()).EnableGestures(enable); }

template <const float *(IClient::*get)() const>
Ref GetAxes() {
    const float *axes = (Service<IClient>::Get().*get)();
    return MakeTuple(axes[0], axes[1], axes[2]);
}

constexpr PyMethodDef kFunctions[] = {
    Function<ActivateGesture>("activate_gesture",
                              "activate_gesture(type, callback)\n"
                              "Calls callback() after each gesture of this type: GT_Taps for taps and clicks, GT_Sweep "
                              "for sweeps. Each call adds a function. cancel_all_delay_exec removes all of them."),
    Function<GetGestureProperty>("get_gesture_property",
                                 "get_gesture_property(type, name) -> int or (x, y)\n"
                                 "Returns a property of the last gesture: \"taps\" or \"point\" (of the first tap) of "
                                 "GT_Taps; \"start\", \"end\", or \"direction\" of GT_Sweep. Points are in pixels. "
                                 "Directions go clockwise from 0 to 7: 0 is right, and 2 is down."),
    Function<SetGestureProperty>(
        "set_gesture_property",
        "set_gesture_property(type, name, value)\n"
        "Sets what counts as a gesture: \"max_taps\" (then the gesture ends at once) or \"max_dist_ratio\" of GT_Taps; "
        "\"dir_count\" (4 or 8) or \"min_dist_ratio\" of GT_Sweep. Both distances are shares of the smaller side of "
        "the window. Activate the gesture first."),
    Function<EnableGameGesture>("enable_game_gesture",
                                "enable_game_gesture(enable)\n"
                                "For hand-held devices. Does not change the gestures of activate_gesture."),
    Function<&game::IGame::GetQuickActionText>("get_3dtouch_item", "get_3dtouch_item() -> str\n"
                                                                   "For hand-held devices."),
    Function<&IClient::ActivateAccelerometer>("activate_accelerometer",
                                              "activate_accelerometer(enable, seconds) -> bool\n"
                                              "For hand-held devices. Returns False on the desktop."),
    Function<GetAxes<&IClient::GetAcceleration>>(
        "get_acceleration", "get_acceleration() -> (x, y, z)\n"
                            "Returns the acceleration of the device, or zeros on the desktop. With the setting "
                            "client/SimAccelerometer, the arrow keys change x and y between -1 and 1."),
    Function<&IClient::ActivateGyroscope>("activate_gyroscope", "activate_gyroscope(enable, seconds) -> bool\n"
                                                                "For hand-held devices."),
    Function<GetAxes<&IClient::GetGyroscopeRotation>>("get_gyroscope_rotation",
                                                      "get_gyroscope_rotation() -> (x, y, z)\n"
                                                      "For hand-held devices."),
};

} // namespace

FunctionTable GestureFunctions() { return kFunctions; }

} // namespace kivo::python::game3d
