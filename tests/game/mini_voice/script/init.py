# The mini voice client is missing, runs, is started again, and dies.
import json
import os

import game3d
import playing
from playing import show


def init(argument):
    game3d.load_plugin("ruvomini.dll")


def start():
    playing.play(scenario())


def scenario():
    import ruvomini

    def until_message(text):
        while True:
            message = ruvomini.get_message()
            if text in message:
                print "heard", message
                return
            yield

    ruvomini.start()
    show("ruvomini.control('{}', 0), ruvomini.get_message(), ruvomini.set_speaker(), ruvomini.set_audience(), ruvomini.close()")
    show("ruvomini.control('{}')")

    os.rename("ruvomini/fake", "ruvomini/RuvoMini")
    ruvomini.start()
    yield until_message("start-mini")
    ruvomini.start()
    ruvomini.control(json.dumps({"do": "report(type='echo', switch=ARGUMENTS[0])"}), 7)
    yield until_message("echo")
    ruvomini.control(json.dumps({"do": "report(players=['player %d' % i for i in range(3000)])"}), 7)
    message = ""
    while not message:
        yield
        message = ruvomini.get_message()
    print "players in one text:", len(json.loads(message)["players"])

    ruvomini.close()
    ruvomini.start()
    yield until_message("start-mini")
    ruvomini.control(json.dumps({"do": "die()"}), 0)
    yield until_message("close-mini")

    # The game ends before this command is answered.
    ruvomini.start()
    yield until_message("start-mini")
    ruvomini.control(json.dumps({"do": "report(type='asleep'); time.sleep(1000)"}), 0)
    yield until_message("asleep")
