"""Lets a game check its own sound. Its file `expected` needs the line `sound disk`."""
import array
import os


class Recording(object):
    """Records the client's sound from now on, or that of another program that writes to `path`."""

    def __init__(self, path="heard.raw"):
        self.path = path
        self.start = self.written()

    def written(self):
        # The file does not exist before the first sound.
        return os.path.getsize(self.path) // 4 * 4 if os.path.exists(self.path) else 0

    def wait(self, seconds):
        """Yield this to wait until `seconds` of sound have been recorded."""
        while self.written() - self.start < seconds * 48000 * 4:
            yield

    def levels(self):
        """Returns the peaks of the left and the right channel, from 0 to 1."""
        with open(self.path, "rb") as recorded:
            recorded.seek(self.start)
            samples = array.array("h", recorded.read(self.written() - self.start))
        return tuple(max(map(abs, samples[side::2]) or [0]) / 32768.0 for side in (0, 1))


def wait_for_mixer():
    """Yield this to wait until everything that has been mixed so far is in the file."""
    return Recording().wait(0.05)
