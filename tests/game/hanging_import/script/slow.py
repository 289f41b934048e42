import time

import init

init.is_importing.set()
while "slow.py', line" not in open("log.txt").read():  # the watchdog's answer
    time.sleep(0.01)
