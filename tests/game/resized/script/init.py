# Frames follow each other without a pause. A second window opens and the first one grows; then a picture is taken,
# and the client is told to end in the middle of its drawing.
import game3d
import render

frame = 0


def init(argument):
    pass


def start():
    render.logic = logic


def logic():
    global frame, second
    frame += 1
    if frame == 15:
        second = game3d.added_window(None)
        game3d.set_window_size(400, 300, 32, game3d.WINDOW_TYPE_NORMAL)
