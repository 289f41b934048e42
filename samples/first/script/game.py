# What the client tells the game: functions that are not here are not called.


def on_exit():
    print("Good-bye.")
