#include "engine/world/IPyWorld.h"
#include "engine/world/WorldController.h"
#include "engine/world/mesh/MeshDataMgr.h"
#include "engine/world/scene/IObjectGroup.h"
#include "engine/world/script/WorldModule.h"
#include "engine/world/sfx/SfxDataMgr.h"
#include "engine/world/sfx/SfxPathRecord.h"
#include "engine/world/shapes/HandleBase.h"
#include "tests/engine/render/RendererRig.h"
#include "tests/engine/world/script/ScriptFixture.h"
#include "tests/support/VectorMatchers.h"

using namespace kivo;
using namespace kivo::tests;

using ScriptScenes = WorldScriptTest;
using ScriptSettings = WorldScriptTest;

TEST_F(ScriptScenes, TheActiveSceneNeedsNoReference) {
    Run("class Level(world.scene): pass\n"
        "level = Level(half_size=vector(1, 2, 3))\n"
        "level.title, gone, lamp = 'cave', weakref.ref(level), level.create_light(1)\n"
        "world.set_active_scene(level)\n"
        "del level; gc.collect()");
    EXPECT_THAT(world::Scene::Of(world.GetActiveScene())->GetHalfSize(), IsNear({1, 2, 3}));
    Expect({
        {"world.get_active_scene().title, lamp.get_scene() is gone()", "('cave', True)"},
        {"world.set_active_scene(scene), gone(), lamp.valid", "(None, None, False)"},
        {"world.set_active_scene(None), world.get_active_scene(), scene.get_model_count()", "(None, None, 0)"},
        {"world.set_active_scene(1)", "TypeError: a world.scene is required!"},
        {"world.scene(None, None)", "TypeError: math3d.vector3 is needed for scene half size!"},
        {"world.scene('none.scn')", "TypeError: Invalid scene source!"},
    });
    EXPECT_EQ(Evaluate("scene"), "scene " + std::to_string(scene->GetSerial()));
    EXPECT_EQ(world.GetSceneCount(), 1);

    constexpr char kDead[] = "RuntimeError: Scene has been destroy already! Did you call scene.destroy() before?";
    Expect({
        {"world.set_active_scene(scene); lamp = scene.create_light(1); scene.__init__()", ""},
        {"lamp.valid, world.get_active_scene()", "(False, None)"},
        {"world.set_active_scene(scene), scene.destroy(), world.get_active_scene()", "(None, None, None)"},
        {"scene.destroy()", kDead},
        {"repr(scene)", kDead},
        {"world.set_active_scene(scene)", kDead},
    });
}

TEST_F(ScriptScenes, FindTheirObjects) {
    Run("a, b, hat, dead = model('a'), model('b', scene), model('hat'), model()\n"
        "hat.set_parent(b); dead.destroy()");
    Expect({
        {"scene.add_object(a), scene.add_object(a), scene.get_model_count(), scene.get_sfx_count()",
         "(True, False, 3, 0)"},
        {"sorted(m.name for m in scene.get_models()), scene.get_sfxes()", "(['a', 'b'], [])"},
        {"sorted(scene.get_model(i).name for i in range(3)), scene.get_model(3), scene.get_model(-1)",
         "(['a', 'b', 'hat'], None, None)"},
        {"scene.get_model(u'hat') is hat, scene.get_model('none'), scene.get_sfx(0)", "(True, None, None)"},
        {"scene.get_model(1.5)", "TypeError: an int or string is required!"},
        {"scene.translate_all(vector(1, 2, 3)), xyz(hat.world_position)", "(None, (1.0, 2.0, 3.0))"},
        {"scene.translate_all(1)", "TypeError: Invalid offset type, which should be a math3d.vector3!"},
        {"scene.remove_object(b), scene.remove_object(b), hat.get_scene()", "(True, False, None)"},
        {"scene.add_object(1)", "TypeError: scene.add_object(object) failed! int is not a space_object"},
        {"scene.remove_object('')", "TypeError: scene.remove_object(object) failed! str is not a space_object"},
        {"scene.add_object(dead)", "TypeError: Invalid space object!"},
        {"scene.add_to_group(1, 'g')", "TypeError: space object is needed!"},
        {"scene.remove_from_group(dead, 'g')", "RuntimeError: invalid space object!"},
    });
    EXPECT_TRUE(log.Has("scene.get_model(idx) is very slow! scene.get_model(name) is better!"));
    EXPECT_TRUE(log.Has("scene.get_sfx(idx) is very slow! scene.get_sfx(name) is better!"));

    scene->GetRootNode()->FindChild("Preload")->SetBounding(CubeAround({1, 0, 0}, 2), world::BoundsSpace::Local);
    Expect({{"map(xyz, scene.get_bounding())", "[(4.0, 4.0, 5.0), (0.0, 0.0, 1.0)]"}});
}

