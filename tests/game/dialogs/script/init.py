# Without a display the player cannot answer, so all dialogs end as cancelled.
import C_debug
import game3d
import playing


def scenario():
    typed = playing.Wait()
    game3d.set_inputview_location(-2 ** 31, 2 ** 31 - 1, 2 ** 31 - 1, 2 ** 31 - 1)
    game3d.show_inputview("first", 0, typed)
    game3d.show_inputview("na\xffme", 0, typed, True, 1, 2, 30, 20, "", float("nan"))
    yield typed
    picked = playing.Wait()
    print "picking:", game3d.pick_image(8, 8, 64, 64, picked), game3d.pick_image_ex({}, picked)
    yield picked
    print "answers:", typed.calls, picked.calls
    game3d.open_web_view("http://localhost/")
    game3d.remove_web_view()
    for flag in 0, 1, 1:
        C_debug.set_log_window(flag)
        yield
    print "marks:", sorted(set(line[0] for line in open("marks.txt")))


def init(argument):
    pass


def start():
    playing.play(scenario())
