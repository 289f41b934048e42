# Calls every function, method and attribute of every script module with wrong, destroyed and extreme arguments. Errors
# are fine, but the client must survive all calls and the frames after them. If it crashes, see `last_call.txt`.
import copy
import os
import pickle
import re

import desktop
import playing
import specimens
import surface

NAN, INF = float("nan"), float("inf")
# These end the client, make it wait or silent, start other programs, or delete files.
LEFT_OUT = """game3d.crash game3d.exit game3d.restart game3d.single_run cc.Director.end
              C_debug.wait_command game3d.set_frame_rate game3d.set_frame_interval game3d.set_log_level
              game3d.open_url game3d.open_web_view game3d.open_gm_web_view cc.FileUtils.removeDirectory""".split()

makers = {}   # functions that create an object, by type
reached = []  # for each member, whether any call was accepted with its arguments
journal = os.open("last_call.txt", os.O_WRONLY | os.O_CREAT)


def init(argument):
    surface.load_plugins()


def start():
    playing.play(scenario())


class DestroyingValue(object):
    """A number, a text and a callback in one. Using it in any of these ways destroys the victim."""

    def __init__(self, victim):
        self.victim = victim

    def __call__(self, *arguments):
        kill(self.victim)
        return 1

    __int__ = __index__ = __call__

    def __float__(self):
        return float(self())

    def __str__(self):
        return str(self())


def kill(thing):
    for name in "destroy", "removeFromParent", "release":
        if hasattr(thing, name) and (name != "release" or not hasattr(thing, "retain")):
            attempt(getattr(thing, name), ())
            break
    return thing


def attempt(function, arguments):
    """Returns the exception that the call raises, or None."""
    try:
        function(*arguments)
    except (Exception, SystemExit), error:
        return error


def write_journal(text):
    os.lseek(journal, 0, os.SEEK_SET)
    os.write(journal, text + "\n")


def ignore(*arguments):
    pass


# --- Arguments are passed as functions that create them, so that each call gets new ones

def const(value):
    return lambda: value


ONE, TEXT, CALLBACK = const(1), const(specimens.PICTURE), const(ignore)
PLAIN = [ONE, TEXT, const(0.5), const(True), CALLBACK, const((1, 1)), const((1.0, 1.0, 1.0)), lambda: [], lambda: {}]
WORDS = [("function|callback|func|cb", CALLBACK), ("string|char|name|path|file|text|key|tag", TEXT), ("^bool", const(True))]
USUAL = []  # makers of engine objects that many functions take


def guess(word):
    """Chooses a maker by the name or the type of a parameter."""
    inner = re.match(r"std::vector<(.*)>", word)
    if inner:
        return lambda item=guess(inner.group(1)): [item(), item(), item()]
    name = re.sub(r".*::|\W", "", word.split("=")[0]).lower()
    fitting = [(steps, surface.full_name(kind), kind) for kind in makers
               for steps, base in enumerate(kind.__mro__[:-1]) if base.__name__.lower() == name]
    if fitting and "function" not in word and word not in ("text", "font"):
        return makers[min(fitting)[2]]
    return next((make for pattern, make in WORDS if re.search(pattern, word.lower())), ONE)


def documented(member):
    """Lists of makers, one for each form that the documentation shows."""
    calls = re.sub(r"(?m)^.*[.]$", "", member.__doc__ or "")  # without the sentences about them
    forms = re.findall(r"^[^(\n]*\((.*)\)(?: ;)?", re.sub(r"\) *(->|;).*", ")", calls), re.M)
    forms = [re.sub(r"<void \(.*?\)>|<bool \(.*?\)>|\(.*?\)", "", form) for form in forms]
    return [[guess(word.strip(" []")) for word in form.split(",") if word.strip()] for form in forms]


def is_type_error(error):
    return isinstance(error, TypeError) or "overload" in repr(error) or "nvalid arg" in repr(error)