TEST_F(ScriptScenes, GroupTheirObjects) {
    Run("a, b, lamp, eye = model('a', scene), model('b', scene), scene.create_light(1), scene.create_camera()");
    Expect({
        {"[scene.add_to_group(o, 'z') for o in lamp, eye, a, a, model()]", "[True, True, True, False, False]"},
        {"scene.get_objs_in_group('z') == [lamp, a], scene.get_models_in_group('z') == [a]", "(True, True)"},
        {"scene.get_sfxes_in_group('z'), scene.get_objs_in_group('none')", "([], [])"},
        {"scene.set_group_visible('none', 0); scene.set_group_visible('z', 0); scene.add_to_group(b, 'z')", ""},
        {"a.visible, b.visible, scene.has_group('none')", "(False, False, False)"},
        {"setattr(a, 'visible', True), a.visible, b.visible", "(None, True, False)"},
        {"a.visible = False; scene.set_group_visible('z', 1)", ""},
        {"a.visible, b.visible", "(True, True)"},
        {"scene.set_group_visible('z', 0)", "None"},
        {"scene.remove_from_group(a, 'z'); scene.remove_from_group(a, u'H\\xf6hle')", ""},
        {"scene.get_models_in_group('z') == [b], scene.get_object_groups()", "(True, ['z', 'H\\xc3\\xb6hle'])"},
        {"sum(scene.add_to_group(a, str(n)) for n in range(200))", "127"}, // the empty group is replaced
    });
    const world::IObjectGroup &group = *scene->GetObjectGroup("z", false);
    EXPECT_TRUE(group.HasProperty(world::IObjectGroup::kVisibility) &&
                !group.GetProperty(world::IObjectGroup::kVisibility));
}

TEST_F(ScriptScenes, HaveAnEnvironment) {
    Expect({
        {"scene.set_fog(1, 4, 0x80ff7f01), scene.get_fog() == (1, 4, 0x80ff7f01, 0, 1, 1, 0, 0, 1)", "(None, True)"},
        {"scene.set_fog(2, 5, 3, 4, 5, 6, 7, 8, 9), scene.get_fog()",
         "(None, (2, 5, 3, 4.0, 5.0, 6.0, 7.0, 8.0, 9.0))"},
        {"scene.set_ambient_light(5), scene.ambient_color", "(None, 5L)"},
        {"scene.ambient_color = -1; scene.background_color = 2 ** 32 + 7; scene.set_weather_info(1, 2, 3)", ""},
        {"scene.ambient_color, scene.background_color, scene.get_weather_info()", "(4294967295L, 7L, (1.0, 2.0, 3.0))"},
        {"scene.scene_time = 3; scene.min_lod_level = 2; scene.is_rt_scene = scene.detour_auto_build = True", ""},
        {"scene.scene_time, scene.min_lod_level, scene.is_rt_scene, scene.detour_auto_build", "(3.0, 2, True, True)"},
        {"scene.is_rt_scene = 1", "TypeError: bool value is needed!"},
        {"scene.collision_auto_build = 0", "TypeError: value is not a bool!"},
        {"scene.set_time_info((1, 2, 3), 0)", "ValueError: timeinfo tuple size must be 4!"},
        {"scene.set_time_info((0, 0, 0, 0), (255, 0, 255))", "None"},
        {"scene.set_time_info((1, 2, 3, 4), 'red')", "TypeError: a dword or tuple is required!"},
    });
    EXPECT_THAT(scene->GetEnvironment().timeInfo, testing::ElementsAre(1, 2, 3, 4));
    EXPECT_EQ(scene->GetEnvironment().timeColor, (math3d::Color{1, 0, 1, 0}));
    EXPECT_EQ(scene->GetFog().custom1, 8);
}

TEST_F(ScriptScenes, CanBeUpdatedAndDrawnManually) {
    auto *probe = new Probe;
    probe->needsUpdate = true;
    Place(*scene, probe, {0, 0, 5}).Record(journal, {"update", "opaque"});
    AddCamera();
    Expect({
        {"scene.update(1, 2), scene.render()", "(None, None)"},
        {"scene.enable_render([]), scene.render()", "(True, None)"},
        {"scene.enable_render()", "TypeError: enable_render: invalid parameters"},
        {"scene.render(0, (0, 0, 100, 100))", "TypeError: a (x, y, width, height, min_z, max_z) tuple is required!"},
    });
    EXPECT_EQ(journal.Take(), "probe.update probe.opaque");
    EXPECT_EQ(renderer.steps, 1);
}

