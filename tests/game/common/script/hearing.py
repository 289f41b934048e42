"""For games that listen to themselves: their `expected` has the line `sound disk`."""
import array
import os


class Ear(object):
    """Hears what the client plays from now on; or what another program plays into its own file."""

    def __init__(self, path="heard.raw"):
        self.path = path
        self.start = self.written()

    def written(self):
        # The first sound makes the file.
        return os.path.getsize(self.path) // 4 * 4 if os.path.exists(self.path) else 0

    def wait(self, seconds):
        """To be yielded: until so much has been heard."""
        while self.written() - self.start < seconds * 48000 * 4:
            yield

    def levels(self):
        """The peaks on the left and on the right, from 0 to 1."""
        with open(self.path, "rb") as heard:
            heard.seek(self.start)
            samples = array.array("h", heard.read(self.written() - self.start))
        return tuple(max(map(abs, samples[side::2]) or [0]) / 32768.0 for side in (0, 1))


def settle():
    """To be yielded: until what was mixed before now lies in the file."""
    return Ear().wait(0.05)
