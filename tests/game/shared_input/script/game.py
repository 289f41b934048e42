"""The game behind the window. It records its events as (message, button or key)."""
LETTER = 65
heard = []
is_typing = lambda: False


def on_mouse_msg(message, button):
    if message != 10:
        heard.append((message, button))


def on_key_msg(message, key):
    if key != LETTER or not is_typing():  # handles a shortcut
        heard.append((message, key))
