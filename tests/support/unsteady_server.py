#!/usr/bin/env python3
"""A game server on loopback with an unreliable connection, for one player who buys something all the time.

Writes its address to the file `address` in the current folder, and goes into the background. It floods the client with
messages that are unknown or whose handler raises an exception, and delays both directions. It closes the connection at
random, even within a message, so that messages on their way are lost. It keeps its own news until the client has
confirmed them, and ignores messages of the client that it has already received. If messages are missing, it logs that
to server.txt.
"""
import asyncio
import os
import random
import secrets
import struct
import time

from game_server import rc4, varint

SEED, LOGIN, WELCOME, BUY, TOTAL, NEWS, TIME, RAISES, CONFIRM, CONFIRMED, UNKNOWN = range(1, 12)
bought, news = [], []
last = confirmed = lines = 0
seen = time.monotonic()


class Line:
    def __init__(self, reader, writer):
        self.reader, self.writer = reader, writer
        self.down = iter(int, 1)
        self.waiting = asyncio.Queue()
        self.has_login = False

    def send(self, number, body):
        self.waiting.put_nowait(varint(number) + varint(len(body)) + bytes(byte ^ next(self.down) for byte in body))

    async def read_varint(self):
        byte = (await self.reader.readexactly(1))[0]
        return byte if byte < 128 else byte - 128 + 128 * await self.read_varint()

    async def listen(self):
        seed = secrets.token_hex(8).encode()
        self.send(0, bytes([SEED]) + varint(len(seed) + 1) + seed + b'\0')
        up, self.down = rc4(seed), rc4(seed)
        while True:
            number, length = await self.read_varint(), await self.read_varint()
            body = bytes(byte ^ next(up) for byte in await self.reader.readexactly(length))
            if random.random() < 0.01:
                await asyncio.sleep(random.random() * 0.3)
            self.take(number, body[0], *struct.unpack('>i', body[1:]))

    def take(self, number, kind, value):
        global last, confirmed
        if kind == LOGIN:
            self.has_login = True
            self.send(0, bytes([WELCOME]))
            for i, item in enumerate(news[confirmed:], confirmed + 1):
                self.send(i, item)
        elif not self.has_login:
            return
        elif kind == CONFIRMED:
            confirmed = max(confirmed, value)
        elif number > last:
            if number != last + 1:
                print('packets', last + 1, 'to', number - 1, 'are lost', flush=True)
            last = number
            if random.random() < 0.3:
                self.send(0, struct.pack('>Bi', CONFIRM, last))
            if kind == BUY:
                bought.append(value)
            elif kind == TOTAL:
                is_right = bought == list(range(value))
                print(len(bought), 'of', value, 'arrived in', lines, 'connections', flush=True)
                self.tell(-len(news) - 1 if is_right else 0)

    def tell(self, value):
        news.append(struct.pack('>Bi', NEWS, value))
        self.send(len(news), news[-1])

    async def talk(self):
        while True:
            await asyncio.sleep(random.random() * 0.02)
            if not self.has_login:
                continue
            for _ in range(random.choice((1, 1, 1, 300))):
                self.send(0, bytes([random.choice((UNKNOWN, RAISES))]))
            self.tell(len(news))
            self.send(0, struct.pack('>Bd', TIME, time.time()))

    async def write(self):
        while True:
            self.writer.write(await self.waiting.get())
            if random.random() < 0.0002:
                await asyncio.sleep(random.random() * 0.3)


async def serve(reader, writer):
    global lines, seen
    lines += 1
    seen = time.monotonic()
    line = Line(reader, writer)
    tasks = [asyncio.create_task(task()) for task in (line.listen, line.talk, line.write)]
    await asyncio.wait(tasks, timeout=random.random() * 2, return_when=asyncio.FIRST_COMPLETED)
    for task in tasks:
        task.cancel()
    await asyncio.gather(*tasks, return_exceptions=True)
    if not line.waiting.empty():
        writer.write(line.waiting.get_nowait()[:2])
    random.choice((writer.close, writer.transport.abort))()


async def main():
    server = await asyncio.start_server(serve, '127.0.0.1', 0)
    with open('address', 'w') as file:
        print(*server.sockets[0].getsockname(), file=file)
    while time.monotonic() - seen < 30:  # without connections for that long, the player has left
        await asyncio.sleep(1)


if __name__ == '__main__':
    if os.fork() == 0:
        for stream in 1, 2:
            os.dup2(os.open('server.txt', os.O_WRONLY | os.O_CREAT), stream)
        asyncio.run(main())
    else:
        while not os.path.exists('address') or not os.path.getsize('address'):
            time.sleep(0.05)
