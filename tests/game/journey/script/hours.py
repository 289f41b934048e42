# Changes the time of day and the mist.
import land

AMBIENT = {"day": (126, 132, 150), "night": (44, 50, 74), "mist": (148, 152, 156)}

light, wanted = list(AMBIENT["day"]), AMBIENT["day"]


def change(hour, seconds):
    """Changes everything except the ambient light, which `step` changes."""
    global wanted
    wanted = AMBIENT[hour]
    assert land.scene.blend_env("wilds/%s.xml" % hour, (1, 1, 1, 1), 0, 1000 * seconds)


def is_misty():
    return land.scene.get_fog()[1] == 5  # height fog


def step(seconds):
    for i, channel in enumerate(wanted):
        light[i] += (channel - light[i]) * min(seconds, 1)
    land.scene.ambient_color = 0xff000000 | int(light[0]) << 16 | int(light[1]) << 8 | int(light[2])
