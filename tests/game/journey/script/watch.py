# What a player would notice, and what he would notice after some hours.
import measuring

complaints = {}  # and how often
frames = []      # milliseconds of the main thread, in this round
heaps = []       # megabytes, after each round
last = 0


def complain(text):
    complaints[text] = complaints.get(text, 0) + 1


def step():
    """Once a frame."""
    global last
    now = measuring.processor_time()
    frames.append(now - last)
    last = now


def end_round():
    """To be called where there is no land. In the first two rounds much is new, and takes its time."""
    frames.sort(reverse=True)
    slowest, slow = frames[len(frames) / 500], frames[len(frames) / 50]
    del frames[:]
    heaps.append(measuring.heap_in_use() >> 10)
    print "round %d: %d MB; one frame in 500 took %d ms, one in 50 %d" % (len(heaps), heaps[-1], slowest, slow)
    if len(heaps) > 2 and slowest > 8 * slow:
        complain("some frames are far beyond the others")


def end():
    """The driver keeps now more, now less; what leaks is never given back. With a render thread it
    is between 130 and 330 MB already after the first round, from run to run."""
    with open("kivo.xml") as settings:
        kept = 200 if 'EnableRenderThread="true"' in settings.read() else 32
    if min(heaps[2:]) > max(heaps[:2]) + kept:
        complain("the memory grows")
