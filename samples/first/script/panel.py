# A map of the yard in the bottom left corner, on a GUI canvas: the crates, the robot, and from where the camera looks.
# The ring round the robot is a sprite, its trail are particles, and the gaze breathes by a colour effect.
import math

import render
from math3d import vector2

import crates
import robot
import yard

HALF, REACH, MARGIN = 68, 62, 20  # pixels
ZOOM = 9                          # pixels to a unit of the yard
TEAL, AMBER, WOOD = 0x60d6be, 0xffc45c, 0xd9a066

world2d = None
canvas = board = walker = sparks = None
markers = []  # (image, what it stands for)


def show(width, height):
    global world2d, canvas, board, walker, sparks
    import world2d  # there since init
    canvas = world2d.canvas()
    canvas.is_gui = True
    board = picture("board", 0xbe0a121c, None)

    grid = add(world2d.spacelines("grid", 0x24000000 | TEAL), board)
    grid.init_grid(2 * ZOOM, 2 * ZOOM, 6, 6)
    way = add(world2d.spacelines("way", 0x70000000 | TEAL), board)
    way.init_circle(robot.RADIUS * ZOOM)
    for lines in grid, way:
        lines.position = vector2(0.5, 0.5)  # on the middles of pixels they are sharp

    for model, _ in crates.crates:
        crate = picture("crate", 0xff000000 | WOOD, board)
        crate.scale = vector2(1, 1) * (model.scale.x * ZOOM / 11)
        markers.append((crate, model))

    gaze = picture("gaze", 0xb0000000 | TEAL, board)
    gaze.key_point = vector2(-32, 0)  # its tip
    markers.append((gaze, yard.scene.active_camera))
    breath = world2d.sfxcolor()
    breath.load_from_file("panel/breath.xml")
    breath.attach_obj(gaze)  # which keeps it

    walker = picture("arrow", 0xff000000 | AMBER, board)
    markers.append((walker, robot.robot))
    ping = add(world2d.sprite2d("ping", "panel/ping.xml"), walker)
    ping.color = 0xc0000000 | AMBER
    ping.play()
    sparks = add(world2d.particle(), None)  # particles that stay behind know nothing of parents
    sparks.load_from_file("panel/sparks.xml")
    sparks.render_level = 1

    fit(width, height)
    follow()
    render.logic = follow


def fit(width, height):
    if canvas:
        canvas.view_region_center, canvas.view_region_size = vector2(width / 2.0, height / 2.0), vector2(width, height)
        board.position = vector2(MARGIN + HALF, height - HALF - 2.5 * MARGIN)


def follow():
    for marker, thing in markers:
        place, ahead = thing.world_position, thing.world_rotation_matrix.forward
        marker.position = vector2(*[min(max(ZOOM * way, -REACH), REACH) for way in place.x, -place.z])
        marker.rotate_to(math.atan2(-ahead.z, ahead.x))
    sparks.position = walker.world_position


def add(thing, parent):
    if parent:
        canvas.add_object_as_child(thing, parent)
    else:
        canvas.add_object(thing)
    return thing


def picture(clip, color, parent):
    image = add(world2d.image2d(render.texture("panel/parts.txg|" + clip)), parent)
    image.color = color
    return image
