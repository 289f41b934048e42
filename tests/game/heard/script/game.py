# The client calls on_key for each key.
on_key = None


def on_key_msg(message, key):
    if on_key:
        on_key()