def find_form(call, form):
    """Changes the arguments one by one until all types are accepted. Returns None if that fails."""
    error, received = call(form), set()
    for _ in range(len(form) + 1):
        if not is_type_error(error):
            return form
        received.add(repr(error))
        if re.search(r"takes \w+ .*argument", repr(error)):
            return None
        runs = sorted(((i, j) for j in range(len(form) + 1) for i in range(j)), key=lambda (i, j): j - i)
        changes = (form[:i] + [make] * (j - i) + form[j:] for i, j in runs for make in PLAIN + USUAL)
        for changed in changes:
            error = call(changed)
            is_worse = is_type_error(error) and len(received) > 1 and "must be" in repr(error)
            if repr(error) not in received and not is_worse:
                form = changed
                break
        else:
            return None


def find_forms(member, call):
    for guesses in [documented(member)] + [[[ONE] * count] for count in range(7)]:
        forms = [find_form(call, guess) for guess in guesses]
        forms = [form for form in forms if form is not None]
        if forms:
            return forms
    return []


def extremes(make, victim):
    """Returns extreme values for this argument."""
    value = make()
    odd = [None, DestroyingValue(victim), victim]
    if isinstance(value, (int, float)):
        odd += [-1, 0, 255, 2 ** 31 - 1, -2 ** 31, 2 ** 32 - 1, NAN, INF, -1e38]
    elif isinstance(value, str):
        odd += ["", "%s%n%s", "\xff\xfe<", "x" * 5000, "robot/robot.gim"]
    elif isinstance(value, (tuple, list)):
        lists = (), [None], [NAN] * len(value), [DestroyingValue(victim)] * len(value), value * 99
        odd += [type(value)(items) for items in lists]
    elif re.match("[Vv]ec|Size|Rect$", type(value).__name__):
        for number in 0, NAN, 1e38, -1e9:
            odd.append(make())
            for field in "x", "y", "z", "width", "height":
                attempt(setattr, (odd[-1], field, number))
    else:
        odd.append(kill(value))
    return odd


def call_with_extremes(title, member, owner, reach):
    """Calls a member with extreme arguments. `owner` creates the object, `reach` calls the member on it."""
    if title in LEFT_OUT:
        return

    def call(form, victim=None, place=None, odd=None):
        victim = owner() if victim is None else victim
        arguments = [odd if i == place else make() for i, make in enumerate(form)]
        write_journal("%s(%s)" % (title, ", ".join(repr(it)[:30] if type(it) in (int, float, str) else type(it).__name__
                                          for it in arguments)))
        error = attempt(reach, (victim, arguments))
        specimens.stage.keep(victim)
        return error

    probe = owner()
    forms = find_forms(member, lambda form: call(form, probe))
    reached.append(bool(forms))
    for form in forms or [[ONE]]:
        call(form, kill(owner()))
        for place, make in enumerate(form):
            for index in range(len(extremes(make, None))):
                victim = owner()
                call(form, victim, place, extremes(make, victim)[index])


def discover(shown):
    """Finds makers for types with a constructor or a `create` that takes what is known so far."""
    for _ in range(2):
        for kind in surface.kinds():
            for name in "getInstance", "create", "__new__":
                if kind in makers or name not in vars(kind) or surface.full_name(kind) in LEFT_OUT:
                    continue
                make = kind if name == "__new__" else getattr(kind, name)
                for form in documented(make)[::-1] + [[]]:
                    build = lambda make=make, form=form: make(*[part() for part in form])
                    try:
                        if type(build()) is kind:
                            makers[kind] = shown(build)
                            break
                    except Exception:
                        pass


def attributes(kind):
    return [name for name, member in surface.public(kind) if surface.is_attribute(member)]


