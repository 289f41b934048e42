"""What a game costs, as the C library tells it."""
import ctypes
import gc


class Time(ctypes.Structure):
    _fields_ = [("seconds", ctypes.c_long), ("nanoseconds", ctypes.c_long)]


class Heap(ctypes.Structure):
    _fields_ = [(name, ctypes.c_size_t) for name in ("arena", "ordblks", "smblks", "hblks", "hblkhd", "usmblks",
                                                     "fsmblks", "uordblks", "fordblks", "keepcost")]


THREAD_CLOCK = 3

libc = ctypes.CDLL(None)
libc.mallinfo2.restype = Heap


def processor_time():
    """Milliseconds that this thread has had."""
    time = Time()
    libc.clock_gettime(THREAD_CLOCK, ctypes.byref(time))
    return time.seconds * 1e3 + time.nanoseconds / 1e6


def heap_in_use():
    """In KB. It says whether anything leaks, while the process also grows because its heap gets holes."""
    gc.collect()
    heap = libc.mallinfo2()
    return (heap.uordblks + heap.hblkhd) >> 10
