# 6. Sounds. The music is equally loud everywhere. The fire gets louder as the hero comes closer.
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
    rotation = view.camera.rotation_matrix
    audio.set_3d_listener(hero.hero.position, rotation.forward, rotation.up)


def play_music(on):
    audio.set_music_volume(1.0 if on else 0.0)
