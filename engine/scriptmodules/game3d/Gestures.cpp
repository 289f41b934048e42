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
        WarnAuthor("%s stays as it is: the gesture is not active yet", name);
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
    Function<ActivateGesture>("activate_gesture", "activate_gesture(GT_*, callback)"),
    Function<GetGestureProperty>("get_gesture_property", "get_gesture_property(GT_*, name) -> int or (x, y)"),
    Function<SetGestureProperty>("set_gesture_property", "set_gesture_property(GT_*, name, value)"),
    Function<EnableGameGesture>("enable_game_gesture", "enable_game_gesture(enable)"),
    Function<&game::IGame::GetQuickActionText>("get_3dtouch_item", "get_3dtouch_item() -> str"),
    Function<&IClient::ActivateAccelerometer>("activate_accelerometer",
                                              "activate_accelerometer(enable, seconds) -> bool"),
    Function<GetAxes<&IClient::GetAcceleration>>("get_acceleration", "get_acceleration() -> (x, y, z)"),
    Function<&IClient::ActivateGyroscope>("activate_gyroscope", "activate_gyroscope(enable, seconds) -> bool"),
    Function<GetAxes<&IClient::GetGyroscopeRotation>>("get_gyroscope_rotation",
                                                      "get_gyroscope_rotation() -> (x, y, z)"),
};

} // namespace

FunctionTable GestureFunctions() { return kFunctions; }

} // namespace kivo::python::game3d
