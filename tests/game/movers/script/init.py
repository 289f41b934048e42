# Animations, graphs and ragdolls replace each other. Each must then move the character as if it were the only one.
import game3d
import playing
from math3d import vector

FRAME = 20.0  # milliseconds


def init(argument):
    for name in "world", "collision":
        game3d.load_plugin(name + ".dll")
    game3d.set_scene_delta_time(FRAME)


def start():
    global world, scene
    import collision
    import world
    collision.set_default_margin(0.02)  # a unit is one meter
    scene = world.scene()
    scene.create_camera(True).set_placement(vector(0, 3, -9), vector(0, -0.2, 1), vector(0, 1, 0))
    world.set_active_scene(scene)
    playing.play(scenario())


def walk(model):
    model.play_animation("walk", 0, world.TRANSIT_TYPE_NONE)


def stand(model):
    model.play_animation("stand", 0, world.TRANSIT_TYPE_NONE)


def graph(model):
    animator = model.get_animator()
    steps = animator.CreateNode("Source")
    steps.clipName = "walk"
    animator.SetAnimationTree(steps)


def fall(model):
    model.physics_enable = True


def get_up(model):
    model.physics_enable = False


def move(model):
    model.move_to(model.position + vector(0, 0, 1000), 0.001)


def unchanged(model):
    pass


def hide(model):
    model.visible = False


def fade(model):
    model.alpha = 128


def carry(model):
    crate = world.model("yard/crate.gim", scene)
    crate.position = model.position
    model.remove_from_parent()
    model.set_parent(crate)


def leave(model):
    """Moves the character to another scene and back."""
    for place in world.scene(), scene:
        model.remove_from_parent()
        place.add_object(model)


MOVERS = walk, stand, graph, fall
CHANGES = unchanged, hide, fade, carry, leave


def xyz(point):
    return [point.x, point.y, point.z]


class Character(object):
    everyone = []

    def __init__(self):
        self.model = world.model("robot/walker.gim", scene)
        row, place = divmod(len(self.everyone), 16)
        self.model.position = vector(4 * place, 0, 4 * row)
        self.steps = 0
        self.model.register_action_key_event("step", self.on_step)
        self.everyone.append(self)

    def on_step(self, *arguments):
        self.steps += 1

    def switch(self, change, mover):
        get_up(self.model)
        change(self.model)
        mover(self.model)
        self.start, self.steps = self.model.position, 0

    def describe(self):
        """Returns how far it has moved, its events, and the pose of its limbs, unless it is a ragdoll."""
        seen = xyz(self.model.position - self.start) + [self.steps]
        if not self.model.physics_enable:
            for bone in "left arm", "right arm", "left leg", "head":
                matrix = self.model.get_bone_matrix(bone, world.SPACE_TYPE_LOCAL)
                for part in matrix.translation, matrix.up, matrix.forward:
                    seen += xyz(part)
        return seen


def frames(count):
    for _ in range(count):
        yield


def scenario():
    rows = [(first, change, last, Character()) for first in MOVERS for change in CHANGES for last in MOVERS]
    for first, change, last, one in rows:
        first(one.model)
    yield frames(30)
    models = {}
    for change in CHANGES:
        for last in MOVERS:
            models[change, last] = Character()
            models[change, last].switch(change, last)
    for first, change, last, one in rows:
        one.switch(change, last)
    yield frames(40)
    for one in Character.everyone:
        one.model.visible = True
    yield frames(2)
    for first, change, last, one in rows:
        pairs = zip(one.describe(), models[change, last].describe())
        if max(abs(a - b) for a, b in pairs) > 0.01:
            print "differs: %s, %s, %s" % (first.__name__, change.__name__, last.__name__), [
                (round(a, 2), round(b, 2)) for a, b in pairs if abs(a - b) > 0.01]
    for last in MOVERS:
        seen = models[unchanged, last].describe()
        print "%s: %.1f m, %d steps" % (last.__name__, seen[2], seen[3])
    yield ride_track()
    yield pause()
    yield recover_from_explosion()
    for one in Character.everyone:
        one.model.destroy()


def ride_track():
    """A track pauses while the character is a ragdoll. Starting to walk detaches the character from the track."""
    rider = Character()
    scene.create_track("round.trk")
    scene.attach_to_track(rider.model, "round.trk")
    for name, change in ("rides", unchanged), ("falls", fall), ("gets up", get_up), ("walks", walk):
        change(rider.model)
        yield frames(2)
        start = rider.model.world_position
        yield frames(10)
        print "he %s: %.2f m" % (name, (rider.model.world_position - start).length)


def recover_from_explosion():
    """After an explosion a character lies on the ground for seven seconds of game time."""
    victim = Character().model
    victim.flag = world.ENABLE_PHYSICS
    scene.explode(victim.position, 1, 1001)
    game3d.set_scene_delta_time(100)
    lying = 0
    while victim.physics_enable:
        lying += 1
        yield
    print "he lies there for %d frames of 100 ms" % lying


def pause():
    """With a speed rate of 0 everything stops except move_to, even in a scene that a script updates."""
    game3d.set_scene_delta_time(0)  # a fixed frame time would ignore the speed rate
    ones = dict((mover.__name__, Character().model) for mover in (walk, graph, fall, move))
    for name, model in ones.items():
        globals()[name](model)
    next_door = world.scene()
    next_door.create_camera(True)
    ones["fall next door"] = world.model("robot/walker.gim", next_door)
    fall(ones["fall next door"])

    def frames(count):
        """Runs frames of both scenes."""
        for _ in range(count):
            next_door.update()
            yield
    yield frames(10)

    def arms():
        return dict((name, xyz(matrix.translation) + xyz(matrix.up)) for name, matrix in [
            (name, model.get_bone_matrix("right arm", world.SPACE_TYPE_WORLD)) for name, model in ones.items()])

    def print_moving():
        """Prints the characters whose arm has moved within ten frames."""
        before = arms()
        yield frames(10)
        after = arms()
        print sorted(name for name in ones if before[name] != after[name])
    game3d.set_global_speed_rate(0)
    yield frames(2)
    yield print_moving()
    game3d.set_global_speed_rate(1)
    yield frames(2)
    yield print_moving()
