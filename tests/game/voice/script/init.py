import os
import thread

import game3d
import hearing
import playing
from playing import show

MAIN_THREAD = thread.get_ident()
ADDRESS = open("address").read()


def record():
    show("voice.start_recording('none.wav', 'wav', 1, 100), voice.is_recording()")
    show(r"voice.start_recording('Res\said.amr', 'amr', 5, 8000), voice.is_recording()")
    while os.path.getsize("res/said.amr") < 6 + 30 * 21:  # 0.6 s
        yield
    show("voice.stop_recording(), voice.is_recording()")


def play():
    heard = {}

    def on_state(state, voice_id):
        assert thread.get_ident() == MAIN_THREAD
        heard.setdefault(voice_id, []).append(state)

    def until_ended(*ids):
        while not all(voice.VOICE_PLAYSTATE_END in heard.get(each, ()) for each in ids):
            yield

    voice.set_voice_cb(on_state)
    for volume in (), (2,):
        recording = hearing.Recording()
        yield until_ended(voice.play_voice("said.amr", *volume))
        yield hearing.wait_for_mixer()
        print "volume %s: %.1f %.1f" % ((volume,) + recording.levels())

    def replace_callback(state, voice_id):
        """The callback releases the last reference to itself while it runs."""
        if state == voice.VOICE_PLAYSTATE_PLAYING:
            voice.set_voice_cb(on_state)
            voice.stop_voice(voice_id)
            voice.play_voice(os.path.abspath("none.amr"))
            raise ValueError("goes on")

    with open("long.amr", "wb") as minute:
        minute.write("#!AMR\n" + open("res/said.amr", "rb").read()[6:] * 100)
    voice.set_voice_cb(replace_callback)
    del replace_callback
    yield until_ended(voice.play_voice(ADDRESS + "/long.amr"), 4)
    show("heard")
    show("voice.set_voice_cb(5)")


def recognize():
    baidu, empty = voice.get_recognizer("baidu"), voice.recognizer()
    show("baidu is voice.get_recognizer('baidu'), voice.get_recognizer('Baidu'), baidu, baidu.time_limits")
    show("empty, empty.name, empty.token, empty.user_id, empty.is_init, empty.time_limits")
    show("empty.initialize('a', 'b')")
    show("empty.recognize('a', 'amr', 8000, 1, '', None)")

    def recognize_file(service, wait):
        return service.recognize(r"res\Said.amr", "amr", 8000, 1, "english", wait)

    wait = playing.Wait()
    first = recognize_file(baidu, wait)
    answer = yield wait
    show("answer[0] == first, answer[1:]")

    # A service that does not answer must block neither the loader nor the end of the client.
    ostrel = voice.get_recognizer("ostrel")
    ostrel.initialize("hush", "me")
    recognize_file(ostrel, None)

    baidu.initialize("hush", "first user")
    wait = playing.Wait()
    second = recognize_file(baidu, wait)
    baidu.user_id = "second user"
    show("baidu.user_id = 5")
    answer = yield wait
    show("answer[0] == second > first, answer[1:], baidu.user_id, baidu.is_init")


def scenario():
    show("voice.__doc__, voice.stop_recording.__doc__.decode('gbk'), voice.convert_voice_sync('a', 'b')")
    yield record()
    yield play()
    yield recognize()
    voice.play_voice("said.amr")
    voice.start_recording("last.wav", "wav", 1, 8000)


def init(argument):
    global voice
    os.environ["no_proxy"] = "127.0.0.1"
    game3d.load_plugin("voice.dll")
    game3d.load_plugin("voice.dll")
    import voice


def start():
    playing.play(scenario())
