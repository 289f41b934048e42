# Buys something all the time from tests/support/unsteady_server.py. Never turns `enable_send_proto` off.
import os
import random
import struct
import time

import game3d

game3d.load_plugin("qel.dll")
import _timer
import network
import render

host, port = open("address").read().split()
end = time.time() + float(os.environ.get("SECONDS", 10))
bought = refused = heard = 0
lags = []


def on_seed(seed):
    import calls
    network.set_rc4_seed("game", seed, 1)
    network.enable_crypto("game", 1)
    calls.log_in(0)


def on_welcome():
    network.enable_save_proto("game", 1)
    network.enable_send_proto("game", 1)
    _timer.TimerOnce(random.random() * 0.1, lambda: network.send_all_save_protocols("game"))


def on_news(number):
    global heard
    if number == -heard - 1:
        print "everything arrived;", refused, "refused; lag", sorted(lags)[len(lags) / 2], max(lags)
        game3d.exit()
    elif number != heard:
        print "news", number, "in place of", heard
    heard += 1


def on_loss(reason, *told):
    if reason not in (network.DISCONNECT_REASON_C_LOGOUT, network.DISCONNECT_REASON_C_PROTO_BUFFER_FULL):
        _timer.TimerOnce(random.random() * 0.3, lambda: network.reconnect("game", host, port))


def buy():
    global bought, refused, end
    import calls
    _timer.TimerUpdate()
    if not heard or not end:
        return
    for i in range(random.choice((0, 1, 3))):
        if calls.buy(bought):
            bought += 1
        else:
            refused += 1
    if time.time() > end and calls.total(bought):
        end = 0


def init(argument):
    network.init_message_parser("parser", "calls")
    number = (("number", "int32"),)
    for id, name, fields, handler in (
            (1, "seed", (("seed", "string"),), on_seed), (3, "welcome", (), on_welcome), (6, "news", number, on_news),
            (7, "time", (("time", "double"),), lambda sent: lags.append(time.time() - sent)),
            (8, "raises", (), lambda: 1 / 0), (9, "confirm", number, on_news)):
        network.regist_one_make("parser", id, name, fields, handler, 1)
    for id, name, keep in (2, "log_in", 0), (4, "buy", 1), (5, "total", 1), (10, "confirmed", 0):
        network.regist_one_call("parser", id, name, keep, keep, number, 1)
    network.add_special_proto_id("parser", network.PROTO_KEY_S2C_CONFIRM, 9)
    network.add_special_proto_id("parser", network.PROTO_KEY_C2S_CONFIRM, 10)
    network.new_net("game", 5000000, 64)
    network.set_protocol_parser("game", "parser")
    network.set_disconnect_func("game", on_loss)


def start():
    render.logic = buy
    network.connect("game", host, port)
