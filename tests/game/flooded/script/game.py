import game3d

sizes = 0


def on_window_resize(width, height):
    global sizes
    sizes += 1
    game3d.set_window_size(height, width, 32, 1)


def on_exit():
    print "ended in order", "while flooded" if sizes > 10 else "in a calm"
