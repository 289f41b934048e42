# Collects problems that a player would notice, immediately or after some hours.
import measuring

problems = {}  # the number of times, by text
frames = []      # processor time of the main thread in this round, in milliseconds
heaps = []       # heap in megabytes after each round
last = 0


def report(text):
    problems[text] = problems.get(text, 0) + 1


def step():
    """Call once per frame."""
    global last
    now = measuring.processor_time()
    frames.append(now - last)
    last = now


def finish_round():
    """Call where no terrain is loaded. The first two rounds are slower, because much is loaded for the first time."""
    frames.sort(reverse=True)
    slowest, slow = frames[len(frames) / 500], frames[len(frames) / 50]
    del frames[:]
    heaps.append(measuring.heap_in_use() >> 10)
    print "round %d: %d MB; one frame in 500 took %d ms, one in 50 %d" % (len(heaps), heaps[-1], slowest, slow)
    if len(heaps) > 2 and slowest > 8 * slow:
        report("some frames are far beyond the others")


def end():
    """Checks for leaks. The driver's memory varies, but leaks only grow. With a render thread the heap is between 130
    and 330 MB after the first round already, depending on the run."""
    with open("kivo.xml") as settings:
        kept = 200 if 'EnableRenderThread="true"' in settings.read() else 32
    if min(heaps[2:]) > max(heaps[:2]) + kept:
        report("the memory grows")
