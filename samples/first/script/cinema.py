# 5. The open-air cinema: a video on a model of the scene. It gets louder as the hero comes closer.
import render

import hero

VIDEO = "res/cinema/sunset.mp4"  # a path in the file system, not in the resources

player = screen = None


def enter(scene):
    global player, screen
    import media
    screen = scene.get_model("screen")
    player = media.video_player_textured()
    player.looping = True
    player.video_size_changed_callback = show_video
    if player.open(VIDEO):
        player.start()


# Called with the first image of the video. Before that, the player has no data provider.
def show_video(player, width, height):
    screen.all_materials.set_texture("Tex0", render.texture("video", data_provider=player.fetch_data_provider()))


def step():
    volume = min(6 / (screen.position - hero.hero.position).length, 1) ** 2
    player.set_volume(volume, volume)
