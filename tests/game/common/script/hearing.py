"""For games that listen to themselves: their `expected` has the line `sound disk`."""
import array
import os


class Ear(object):
    """Hears what the client plays from now on."""

    def __init__(self):
        self.start = self.written()

    @staticmethod
    def written():
        return os.path.getsize("heard.raw") // 4 * 4

    def wait(self, seconds):
        """To be yielded: until so much has been heard."""
        while self.written() - self.start < seconds * 48000 * 4:
            yield

    def levels(self):
        """The peaks on the left and on the right, from 0 to 1."""
        with open("heard.raw", "rb") as heard:
            heard.seek(self.start)
            samples = array.array("h", heard.read(self.written() - self.start))
        return tuple(max(map(abs, samples[side::2])) / 32768.0 for side in (0, 1))


def settle():
    """To be yielded: until what was mixed before now lies in the file."""
    return Ear().wait(0.05)
