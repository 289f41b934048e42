import atexit
import os
import socket

import game3d

restarted = alone = False
TOKEN = "restarting in " + os.getcwd()


def is_open(port):
    # Not 127.0.0.1, which local tools use: RemoteTools has opened the port to all addresses.
    return socket.socket().connect_ex(("127.0.0.2", port)) == 0


def init(argument):
    global restarted, alone
    restarted = argument == "--Restart"
    alone = game3d.single_run(TOKEN)
    print "second run" if restarted else "first run"


def start():
    if not restarted:
        os.chdir("/")  # the next run must start in the game's folder anyway
        game3d.restart()
        return
    with open("unfinished", "w") as report:
        print >> report, "the viewer's port answers:", is_open(VIEWER_PORT)
        print >> report, "the log's port answers:", is_open(LOG_PORT)
        print >> report, "alone:", alone, "and with the outer game's token:", game3d.single_run(os.path.dirname(os.getcwd()))
        print >> report, "in the log:", [run for run in ("first run", "second run") if run in open("log.txt").read()]
    atexit.register(os.rename, "unfinished", "report.txt")
    game3d.exit()
