import game3d


def init(argument):
    pass


def start():
    files = []
    try:
        while True:
            files.append(open("/dev/null"))
    except IOError:
        game3d.crash()
