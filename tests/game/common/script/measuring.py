"""Measures the processor time and the memory of a game with the C library."""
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
    """Returns the processor time of this thread, in milliseconds."""
    time = Time()
    libc.clock_gettime(THREAD_CLOCK, ctypes.byref(time))
    return time.seconds * 1e3 + time.nanoseconds / 1e6


def heap_in_use():
    """Returns the allocated memory in KB. To find leaks, use this and not the size of the process, which also grows
    when the heap is fragmented."""
    gc.collect()
    heap = libc.mallinfo2()
    return (heap.uordblks + heap.hblkhd) >> 10
