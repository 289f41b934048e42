# The game connects to its own log console, like a developer who reads the log and types commands.
import socket
import sys

import game3d
import render

console = None
answer = None


def init(argument):
    pass


def start():
    global console
    console = socket.create_connection(("127.0.0.1", PORT))
    console.setblocking(False)
    render.logic = watch


def watch():
    print "a line of this frame"
    try:
        seen = console.recv(4096)
    except socket.error:
        return
    lines = [line for line in seen.splitlines() if "of this frame" in line]  # the engine may log something first
    if not lines:
        return
    print "the console shows", lines[0].split("] ")[-1]
    console.sendall("$import init; init.answer = 6 * 7\nhow are you?\n")
    render.logic = None


def on_command(text):
    print "asked", repr(text), "and told", answer
    print "after", game3d.get_latest_logs(2)[0].split("] ")[-1]
    sys.exit()
