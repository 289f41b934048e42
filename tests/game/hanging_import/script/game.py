# The game is in init.py.
