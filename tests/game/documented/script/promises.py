"""What pages say of their examples. Each gets the names that they have left."""
import BaseHTTPServer
import glob
import math
import os
import random
import shutil
import threading
import urllib2
import zipimport
from struct import pack

import C_file
import package
from math3d import euler_to_rotation, matrix, rotation_to_matrix, vector, vector2

import playing
from desktop import post, words


def axes(camera, **names):
    camera.set_placement(vector(0, 0, -10), vector(0, 0, 1), vector(0, 1, 0))
    yield
    middle, right, above = [camera.world_to_screen(vector(*place)) for place in ((0, 0, 0), (1, 0, 0), (0, 1, 0))]
    assert right[0] > middle[0] and above[1] < middle[1]
    a = vector(1, 2, 4)
    assert (a * a - a / a * 2 + -a).y == 0 and abs(a) == a.length
    moved_and_turned = matrix.make_translation(1, 0, 0) * matrix.make_rotation_y(3.14159265 / 2)
    assert abs(moved_and_turned.translation.x) < 0.01


def turns(view, hero, crate, stage, world, **names):
    def is_same(a, b):
        return (a - b).length < 1e-4

    hero.rotation_matrix, hero.scale = matrix.make_rotation_y(0.5), vector(2, 2, 2)
    back, turn = hero.rotation_matrix, matrix()
    back.transpose()
    assert is_same(vector(0, 0, 1) * matrix.make_rotation_y(0.5) * back, vector(0, 0, 1))
    turn.rotation = hero.world_transformation
    assert is_same(turn.forward, matrix.make_rotation_y(0.5).forward)
    back = hero.world_transformation
    back.inverse()
    assert is_same(vector(1, 2, 3) * hero.world_transformation * back, vector(1, 2, 3))
    assert vector(0.00009, 0, 0).is_zero and not vector(0.00011, 0, 0).is_zero
    level = matrix.make_rotation_x(0.4) * matrix.make_rotation_y(1.1)
    assert abs(level.right.y) < 1e-6
    y, z, x = matrix.make_rotation_y(0.5), matrix.make_rotation_z(0.7), matrix.make_rotation_x(0.3)
    assert is_same((y * z * x).forward, rotation_to_matrix(euler_to_rotation(vector(0.3, 0.5, 0.7))).forward)
    view.set_placement(vector(0, 9, 0), vector(0, -1, 0), vector(0, 0, 1))
    assert is_same(view.rotation_matrix.up, vector(0, 0, 1))
    sword = world.model("camp/crate.gim", None)
    sword.set_parent(crate)
    sword.position, sword.rotation_matrix, crate.scale = vector(1, 0, 0), y, vector(-1, 1, 1)
    assert is_same(sword.world_position - crate.world_position, vector(-1, 0, 0))
    assert is_same(sword.world_rotation_matrix.forward, y.forward)
    sword.destroy()
    crate.scale = hero.scale = vector(1, 1, 1)
    yield


def touch(game3d, fingers, **names):
    assert fingers() == {}
    for gesture in "start", "end", "direction":
        game3d.get_gesture_property(game3d.GT_Sweep, gesture)
    game3d.activate_gesture(game3d.GT_Taps, lambda: None)
    game3d.set_gesture_property(game3d.GT_Taps, "max_taps", 1)
    yield


def pause(game3d, world, stage, **names):
    fire = world.sfx("camp/fire.sfx", scene=stage)
    for _ in range(5):
        yield
    game3d.set_global_speed_rate(0)
    yield
    time = fire.cur_time
    assert time > 0
    for _ in range(5):
        yield
    assert fire.cur_time == time
    game3d.set_global_speed_rate(1)
    for _ in range(3):
        yield
    assert fire.cur_time > time


def second_scene(photo, world2d, render, take_photo, stage, **names):
    render.render = take_photo
    canvas = world2d.canvas()
    canvas.add_object(world2d.image2d(photo, "photo"))
    yield
    seen = yield playing.look()
    assert seen.count(0x405060) and len(set(seen.pixels)) > 30  # of the wood
    wide, high = [sum(seen.at(*place) != 0x405060 for place in line) for line in (
        [(place, 0) for place in range(60)], [(0, place) for place in range(60)])]
    assert abs(wide - high) < 2, (wide, high, "the crate is a cube")


def gun(game3d, scene, camera, gun, render, world, draw_hands, **names):
    """It shows before a wall that is nearer than the depths of its own scene say."""
    render.post_world_render = draw_hands
    wall = world.model("camp/crate.gim", scene)
    wall.position, wall.scale = vector(300, 0, 0), vector(9, 9, 1)
    camera.set_placement(vector(300, 2, -2), vector(0, 0, 1), vector(0, 1, 0))
    yield
    game3d.set_global_speed_rate(0)  # the rest stands still
    held = yield playing.look()
    del render.post_world_render
    bare = yield playing.look()
    game3d.set_global_speed_rate(1)
    changed = [index for index, pixel in enumerate(held.pixels) if pixel != bare.pixels[index]]
    assert len(changed) > 100 and min(changed) > 32 * 96, (len(changed), min(changed), "it is held below the middle")
    assert max(held.pixels[index] for index in changed) > 0x400000, "it has light"


