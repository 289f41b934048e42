"""Lets a game check what it draws. The game is a generator, which waits at each yield:

    def scenario():
        text = render.text("Hello")
        seen = yield playing.look()        # a Picture of the next frame
        print "%06x" % seen.at(3, 4)
        yield playing.save("hello.png")    # to be checked by `expected`
        yield                              # one frame
        yield chapter()                    # runs another generator to its end

    def start():
        playing.play(scenario())

kivo.xml must list the engine's own resources last: <folder root="%APP_DIR%/assets"/>.
"""
import array
import sys
import traceback

import game3d
import render


class Wait(object):
    """Waits for a callback: pass it to a function as the callback, and then yield it. The yield returns the arguments
    of the call."""

    def __init__(self, result=lambda arguments: arguments):
        self.result = result
        self.calls = []

    def __call__(self, *arguments):
        self.calls.append(arguments)


class Picture(object):
    """Colors are 0xRRGGBB, positions count from the top left."""

    def __init__(self, width, height, items):
        self.width, self.height = width, height
        self.pixels = [int(item & 0xffffff) for item in items]

    def __eq__(self, other):
        return self.pixels == other.pixels

    def __ne__(self, other):
        return not self == other

    def at(self, x, y):
        return self.pixels[y * self.width + x]

    def count(self, color):
        return self.pixels.count(color)

    def box(self, background=0):
        """Returns the bounds (left, top, right, bottom) of all pixels with another color, or None if there are none."""
        places = [divmod(index, self.width) for index, color in enumerate(self.pixels) if color != background]
        if not places:
            return None
        rows, columns = zip(*places)
        return min(columns), min(rows), max(columns) + 1, max(rows) + 1


def look(width=None, height=None):
    if width is None:
        width, height = render.get_viewport_size()
    items = array.array("I", [0]) * (width * height)
    wait = Wait(lambda arguments: Picture(width, height, items))
    assert render.save_screen_to_array(items, width, height, wait)
    return wait


def save(name):
    wait = Wait()
    assert render.save_screen_to_file(name, getattr(render, "IFF_" + name[-3:].upper()), True, wait)
    return wait


def show(expression):
    """Evaluates an expression with the caller's variables, and logs it with its value or exception. Also takes
    statements."""
    caller = sys._getframe(1)
    try:
        try:
            code = compile(expression, "show", "eval")
        except SyntaxError:
            code = compile(expression, "show", "exec")
        value = repr(eval(code, dict(caller.f_globals, **caller.f_locals)))
    except Exception, error:
        value = "%s: %s" % (type(error).__name__, error)
    print expression, "->", value


def until(condition, text=None):
    """Yield this to wait until the condition is true. Then logs the text."""
    while not condition():
        yield
    if text:
        print text


def play(scenario):
    """Runs the scenario, one step per logic frame, and then ends the game. Hides the statistics on the screen."""
    game3d.show_render_info(False)
    stack = [scenario]  # the running generators, and on top the Wait of the innermost one, if it waits

    def step():
        result = None
        if isinstance(stack[-1], Wait):
            if not stack[-1].calls:
                return
            wait = stack.pop()
            result = wait.result(wait.calls[0])
        try:
            yielded = stack[-1].send(result)
            if yielded:
                stack.append(yielded)
        except StopIteration:
            stack.pop()
        except Exception:
            print "[ERROR] " + traceback.format_exc()
            sys.exit(1)
        if not stack:
            print "The scenario is over."
            del render.logic
            sys.exit()

    render.logic = step