def has_wrong_copies(thing):
    """True if a copy differs from the original, or is destroyed."""
    ways = [copy.copy, copy.deepcopy] + [lambda it, protocol=protocol: pickle.loads(pickle.dumps(it, protocol))
                                         for protocol in range(3)]
    errors = [attempt(way, (thing,)) for way in ways]
    if any(errors):
        return not all(isinstance(error, TypeError) and "cannot be copied" in str(error) for error in errors)
    for name in attributes(type(thing)):
        for value in 2, specimens.vector2(2, 3), specimens.vector(2, 3, 4), specimens.rotation(2, 3, 4, 5):
            attempt(setattr, (thing, name, value))

    def read(thing, name):
        try:
            return getattr(thing, name)
        except RuntimeError, error:  # attributes that this kind of object does not have
            return str(error)

    def tell(thing):
        return [str(thing)] + [read(thing, name) for name in attributes(type(thing))]
    return any(tell(way(thing)) != tell(thing) for way in ways)


def walk(kind, owner, treat=call_with_extremes):
    for name, member in surface.public(kind):
        title = surface.full_name(kind) + "." + name
        if surface.is_attribute(member):
            def reach(victim, arguments):
                if len(arguments) != 1:
                    raise TypeError("takes exactly 1 argument")
                attempt(getattr, (victim, name))
                attempt(delattr, (victim, name))
                setattr(victim, name, arguments[0])
                getattr(victim, name)
            treat(title, None, owner, reach)
        elif callable(getattr(kind, name)):
            treat(title, getattr(kind, name), owner, lambda victim, arguments: getattr(victim, name)(*arguments))
        else:
            continue
        yield title


def check_events():
    """Events only exist during their callbacks, so they are checked there. Deleted events are arguments later."""
    from zidaruz import cc
    dispatcher, received = cc.EventDispatcher.getInstance(), {}

    def on_event(*arguments):
        for thing in arguments:
            if isinstance(thing, cc.Ref) and type(thing) not in received:
                received[type(thing)] = thing
                for kind in type(thing).__mro__[:-1]:
                    list(walk(kind, const(thing)))
                attempt(dispatcher.dispatchEvent, (thing,))
        return True

    for kind, setter in [(cc.EventListenerKeyboard, "setOnKeyPressedCallback"),
                         (cc.EventListenerMouse, "setOnMouseDownCallback"),
                         (cc.EventListenerTouchOneByOne, "setOnTouchBeganCallback")]:
        listener = kind.create()
        getattr(listener, setter)(on_event)
        dispatcher.addEventListenerWithFixedPriority(listener, 1)
    dispatcher.addCustomEventListener("careless", on_event)
    dispatcher.dispatchCustomEvent("careless")
    place = desktop.words(9, 9)
    desktop.post((256, ord("W"), 0), (513, 1, place), (514, 0, place))
    while len(received) < 5:
        yield
    dispatcher.removeAllEventListeners()
    makers.update((kind, const(thing)) for kind, thing in received.items())


def gather():
    """Fills `makers`."""
    specimens.stage = specimens.Stage()
    yield specimens.load()
    found, shown = specimens.makers()
    makers.update(found)
    discover(shown)
    usual = "vector vector2 matrix rotation texture model camera technique col_object object image2d track".split()
    USUAL.extend(makers[kind] for kind in sorted(makers, key=surface.full_name) if kind.__name__ in usual)


def scenario():
    yield gather()
    yield check_events()

    wrong = [surface.full_name(kind) for kind in makers if has_wrong_copies(makers[kind]())]
    print "Copied badly: %s." % ", ".join(wrong)

    kinds, missed = surface.kinds(), []
    for kind in kinds:
        heirs = [made for made in kinds if made in makers and issubclass(made, kind)]
        if not heirs and surface.public(kind):
            missed.append(surface.full_name(kind))
        for title in walk(kind, makers[heirs[0]]) if heirs else ():
            yield see_through(title)
    for module in surface.modules():
        for name, function in surface.functions(module):
            title = module.__name__ + "." + name
            call_with_extremes(title, function, const(module), lambda _, arguments: function(*arguments))
            yield see_through(title)
    print "Without a specimen: %s." % ", ".join(missed)
    print "Got past the arguments of %d in %d; most:" % (sum(reached), len(reached)), sum(reached) > 0.9 * len(reached)


def see_through(title):
    """Updates and draws the mistreated objects for a frame, and then drops them."""
    write_journal("the frames after " + title)
    yield
    specimens.stage = specimens.Stage()