def mirror(scene, camera, world, glass, reflect, render, **names):
    """Who stands behind the eye, lower and further right, is seen lower and further right."""
    render.render, scene.ambient_color = reflect, 0xffffffff
    glass.position = vector(200, 50, 0)
    camera.set_placement(vector(200, 50, -2), vector(0, 0, 1), vector(0, 1, 0))
    man = world.model("hero/hero.gim", scene)
    man.position = vector(201, 48.1, -4)
    pictures = []
    for man.visible in False, True:
        pictures.append((yield playing.look()))
    changed = [index for index, pixel in enumerate(pictures[0].pixels) if pixel != pictures[1].pixels[index]]
    assert len(changed) > 50, len(changed)
    assert min(changed) > 30 * 96 and min(index % 96 for index in changed) > 48, "neither on its head nor swapped"


def aiming(render, hero, arm, aim, **names):
    hero.play_animation("stand")
    heights = []

    def draw():
        for turn in lambda: None, aim, aim:  # a frame may be drawn more than once
            turn()
            heights.append(hero.get_bone_matrix(arm, 1).forward.y)
    render.render = draw
    yield playing.look()
    assert abs(math.asin(heights[-1]) - math.asin(heights[-3]) - 0.5) < 0.01, heights


def looking(hero, camera, look, **names):
    """To both sides, and from one to the other without a jerk."""
    hero.play_animation("stand")
    sides = []
    for angle in range(0, 720, 5):
        camera.world_position = vector(0, 1.4, 3) * matrix.make_rotation_y(math.radians(angle)) * hero.world_transformation
        look()
        yield
        sides.append(hero.get_bone_matrix("head").forward.x)
    assert min(sides) < -0.5 and max(sides) > 0.5, sides
    assert max(abs(a - b) for a, b in zip(sides, sides[1:])) < 0.2, sides
    hero.stop_ik()


def waving(hero, animator, layers, **names):
    """His legs walk on."""
    animator.SetAnimationTree(layers)  # aiming has played a clip
    for _ in range(30):  # at most 120 a second, until his arm is there
        yield
    poses = {"left thigh": set(), "left arm": set(), "right arm": set()}  # how far each leans ahead
    for _ in range(60):
        yield
        for bone, turns in poses.items():
            axes = rotation_to_matrix(hero.get_bone_prs(hero.get_bone_by_name(bone))[1])
            turns.add(axes.forward.y)
    swings = dict((bone, max(turns) - min(turns)) for bone, turns in poses.items())
    assert swings["left thigh"] > 0.3 and swings["left arm"] > 0.3 and swings["right arm"] < 0.05, swings


def car(scene, collision, car, put_back, **names):
    ground = collision.col_object(collision.BOX, vector(1000, 25, 1000))
    ground.position = vector(0, -40, 0)
    scene.scene_col.add_object(ground)
    put_back(vector(0, -14.7, 0))
    yield playing.until(lambda: car.position.z < -2)
    assert car.position.x > 0.1, "its left, as it drives away"
    place = car.position
    assert not scene.scene_col.hit_by_ray(place + vector(0, 5, 0), place - vector(0, 1, 0))[0]
    yield playing.until(lambda: car.position.z < place.z - 2)
    put_back(place - vector(0, 1, 0))
    yield
    assert (car.position - place).length < 0.3, (car.position, place)


def bouncing(scene, collision, ball, bounce, **names):
    for height in 3, 0.5:  # it comes back lower each time, and then rests
        ball.position, ball.linear_velocity = vector(2, height, 0), vector(0, 0, 0)
        yield playing.until(lambda: bounce() or ball.linear_velocity.y > 0)
        yield playing.until(lambda: bounce() or ball.linear_velocity.y < 0)
        assert 0.3 * height < ball.position.y < 0.6 * height, (height, ball.position)
    yield playing.until(lambda: bounce() or ball.linear_velocity.length == 0)
    wall = collision.col_object(collision.BOX, vector(3, 1, 0.1))
    wall.position = ball.position + vector(0, 0, 2)
    scene.scene_col.add_object(wall)
    ball.linear_velocity, ball.angular_velocity = vector(2, 0, 4), vector(0, 1, 0).cross(vector(2, 0, 4)) * (1 / 0.12)
    yield playing.until(lambda: bounce() or ball.linear_velocity.z < 0)
    assert (ball.linear_velocity - vector(2, 0, -2.8)).length < 0.5, ball.linear_velocity
    scene.scene_col.remove_object(wall)


