#include "engine/physics2d/script/ScriptModule.h"

#include "engine/common/log/LogPrint.h"
#include "engine/physics2d/script/ScriptTypes.h"

namespace kivo::physics2d {

constexpr python::Constant kConstants[] = {
    {"SPHERE", ShapeType::Circle},
    {"POLYGON", ShapeType::Polygon},
    {"STATIC_BODY", BodyType::Static},
    {"DYNAMIC_BODY", BodyType::Dynamic},
    {"KINEMATIC_BODY", BodyType::Kinematic},
    {"REVOLUTE_JOINT", 1},
    {"DISTANCE_JOINT", 3},
};

void Require(bool isAccepted) {
    if (!isAccepted) python::Raise(PyExc_ValueError, "physics2d cannot simulate these values");
}

void CreateScriptModule() {
    PyObject *module = python::CreateModule({.name = "physics2d", .doc = "physics2d manager", .constants = kConstants});
    if (!module) return;
    if (!AddObjectType(module)) common::LogError("Unable to registered object to physics2d module");
    if (!AddJointType(module)) common::LogError("Unable to registered joint to physics2d module");
    if (!AddSceneType(module)) common::LogError("Unable to registered scene to physics2d module");
}

void ReleaseScriptObjects() {
    python::Wrapper::EndAll(python::g_type<PyPhyScene2D>);
    python::Wrapper::EndAll(python::g_type<PyPhyObject2D>);
}

} // namespace kivo::physics2d
