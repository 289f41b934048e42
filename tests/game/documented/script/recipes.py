"""Promises of recipes, and of what a player may choose."""
import os

import playing
from desktop import post, words
from math3d import vector


def together(every_frame, game3d, hero, camera, chest, door, save_game, ui, **names):
    """The hero walks and jumps, and the camera follows. Then the player clicks the chest."""
    import play
    pressed, is_key_down = [], game3d.is_key_down
    game3d.is_key_down = pressed.__contains__
    pressed[:] = [ord("W")]
    yield playing.until(lambda: hero.position.z > 0.5)
    pressed[:] = [ord("A")]
    yield playing.until(lambda: hero.rotation_matrix.forward.x < -0.5)
    pressed[:] = [32]
    yield playing.until(lambda: hero.position.y > 0.5)
    del pressed[:]
    yield playing.until(lambda: hero.position.y < 0.01 and abs(camera.position.y - 3) < 0.01)
    game3d.is_key_down = is_key_down
    x, y = camera.world_to_screen(hero.position + vector(0, 1, 0))[:2]
    assert abs(x - 48) < 2 and 16 < y < 48, (x, y)
    assert door.rotation_matrix.forward.x != 0
    play.knock = playing.Wait()
    ui.removeAllChildren()  # the button covers the small window
    place = words(*map(int, camera.world_to_screen(chest.position)[:2]))
    post((0x200, 0, place), (0x201, 1, place), (0x202, 0, place))
    yield playing.until(lambda: play.knock.calls)
    way = chest.position - hero.position
    assert (hero.rotation_matrix.forward * way.length - way).length < 0.5, hero.rotation_matrix.forward
    save_game()
    reload(play)  # continues the last game
    assert (play.hero.position - hero.position).length < 0.01, play.hero.position
    os.remove("saved.json")


def levels(hero, sun, ui, every_frame, **names):
    """The hero reaches the second level, falls off the ground, and returns to the title screen."""
    import init

    def menu():
        import play
        return [node.getString() for node in play.ui.getChildren()[-1].getChildren()[:1] if hasattr(node, "getString")]

    def has_begun(level):
        import play
        return init.level == level and play.every_frame

    hero.position = vector(1.5, 0, 0)
    yield playing.until(lambda: has_begun(2))
    import play
    assert play.sun.diffuse != sun.diffuse
    play.hero.position = vector(50, -4, 0)
    yield playing.until(lambda: menu() == ["Game over"])
    play.go_to(0)
    yield playing.until(lambda: menu() == ["My game"])


def background(game3d, on_activated, on_deactivated, **names):
    rates = []
    for happen in on_deactivated, on_activated:
        happen()
        rates.append(game3d.get_frame_rate())
    game3d.set_frame_rate(120)
    assert rates == [5, 60], rates


def resized(scene, on_window_resize, **names):
    on_window_resize(96, 48)
    assert scene.active_camera.aspect == 2, scene.active_camera.aspect
    on_window_resize(96, 64)


def new_meshes(scene, new, **names):
    """The new one is solid at its place, and no file is left."""
    yield
    model, solid = new
    hit = scene.scene_col.hit_by_ray(model.position + vector(0, 9, 0), model.position - vector(0, 9, 0))
    assert hit[0] and hit[5] == solid, hit
    assert not [name for name in os.listdir("res") if name.startswith(("hill1.", "hill2."))]


def drag(body, hero, **names):
    for x in 0, 5:
        hero.position = vector(12 + x, 3, 0)  # beside the ground
        near = 0
        while near < 60:  # in a row, for he swings as he is pulled
            yield
            way = body.get_bone_matrix("hip", 1).translation - hero.get_socket_matrix("lantern", 1).translation
            near = near + 1 if way.length < 1 else 0  # he hangs by his feet
    body.stop_tracking()
    yield playing.until(lambda: body.get_bone_matrix("hip", 1).translation.y < 0)


def hard_models(stage, view, render, world, cc, **names):
    stage.ambient_color = 0xffffffff
    view.set_placement(vector(90, 0.5, -1.3), vector(0, 0, 1), vector(0, 1, 0))
    counts = []
    for filter in 1, 0:
        render.set_sampler_filter(filter)
        model = world.model("monitor/monitor.gim", stage)
        model.position = vector(90, 0, 0.5)
        yield
        yield
        seen = yield playing.look()
        counts.append(len(set(seen.pixels)))
        model.destroy()
    render.set_sampler_filter(1)
    sprite = cc.Sprite.create("yard/crate.png")
    sprite.setPosition(48, 32)
    sprite.setScale(8)
    cc.Director.getInstance().getRunningScene().addChild(sprite)
    for _ in range(2):
        yield
        yield
        seen = yield playing.look()
        counts.append(len(set(seen.pixels)))
        sprite.getTexture().setAliasTexParameters()
    sprite.getTexture().setAntiAliasTexParameters()
    assert counts[0] > 1.5 * counts[1] and counts[2] > 1.5 * counts[3], counts


def renderer(choose_renderer, game3d, **names):
    restart, restarts = game3d.restart, []
    with open("kivo.xml") as file:
        before = file.read()
    game3d.restart = lambda: restarts.append(1)
    try:
        choose_renderer(True)
        with open("kivo.xml") as file:
            assert 'UseD3D9="true"' in file.read() and restarts
    finally:
        game3d.restart = restart
        with open("kivo.xml", "w") as file:
            file.write(before)


def textures(set_texture_quality, world, **names):
    counts = []
    ground = world.scene("valley.scn")
    camera = ground.create_camera(True)
    world.set_active_scene(ground)
    ground.terrain_range, ground.viewer_position = 50, vector(0, 0, 0)
    yield playing.until(lambda: ground.get_progress() == 1)
    camera.set_perspect(50, 1.5, 0.05, 500)
    place = vector(2, ground.terrain.get_height(vector(2, 0, 2))[0] + 0.5, 2)
    camera.set_placement(place, vector(0, -1, 0), vector(0, 0, 1))
    for skipped in 0, 4, 0:
        set_texture_quality(skipped)
        yield
        yield
        seen = yield playing.look()
        counts.append(len(set(seen.pixels)))
    assert counts[0] > 1.2 * counts[1] and counts[2] > 1.2 * counts[1], counts


def brighter(brightness, stage, zidaruz, **names):
    pictures = []
    for gamma in 1, 0.7:
        brightness.set_var("gamma", float(gamma))
        yield
        yield
        seen = yield playing.look()
        pictures.append(seen)
    zidaruz.clear_post_ui_process()
    as_it_was, bright = pictures
    assert as_it_was.at(0, 0) == 0x203040, hex(as_it_was.at(0, 0))
    wanted = [255 * (channel / 255.0) ** 0.7 for channel in (0x20, 0x30, 0x40)]
    got = [bright.at(0, 0) >> shift & 255 for shift in (16, 8, 0)]
    assert max(abs(a - b) for a, b in zip(wanted, got)) < 3, got
    assert as_it_was.box(as_it_was.at(0, 0)) == bright.box(bright.at(0, 0))


OF_PAGES = {
    "how-do-i": (resized, background, new_meshes, drag, hard_models),
    "options-menu": (renderer, textures, brighter),
    "together": (together, levels),
}