def walking(hero, nav, corners, **names):
    end = nav.get_path("people", hero.position, vector(0, 0, 2))[-1]
    yield playing.until(lambda: not corners and not hero.is_auto_moving)  # he rests at each corner until he is told
    missed = hero.position - end
    assert abs(missed.x) + abs(missed.z) < 0.1 and abs(missed.y) < 0.2, (hero.position, end)  # the mesh lies above the ground


def steering(steer, world, scene, nav, hero, **names):
    """Who begins 20 cm beside the mesh goes along a thin wall that stands askew, and round its end, in slow frames too."""
    ground, wall = [world.model("camp/crate.gim", scene) for _ in range(2)]
    ground.position, ground.scale = vector(600, -1, 0), vector(20, 1, 20)
    wall.position, wall.scale = vector(600, 1, 0), vector(3, 1, 0.05)
    wall.rotate_y(0.5)
    for model in ground, wall:
        model.set_detour_attr(world.DETOUR_MODEL_GEOM, 0)
    nav.remove_mesh("people")
    nav.add_mesh("people")
    nav.load_config("people", "ways.xml")
    nav.rebuild("people")
    for frames in 150, 15:
        hero.position = nav.find_nearest_poly("people", vector(600, 0, -0.6), vector(1, 1, 1)) + vector(0, 0, 0.2)
        for _ in range(frames):
            steer(vector(0, 0, 15.0 / frames))
        assert hero.position.z > 5 and abs(hero.position.x - 600) > 2.6, (frames, hero.position)
    yield


def narrow_doors(world, scene, nav, **names):
    """The sample's people pass a door of 1.2 m, and end before one of 0.9."""
    ground = world.model("camp/crate.gim", scene)
    ground.position, ground.scale = vector(500, -1, 0), vector(20, 1, 20)
    walls = [world.model("camp/crate.gim", scene) for _ in range(2)]
    for model in [ground] + walls:
        model.set_detour_attr(world.DETOUR_MODEL_GEOM, 0)
    nav.add_mesh("doors")
    nav.load_config("doors", "ways.xml")
    for width, passes in (1.2, True), (0.9, False):
        for side, wall in zip((-1, 1), walls):
            wall.position, wall.scale = vector(500 + side * (20 + width / 2), 1, 0), vector(20, 1, 0.2)
        nav.rebuild("doors")
        end = nav.get_path("doors", vector(500, 0, -5), vector(500, 0, 5))[-1]
        assert (end.z > 4) == passes, (width, end)
    yield


def ways(nav, crate, **names):
    way = nav.get_path("people", crate.position - vector(0.3, 0, 0), crate.position + vector(0.3, 0, 0))
    assert way  # there is none off the mesh


def banner(scene, camera, banner, **names):
    scene.ambient_color = 0xffffffff
    banner.position = vector(90, 0, 0)
    camera.set_placement(vector(90, 1, -4), vector(0, 0, 1), vector(0, 1, 0))
    boxes = []
    for time in 0, 500:
        assert banner.play_animation("sway", 0, 16, time, 2, 0.0001)
        yield
        seen = yield playing.look()
        reds = [pixel >> 16 > 2 * (pixel & 0xff) for pixel in seen.pixels]
        blues = [(pixel & 0xff) > 2 * (pixel >> 16) for pixel in seen.pixels]
        assert sum(reds) > 20 and sum(blues) > 20, (sum(reds), sum(blues))
        boxes.append(seen.box(seen.at(0, 0)))
    assert boxes[0][0] > boxes[1][0], boxes  # its tip leans to the left


def banner_creaks_and_glides(game3d, world, scene, banner, **names):
    creaks = []
    banner.register_anim_key_event("sway", "creak", lambda *arguments: creaks.append(arguments))
    banner.play_animation("sway")
    copy_banner("glide", lambda text: text.replace("banner.gis", "glide.gis"))
    glider = world.model("glide.gim", scene)
    assert glider.play_animation("glide")
    game3d.set_scene_delta_time(1000 / 30.0)
    yield playing.until(lambda: glider.position.z > 1.5 and creaks)
    game3d.set_scene_delta_time(0)
    assert creaks[0] == (banner, "sway", "creak"), creaks


