import game3d
import render

from init import look, on_ground, run, take, wait


def settings():
    """The same view with the cheapest and with the best settings."""
    hero.position = on_ground(-1.6, 0, 4.6)
    hero.rotate_y(2.9)
    look((-0.9, 1.7, -0.6), (-2.1, 0.95, 4.6), 46)
    world.sfx("camp/fire.sfx", scene=scene).position = on_ground(-2.9, 0, 5.8)
    run("def set_texture_quality")
    for stage in "bloom", "color_grading":
        render.set_post_process_active(stage, True, 1)
        render.set_post_process_active(stage, True, 0)
    render.get_post_process_material("color_grading", 0).set_texture("texture_lut", "menu/look.dds")
    for words, is_high in ("low settings", False), ("high settings", True):
        game3d.set_window_size(800, 600, 32, game3d.WINDOW_TYPE_NORMAL, 4 if is_high else 0, True)
        render.set_render_rate(1 if is_high else 0.5)
        set_texture_quality(0 if is_high else 2)
        world.enable_shadowmap(is_high)
        render.enable_postprocess(is_high)
        yield wait(1)
        yield take("options-menu.jpg", 398, 300, words)


PICTURES = settings,
