# Prints all events that it receives.
import sys


def make_printer(name):
    def print_event(*arguments):
        print name + repr(arguments)
    return print_event


for name in """on_key_msg on_mouse_msg on_mouse_wheel on_global_mouse_msg on_global_mouse_wheel set_mouse_pos
        on_mouse_enter on_mouse_leave on_activated on_deactivated on_sizemove_change_msg on_window_resize""".split():
    globals()[name] = make_printer(name)


def close_query():
    print "The game says good-bye"
    sys.exit()