def resting(world, scene, **names):
    """Its animations bring a skeleton in which the tip is elsewhere, and move only the root."""
    with open("res/rest.gis", "wb") as made:
        made.write(b"RGIS" + pack("<IHI", 0x60001, 1, 2) + pack("32s32s", "Root", "Tip"))
        for height in 0, 3:
            made.write(pack("<10f", 0, height, 0, 0, 0, 0, 1, 1, 1, 1))
        made.write(pack("<2H32s32sH32s", 0, 0, "sway", "", 1, "Root") + pack("<i2BHI2B", -1, 1, 0, 2, 0, 0, 0))
        made.write(pack("<H2f4B", 2, 0, 1000, 0, 0, 0, 0) + pack("<10f", 0, 0, 0, 0, 0, 0, 1, 1, 1, 1) + b"\0")
    copy_banner("rest", lambda text: text.replace("banner.gis", "rest.gis"))
    model = world.model("rest.gim", scene)
    heights = []
    for act in lambda: None, lambda: model.play_animation("sway", 0), model.reset_bones:
        act()
        yield
        heights.append(model.get_bone_prs("Tip")[0].y)
    assert heights == [3, 3, 1], heights


def same_as_before(hero, knight, stage, view, world, **names):
    """The knight is the hero, who has been exported as glTF and converted."""
    stage.ambient_color = 0xffffffff
    view.set_placement(vector(90, 0.9, -2.5), vector(0, 0, 1), vector(0, 1, 0))
    pictures = []
    for model in hero, knight:
        model.remove_from_parent()
        stage.add_object(model)
        model.position, model.rotation_matrix = vector(90, 0, 0), matrix.make_rotation_y(2)
        assert model.play_animation("run", 0, world.TRANSIT_TYPE_CROSS, 200, world.LOOP_FLAG_LOOP, 0.0001)
        yield
        seen = yield playing.look()
        pictures.append(seen)
        model.visible = False
    before, after = pictures
    assert len(set(before.pixels)) > 20 and len(differing(before, after)) < 10, len(differing(before, after))
    sword = world.model("camp/crate.gim", None)
    knight.bind_bone("right hand", sword)
    assert abs(sword.world_scale.x - 1) < 0.001, sword.world_scale
    with open("res/knight.gim") as description:
        assert 'BoundingBone="0"' in description.read()  # the hip, because the armature above it does not move


def swinging_door(truck, every_frame, **names):
    """The converted glass is transparent and has highlights, too."""
    for _ in range(70):
        yield
    ahead = truck.get_bone_matrix("door").forward
    assert (ahead - vector(math.sin(1.2), 0, math.cos(1.2))).length < 0.01, ahead
    assert len(set(map(truck.get_bone_name, range(truck.get_bone_count())))) == truck.get_bone_count()
    glass = truck.get_sub_material(0)
    assert glass.transparent_mode == 2, glass.transparent_mode
    assert abs(glass.get_var("SpecularPower") - 30) < 0.01, glass.get_var("SpecularPower")


def separate_animations(stage, world, **names):
    gate = world.model("gate.gim", stage)
    gate.play_anim_group([("lift_left", 0, 1, -1, -1), ("lift_right", 0, 1, -1, -1)])
    yield
    yield
    heights = [gate.get_bone_prs(bone)[0].y for bone in ("left", "right")]
    assert heights == [1, 1], heights
    for animation in "lift_arm", "lift_head":
        gate.play_animation(animation, 0)
        yield
        yield
    heights = [gate.get_bone_prs(bone)[0].y for bone in ("arm", "head")]
    assert heights == [0, 1], heights


def solid(scene, collision, banner, **names):
    collision.col_object(collision.MESH, banner)


def copy_banner(name, change):
    for suffix in "gim", "mesh", "mtg":
        with open("res/banner." + suffix, "rb") as banner, open("res/%s.%s" % (name, suffix), "wb") as out:
            out.write(change(banner.read()))


def paint_banner(name, width, height, paint, states=""):
    """Another banner, with a picture by (blue, green, red, alpha) of each place."""
    copy_banner(name, lambda text: text.replace("banner.tga", name + ".tga").replace("<ParamTable>", states + "<ParamTable>"))
    with open("res/%s.tga" % name, "wb") as out:
        out.write(pack("<3B5x4H2B", 0, 0, 2, 0, 0, width, height, 32, 40))
        out.write(b"".join(pack("4B", *paint(x, y)) for y in range(height) for x in range(width)))


def calm_in_the_distance(stage, view, crate, world, **names):
    paint_banner("striped", 128, 128, lambda x, y: (255 * (x % 2), 0, 255 * (1 - x % 2), 255))  # finer than the pixels
    stage.ambient_color = 0xffffffff
    world.model("striped.gim", stage).position = vector(110, 0, 0)
    view.set_placement(vector(110, 1, -4), vector(0, 0, 1), vector(0, 1, 0))
    yield
    seen = yield playing.look()
    assert seen.count(0x800080) > 500, set(seen.pixels)


