import Queue

import init

init.is_waiting.set()
Queue.Queue().get()
