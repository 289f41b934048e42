"""Packs kpk archives, as docs/formats.md describes them."""
import struct

MASK = 0xFFFFFFFF
STORED, ZLIB = 0, 1


def name_hash(data):
    """Hashes a member's path, which uses '\\', or its packed bytes. Both are padded with zeros to whole words."""
    mask, x, y = 0xF4FA8928, 0x37A8470E, 0x7758B42B
    data += "\0" * (-len(data) % 4)
    for word in struct.unpack("<%dI" % (len(data) / 4), data) + (0x9BE74448, 0x66F42C48):
        mask = (mask << 1 | mask >> 31) & MASK
        key = 0x267B0B11 ^ mask
        x, y = x ^ word, y ^ word
        p = x * (((key + y) & MASK | 0x02040801) & 0xBFEF7FDF)
        q = y * (((key + x) & MASK | 0x00804021) & 0x7DFEFBFF)
        total = (p & MASK) + (p >> 32) + (p >> 32 != 0)
        x = (total + (total >> 32)) & MASK
        total = (q & MASK) + (q >> 31 & MASK & ~1) + (q >> 63)
        y = (total + 2 * (total >> 32)) & MASK
    return x ^ y


def index(members):
    """Returns the archive's index. Members are tuples: path, packed bytes, unpacked size, compression, offset."""
    entries = [(name_hash(path), struct.pack("<6I", offset, len(packed), size, name_hash(packed), 0, code))
               for path, packed, size, code, offset in members]
    return "".join(struct.pack("<I", key) + rest for key, rest in sorted(entries))


def archive(path, text):
    """Returns an archive with one uncompressed member."""
    return (struct.pack("<4siQII", "KVPK", 1, 0, 1, 24 + len(text)) + text +
            index([(path, text, len(text), STORED, 24)]))