def dense_in_the_distance(stage, view, world, **names):
    leaves = random.Random(1).sample(range(25 * 31), 155)  # a fifth of the picture, the rest is black
    paint_banner("bush", 125, 93, lambda x, y: (0, 255, 0, 255) if x // 5 * 31 + y // 3 in leaves else (0, 0, 0, 0),
                 '<RenderStates AlphaRef="128"/>')
    stage.ambient_color = 0xffffffff
    world.model("bush.gim", stage).position = vector(130, 0, 0)
    view.set_placement(vector(130, 1, -4), vector(0, 0, 1), vector(0, 1, 0))
    yield
    seen = yield playing.look()
    drawn = [pixel for pixel in seen.pixels if pixel != seen.at(0, 0)]
    assert 60 < len(drawn) < 240, len(drawn)
    assert min(pixel >> 8 & 255 for pixel in drawn) > 160, map(hex, set(drawn))


def example(pattern, part=""):
    """The one that matches and has the part."""
    text, = [text for text in (open(path).read() for path in glob.glob("examples/" + pattern)) if part in text]
    return text


def leaves(render, world, scene, **names):
    material = render.material("tree/leaves.mtl")
    assert material.get_technique_name() == r"common\shader\model.fx::TShader"
    assert material.get_texture("Tex0") == r"land\reeds.png"
    assert (material.transparent_mode, material.alpha_ref) == (3, 128)
    for suffix in "gim", "mesh":
        shutil.copy("res/camp/crate." + suffix, "res/hedge." + suffix)
    with open("res/hedge.mtg", "w") as made:
        made.write(r'<Kivo><MaterialGroup Version="0,0,1,3" MaterialCount="1">'
                   r'<Material_0 Type="128" FileName="tree\leaves.mtl"/></MaterialGroup></Kivo>')
    hedge = world.model("hedge.gim", scene)
    assert hedge.get_sub_material(0).get_texture("Tex0") == r"land\reeds.png"


def profile(game3d, end_profile, **names):
    end_profile()
    while not any("function calls" in line for line in game3d.get_latest_logs()):
        yield


def archives(game3d, **names):
    for found in True, False, True:
        assert C_file.find_res_file("ui/main.xml", "") == found
        (game3d.unload_package if found else game3d.load_package)("data.kpk")
    game3d.load_package("data.kpk")
    assert C_file.get_res_file("ui/main.xml", "") == "<from_kpk/>"
    assert C_file.get_res_file("maps/town/a.txt", "") == "from zip"
    assert not C_file.find_res_file("maps/town/empty.txt", "")
    assert C_file.get_res_file("maps/town/twice.txt", "") == "first"
    assert package.kpkpackage("data").get_file("ui/main.xml") == "<from_kpk/>"
    assert zipimport.zipimporter("res/maps/town.zip").get_data("a.txt") == "from zip"


def leave_only(ui, *nodes):
    for node in ui.getChildren():
        node.setVisible(node in nodes)


def shader(crate, stage, **names):
    for name in "plain", "posed":
        assert crate.all_materials.set_technique(1, "shader/%s.fx::TShader" % name)
        yield
        yield
        seen = yield playing.look()
        assert (seen.at(0, 0), seen.at(48, 32)) == (0x203040, 0x0000ff), (name, hex(seen.at(0, 0)), hex(seen.at(48, 32)))


def pipeline(render, stage, **names):
    """The engine's own comes back behind it."""
    render.set_post_process_active("bloom", False, 0)
    yield
    yield
    sharp = yield playing.look()
    os.mkdir("res/common/pipeline")
    path = "res/common/pipeline/pipeline.xml"
    with open(path, "w") as made:
        made.write(example("post-processing_*.xml"))
    render.reload_post_process()
    for channel in 0, 1:
        render.set_post_process_active("coarse", True, channel)
    for _ in range(3):
        yield
    coarse = yield playing.look()
    assert coarse.at(0, 0) == sharp.at(0, 0) and coarse.at(48, 32) != coarse.at(0, 0), hex(coarse.at(0, 0))
    assert len(set(coarse.pixels)) > len(set(sharp.pixels)), "its edges are blurred"
    os.remove(path)
    render.reload_post_process()


def whole_scene(world, **names):
    scene = world.scene("maps/shop.scn")
    world.set_active_scene(scene)
    camera = scene.create_camera(True)
    camera.transformation = scene.get_preset_camera("gate")
    shop = scene.get_model("shop")
    assert (shop.get_attr("price"), shop.lod_config, scene.get_objs_in_group("houses")) == ("3", (60, 90), [shop])
    assert scene.get_sfx("fire") and scene.get_light("sun") and scene.get_light("lamp").range == 9
    assert scene.attach_to_track(camera, "round")
    camera.detach_from_track()
    camera.set_placement(vector(0, 6, 5), vector(0, -1, 0), vector(0, 0, 1))
    yield
    yield
    seen = yield playing.look()
    puddle = seen.at(48, 32)
    assert puddle & 0xff > puddle >> 16, hex(puddle)  # unlike wood
    start, way = vector(0, 1, -5), vector(0, 0, 20)
    assert scene.pick_ray(start, way)[0] == shop
    scene.set_trigger_position(vector(0, 1, 0))
    yield playing.until(lambda: not scene.pick_ray(start, way)[0])


