# A player's way from login to logout through a publishing channel. The channel's library calls back on its own threads.
import json
import thread

import game3d
import playing
from playing import Wait, show


def init(argument):
    game3d.load_plugin("social.dll")


def start():
    playing.play(scenario())


def scenario():
    import social
    channel = social.get_channel()
    channel.__init__()
    show("channel, channel.distribution_channel, channel.sdk_version, channel.platform, channel.udid")
    for attempt in range(2):
        channel.init_sdk_callback = done = Wait()
        channel.initialize("app")
        code, = yield done
        show("code, channel.is_init")

    channel.set_prop_int("GAMEID", 7)
    channel.set_prop_str("APP_NAME", "100%s")
    channel.set_user_info("USERINFO_NAME", "")
    channel.set_user_info("", "dropped")
    show("channel.get_prop_int('GAMEID', 1), channel.get_prop_int('CPID', 5), map(channel.get_prop_str, ['APP_NAME', ''])")
    show("map(channel.get_pay_channel_by_pid, ['gold', 'lead'])")

    heard, main = [], thread.get_ident()

    def on_login(code):
        channel.login_callback = None
        heard.append((channel.is_login, thread.get_ident() == main))
        raise ValueError("on purpose")
    channel.login_callback = on_login
    channel.order_callback = paid = Wait()
    channel.login()
    show("channel.order_product('gold', 'o1')")
    text, = yield paid
    show("heard")
    print json.dumps(json.loads(text, object_pairs_hook=lambda pairs: [p for p in pairs if p[1] != ""]))

    channel.order_callback = lambda text: heard.append(json.loads(text)["productCount"])
    channel.logout_callback = done = Wait()
    channel.order_product_ex("gold", "o2", "extra", -1, "a chest")
    channel.order_product("gold", "o3", 3)
    channel.logout()
    yield done
    show("heard[1:], channel.is_login")

    channel.open_manager()
    channel.open_web_view("http://localhost/survey")
    yield playing.save("shot.png")
    for image in ("shot.png", "broken.png", "missing.png", "script", None):
        social.qzsdk_share_to_friend(social.SOCIAL_WEIXIN, "title", "", "link", image, 1)
    social.qzsdk_share_to_friend(5, "to nobody", "", "", None, 0)
    channel.exit_app()
