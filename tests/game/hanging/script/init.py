import game3d


def init(argument):
    pass


def start():
    game3d.delay_exec(0, wait_too_long)


def wait_too_long():
    while "in 'wait_too_long'" not in open("log.txt").read():  # waits until the watchdog has logged this
        pass
