import os
import subprocess

import game3d

from init import look, on_ground, run, wait

# Dialogs need a display. So this starts the client again, on an invisible display that ends with it.
if os.environ["SDL_VIDEODRIVER"] == "offscreen":
    start = "setpriv", "--pdeathsig", "KILL"
    display = subprocess.Popen(start + ("Xvfb", "-displayfd", "1", "-screen", "0", "1024x768x24", "-nolisten", "tcp"),
                               stdout=subprocess.PIPE)
    os.environ.update(DISPLAY=":" + display.stdout.readline().strip(), SDL_VIDEODRIVER="x11",
                      DBUS_SESSION_BUS_ADDRESS="disabled:")
    subprocess.Popen(start + ("jwm",))
    subprocess.check_call("until xdotool get_num_desktops; do sleep 0.1; done", shell=True)  # until the window manager is ready
    os.execv("/proc/self/exe", ["client", "desktop"])

# Waits for the message box, saves the middle of the screen, and closes the box.
SAVE = """
xdotool search --sync --name "^My game$" && sleep 2
ffmpeg -loglevel error -f x11grab -draw_mouse 0 -video_size 640x360 -i $DISPLAY+192,204 -frames:v 1 desktop.jpg.1.png
xdotool key Escape
"""


def dialogs():
    """The page's text entry and message box."""
    hero.position = on_ground(-1.6, 0, 4.6)
    hero.rotate_y(2.9)
    look((-0.9, 1.7, -0.6), (-3.2, 0.9, 4.6), 42)
    run("def ask_to_quit")
    run("def ask_name")
    ask_name()
    game3d.set_inputview_location(100, 140, 200, 24)
    yield wait(1)
    subprocess.Popen(SAVE, shell=True)
    ask_to_quit()  # returns when the box is closed


PICTURES = dialogs,
