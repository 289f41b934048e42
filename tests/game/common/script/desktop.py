"""Simulates a player's input: posts the same window messages as the desktop."""
import ctypes

platform = ctypes.CDLL("libplatform.so")  # already loaded by the client
post_message = platform["_ZN8platform11PostMessageEijml"]
post_message.argtypes = ctypes.c_int, ctypes.c_uint, ctypes.c_ulong, ctypes.c_long
window = 1  # handles are numbered from 1


def words(low, high):
    return (high & 0xffff) << 16 | low & 0xffff


def post(*messages):
    """Posts window messages. Each is a tuple of the message, wParam and lParam."""
    for message in messages:
        post_message(window, *message)
