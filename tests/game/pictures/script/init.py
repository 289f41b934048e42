def init(argument):
    pass
