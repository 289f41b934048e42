# The big crate has a round shadow, and a name plate with a bar that shrinks whenever the crate is shaken.
import game3d
import render
from math3d import vector

import yard

WIDTH, HEIGHT = 64, 6  # of the bar, in pixels
PLAIN = 60, 60         # a place in the picture where it is white

crate = name = panel = bar = shadow = last_place = next_frame = None
health = 1.0


def show(model):
    global crate, name, panel, bar, shadow, last_place
    import world
    crate, last_place = model, model.position
    render.create_font("plate", "DejaVu Sans", 11, True).shadow = True
    name = world.textobject("Old crate", "plate", yard.scene)
    name.color = 255, 244, 214

    panel = world.simuiobject(render.texture("panel/parts.png"), yard.scene)
    frame = panel.add_image_ui(PLAIN[0], PLAIN[1], WIDTH + 2, HEIGHT + 2, -WIDTH / 2 - 1, 11)
    bar = panel.add_image_ui(PLAIN[0], PLAIN[1], WIDTH, HEIGHT, -WIDTH / 2, 12)
    panel.set_ui_color(frame, 0xbe0a121c)
    panel.set_ui_color(bar, 0xff7cd660)

    shadow = crate.add_shadow_round(True, (4.6, 4.6))
    follow()


def follow():
    global health, last_place, next_frame
    place = crate.position
    health = max(0.05, min(1, health + 0.001 - 0.15 * (place - last_place).length))
    last_place = place
    panel.set_imageui_horpercent(bar, 0, health)
    name.position = panel.position = place + vector(0, 3, 0)

    # The shadow stays on the ground, however the crate flies.
    shadow.world_rotation_matrix = name.rotation_matrix
    shadow.world_position = vector(place.x, yard.GROUND + 0.01, place.z)
    shadow.visible = place.y > yard.GROUND
    next_frame = game3d.delay_exec(1, follow)


def leave():
    if next_frame is not None:
        game3d.cancel_delay_exec(next_frame)
