# Characters that walk in the terrain. The ground and the navigation mesh must always be loaded where they are.
import world
from math3d import vector

import land
import watch


class Walker(object):
    def __init__(self, name, path, place, gait, speed):
        self.name, self.speed, self.model = name, speed, world.model(path, land.scene)
        self.model.cast_shadow = self.model.receive_shadow = self.model.veg_hitter_enable = True
        self.model.play_animation(gait)
        self.way, self.heading = [], vector(0, 0, 1)
        self.stand(place)

    @property
    def position(self):
        return self.model.position

    def stand(self, place):
        ground = land.height(place)
        if ground is None:
            return watch.report("%s has no ground under his feet" % self.name)
        self.model.set_placement(vector(place.x, ground, place.z), self.heading, land.UP)

    def face(self, place):
        ahead = place - self.position
        ahead.y = 0
        if ahead.length > 0.01:
            ahead.normalize()
            self.heading = ahead

    def go(self, goal):
        self.way = list(land.scene.scene_detour.get_path(land.WAYS, self.position, goal) or [])[1:]
        if not self.way or (self.way[-1] - goal).length > 3:
            watch.report("%s finds no way" % self.name)

    def step(self, seconds):
        left = self.speed * seconds
        while self.way and left > 0:
            ahead = self.way[0] - self.position
            ahead.y = 0
            self.face(self.way[0])
            if ahead.length > left:
                return self.stand(self.position + self.heading * left)
            left -= ahead.length
            self.stand(self.way.pop(0))


class Foe(Walker):
    """Runs to the hero until it is hit. Then it lies on the ground for a while."""
    def __init__(self, place, hero):
        Walker.__init__(self, "a foe", "robot/robot.gim", place, "run", 2.4)
        self.hero, self.thinks, self.down = hero, 0, 0

    def step(self, seconds):
        if self.down:
            self.down += seconds
            return
        self.thinks -= seconds
        if self.thinks < 0:
            self.thinks = 1
            self.go(self.hero.position)
        if (self.hero.position - self.position).length > 1.5:
            Walker.step(self, seconds)

    def fall(self, blow):
        if not self.down:
            self.down = 1e-3
            self.model.physics_enable = True
            self.model.apply_impulse(blow)

    def vanish(self):
        hip = self.model.get_bone_matrix("hip", world.SPACE_TYPE_WORLD).translation
        if not -0.2 < hip.y - land.put_on_ground(hip).y < 1.2:
            watch.report("a foe does not lie on the ground")
        self.model.destroy()


class Bolt(object):
    """A comet that the hero sends to a foe."""
    def __init__(self, hero, foe):
        self.foe, self.light = foe, world.sfx("magic/spell.sfx", scene=land.scene)
        self.light.position = hero.position + vector(0, 1.2, 0)
        self.light.restart()

    def step(self, seconds):
        """Returns True while it is still flying."""
        ahead = self.foe.position + vector(0, 0.8, 0) - self.light.position
        left = ahead.length
        ahead.normalize()
        if left > 14 * seconds:
            self.light.position += ahead * (14 * seconds)
            return True
        self.foe.fall((ahead + land.UP) * 60)
        self.light.destroy()
        return False
