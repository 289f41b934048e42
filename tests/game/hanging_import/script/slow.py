import time

import init

init.is_importing.set()
while "slow.py', line" not in open("log.txt").read():  # waits until the watchdog has logged this
    time.sleep(0.01)
