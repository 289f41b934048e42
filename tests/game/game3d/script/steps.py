import game3d
import profiling


# Logs an expression with its value, or with the exception that it raises.
def show(expression):
    try:
        value = repr(eval(expression))
    except Exception, error:
        value = "%s: %s" % (type(error).__name__, error)
    print expression, "->", value


# Runs one function after the other, each after so many frames.
class Steps(object):
    def __init__(self, frames, *functions):
        self.frames = frames
        self.functions = list(functions)
        self.frame = 0

    def __call__(self):
        self.frame += 1
        if self.frame % self.frames == 0 and self.functions:
            self.functions.pop(0)()
