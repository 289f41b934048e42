# 6. Sounds. Music plays in the head; the fire is heard from where it burns, by the hero's ears.
import audio
from math3d import vector

import hero
import view

fire = None


def enter(scene):
    global fire
    audio.load_events("sounds/valley.fev")
    audio.play_cue("evening")
    fire = audio.event("valley/camp/fire")
    fire.set_3d_setting(scene.get_sfx("fire").position, vector(0, 0, 0))
    fire.start()


def step():
    turned = view.camera.rotation_matrix
    audio.set_3d_listener(hero.hero.position, turned.forward, turned.up)


def play_music(on):
    audio.set_music_volume(1.0 if on else 0.0)