def ranges(world, **names):
    scene = world.scene()
    scene.terrain_range, scene.view_range = 70, 30
    assert scene.terrain_range == 30
    yield


def torch(world, **names):
    scene = world.scene("maps/shop.scn")
    world.set_active_scene(scene)
    scene.ambient_color = 0xff000000
    scene.get_light("sun").enable = scene.get_light("lamp").enable = False
    scene.get_sfx("fire").destroy()
    torch = world.light("torch.xml", scene)
    torch.position, torch.direction = vector(0, 6, 12), vector(0, -1, 0)
    scene.create_camera(True).set_placement(vector(0, 9, 12), vector(0, -1, 0), vector(0, 0, 1))
    yield
    yield
    seen = yield playing.look()
    reds = [seen.at(x, 32) >> 16 for x in (48, 72, 90)]  # within the inner cone, and beyond the outer one
    assert reds[0] > 20 and reds[1:] == [0, 0], reds


def cutscene(scene, world, ends_after, track, cars, camera, **names):
    assert ends_after == 3000
    camera.detach_from_track()
    camera.set_placement(vector(0, 0, 0), vector(0, 0, 1), vector(0, 1, 0))
    assert scene.attach_to_track(camera, "gate.trk")
    yield playing.until(lambda: camera.world_position.z > -8.9)
    place = camera.world_position
    assert abs(place.x / 3 + 2 - place.y) < 0.01 and place.z < -2.9, place
    way = world.track("gate.trk")
    assert (way.get_position(500) - vector(0, 2, -7)).length < 0.01
    for name in "gentle.trk", "closer.trk":
        gentle = world.track(name)
        places = [gentle.get_position(time) for time in range(0, int(gentle.duration), 20)]
        steps = [0] + [(there - here).length for here, there in zip(places, places[1:])] + [0]
        assert max(steps) > 0.02 and max(abs(b - a) for a, b in zip(steps, steps[1:])) < 0.01, (name, steps)
    with open("res/short.trk", "wb") as made:
        made.write(track([0, 30], [(0, 0, 0), (4, 0, 0)]))
    eagle = world.model("camp/crate.gim", scene)
    scene.create_track("short.trk")
    scene.attach_to_track(eagle, "short.trk")
    yield playing.until(lambda: eagle.world_position.x == 4)
    for _ in range(9):
        yield
        assert eagle.world_position.x == 4
    eagle.destroy()
    assert len(set((car.position.x, car.position.z) for car, start in cars)) == len(cars)


def fades(game3d, scene, camera, hero, fade, sword, **names):
    scene.ambient_color = 0xffffffff
    scene.background_color = 0xff0000ff
    hero.position = vector(50, 100, 0)  # high above the other examples, so that nothing is behind the hero
    camera.set_placement(vector(52.5, 101, 0), vector(-1, 0, 0), vector(0, 1, 0))
    yield
    game3d.set_global_speed_rate(0)  # he stands still
    for is_fading in True, False:
        yield
        armed = yield playing.look()
        sword.visible = False
        unarmed = yield playing.look()
        sword.visible = True
        coat = armed.at(*map(int, camera.world_to_screen(hero.world_position + vector(0, 0.9, 0))))
        change = max(abs((a >> shift & 255) - (b >> shift & 255)) for a, b in differing(armed, unarmed) for shift in (16, 8, 0))
        assert ((coat & 255) - (coat >> 16) > 60) == (change < 80) == is_fading, (is_fading, hex(coat), change)
        if is_fading:
            fade.destroy()
    game3d.set_global_speed_rate(1)


def differing(picture, other):
    return [(a, b) for a, b in zip(picture.pixels, other.pixels) if a != b]


def lit_windows(stage, view, world, house, **names):
    """Also of what is made of the same file later, or gives up a colour of its own."""
    stage.ambient_color = 0xff000000
    for is_shaded in False, True:
        late = world.model("camp/tent.gim", stage)
        late.receive_shadow, late.position = is_shaded, vector(70 + 9 * is_shaded, 0, 0)
        view.set_placement(late.position + vector(0, 0.5, -4), vector(0, 0, 1), vector(0, 1, 0))
        yield
        yield
        seen = yield playing.look()
        assert seen.at(48, 32) >> 16 > 100, hex(seen.at(48, 32))
    late.all_materials.set_var("DiffuseMtl", (1.0, 0, 0, 1))
    house.get_sub_material(0).set_var("EmissiveMtl", (0.0, 0, 0, 1))
    late.all_materials.reset()
    yield
    yield
    seen = yield playing.look()
    assert seen.at(48, 32) >> 16 < 50, hex(seen.at(48, 32))


