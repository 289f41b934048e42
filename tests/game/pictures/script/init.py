def init(argument):
    pass


def start():
    pass
