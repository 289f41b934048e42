import init


def on_exit():
    for line in "A daemon writes", "all that is left":
        init.lines.put(line)
    init.lines.join()
    init.is_over = True