def moving_things(world2d, **names):
    with open("res/moving.xml", "w") as made:
        made.write(example("world2d_*.xml", "<Emiter"))
    assert world2d.track().load_from_file("moving.xml") and world2d.sfxcolor().load_from_file("moving.xml")
    spark = world2d.particle()
    assert spark.load_from_file("moving.xml") and spark.particle_per_sec == 50
    world2d.sprite2d("coin", "moving.xml").play()


def crashes(send_crashes, **names):
    """Each dump arrives whole, and is gone then; none is lost while nobody answers."""
    arrived = []

    class Service(BaseHTTPServer.BaseHTTPRequestHandler):
        def do_POST(self):
            arrived.append(self.rfile.read(int(self.headers["Content-Length"])))
            self.send_response(200)
            self.end_headers()

    service = BaseHTTPServer.HTTPServer(("127.0.0.1", 0), Service)
    address = "http://127.0.0.1:%d/" % service.server_port
    with open("kept.dmp", "wb") as dump:
        dump.write("a dump\0\xff")
    try:
        send_crashes("http://127.0.0.1:9/")
        assert False, "It has not noticed that nobody answers"
    except urllib2.URLError:
        assert os.path.exists("kept.dmp")
    thread = threading.Thread(target=service.handle_request)
    thread.start()
    send_crashes(address)
    thread.join()
    assert arrived == ["a dump\0\xff"], arrived
    yield


def press(message, x, y):
    """A mouse message, at a place in the UI's points."""
    post((message, int(message in (512, 513, 516)), words(x, 64 - y)))
    yield
    yield


def clicks(cc, ui, choice, row, **names):
    leave_only(ui, choice)
    choice.setPosition(0, 0)
    titles = []
    yield playing.look()
    place = row.convertToWorldSpace(cc.Vec2(4, 4))
    place = int(place.x), int(place.y)
    for down in 513, 516:
        yield press(down, *place)
        yield press(down + 1, *place)
        titles.append(row.getTitleText())
    assert titles == ["left", "right"], titles
    for above, lights in (0, True), (24, False):
        yield press(512, place[0], place[1] + above)
        assert row.isHighlighted() == lights, above


def grey(cc, ui, choice, programs, row, **names):
    leave_only(ui, choice)
    choice.setPosition(0, 0)
    coloured = yield playing.look()
    place = row.convertToWorldSpace(cc.Vec2(4, 4))
    x, y = int(place.x), 64 - int(place.y)
    row.setGLProgram(programs.getGLProgram("ShaderPositionTextureColorGray_noMVP"))
    seen = yield playing.look()
    red, green, blue = [seen.at(x, y) >> shift & 255 for shift in 16, 8, 0]
    assert red == green == blue and seen.at(x, y) != coloured.at(x, y), (red, green, blue)


def cards(cc, ui, hand, table, card, **names):
    leave_only(ui, hand, table)
    card.setContentSize(cc.Size(30, 16))
    for left, cards in (0, hand), (66, table):
        cards.setPosition(left, 0)
        cards.setContentSize(cc.Size(30, 64))
    yield playing.look()
    for start, goal, places in ((15, 56), (81, 30), (-1, 0)), ((81, 56), (15, 30), (0, -1)):
        yield press(513, *start)
        yield press(512, 48, 30)
        yield press(512, *goal)
        yield press(514, *goal)
        assert (hand.getIndex(card), table.getIndex(card)) == places
        yield playing.look()  # the lists are laid out


def languages(translate, prepare_text, **names):
    """Names can come from the engine or from a file. Hebrew texts begin at the top, and their numbers are not reversed."""
    assert translate("hello", "J\xc3\xb6rg") == translate("hello", u"J\xf6rg")
    lines = prepare_text(u"\u05d0\u05d1 12 \u05d2", "DejaVu Sans", 16, 50)
    assert lines == u"12 \u05d1\u05d0\n\u05d2", lines


def typewriter(ui, tale, letters, **names):
    leave_only(ui, tale)
    tale.setPosition(48, 32)
    while not letters[-1].isVisible():
        yield
    seen = yield playing.look()
    colors = [[pixel >> shift & 255 for shift in 16, 8, 0] for pixel in seen.pixels]
    assert any(red > 220 and blue < 60 for red, green, blue in colors) and any(min(color) > 200 for color in colors)


def whole_words(cc, song, **names):
    song.formatText()
    assert song.getLineWidths()[0] == cc.Label.createWithTTF("Once ", "DejaVu Sans", 16).getContentSize().width


