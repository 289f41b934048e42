"""Python's debugger for a game that runs. With <python DebugPort="7778"/> in kivo.xml,

    python3 script/engine/jdb.py 7778

in a terminal stops the game where it next enters a script.
"""
import io
import os
import pdb
import signal
import socket
import struct
import sys


class Terminal(object):
    """The other end, as the file that pdb reads and writes."""

    def readline(self):
        C_debug.tell("")  # your turn
        return C_debug.wait_command() or "continue\n"  # none: the other end has gone

    def write(self, text):
        for start in range(0, len(text), 65535):
            C_debug.tell(text[start:start + 65535])

    def flush(self):
        pass


class Debugger(pdb.Pdb):
    """The engine calls the scripts anew in each frame: a step leads from the end of one call into the next."""

    def trace_dispatch(self, frame, event, argument):
        tracer = pdb.Pdb.trace_dispatch(self, frame, event, argument)
        if sys.gettrace():
            return tracer
        while frame:  # it is over: with a tracer, their errors would tell the line of the last step
            frame.f_trace = None
            frame = frame.f_back

    def stop_here(self, frame):
        if frame is self.stopframe or self.stoplineno == -1:
            return -1 < self.stoplineno <= frame.f_lineno
        while frame and frame is not self.stopframe:
            frame = frame.f_back
        return not frame

    def set_return(self, frame):
        self._set_stopinfo(frame, frame, -1)

    def do_clear(self, numbers):
        if numbers:
            return pdb.Pdb.do_clear(self, numbers)
        self.clear_all_breaks()  # pdb asks in the game's own terminal first
    do_cl = do_clear

    # What ends or restarts a program would raise in the game.
    do_run = do_restart = do_quit = do_q = do_exit = do_EOF = pdb.Pdb.do_continue


def start():
    """The client calls this when a terminal has connected. The last one's breakpoints still hold."""
    debugger.reset()
    debugger.botframe = sys._getframe()  # without one, pdb takes the next call for the program's start
    sys.settrace(debugger.trace_dispatch)


def talk(port):
    """Shows what the debugger says: two bytes with the length, then the text. An empty one asks for a line."""
    game = socket.create_connection(("localhost", port))
    told, typed = game.makefile("rb"), io.open(0, "rb")
    for length in iter(lambda: told.read(2), b""):
        text = told.read(*struct.unpack("<H", length))
        os.write(1, text)
        if not text:
            line = typed.readline()
            if line.strip() in (b"q", b"quit", b"exit") or not line:
                break
            game.sendall(struct.pack("<H", len(line)) + line)


if __name__ == "__main__":
    signal.signal(signal.SIGINT, signal.SIG_DFL)
    talk(int(sys.argv[1]))
else:
    import C_debug
    debugger = Debugger(stdin=Terminal(), stdout=Terminal())
