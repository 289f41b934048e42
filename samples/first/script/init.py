# The client calls these two: init once all modules stand, start when the first frame is due.


def init(argument):
    pass


def start():
    print("Welcome to Kivo.")