def last_keys(canvas, world2d, render, **names):
    """The key that comes twice is reached."""
    picture = world2d.image2d(render.texture("menu/panel.png"), "fading")
    canvas.add_object(picture)
    for kind, element, value, first, last in ((world2d.track, "Track", "Position", "0,0,0", "30,0,0"),
                                              (world2d.sfxcolor, "Color", "Color", "255,0,0,0", "0,0,0,0")):
        animation, ended = kind(), playing.Wait()
        frames = ['<Frame Time="%d" %s="%s"/>' % (time, value, key) for time, key in ((0, first), (50, last), (150, last))]
        assert animation.load_from_str("<%s>%s</%s>" % (element, "".join(frames), element))
        animation.attach_obj(picture)
        animation.register_event(ended, None, False)
        yield ended
    assert abs(picture.position.x - 30) < 0.01 and (picture.color & 0xffffffff) >> 24 == 0
    canvas.remove_object(picture)


def ropes(rope, canvas, stage, **names):
    canvas.visible = True
    seen = yield playing.look()
    assert [0xffffff in [seen.at(x, y) for y in 29, 30] for x in (1, 5, 50, 91, 95)] == [0, 1, 1, 1, 0]
    canvas.remove_object(rope)


def hills(canvas, world2d, render, stage, **names):
    with open("res/hills.tga", "wb") as out:
        out.write(pack("<3B5x4H2B", 0, 0, 2, 0, 0, 8, 8, 32, 40) + "\0\xff\0\0" * 32 + "\0\xff\0\xff" * 32)
    canvas.visible = True
    before = yield playing.look()
    hills = world2d.image2d(render.texture("hills.tga"), "hills")
    canvas.add_object(hills)
    hills.width, hills.height, hills.position = 96, 64, vector2(48, 32)
    for x in 0, 0.25:
        hills.set_tex_uv(x, 0, x + 2, 1)
        seen = yield playing.look()
        assert seen.at(95, 0) == before.at(95, 0) and seen.at(95, 63) == 0x00ff00, (x, hex(seen.at(95, 0)))
    canvas.remove_object(hills)


def planks(room, brick, plank, drop, dropping, **names):
    def land(y, speed):
        brick.position, brick.linear_velocity = vector2(0, y), vector2(0, speed)
        for _ in range(120):
            room.update(1.0 / 60)
        return brick.position.y

    brick.restitution = plank.restitution = 0
    places = land(2, 0), land(-1, 8)
    assert all(abs(place - 0.6) < 0.05 for place in places), places
    drop(brick)
    for _ in range(60):
        room.update(1.0 / 60)
    assert brick.position.y < -1


def winch(room, brick, crane, hang_brick, **names):
    """The rope follows its length, and hangs loose above a brick that rests on the floor."""
    import play
    for play.rope_length, distance in (3, 3), (2, 2), (20, 4.3):
        brick.position = crane.position - vector2(0, distance - 0.5)
        for _ in range(240):
            hang_brick()
            room.update(1.0 / 60)
        assert abs((brick.position - crane.position).length - distance) < 0.05, (play.rope_length, brick.position)


def film(media, ui, show, **names):
    player = media.video_player_textured()
    player.video_size_changed_callback = show
    assert player.open("res/cinema/sunset.mp4")
    player.start()
    others = ui.getChildren()
    yield playing.until(lambda: ui.getChildrenCount() > len(others))
    sprite = ui.getChildren()[-1]
    leave_only(ui, sprite)
    sprite.setPosition(48, 32)
    yield
    seen = yield playing.look()
    player.reset()
    assert len(set(seen.pixels)) > 100


def portraits(portrait, zidaruz, **names):
    assert abs(portrait.active_camera.aspect - 1) < 0.01, "0.2 of 96 pixels by 0.3 of 64"
    zidaruz.render_step.detach_all_render_steps()  # it lies over all


OF_PAGES = {
    "uikit": (portraits,),
    "characters": (aiming, looking, waving),
    "collision": (bouncing, car),
    "crash-reports": (crashes,),
    "how-do-i": (axes, turns, touch, pause, profile, gun, mirror, second_scene),
    "lighting": (torch,),
    "materials": (leaves,),
    "models": (fades, lit_windows),
    "navigation": (walking, ways, steering, narrow_doors),  # he walks already, and each promise puts him back at its end
    "physics2d": (winch, planks),
    "post-processing": (pipeline,),
    "scene-files": (whole_scene, ranges),
    "settings": (archives,),
    "shaders": (shader,),
    "tracks": (cutscene,),
    "translate": (languages,),
    "ui-text": (typewriter,),
    "video": (film,),
    "widgets": (clicks, grey, cards, whole_words),
    "world2d": (moving_things, last_keys, ropes, hills),
    "your-models": (same_as_before, swinging_door, separate_animations, banner, banner_creaks_and_glides, resting, solid, calm_in_the_distance, dense_in_the_distance),
}