TEST_F(ScriptScenes, CastRays) {
    // Spheres at z = 10, 20, ... 110. Their radius is 1, or 2 for the simplified shape.
    Run(R"(
row = [model(str(n), scene) for n in range(11)]
for n, m in enumerate(row): m.position = vector(0, 0, 10 + 10 * n)
first, start, way, beside = row[0], vector(0, 0, 0), vector(0, 0, 200), vector(1.5, 0, 0)
scene.add_to_group(row[4], 'g')
def tell(hit): return hit[0] and (hit[0].name, round(hit[1], 3)) + hit[2:]
)");
    Expect({
        {"tell(scene.pick_ray(start, way)), tell(scene.pick_ray(start, way, 'g'))",
         "(('0', 0.045, 3), ('4', 0.245, 3))"},
        {"scene.pick_ray(beside, way), tell(scene.pick_ray(beside, way, '', 0, vector(2, 2, 2)))[0]",
         "((None, None, None), '0')"},
        {"first.visible = False", ""},
        {"[scene.pick_ray(start, way, '', flag)[0].name for flag in False, True]", "['1', '0']"},
        {"scene.hit_models_by_ray(start, way) == tuple(row[:10])", "True"},
        {"map(tell, scene.hit_models_by_ray_ex(start, way, True, u'g'))", "[('4', 0.245, 3, 7)]"},
        {"[len(scene.hit_models_by_ray(beside, way, faces, None)) for faces in 1, 0]", "[0, 10]"},
        {"sorted(m.name for m in scene.aabb_cast(vector(1, 1, 35), vector(-1, -1, 15)))", "['1', '2']"},
        {"[len(scene.aabb_cast(vector(1, 1, 200), start, group)) for group in 'g', 'none']", "[1, 0]"},

        {"scene.pick_ray(start, 1)", "TypeError: two math3d.vector is required!"},
        {"scene.pick_ray(start, way, '', 0, None)", "TypeError: invalid parameter for picker scale"},
        {"scene.hit_models_by_ray(start, way, True, 3)", "TypeError: a string is required!"},
        {"scene.aabb_cast(start, 1)", "TypeError: invalid parameter!"},
        {"scene.hide_models(1)", "TypeError: Invalid type for paramter dest!"},
    });
    static_cast<FakeModel &>(ObjectOf("first")).isPickable = false;
    Expect({{"[scene.hit_models_by_ray(start, way, 1, None, only)[0].name for only in 1, 0]", "['1', '0']"}});
}

TEST_F(ScriptScenes, PickObjectsAtAPixel) {
    Run("near, far, one = model('near', scene), model('far', scene), vector(1, 1, 1)\n"
        "near.position, far.position = vector(0, 0, 10), vector(0, 0, 20)\n"
        "scene.add_to_group(far, 'g')");
    Expect({
        {"scene.pick(0, 0), scene.pick(0, 0, 'none', 1)", "((None, None, None), (None, None, None))"},
        {"scene.pick(0, 0, None, 1)", "TypeError: No camera in scene, can't convert screen coord to ray!"},
        {"scene.pick(0, 0, None, 2)", "TypeError: Invalid pick type!"},
    });
    const render::RendererRig window(64, 64);
    AddCamera();
    Run("x, y = 32, 32");
    Expect({
        {"hit = scene.pick(x, y, 5)", ""},
        {"hit[0].name, xyz(hit[1]), hit[2], scene.pick(x, y, 'g')[0].name", "('near', (0.0, 0.0, 9.0), 3, 'far')"},
        {"scene.pick(x, y, u'g')[0].name, scene.pick(x, y, u'\\xf6')[0]", "('far', None)"},
        {"near.visible = False", ""},
        {"scene.pick(x, y, None, 0, one, True)[0].name, scene.pick(x, y, None, 1) == (near, None, None)",
         "('far', True)"},
        {"[scene.pick(x, y, None, 1, one, flag)[0].name for flag in 0, False]", "['near', 'far']"},
    });
}

TEST_F(ScriptScenes, SupportFunctionsOfOldScripts) {
    Expect({
        {"scene.clear(1), scene.get_lod_group(), scene.set_weather('rain'), scene.bsp_tree",
         "(None, None, None, None)"},
        {"scene.update_expansion = scene.frame_perf = True", ""},
        {"scene.update_expansion, scene.frame_perf", "(False, False)"},
    });
    EXPECT_TRUE(log.Has("[WARNING] scene.clear() has been removed!"));
    EXPECT_TRUE(log.Has("[ERROR] set_weather() has been removed, call set_macros() instread"));
    EXPECT_TRUE(log.Has("scene.get_lod_group() was deprecated"));
}

