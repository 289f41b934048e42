#include "engine/world/objects/LightMgr.h"
#include "engine/world/script/PyLight.h"
#include "tests/engine/world/script/ScriptFixture.h"

using namespace kivo;
using namespace kivo::tests;

using ScriptCameras = WorldScriptTest;
using ScriptLights = WorldScriptTest;

TEST_F(ScriptCameras, JoinTheirScene) {
    Run("idle, active, free = world.camera(False, scene), world.camera(scn=scene, active=True), world.camera(True, 5)\n"
        "dead = world.scene(); dead.destroy()");
    Expect({
        {"scene.active_camera is active, idle.get_scene() is scene, free.get_scene()", "(True, True, None)"},
        {"scene.active_camera = free", ""},
        {"scene.active_camera is free, free.get_scene() is scene, repr(free) == free.name", "(True, True, True)"},
        {"scene.create_camera() is scene.active_camera, scene.create_camera(1) is scene.active_camera",
         "(False, True)"},
        {"scene.active_camera = None", "TypeError: a render.camera is required!"},
        {"world.camera(True, dead)", "TypeError: invalid scene !"},
        {"idle.destroy(), idle.fov", "RuntimeError: Invalid camera which has been destroy!"},
        {"scene.active_camera = idle", "RuntimeError: Invalid camera which has been destroy!"},
        {"str(idle)", "RuntimeError: Invalid camera which has been destroyed!"},
    });
}

TEST_F(ScriptCameras, ProjectPoints) {
    Run("from math import pi\n"
        "c = scene.create_camera()\n"
        "c.set_perspect(90, 2, 1, 100)\n"
        "c.position = vector(0, 0, -10)");
    Expect({
        {"c.fov = 60", ""},
        {"round(c.fov), c.aspect, c.z_range", "(60.0, 2.0, (1.0, 100.0))"},
        {"c.z_range = 2, 50.5; c.aspect = 1; c.look_at = vector(1, 2, 3)", ""},
        {"c.z_range, c.aspect, xyz(c.look_at)", "((2.0, 50.5), 1.0, (1.0, 2.0, 3.0))"},
        {"[c.is_inside(vector(x, 0, z)) for x, z in (0, 0), (5, 0), (7, 0), (0, -9), (0, 41)]",
         "[True, True, False, False, False]"},
        {"xyz(c.world_to_camera(vector(1, 2, 3))), xyz(c.camera_to_world(vector(1, 2, 3)))",
         "((1.0, 2.0, 13.0), (1.0, 2.0, -7.0))"},
        {"c.rotate_y(pi, 10), xyz(c.position)", "(None, (0.0, 0.0, 10.0))"},
        {"c.rotate_x(pi / 2), xyz(c.position), xyz(c.rotation_matrix.forward)",
         "(None, (0.0, 0.0, 10.0), (0.0, -1.0, 0.0))"},
        {"kept = c.projection_matrix; c.set_ortho(4, 8, 1, 9)", ""},
        {"c.projection_matrix.get(0, 0), c.projection_matrix.get(1, 1)", "(0.5, 0.25)"},
        {"c.projection_matrix = kept", ""},
        {"round(c.fov)", "60.0"},

        {"c.aspect = float('inf')", "ValueError: aspect is invalid!"},
        {"c.set_perspect(60, float('nan'))", "ValueError: aspect is invalid!"},
        {"c.aspect = float('-inf')", ""},
        {"c.z_range = [1, 2]", "TypeError: a tuple is required!"},
        {"c.z_range = 1, 2, 3", "TypeError: tuple size must be 2!"},
        {"c.z_range = 1, 'a'", "TypeError: a float or int is required!"},
        {"c.transform_matrix", "TypeError: use camera.transformation instead please!"},
        {"c.transform_matrix = kept", "TypeError: use camera.transformation instead please!"},
        {"c.projection_matrix = 1", "TypeError: project_matrix is a math3d.matrix!"},
        {"c.look_at = 1", "TypeError: lookat is a math3d.vector!"},
        {"c.is_inside(1)", "TypeError: arg supposed to be math3d.vector"},
        {"world.camera().screen_to_world(1, 1)", "RuntimeError: Object doesn't has space node!"},
    });
}

