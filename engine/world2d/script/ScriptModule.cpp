#include "engine/world2d/script/ScriptModule.h"

#include "engine/common/log/LogPrint.h"
#include "engine/framework/EncodingConverter.h"
#include "engine/world2d/World2D.h"
#include "engine/world2d/draw/QuadBatchPool2D.h"
#include "engine/world2d/script/PySpaceObject2D.h"
#include "engine/world2d/script/ScriptTypes.h"
#include "engine/world2d/tree/Canvas.h"

#include <deque>

namespace kivo::world2d {

using namespace python;

namespace {

bool Release(PyObject *value) {
    if (!Instance<PySpaceObject2D>::Check(value)) Raise(PyExc_TypeError, "call release to not space_object ");
    PySpaceObject2D &wrapper = Instance<PySpaceObject2D>::Of(value);
    SpaceObject2D *object = wrapper.Get();
    if (!object) Raise(PyExc_TypeError, "call release to the same obj ");
    if (const SpaceNode2D *node = object->GetNode()) node->GetCanvas().RemoveObject(*object);
    wrapper.Detach();
    return true;
}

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

constexpr Constant kConstants[] = {
    {"EMITTER_CYCLE_NONE", 0},
    {"EMITTER_CYCLE_LOOP", 1},
    {"FOLLOW_EMITTER", 1},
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
    {"KEYFRAME_TRACK", 1},
    {"KEYFRAME_SFXCOLOR", 2},
    {"SFX_CYCLE_NONE", 0},
    {"SFX_CYCLE_LOOP", 1},
    {"SFX_CYCLE_TURNBACK", 2},
    {"SFXCOLOR_ATTACH_ALL", 24},
    {"SFXCOLOR_ATTACH_ALPHA", 8},
    {"SFXCOLOR_ATTACH_COLOR", 16},
    {"TRACK_CYCLE_NONE", 0},
    {"TRACK_CYCLE_LOOP", 1},
    {"TRACK_CYCLE_TURNBACK", 2},
    {"TRACK_ACCUM_NONE", 0},
    {"TRACK_ACCUM_ALL", 0x777},
    {"TRACK_ACCUM_POS", 0x700},
    {"TRACK_ACCUM_ROT", 0x007},
    {"TRACK_ACCUM_SCALE", 0x070},
    {"TRACK_ATTACH_NONE", 0},
    {"TRACK_ATTACH_ALL", 7},
    {"TRACK_ATTACH_POS", 1},
    {"TRACK_ATTACH_ROT", 2},
    {"TRACK_ATTACH_SCALE", 4},
};

constexpr struct {
    const char *name;
    bool (*add)(PyObject *module);
} kTypes[] = {
    {"canvas", AddCanvasType},       {"spaceobject", AddSpaceObjectType}, {"spacelines", AddSpaceLinesType},
    {"rectangle", AddRectangleType}, {"image2d", AddImageType},
};

} // namespace

World2D &BeginInit(PyObject *self, bool wasInitialised) {
    if (wasInitialised) Raise(PyExc_RuntimeError, "%s has been initialised already", Py_TYPE(self)->tp_name);
    if (!World2D::Instance().IsOpen()) Raise(PyExc_RuntimeError, "The 2D world is not running");
    return World2D::Instance();
}

void RaiseUninitialised(PyObject *self) {
    Raise(PyExc_RuntimeError, "%s has not been initialised", Py_TYPE(self)->tp_name);
}

const char *ToGbk(const char *text) {
    static std::deque<std::string> texts;
    foundation::ConvertText(text, foundation::Encoding::Utf8, foundation::Encoding::Gbk, texts.emplace_back());
    return texts.back().c_str();
}

void CreateScriptModule() {
    static auto functions = std::to_array(kFunctions);
    for (size_t i = 0; i < functions.size(); ++i) functions[i].ml_doc = ToGbk(kFunctions[i].ml_doc);
    PyObject *module =
        CreateModule({.name = "world2d", .doc = "world2d manager", .functions = functions, .constants = kConstants});
    if (!module) return;
    for (const auto &[name, add] : kTypes) {
        if (add(module)) continue;
        PyErr_Clear();
        common::LogError("Unable registered %s to world2d module", name);
    }
}

} // namespace kivo::world2d
