"""A player, as far as the client can tell: these messages go the way of the desktop's own."""
import ctypes

platform = ctypes.CDLL("libplatform.so")  # the one that the client has loaded
post_message = platform["_ZN8platform11PostMessageEijml"]
post_message.argtypes = ctypes.c_int, ctypes.c_uint, ctypes.c_ulong, ctypes.c_long
window = 1  # they are counted


def words(low, high):
    return (high & 0xffff) << 16 | low & 0xffff


def post(*messages):
    """Windows messages with wParam and lParam."""
    for message in messages:
        post_message(window, *message)
