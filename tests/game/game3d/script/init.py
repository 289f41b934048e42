import game3d
import render

from steps import Steps, show


# The engine's modules that bring script modules of their own.
PLUGINS = """world terrain collision detour ruvomini voice zidaruz kvmedia kvruvolive kvapp qel social world2d
             physics2d""".split()


def init(argument):
    show("game3d.get_config_attribute('client', 'Title')")
    show("game3d.get_config_attribute('render', 'EnableRenderThread') in ('true', 'false')")
    show("game3d.get_doc_dir()[len(game3d.get_root_dir()):]")
    show("game3d.set_window_size(900, 700, 32, game3d.WINDOW_TYPE_NORMAL)")
    game3d.set_window_pos(50, 20)
    show("game3d.set_frame_rate(0), game3d.set_frame_rate(50)")


def start():
    show("game3d.get_config_attribute('client', 'Title')")
    print "plug-ins load:", set(game3d.load_plugin(name + ".dll") for name in PLUGINS)
    show("game3d.load_plugin('render.dll')")
    game3d.activate_timer(game3d.register_timer(20.0, on_timer), True)
    steps = started, sized, full_screen, windowed, by_render, back, restore_size, desktop, dialogs, measured, \
        game3d.exit
    render.logic = Steps(10, *steps)


def on_timer():
    show("'called by a timer'")
    game3d.unregister_timer(64)
    game3d.delay_exec(20, show, ("'called later'",))


def started():
    show("game3d.get_window_size()")
    show("game3d.get_frame_rate(), game3d.get_frame_count() > 5")
    show("game3d.get_window_pos()")
    game3d.set_window_pos(30, 40)
    show("game3d.get_window_pos()")
    show("game3d.set_resolution(1280, 720)")
    show("game3d.set_window_size(0, -5, 32, 1)")
    show("game3d.set_window_size(640, 480, 16, 1)")


def sized():
    show("game3d.get_window_size()")
    show("profiling.get_device_info()")
    show("game3d.set_window_size(640, 480, 32, game3d.WINDOW_TYPE_FULLSCREEN)")


def full_screen():
    show("game3d.get_window_size()[3]")
    # It keeps the desktop's resolution, whatever is asked for next.
    show("game3d.set_window_size(800, 600, 32, game3d.WINDOW_TYPE_FULLSCREEN), game3d.get_window_size()[:2]")
    show("game3d.set_window_size(640, 480, 32, game3d.WINDOW_TYPE_NORMAL)")


def windowed():
    show("game3d.get_window_size()")


def by_render():
    print "by render:", render.set_render_mode(640, 480, 32, False), game3d.get_window_size()[:4]


def back():
    print "by render:", render.set_render_mode(640, 480, 32, True), game3d.get_window_size()[:4]
    game3d.set_window_size(640, 480, 32, game3d.WINDOW_TYPE_FULLSCREEN)


def restore_size():
    game3d.set_window_size(1024, 768, 32, game3d.WINDOW_TYPE_NORMAL)


def desktop():
    print "as large as the screen was:", game3d.get_window_size()[:4]
    show("game3d.is_key_down(65), game3d.is_key_on(20), game3d.get_all_key_state()")
    show("game3d.set_clipboard_text('\xe4\xbd\xa0'), game3d.get_clipboard_text()")
    game3d.enable_input_delta_time(False)
    show("game3d.get_input_delta_time()")
    game3d.enable_input_delta_time(True)
    show("game3d.get_input_delta_time() < 1")
    show("game3d.get_cursor_pos(), game3d.get_window_handle(), hex(game3d.get_window_style())")
    show("game3d.get_acceleration(), game3d.activate_gyroscope(True, 0.1)")
    game3d.activate_ime()
    game3d.deactivate_ime()
    game3d.show_vk(True)
    game3d.set_vk_type(game3d.VKB_URL)
    game3d.flash_window()
    game3d.enable_game_gesture(False)
    game3d.clear_garbage()


def dialogs():
    def print_call(name):
        return lambda *arguments: show("%r, %r" % (name, arguments))
    # Nobody sits before this screen: boxes are closed at once.
    game3d.show_msg_box("Only one button")
    game3d.show_msg_box("One button that tells", "Title", print_call("ok"), None)
    game3d.show_msg_box("Two buttons", "Title", print_call("ok"), print_call("cancel"))
    show("game3d.pick_image_ex([], show)")
    show("game3d.play_video('a.mp4'), game3d.schedule_notice(), game3d.get_network_type(), game3d.get_info_plist('a')")
    show("game3d.get_app_name(), game3d.get_battery_level(), len(game3d.get_ip_infos())")
    show("game3d.ostrel_universal_log_info().split(',')[0], game3d.get_snagwell_device_info('a')")
    show("game3d.get_snagwell_device_info(5)")
    game3d.set_broadcast_live_start_callback(show)
    game3d.web_view_url_cb(None)


def measured():
    show("game3d.get_platform()")
    device = game3d.get_render_device(), render.get_adapter_info()[5]
    print device, "is a known device:", device in ((game3d.DEVICE_GL, "GL"), (0, "DirectX 9"))
    print "no film, no FFmpeg:", "libavcodec" not in open("/proc/self/maps").read()
    show("profiling.get_logic_rate() > 0, profiling.get_process_mem_used() > 1 << 20")
