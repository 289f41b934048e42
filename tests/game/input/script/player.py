from desktop import post, words

# Window messages with wParam and lParam.
turns = [
    ("types w", [(256, ord("W"), 0), (258, ord("w"), 0), (256, ord("W"), 1 << 30), (257, ord("W"), 0)]),
    ("moves the mouse", [(512, 0, words(10, 20))]),
    ("drags", [(513, 1, words(10, 20)), (512, 1, words(30, 20)), (514, 0, words(30, 20))]),
    ("sweeps down", [(513, 1, words(100, 50)), (512, 1, words(100, 250)), (514, 0, words(100, 250))]),
    ("taps twice", [(513, 1, words(7, 8)), (514, 0, words(7, 8))] * 2),
] + [("waits", [])] * 20 + [
    ("presses right", [(516, 2, words(30, 20)), (517, 0, words(30, 20))]),
    ("turns the wheel", [(522, words(0, -120), 0)]),
    ("leaves with the mouse", [(675, 0, 0)]),
    ("sizes the window", [(561, 0, 0), (5, 0, words(640, 480)), (562, 0, 0)]),
    ("goes elsewhere and comes back", [(6, 0, 0), (6, 1, 0)]),
    ("closes the window", [(16, 0, 0)]),
]


def take_turn():
    if turns:
        name, messages = turns.pop(0)
        print "The player " + name
        post(*messages)
