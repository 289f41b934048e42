#include "engine/world/script/WorldModule.h"

#include "engine/loading/ResType.h"
#include "engine/script/Errors.h"
#include "engine/script/Services.h"
#include "engine/world/IPyWorld.h"
#include "engine/world/World.h"
#include "engine/world/WorldState.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/PySpaceObject.h"

namespace kivo::world {

using namespace python;

// Each part has its own file. It adds its types, functions and constants to the module, and its members to existing
// types (engine/script/Extend.h). If the interpreter fails, returns false and leaves its error set.
using ModulePart = bool(PyObject *module);
ModulePart AddSpaceObjectTypes;
ModulePart AddSceneType;
ModulePart AddSceneDrawing;
ModulePart AddSceneFileMethods;
ModulePart AddSceneQueries;
ModulePart AddSceneGizmos;
ModulePart AddRetiredSceneMembers;
ModulePart AddSettingsFunctions;
ModulePart AddLoadingFunctions;
ModulePart AddCameraType;
ModulePart AddLightType;
ModulePart AddModelType;
ModulePart AddModelMeshMethods;
ModulePart AddModelLookMethods;
ModulePart AddModelAnimMethods;
ModulePart AddAnimCtrlType;
ModulePart AddModelBoneMethods;
ModulePart AddModelTriggerMethods;
ModulePart AddModelEventMethods;
ModulePart AddSurroundingsBindings;
ModulePart AddAnimationGraphTypes;
ModulePart AddPrimitivesType;
ModulePart AddDecalType;
ModulePart AddLabelTypes;
ModulePart AddSfxType;
ModulePart AddPhysicsBindings;
ModulePart AddGroundBindings;
ModulePart AddTrackType;
ModulePart AddIKBoneType;

namespace {

constexpr ModulePart *kParts[] = {
    AddSpaceObjectTypes,     // the bases of all kinds
    AddSceneType,            // world.scene, its objects and groups
    AddSceneDrawing,         // its environment and frames
    AddSceneFileMethods,     // its files, viewers and triggers
    AddSceneQueries,         // its picks and casts
    AddSceneGizmos,          // its handles for placing objects
    AddRetiredSceneMembers,  // obsolete methods, which only log
    AddSettingsFunctions,    // switches for all scenes
    AddLoadingFunctions,     // create_res_object
    AddCameraType,           // world.camera
    AddLightType,            // world.light
    AddModelType,            // world.model, and what the module has for models
    AddModelMeshMethods,     // its meshes, sub-meshes and rays
    AddModelLookMethods,     // its light, outlines and glow
    AddModelAnimMethods,     // its animations
    AddAnimCtrlType,         // world.anim_ctrl, for one kind of them
    AddModelBoneMethods,     // its bones and sockets
    AddModelTriggerMethods,  // the effects and sounds of its animations
    AddModelEventMethods,    // its callbacks
    AddSurroundingsBindings, // its planar shadows; mirrors and plants
    AddAnimationGraphTypes,  // its animator, and the nodes that this makes
    AddPrimitivesType,       // world.primitives
    AddDecalType,            // world.decal, and the round shadows of models
    AddLabelTypes,           // world.textobject and world.simuiobject
    AddSfxType,              // world.sfx
    AddPhysicsBindings,      // collisions and ragdolls, of models and scenes
    AddGroundBindings,       // the terrain and the navigation, of scenes and models
    AddTrackType,            // world.track, and the tracks of scenes
    AddIKBoneType,           // world.ikbone
};

constexpr Constant kConstants[] = {
    {"RES_TYPE_UNKNOWN", ResType::Unknown},
    {"RES_TYPE_SCENE", ResType::Scene},
    {"RES_TYPE_MESH", ResType::Mesh},
    {"RES_TYPE_SKELANIM", ResType::SkeletalAnim},
    {"RES_TYPE_SFX", ResType::Sfx},
    {"RES_TYPE_TRACK", 36},
    {"RES_TYPE_TEXTURE_GROUP", ResType::TextureGroup},
    {"BILLBOARD_TYPE_NONE", BillboardType::None},
    {"BILLBOARD_TYPE_STANDARD", BillboardType::Standard},
    {"BILLBOARD_TYPE_UP", BillboardType::Up},
    {"SHADOWMAP_QUALITY_LOW", 0},
    {"SHADOWMAP_QUALITY_MIDDLE", 1},
    {"SHADOWMAP_QUALITY_HIGH", 2},
    {"SFX_LEVEL_HIGH", 4},
    {"SFX_LEVEL_MID", 2},
    {"SFX_LEVEL_LOW", 0},
    {"MIRROR_REFLECT_NONE", 0},
    {"MIRROR_REFLECT_SKY", 1},
    {"MIRROR_REFLECT_ALL", 2},
    {"SORT_CAMERA_DISTANCE", TransparentSort::ByDistance},
    {"SORT_CAMERA_Z_RANGE", TransparentSort::ByDepth},
    {"MOVE_WITH_DETOUR_HEIGHT", ISpaceNode::Move::kDetourHeight},
    {"DETOUR_MODEL_GEOM", 0},
    {"DETOUR_MODEL_AREA", 1},
    {"DETOUR_MODEL_NONE", 2},
    {"INHERIT_TRANSFORM", Inherit::kPlacement},
    {"INHERIT_TRANSLATION", Inherit::kPosition},
    {"INHERIT_SCALE", Inherit::kScale},
    {"INHERIT_ROTATION", Inherit::kRotation},
    {"INHERIT_VISIBLE", Inherit::kVisible},
    {"INHERIT_ALPHA", 16},
    {"INHERIT_LOD", 32},
    {"INHERIT_RENDER_LEVEL", Inherit::kRenderLevel},
    {"INHERIT_EFFECT_SHADER", Inherit::kMaterialControl},
    {"INHERIT_ANIMATION", Inherit::kAnimation},
    {"INHERIT_ALL_FLAG", int32_t(Inherit::kDefault)},
    {"SIMUI_SPACE_WORLD", 0},
    {"SIMUI_SPACE_SCREEN", 1},
    {"BONE_LOCK_X", 1},
    {"BONE_LOCK_Y", 2},
    {"BONE_LOCK_Z", 4},
    {"CACHE_ANIM_NONE", 0},
    {"CACHE_ANIM_ALWAYS", 1},
    {"CACHE_ANIM_UNTIL_USED", 2},
};

class PyWorld final : public IPyWorld {
public:
    PyTypeObject *GetSpaceObjectType() const override { return g_type<PySpaceObject>; }
    PyTypeObject *GetVisibleObjectType() const override { return g_type<PyVisibleObject>; }
    PyTypeObject *GetSceneType() const override { return g_type<PyScene>; }
    PyTypeObject *GetModelType() const override { return FindType("world.model"); }
};

bool g_isClosed = false;

} // namespace

void CreateWorldModule() {
    if (g_type<PySpaceObject>) return;
    PyObject *module = CreateModule({.name = "world", .doc = "Module world.", .constants = kConstants});
    if (!module || !std::ranges::all_of(kParts, [&](ModulePart *add) { return add(module); })) CheckScriptError();
}

IPyWorld &GetPyWorld() {
    static PyWorld types;
    return types;
}

void CloseWorldModule() {
    g_isClosed = true;
    DropScriptTracks();
}

World &RequireWorld() { return Require(g_isClosed ? nullptr : &World::Instance()); }

} // namespace kivo::world
