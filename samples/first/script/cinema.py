# An open-air screen beside the yard, on which a short film goes round.
import render
from math3d import vector

import yard

FILM = "res/cinema/sunset.mp4"  # a path of the machine, not of the resources

player = screen = None


def open_up(scene):
    global player, screen
    import media
    import world
    screen, stand = world.model("cinema/screen.gim", scene), world.model("cinema/stand.gim", scene)
    for model in screen, stand:
        model.set_placement(vector(6.5, yard.GROUND + 2.4, 6.5), vector(1, 0, 1), vector(0, 1, 0))  # outside the flight
    player = media.video_player_textured()
    player.looping = True
    player.video_size_changed_callback = project
    if player.open(FILM):
        player.start()


# With the first picture: only then is there a provider.
def project(player, width, height):
    screen.all_materials.set_texture("Tex0", render.texture("film", data_provider=player.fetch_data_provider()))
