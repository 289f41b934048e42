import math

from math3d import vector2

from init import label, take

UNIT = 40  # pixels
ZERO = vector2(0, 0)


class Cell(object):
    """A part of the image, for one joint. Positions are in units from `origin`, where an object is that does not move."""

    def __init__(self, column, title, origin=ZERO):
        self.x, self.y = 160 * column + 80 + UNIT * origin.x, 312 + UNIT * origin.y
        background = cc.LayerColor.create(cc.Color4B(62, 66, 84, 255), 156, 200)
        background.setPosition(160 * column + 2, 200)
        self.lines = cc.DrawNode.create()
        ui.addChild(background)
        ui.addChild(self.lines)
        label(title, 160 * column + 2, 200)

    def to_screen(self, place):
        return cc.Vec2(self.x + UNIT * place.x, self.y + UNIT * place.y)

    def draw_line(self, a, b):
        self.lines.drawSegment(self.to_screen(a), self.to_screen(b), 1.5, cc.Color4F(0.43, 0.45, 0.55, 1))

    def draw_peg(self):
        for radius, color in (6, cc.Color4F(0.1, 0.1, 0.15, 1)), (4, cc.Color4F(1, 1, 1, 1)):
            dot = cc.DrawNode.create()
            dot.drawSolidCircle(self.to_screen(ZERO), radius, 0, 32, color)
            ui.addChild(dot)

    def move(self, kind, arguments, place, pause, velocity=ZERO, gravity=0, half=vector2(0.35, 0.35),
             opacities=(60, 100, 140, 255)):
        """Shows where a crate or a plank is at several times. Returns these positions."""
        import physics2d
        room = physics2d.scene(vector2(0, gravity))
        fixed, crate = [physics2d.object(physics2d.POLYGON, half, 1.0) for _ in range(2)]
        fixed.body_type = physics2d.STATIC_BODY
        room.add_object(fixed)
        room.add_object(crate)
        crate.position, crate.linear_velocity = place, velocity
        joint = getattr(room, "create_%s_joint" % kind)(fixed, crate, False, *arguments)
        places = []
        for opacity in opacities:
            image = cc.Sprite.create("camp/crate.dds")
            size = image.getContentSize()
            image.setTextureRect(cc.Rect(0, 0, size.width, size.height * half.y / half.x))
            image.setScale(2 * UNIT * half.x / size.width)
            image.setPosition(self.to_screen(crate.position))
            image.setRotation(-math.degrees(crate.rotation))
            image.setOpacity(opacity)
            ui.addChild(image)
            places.append(crate.position)
            for _ in range(int(60 * pause)):
                room.update(1 / 60.0)
        joint.destroy()
        return places


def joints():
    ui.addChild(cc.LayerColor.create(cc.Color4B(128, 128, 128, 255), 800, 600))

    hinge = Cell(0, "revolute", vector2(-1.2, 1))
    hinge.move("revolute", (ZERO, vector2(-1.2, 0)), vector2(1.2, 0), 0.25, gravity=-10, half=vector2(1.3, 0.14))
    hinge.draw_peg()

    rod = Cell(1, "distance (rod)", vector2(0, 1.8))
    for place in rod.move("distance", (ZERO, ZERO, 2.5), vector2(-1.5, -2), 0.45, gravity=-10):
        rod.draw_line(ZERO, place)
    rod.draw_peg()

    spring = Cell(2, "distance (spring)", vector2(0, 1.8))
    end = spring.move("distance", (ZERO, ZERO, 0.8, 0.5, 0), vector2(0, -0.6), 1, gravity=-10, opacities=(100, 255))[-1]
    turns = [vector2((0, 0.25, 0, -0.25)[index % 4], end.y * index / 20) for index in range(21)]
    for a, b in zip(turns, turns[1:]):
        spring.draw_line(a, b)
    spring.draw_peg()

    rail, axis = Cell(3, "prismatic"), vector2(1.7, -1.1)
    rail.draw_line(axis * -1, axis)
    rail.move("prismatic", (ZERO, ZERO, axis), axis * -0.7, 0.2, velocity=axis * 2.3)

    floor = Cell(4, "friction")
    floor.draw_line(vector2(-1.8, -0.4), vector2(1.8, -0.4))
    floor.move("friction", (ZERO, ZERO, 2, 2), vector2(-1.4, 0), 0.3, velocity=vector2(5, 0))

    yield take("physics2d.png", 796, 200)


PICTURES = joints,
