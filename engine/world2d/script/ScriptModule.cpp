/*
 * Builds the script module world2d and holds the checks that the type files share.
 * CreateScriptModule makes the module with its functions and constants first, and then runs the
 * type table from top to bottom. The checks report errors through Raise, which does not return, so
 * code after a failed check is not reached.
 */
#include "engine/world2d/script/ScriptModule.h"

#include "engine/common/log/LogPrint.h"
#include "engine/game/IGame.h"
#include "engine/world2d/World2D.h"
#include "engine/world2d/anim/SfxColor.h"
#include "engine/world2d/anim/Track2D.h"
#include "engine/world2d/draw/QuadBatchPool2D.h"
#include "engine/world2d/particle/EmitterSettings.h"
#include "engine/world2d/script/PyKeyFrame.h"
#include "engine/world2d/script/PySpaceObject2D.h"
#include "engine/world2d/script/ScriptTypes.h"
#include "engine/world2d/tree/Canvas.h"

#include <cmath>

namespace kivo::world2d {

using namespace python;

namespace {

// Separates a script object from its 2D object at once, instead of when the script object is
// deleted. Others that hold a reference to the 2D object keep it alive.
bool Release(PyObject *value) {
    if (!Instance<PySpaceObject2D>::Check(value)) Raise(PyExc_TypeError, "call release to not space_object ");
    PySpaceObject2D &wrapper = Instance<PySpaceObject2D>::Of(value);
    SpaceObject2D *object = wrapper.Get();
    // After a first release Get() is null, so releasing the same object twice ends here.
    if (!object) Raise(PyExc_TypeError, "call release to the same obj ");
    // Must come before Detach: the canvas drops its reference here, and the wrapper's own keeps
    // `object` valid for the lines below.
    if (const SpaceNode2D *node = object->GetNode()) node->GetCanvas().RemoveObject(*object);
    // RemoveEvents needs the sprite after the wrapper has let go of it, so a sprite gets an extra
    // reference. For other kinds this stays empty, and Detach may delete the object.
    const auto sprite = common::Hold(object->GetType() == ObjectKind::Sprite ? object : nullptr);
    wrapper.Detach();
    // Removes the sprite's events, because scripts could not unregister them anymore.
    if (sprite && common::g_interfaces.game) common::g_interfaces.game->RemoveEvents(sprite.get());
    return true;
}

// With the operation as a template argument, each instance is a plain function that fits the
// function table. While the world is closed it does nothing and still returns true, so scripts see
// no error.
template <void (QuadBatchPool2D::*operation)()>
bool OnBatchPool() {
    if (World2D::Instance().IsOpen()) (World2D::Instance().GetBatchPool().*operation)();
    return true;
}

constexpr PyMethodDef kFunctions[] = {
    Function<Release>("release",
                      "world2d.release(obj)\n立即释放一个二维对象，并把它从所在的画布中移除。\nobj: 要释放的对象"),
    Function<OnBatchPool<&QuadBatchPool2D::Shutdown>>("clear",
                                                      "world2d.clear()\n释放绘制所用的批次和渲染技术。无参数。"),
    Function<OnBatchPool<&QuadBatchPool2D::Init>>("init", "world2d.init()\n重新取得绘制所用的渲染技术。无参数。"),
};

// RENDER_LEVEL_RANGE is the distance between the two limits, 65536 - (-65536) = 131072, so the
// three must change together. The SFX_CYCLE_ and TRACK_CYCLE_ names stand for the same CycleType
// values.
constexpr Constant kConstants[] = {
    {"EMITTER_CYCLE_NONE", 0},
    {"EMITTER_CYCLE_LOOP", EmitterSettings::kCycleLoop},
    {"FOLLOW_EMITTER", EmitterSettings::kFollow},
    {"NOT_FOLLOW_EMITTER", 0},
    {"BLEND_MODE_ALPHA", Blending::Alpha},
    {"BLEND_MODE_ADDATIVE", Blending::Additive},
    {"RENDER_LEVEL_MIN", -65536},
    {"RENDER_LEVEL_MAX", 65536},
    {"RENDER_LEVEL_RANGE", 131072},
    {"OBJ_INHERIT_NONE", InheritNone},
    {"OBJ_INHERIT_ALL", InheritAll},
    {"OBJ_INHERIT_PRS_ALL", InheritTransform},
    {"OBJ_INHERIT_POS", InheritPosition},
    {"OBJ_INHERIT_ROT", InheritRotation},
    {"OBJ_INHERIT_SCALE", InheritScale},
    {"OBJ_INHERIT_VISIBLE", InheritVisible},
    {"OBJ_INHERIT_COLOR", InheritColor},
    {"KEYFRAME_TRACK", PyKeyFrame::TrackKind},
    {"KEYFRAME_SFXCOLOR", PyKeyFrame::ColorKind},
    {"SFX_CYCLE_NONE", CycleType::None},
    {"SFX_CYCLE_LOOP", CycleType::Loop},
    {"SFX_CYCLE_TURNBACK", CycleType::TurnBack},
    {"SFXCOLOR_ATTACH_ALL", SfxColor::AttachAll},
    {"SFXCOLOR_ATTACH_ALPHA", SfxColor::AttachAlpha},
    {"SFXCOLOR_ATTACH_COLOR", SfxColor::AttachColor},
    {"TRACK_CYCLE_NONE", CycleType::None},
    {"TRACK_CYCLE_LOOP", CycleType::Loop},
    {"TRACK_CYCLE_TURNBACK", CycleType::TurnBack},
    {"TRACK_ACCUM_NONE", 0},
    {"TRACK_ACCUM_ALL", Track2D::AccumAll},
    {"TRACK_ACCUM_POS", Track2D::AccumPosition},
    {"TRACK_ACCUM_ROT", Track2D::AccumRotation},
    {"TRACK_ACCUM_SCALE", Track2D::AccumScale},
    {"TRACK_ATTACH_NONE", 0},
    {"TRACK_ATTACH_ALL", Track2D::AttachAll},
    {"TRACK_ATTACH_POS", Track2D::AttachPosition},
    {"TRACK_ATTACH_ROT", Track2D::AttachRotation},
    {"TRACK_ATTACH_SCALE", Track2D::AttachScale},
};

// The order counts: spaceobject has to stay ahead of types such as spacelines and particle, which
// name it as their base. CreateScriptModule uses the name only for its log message.
constexpr struct {
    const char *name;
    bool (*add)(PyObject *module);
} kTypes[] = {
    {"canvas", AddCanvasType},       {"spaceobject", AddSpaceObjectType}, {"spacelines", AddSpaceLinesType},
    {"rectangle", AddRectangleType}, {"image2d", AddImageType},           {"sprite2d", AddSpriteType},
    {"track", AddTrackType},         {"keyframe", AddKeyFrameType},       {"sfxcolor", AddSfxColorType},
    {"particle", AddParticleType},   {"sceneobj2d", AddSceneObjectType},
};

} // namespace

// PySpaceObject2D keeps its flag set after a release, so a released object cannot be revived by
// calling __init__ again.
World2D &BeginInit(PyObject *self, bool wasInitialised) {
    if (wasInitialised) Raise(PyExc_RuntimeError, "%s has been initialised already", Py_TYPE(self)->tp_name);
    if (!World2D::Instance().IsOpen()) Raise(PyExc_RuntimeError, "The 2D world is not running");
    return World2D::Instance();
}

void RaiseUninitialised(PyObject *self) {
    Raise(PyExc_RuntimeError, "%s has not been initialised", Py_TYPE(self)->tp_name);
}

// Returns the value, so that it can be wrapped around a conversion, as the particle settings do.
float RequireFinite(float value) {
    if (!std::isfinite(value)) Raise(PyExc_ValueError, "a finite number is required!");
    return value;
}

void CreateScriptModule() {
    PyObject *module =
        CreateModule({.name = "world2d", .doc = "world2d manager", .functions = kFunctions, .constants = kConstants});
    if (!module) return;
    for (const auto &[name, add] : kTypes) {
        if (add(module)) continue;
        // A failed add may leave a Python error pending. It is cleared so that it does not surface
        // later in unrelated script code, and the loop goes on with the next type.
        PyErr_Clear();
        common::LogError("Unable registered %s to world2d module", name);
    }
}

} // namespace kivo::world2d