TEST_F(ScriptLights, HaveATypeAndAScene) {
    Run("dead = world.scene(); dead.destroy()");
    Expect({
        {"[world.light(t, None).type for t in 1, 2, 3], world.light(1, 'no scene').get_scene()", "([1, 2, 3], None)"},
        {"scene.get_light(world.light(world.LIGHT_TYPE_SPOT, scene).name).type", "2"},
        {"scene.create_light(world.LIGHT_TYPE_DIRECTION), scene.create_light(9)", "(light, None)"},
        {"scene.create_light(257)", "OverflowError: unsigned byte integer is greater than maximum"},
        {"world.light(1.5, None)", "TypeError: invalid light type or light file!"},
        {"world.light(2 ** 32 + 1, None)", "TypeError: invalid light type or light file!"},
        {"world.light(1, dead)", "TypeError: invalid scene !"},
        {"scene.get_light_count('any', 'thing'), scene.get_light('none')", "(2, None)"},
    });
    EXPECT_EQ(world::LightFactory::Instance().GetLiveCount(), 2);
    Run("free, placed = world.light(3, None), scene.create_light(3)");
    for (const char *sun : {"free", "placed"}) // the bias is small, so shadows touch the feet
        EXPECT_EQ(static_cast<world::ILight &>(ObjectOf(sun)).GetShadowDepthBias(), 0.0002f);
}

TEST_F(ScriptLights, KeepTheirSettings) {
    Run(R"(
l = scene.create_light(world.LIGHT_TYPE_SPOT)
values = dict(intensity=2.5, range=30.0, cutoff_power=1.5, shadow_width=3.0, shadow_alpha=0.25, shadow_quality=2,
              light_channel=0xffffffff, shader_param=(1.0, 0.5, 0.25, 0.0), diffuse=(255, 128, 0))
for name, value in values.items(): setattr(l, name, value)

def switch(name):
    return [setattr(l, name, value) or getattr(l, name) for value in True, 1, True]
def paint(color):
    l.diffuse = color
    return l.diffuse
)");
    Expect({
        {"[name for name in values if getattr(l, name) != values[name]]", "[]"},
        {"set(map(tuple, map(switch, ('enable', 'enable_shadow', 'enable_lit', 'shadow_blend_all', 'is_global'))))",
         "set([(True, True, True)])"},
        {"[n for n in range(256) if not paint((n, 0, n)) == paint(0xff000000 | n << 16 | n) == (n, 0, n)]", "[]"},
        {"l.direction = vector(0, 0.001, 0); l.shadow_bias = vector(1, 2, 3); l.attenuation = 1, 2, 3, 'more'", ""},
        {"xyz(l.direction), xyz(l.shadow_bias), l.cutoff_power", "((0.0, 1.0, 0.0), (1.0, 2.0, 3.0), 1.5)"},
        {"l.set_shadow_caster_info(4, 5), l.set_priority(6), l.index", "(True, None, 0)"},

        {"l.direction = vector(0, 0, 0)", "TypeError: direction must be a non-zero vector!"},
        {"l.direction = 1", "TypeError: a math3d.vector is required!"},
        {"l.shadow_bias = 1", "TypeError: math3d.vector is needed!"},
        {"l.diffuse = 'red'", "TypeError: a dword or tuple is required!"},
        {"l.diffuse = 1, 2", "ValueError: tuple size must be 3!"},
        {"l.attenuation = 1, 2", "TypeError: a tuple is required!"},
        {"l.shader_param = 1, 2, 3, 'a'",
         "TypeError: Invalid value for light.shader_param, 4 float tuple (a, r, g, b)"},
    });
    EXPECT_TRUE(log.Has("We don't support light index anymore!"));

    const auto &light = static_cast<world::ILight &>(ObjectOf("l"));
    world::LightInfo info;
    light.GetLightInfo(info);
    EXPECT_THAT(info.attenuation, testing::ElementsAre(1, 2, 3));
    EXPECT_THAT(light.GetCustomAttr2(), testing::ElementsAre(0.5, 0.25, 0, 1));
    EXPECT_EQ(light.GetPriority(), 6);
    Expect({{"l.destroy(), l.range", "RuntimeError: Invalid light which has been destroyed!"}});
}
