"""Python's debugger for a running game. Add <python DebugPort="7778"/> to kivo.xml, start the game, and run

    python3 script/engine/jdb.py 7778

in a terminal. The game stops when it next calls a script.
"""
import io
import os
import pdb
import signal
import socket
import struct
import sys


class Terminal(object):
    """The file through which pdb reads from the connected terminal and writes to it."""

    def readline(self):
        C_debug.tell("")  # an empty text asks the terminal for a command
        return C_debug.wait_command() or "continue\n"  # None if the terminal has disconnected

    def write(self, text):
        for start in range(0, len(text), 65535):
            C_debug.tell(text[start:start + 65535])

    def flush(self):
        pass


class Debugger(pdb.Pdb):
    """Steps from the end of one script call into the next one, because the engine calls the scripts in every frame."""

    def trace_dispatch(self, frame, event, argument):
        tracer = pdb.Pdb.trace_dispatch(self, frame, event, argument)
        if sys.gettrace():
            return tracer
        # Tracing is over. Remove the tracer from all frames, or tracebacks would show the line of the last step.
        while frame:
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
        self.clear_all_breaks()  # pdb would first ask for confirmation in the game's own terminal
    do_cl = do_clear

    # In pdb, these commands raise an exception to end or restart the program. Here they only continue the game.
    do_run = do_restart = do_quit = do_q = do_exit = do_EOF = pdb.Pdb.do_continue


def start():
    """Called by the client when a terminal has connected. Breakpoints from earlier connections stay set."""
    debugger.reset()
    debugger.botframe = sys._getframe()  # otherwise pdb takes the next call for the start of the program
    sys.settrace(debugger.trace_dispatch)


def talk(port):
    """Prints the debugger's texts and sends it the lines that the user types. Each text begins with two bytes for its
    length. An empty text asks for a line."""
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
