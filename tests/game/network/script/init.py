import game3d

game3d.load_plugin("zidaruz.dll")
game3d.load_plugin("qel.dll")
import _timer
import cc
import network
import render

host, port = open("address").read().split()
numbers = [1, 10, 100, 1000, 10000]


def on_challenge(signed):
    import calls
    print "the server asks:", network.rsa_decrypt(signed)
    network.set_rc4_seed("game", "hello", 1)
    network.enable_crypto("game", 1)
    calls.seed(network.rsa_encrypt("a secret"))
    network.set_rc4_seed("game", "a secret", 1)
    network.enable_send_proto("game", 1)
    network.enable_save_proto("game", 1)
    network.send_all_save_protocols("game")
    while numbers:
        calls.add(numbers.pop(0))


def on_sum(total):
    print "sum", total
    if total == 11111:
        game3d.exit()


def on_disconnect(reason, since_receive, since_send, peer, text):
    print "lost for", reason, peer == host, text
    state = cc.Director.getInstance().getRunningScene().getChildByTag(1)
    state.setString(text)
    print "and shown:", state.getString() == text
    _timer.TimerOnce(0.02, lambda: network.reconnect("game", host, port))


def init(argument):
    network.init_message_parser("parser", "calls")
    network.regist_one_make("parser", 1, "challenge", (("signed", "bytes"),), on_challenge, 0)
    network.regist_one_call("parser", 2, "seed", 0, 0, (("seed", "bytes"),), 1)
    network.regist_one_call("parser", 3, "add", 1, 1, (("number", "int32"),), 0)
    network.regist_one_make("parser", 4, "sum", (("total", "int32"),), on_sum, 0)
    network.regist_one_make("parser", 20, "confirm", (("id", "int32"),), on_sum, 0)
    network.add_special_proto_id("parser", network.PROTO_KEY_S2C_CONFIRM, 20)
    network.new_net("game", 5000000, 4096)
    network.set_protocol_parser("game", "parser")
    network.set_disconnect_func("game", on_disconnect)


def start():
    scene = cc.Scene.create()
    scene.addChild(cc.Label.createWithTTF("", "DejaVu Sans", 9), 0, 1)
    cc.Director.getInstance().runWithScene(scene)
    render.logic = _timer.TimerUpdate
    network.connect("game", host, port)
