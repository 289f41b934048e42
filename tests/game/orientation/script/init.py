# First the game rotates the window, and then the player does.
import game3d
import playing
import render
from playing import Wait, show


def init(argument):
    game3d.load_plugin("kvapp.dll")


def start():
    playing.play(scenario())


def scenario():
    import kvapp
    render.set_background_color(0xff204080)
    turned = Wait()
    kvapp.set_orient_changed_callback(turned)
    show("kvapp.set_orient_changed_callback(5)")
    show("kvapp.get_orient_changed_callback() is turned, u'\\u5f53\\u524d' in kvapp.current_orient.__doc__.decode('gbk')")
    yield
    show("kvapp.current_orient(), kvapp.request_orient(kvapp.LANDSCAPE), turned.calls")
    show("kvapp.request_orient(7), kvapp.current_orient()")
    yield turned
    yield playing.save("upright.png")

    def fail(orient):
        turned(orient)
        raise ValueError("on purpose")
    kvapp.set_orient_changed_callback(fail)
    for size in (120, 200), (300, 200), (100, 200), (150, 150):
        game3d.set_window_size(size[0], size[1], 32, game3d.WINDOW_TYPE_NORMAL)
        yield
        yield
    show("turned.calls, kvapp.request_orient(kvapp.PORTRAIT)")
