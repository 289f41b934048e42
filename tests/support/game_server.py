#!/usr/bin/env python3
"""A game server on loopback for one session of two connections. It shares no code with the client.

Leaves public.pem and the file `address` in the current folder, and goes into the background. Each connection begins
with a signed challenge (1), which the client answers with its RSA-encrypted seed (2) before encryption begins. The
server then adds up the numbers that it receives (3) and sends each sum (4). It confirms (20) only the first two. When
the fourth number arrives, it closes the connection without processing it.
"""
import os
import socket
import struct
import subprocess

SUFFIX, ROTATIONS, MASK = b'salt', (1, 3, 0), 90


def openssl(*arguments, data=b''):
    return subprocess.run(('openssl',) + arguments, input=data, capture_output=True, check=True).stdout


def rc4(seed):
    key = [(byte * 257 >> ROTATIONS[i % 3] & 255) ^ MASK for i, byte in enumerate((seed + SUFFIX)[::-1])]
    state, j = list(range(256)), 0
    for i in range(256):
        j = (j + state[i] + key[i % len(key)]) & 255
        state[i], state[j] = state[j], state[i]
    i = j = 0
    while True:
        i = (i + 1) & 255
        j = (j + state[i]) & 255
        state[i], state[j] = state[j], state[i]
        yield state[(state[i] + state[j]) & 255]


def varint(number):
    return bytes([number]) if number < 128 else bytes([number & 127 | 128]) + varint(number >> 7)


class Connection:
    def __init__(self, listener):
        self.socket = listener.accept()[0]
        self.socket.settimeout(60)
        self.file = self.socket.makefile('rb')
        self.down = iter(int, 1)
        signed = openssl('pkeyutl', '-sign', '-inkey', 'private.pem', data=b'who is there?')
        self.send(0, b'\1' + varint(len(signed)) + signed)
        self.up = rc4(b'hello')
        seed = openssl('pkeyutl', '-decrypt', '-inkey', 'private.pem', data=self.receive()[1][3:])
        self.up, self.down = rc4(seed), rc4(seed)

    def send(self, number, body):
        self.socket.sendall(varint(number) + varint(len(body)) + bytes(byte ^ next(self.down) for byte in body))

    def read_varint(self):
        byte = self.file.read(1)[0]
        return byte if byte < 128 else byte - 128 + 128 * self.read_varint()

    def receive(self):
        number = self.read_varint()
        return number, bytes(byte ^ next(self.up) for byte in self.file.read(self.read_varint()))


def serve(listener):
    sums = []
    for last in 4, None:
        connection = Connection(listener)
        for number, total in enumerate(sums, 1):
            connection.send(number, struct.pack('>Bi', 4, total))
        while connection.file.peek(1):
            number, body = connection.receive()
            if number == last:
                break
            if number == len(sums) + 1:
                sums.append(sum(sums[-1:]) + struct.unpack('>Bi', body)[1])
                connection.send(number, struct.pack('>Bi', 4, sums[-1]))
            if number == 2:
                connection.send(0, struct.pack('>Bi', 20, number))
        connection.socket.shutdown(socket.SHUT_WR)


def listen():
    try:
        return socket.create_server(('::1', 0), family=socket.AF_INET6)
    except OSError:
        return socket.create_server(('127.0.0.1', 0))


if __name__ == '__main__':
    openssl('genrsa', '-out', 'private.pem', '1024')
    openssl('rsa', '-in', 'private.pem', '-pubout', '-out', 'public.pem')
    server = listen()
    server.settimeout(60)
    with open('address', 'w') as file:
        print(*server.getsockname()[:2], file=file)
    if os.fork() == 0:
        for stream in 1, 2:
            os.dup2(os.open('server.txt', os.O_WRONLY | os.O_CREAT), stream)
        serve(server)