// The renderer of this test draws no lines. The test game `world` drags the gizmos.
TEST_F(ScriptScenes, HaveGizmos) {
    Expect({
        {"scene.gizmo_is_visible(0), scene.gizmo_set_visible(0, True), scene.gizmo_is_visible(0)",
         "(False, None, True)"},
        {"scene.gizmo_set_visible(7, 1), scene.gizmo_is_visible(7), scene.gizmo_is_dragging(-1)",
         "(None, False, False)"},
        {"xyz(vector(1, 2, 3) * scene.gizmo_do_dragging(7, 1, 1))", "(1.0, 2.0, 3.0)"},
    });
    const auto axis = [&] { return scene->GetGizmo(2)->GetNode()->GetWorldMatrix().GetRow(0); };
    Run("turn = matrix().make_rotation_y(3.1415926); scene.gizmo_set_position(2, 1, 2, 3, turn)");
    EXPECT_THAT(axis(), IsNear({-1, 0, 0}));
    Run("scene.gizmo_set_position(2, 1, 2, 3)");
    EXPECT_THAT(axis(), IsNear({1, 0, 0}));
}

TEST_F(ScriptSettings, ASecondLoadKeepsTheTypes) {
    world::CreateWorldModule();
    const world::IPyWorld &types = world::GetPyWorld();
    EXPECT_EQ(types.GetSceneType(), Py_TYPE(PyDict_GetItemString(Globals(), "scene")));
    EXPECT_EQ(types.GetVisibleObjectType()->tp_base, types.GetSpaceObjectType());
    EXPECT_TRUE(types.IsValid());
}

TEST_F(ScriptSettings, AffectTheWorld) {
    Expect({
        {"world.enable_auto_anim(False); world.enable_update_normal(0); world.enable_async_socket_loading()", ""},
        {"world.set_perspect_camera_sort(world.SORT_CAMERA_Z_RANGE); world.hide_scene_detail()", ""},
        {"world.set_scene_explode_lower_limit(5); world.set_high_priority_anim_names(('skill', 'x' * 40))", ""},
        {"map(len, world.get_high_priority_anim_names())", "[5, 31]"},
        {"world.set_invalid_resource_replacement('', 'fx.sfx')", "True"},
        {"world.enable_gpu_skin(True), world.is_gpu_skin_enable()", "(None, False)"}, // there is no device
        {"world.set_sprites_percent(2), world.get_sprites_percent()", "(None, 1.0)"},
        {"[world.set_sfx_level(n, None) or world.get_sfx_level() for n in -1, 2, 7]", "[0, 2, 4]"},
        {"world.set_skeleton_distances(10)", "None"},
        {"'<Render' in world.output_debug_status()", "True"},

        {"world.set_skeleton_distances(10, 5)", "ValueError: Invalid skeleton distances"},
        {"world.set_skeleton_distances(-1)", "ValueError: Invalid skeleton distances"},
        {"world.set_sfx_shake_work_dist(-1)", "ValueError: Invalid shake work distance"},
        {"world.set_sfx_shake_recv_pos(1)", "TypeError: a math3d.vector is required!"},
        {"world.set_high_priority_anim_names(['a'])", "TypeError: invalid name tuple"},
        {"world.set_high_priority_anim_names(('a', 1))", "TypeError: invalid name tuple"},
        {"world.set_scene_explode_lower_limit()", "TypeError: invalid parameter!"},
        {"world.set_ortho_camera_sort('a')", "TypeError: invalid parameter!"},
    });
    const world::WorldSettings &settings = world::g_worldSettings;
    EXPECT_FALSE(settings.autoAnim || settings.updateNormals || settings.sceneDetail);
    EXPECT_TRUE(settings.asyncSocketLoading);
    EXPECT_EQ(settings.perspectCameraSort, world::TransparentSort::ByDepth);
    EXPECT_EQ(settings.explodeLowerLimit, 5);
    EXPECT_TRUE(settings.IsHighPriorityAnim("skill_01"));
    EXPECT_FALSE(settings.IsHighPriorityAnim("skil"));
    EXPECT_EQ(world::SfxDataMgr::Instance().GetReplacement(), "fx.sfx");
    EXPECT_EQ(world::MeshDataMgr::Instance().GetReplacement(), "common/invalidres/model.gim");
    EXPECT_EQ(world::WorldController::Instance().GetSkeletonDistanceSq(1), 400);
}

TEST_F(ScriptSettings, RecordPlayedEffects) {
    Run("world.record_sfx_path(True)");
    for (const char *path : {"b.sfx", "a.sfx", "", "b.sfx"}) world::RecordSfxPath(path);
    Expect({{"world.get_sfx_path_played(), world.get_sfx_path_played()", "(('b.sfx', 'a.sfx'), ())"}});
    for (int i = 0; i < 101; ++i) world::RecordSfxPath(std::to_string(i).c_str());
    Expect({{"world.get_sfx_path_played()[-1], world.record_sfx_path(False)", "('99', None)"}});
    world::RecordSfxPath("a.sfx");
    Expect({{"world.get_sfx_path_played()", "()"}});
}
