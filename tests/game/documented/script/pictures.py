"""More promises: those of the pages on pictures, shaders and effects."""
import glob
import os

from math3d import vector2

import playing
from desktop import post, words
from promises import differing, example, leave_only, paint_banner


def glass(pane, stage, vector, **names):
    pane.remove_from_parent()
    stage.add_object(pane)
    stage.ambient_color = 0xffffffff
    pane.visible, pane.position, pane.scale = False, vector(0.5, 0.5, -1), vector(0.5, 0.5, 0.5)
    yield
    plain = yield playing.look()
    pane.visible = True
    yield
    bent = yield playing.look()
    pane.visible = False
    assert 50 < len(differing(plain, bent)) < 1000, len(differing(plain, bent))
    assert set(bent.pixels) - set(plain.pixels) < set(bent.pixels) and not bent.count(0)


def reflection(shiny_floor, crate, stage, render, vector, **names):
    shiny_floor.remove_from_parent()
    stage.add_object(shiny_floor)
    stage.ambient_color = 0xff808080
    shiny_floor.position = vector(0, 0, -2.5)
    yield
    plain = yield playing.look()
    crate.show_ext_technique(render.EXT_TECH_REFLECT, True)
    for _ in range(3):  # the engine creates the texture, draws the crate into it, and shows it
        reflecting = yield playing.look()
    assert len(differing(plain, reflecting)) > 100, len(differing(plain, reflecting))
    shiny_floor.all_materials.set_macro("INSTANCE_TYPE", "INSTANCE_TYPE_PRS")  # as HardwareInstancing does
    shiny_floor.all_materials.rebuild_tech()
    instanced = yield playing.look()
    assert len(differing(reflecting, instanced)) < 50, len(differing(reflecting, instanced))


def ember(game3d, world, stage, vector, **names):
    effect, greens = world.sfx("ember.sfx", scene=stage), []
    effect.position = vector(0, 0.5, -3)
    for time in 0.2, 1.5:
        game3d.set_scene_delta_time(1000 / 30.0)
        yield playing.until(lambda: effect.cur_time > time)
        game3d.set_scene_delta_time(0)
        game3d.set_global_speed_rate(0)  # a busy machine draws later
        seen = yield playing.look()
        game3d.set_global_speed_rate(1)
        middle = seen.at(48, 32)
        greens.append(middle >> 8 & 255)
        assert middle >> 16 > 100, hex(middle)
    effect.destroy()
    assert greens[0] > 2 * greens[1], greens


def states(crate, stage, **names):
    """All exist, and what a pass says of blending holds in an opaque material, too."""
    assert crate.all_materials.set_technique(1, "shader/states.fx::TShader")
    stage.background_color = 0xff800000
    added = "pass { RS_Blend = true; RS_BlendSrcFactor = FactorOne; RS_BlendDstFactor = FactorOne;"
    with open("res/shader/plain.kfx") as plain, open("res/shader/added.kfx", "w") as made:
        made.write(plain.read().replace("pass {", added))
    crate.all_materials.set_technique(1, "shader/added.fx::TShader")
    crate.all_materials.transparent_mode = 1
    yield
    seen = yield playing.look()
    assert seen.at(48, 32) == 0x8000ff, hex(seen.at(48, 32))


def painting(cc, ui, paper, before, copy, stage, crate, **names):
    crate.visible = False
    leave_only(ui, paper)
    paper.setPosition(48, 32)
    spots = (14, 48), (24, 40), (60, 40)  # red, erased, never painted
    yield
    erased = yield playing.look()
    copy(before, paper)
    yield
    undone = yield playing.look()
    image = paper.newImage()
    assert image.saveToFile("painted.png", False)
    image.release()
    read = cc.Image.create()
    assert read.initWithImageData(open("painted.png", "rb").read()) and read.hasAlpha()
    photo = cc.Texture2D.create()
    assert photo.initWithImage(read) and cc.Sprite.createWithTexture(photo).getContentSize().width == 96
    saved = [read.getData()[4 * (96 * y + x):][:4] for x, y in spots]
    assert saved == ["\0\0\xff\xff", "\0\0\xff\xff", "\0\0\0\0"], saved
    assert [seen.at(*spots[0]) for seen in (erased, undone)] == [0xff0000] * 2
    assert erased.at(*spots[1]) == erased.at(*spots[2]) != undone.at(*spots[1]) == 0xff0000
    for message, x in (513, 40), (512, 80), (514, 80):  # down, move, up
        post((message, int(message != 514), words(x, 24)))
        yield playing.look()
    seen = yield playing.look()
    assert seen.at(*spots[2]) == undone.at(*spots[2]) and seen.at(60, 24) == 0x0000ff, hex(seen.at(60, 24))


def pixels(minimap, stage, cc, world2d, **names):
    canvas, shown = world2d.canvas(), world2d.image2d(minimap, "minimap")
    canvas.add_object(shown)
    shown.position = vector2(48, 32)
    yield
    seen = yield playing.look()
    assert (seen.at(26, 20), seen.count(0xff0000)) == (0xff0000, 1)
    reader = cc.RenderTexture.create(64, 64)
    reader.retain()
    picture = cc.Sprite.createWithTexture(cc.Texture2D.createWithITexture(minimap))
    picture.setPosition(32, 32)
    reader.begin()
    picture.visit()
    reader.end()
    yield playing.look()  # not every step of the game is drawn
    image = reader.newImage()
    read = image.getData()
    image.release()
    assert read.index("\xff\0\0\xff") == 4 * (20 * 64 + 10)


def screenshots(**names):
    yield playing.until(lambda: os.path.exists("shots/end.png"))
    with open("shots/end.png", "rb") as shot:
        assert shot.read(4) == "\x89PNG"


def fog_of_war(scene, camera, vector, world, plate, label, panel, uncover, **names):
    """Effects show below it, and it opens wherever somebody goes."""
    plate.visible = label.visible = panel.visible = False  # they lie over all
    scene.background_color = 0xff808080
    camera.set_placement(vector(-2.7, 10, 0.3), vector(0, -1, 0), vector(0, 0, 1))  # beside the hero and his ray
    yield
    seen = yield playing.look()
    bright = sum(pixel > 0x404040 for pixel in seen.pixels)  # others run about there, so no single pixel tells
    assert bright > 1000 and seen.at(2, 2) == 0, (bright, hex(seen.at(2, 2)))
    write_still()
    puff = world.sfx("fx/still.sfx", scene=scene)
    puff.position = vector(-2.7, 1, 0.3)
    while (yield playing.look()).count(0xffffff) < 100:
        pass  # a game that is late leaves pictures out
    puff.destroy()
    uncover(vector(-7, 0, 3))
    while (yield playing.look()).at(2, 2) == 0:
        pass


def clip(ship, canvas, **names):
    ship.position, canvas.visible = vector2(48, 50), True
    yield
    seen = yield playing.look()
    assert seen.at(48, 50) == 0xf0b050, hex(seen.at(48, 50))


def hard_pixels(hard, render, world2d, stage, **names):
    picture = render.texture.create_empty(2, 2, render.PIXEL_FMT_A8R8G8B8)
    colours = picture.get_data()
    for index, colour in enumerate((0xffff0000, 0xff00ff00, 0xff0000ff, 0xffffff00)):
        colours[index] = colour
    picture.flush_data(colours)
    canvas, shown, counts = world2d.canvas(), world2d.image2d(picture, "picture"), []
    canvas.add_object(shown)
    shown.position, shown.scale = vector2(48, 32), vector2(48, 32)  # over all
    for material in None, hard:
        shown.set_mtl(material)
        yield
        seen = yield playing.look()
        counts.append(len(set(seen.pixels)))
    assert counts[0] > 100 and counts[1] == 4, counts


def flat_view(stage, view, vector, **names):
    def spread():
        near, far = [view.world_to_screen(vector(0.5, 0, z)) for z in (0, 50)]
        return abs(near[0] - far[0])
    view.set_placement(vector(0, 0, -10), vector(0, 0, 1), vector(0, 1, 0))
    view.set_ortho(96 / 50.0, 64 / 50.0, 1, 100)
    yield
    assert spread() < 0.01
    right = view.world_to_screen(vector(0.5, 0, 0))[0] - view.world_to_screen(vector(0, 0, 0))[0]
    assert abs(right - 25) < 0.01, right
    view.aspect = 1.5
    yield
    assert spread() > 1


def sharp_letters(cc, **names):
    director, whites = cc.Director.getInstance(), []
    director.getOpenGLView().setDesignResolutionSize(24, 16, cc.RESOLUTIONPOLICY_SHOW_ALL)
    for factor in 1, 4:
        director.setContentScaleFactor(factor)
        screen = cc.Scene.create()
        (director.replaceScene if director.getRunningScene() else director.runWithScene)(screen)
        text = cc.Label.createWithSystemFont("HI", "DejaVu Sans", 12)
        text.setPosition(12, 8)
        screen.addChild(text)
        yield
        yield
        seen = yield playing.look()
        whites.append(seen.count(0xffffff))
    director.setContentScaleFactor(1)
    director.getOpenGLView().setDesignResolutionSize(0, 0, 0)
    assert whites[1] > 2 * whites[0], whites


def sheets(render, **names):
    sheet = render.texture("flame.spr")
    assert (sheet.frame_count, sheet.time_length) == (2, 400), (sheet.frame_count, sheet.time_length)


def write_still():
    with open("res/fx/still.sfx", "w") as made:
        made.write('<FxGroup><Sprite Texture="camp/puff.png" Radius="1" FxLifeSpan="9"/></FxGroup>')


def effects_in_a_pause(game3d, crate, world, stage, vector, **names):
    crate.visible = False
    write_still()
    game3d.set_global_speed_rate(0)
    yield
    plain = yield playing.look()
    puff = world.sfx("fx/still.sfx", scene=stage)
    puff.position, shows = vector(0, 0.5, 0), []
    for _ in range(2):
        yield
        yield
        seen = yield playing.look()
        shows.append(seen != plain)
        puff.set_curtime_directly(0.01)
    game3d.set_global_speed_rate(1)
    assert shows == [False, True], shows
    alive = [puff]
    try:
        while len(alive) < 2000:
            alive.append(world.sfx("fx/still.sfx", scene=stage))
    except RuntimeError:
        assert len(alive) == 1000, len(alive)
    for one in alive:
        one.destroy()


def smoke(game3d, stage, view, vector, world, **names):
    """It rises well above its chimney."""
    view.set_placement(vector(100, 2, -6), vector(0, 0, 1), vector(0, 1, 0))
    game3d.set_scene_delta_time(1000 / 30.0)
    rising = world.sfx("smoke.sfx", scene=stage)
    rising.position = vector(100, 0, 0)
    while rising.cur_time < 4:
        yield
    seen = yield playing.look()
    rising.destroy()
    game3d.set_scene_delta_time(0)
    top, two_metres = seen.box(seen.at(0, 0))[1], view.world_to_screen(vector(100, 2, 0))[1]
    assert top < two_metres, (top, two_metres)


def merged_effects(stage, view, vector, world, render, **names):
    """Before a pane that is nearer, unless they say otherwise."""
    with open("res/common/shader/veil.kfx") as veil, open("res/common/shader/pane.kfx", "w") as made:
        made.write(veil.read().replace("MUL_TEXTURE", "MUL_DIFFUSE"))
    pane = world.primitives(stage)
    pane.create_poly4([((-2, 2, 0), (2, 2, 0), (2, -2, 0), (-2, -2, 0), 0xe000ff00)])
    pane.position = vector(100, 0, -2)
    pane.set_technique(render.technique(1, "common/shader/pane.fx", "TShader"))
    view.set_placement(vector(100, 0, -6), vector(0, 0, 1), vector(0, 1, 0))
    reds = []
    for name, more in ("merged", ""), ("placed", 'CanMergeRender="false"'):
        with open("res/fx/%s.sfx" % name, "w") as made:
            made.write('<FxGroup><Sprite Texture="camp/puff.png" BlendMode="0" Radius="1" FxLifeSpan="9" %s/></FxGroup>' % more)
        puff = world.sfx("fx/%s.sfx" % name, scene=stage)
        puff.position = vector(100, 0, 2)
        yield
        yield
        seen = yield playing.look()
        reds.append(seen.at(48, 32) >> 16)
        puff.destroy()
    pane.destroy()
    assert reds[0] > 150 and reds[1] < 60, reds


def fast_emitters(game3d, stage, view, vector, world, **names):
    """A unit a frame: in heaps, or all along the way."""
    view.set_placement(vector(100, 14, 0), vector(0, -1, 0), vector(0, 0, 1))
    with open("res/fx/jet.sfx", "w") as made:
        made.write('<FxGroup><ParticleSystem Texture="camp/puff.png" BlendMode="0" FxLifeSpan="9" ParticlesPerSecond="600" '
                   'EmissionType="1" MinSpriteVelocity="0" MaxSpriteVelocity="0" MinRadius="0.1" MaxRadius="0.1" '
                   'MinSpriteLifespan="9" MaxSpriteLifespan="9"><SpriteScaleFrame><Frame Time="0" Value="1"/>'
                   '</SpriteScaleFrame></ParticleSystem></FxGroup>')
    game3d.set_scene_delta_time(1000 / 30.0)
    plain, columns = (yield playing.look()), []
    for speed in 0, -30:
        jet = world.sfx("fx/jet.sfx", scene=stage)
        jet.position = vector(93, 0, 0)
        yield
        while jet.cur_time < 0.45:
            jet.emitter_speed = vector(speed, 0, 0)
            jet.position = vector(93 + 30 * jet.cur_time, 0, 0)  # not every step of the game is one of the scene
            yield
        seen = yield playing.look()
        columns.append(len(set(index % 96 for index, pixel in enumerate(seen.pixels) if pixel != plain.pixels[index])))
        jet.destroy()
    game3d.set_scene_delta_time(0)
    assert columns[1] > 2 * columns[0] > 0, columns


def tracks_of_wheels(stage, world, view, vector, **names):
    """Seen from above: wide are those that face the camera, and those along x."""
    view.set_placement(vector(90, 8, 0), vector(0, -1, 0), vector(0, 0, 1))
    for kind, spelt, wide in ("PolyTube", "Allignment", (0, 3)), ("PolyTubeEx", "Alignment", (0, 2)):
        for value in range(4):
            with open("res/fx/%s%d.sfx" % (kind, value), "w") as made:
                made.write('<FxGroup><%s %s="%d" FxLifeSpan="9" SectionLifespan="9" Texture="menu/panel.png" %s/></FxGroup>' % (
                    kind, spelt, value, 'Width="1"' if kind == "PolyTubeEx" else
                    'TrailWidth="1" TrailLength="9" NodeLen="0.1"'))
            plain = yield playing.look()
            trail = world.sfx("fx/%s%d.sfx" % (kind, value), scene=stage)
            for step in range(20):
                trail.position = vector(90, 0, step * 0.2 - 2)
                yield
            seen = yield playing.look()
            trail.destroy()
            assert (seen != plain) == (value in wide), (kind, value)


def flock(stage, world, view, vector, **names):
    """With the settings of the page, the copies are visible, not faded to a tenth."""
    with open("res/fx/flock.sfx", "w") as made:
        made.write(example("effect-kinds_*.xml", "<GroupCluster").replace("bird.gim", "camp/crate.gim"))
    stage.ambient_color = 0xffffffff
    view.set_placement(vector(90, 30, 0), vector(0, -1, 0), vector(0, 0, 1))
    plain = yield playing.look()
    birds = world.sfx("fx/flock.sfx", scene=stage)
    birds.position = vector(90, 0, 0)
    for _ in range(100):  # until enough of them are in view
        seen = yield playing.look()
        strong = sum(max(abs((old >> shift & 255) - (new >> shift & 255)) for shift in (0, 8, 16)) > 40
                     for old, new in differing(plain, seen))
        if strong > 20:
            birds.destroy()
            return
    raise AssertionError(strong)


def hopping_pictures(stage, view, vector, world, **names):
    """The curve moves its halves, a red one and a blue one."""
    stage.ambient_color = 0xffffffff
    paint_banner("hopping", 64, 32, lambda x, y: (0, 0, 255, 255) if x < 32 else (255, 0, 0, 255),
                 '<TextureStageState TextureTrans="True"><Stage0 TextureTrans="True" UScale="1" VScale="1" UTime="2000" '
                 'TextureAnim="True" USpeed="1" UVOffsetCurvePath="hop.xml" UVOffsetCurveName="hop"/></TextureStageState>')
    banner = world.model("hopping.gim", stage)
    banner.position = vector(150, 0, 0)
    view.set_placement(vector(150, 1, -4), vector(0, 0, 1), vector(0, 1, 0))
    firsts = set()
    for _ in range(400):
        yield
        seen = yield playing.look()
        box = seen.box(seen.at(0, 0))
        firsts.add(seen.at(box[0] + 2, (box[1] + box[3]) / 2))
        if {0xff0000, 0x0000ff} <= firsts:
            return
    raise AssertionError(map(hex, firsts))


def land(scene, walk, vector, **names):
    """From a meadow one sees a lake in front of hills, and trees on them. The way over there leads round it."""
    from land import LAKE, height
    walk()
    yield
    yield playing.until(lambda: scene.get_progress() == 1)
    walk()
    yield
    seen = yield playing.look()
    middle = [seen.at(x, y) for y in range(24, 44) for x in range(96)]

    def count(colours, is_so):
        return sum(is_so(*[colour >> shift & 255 for shift in (16, 8, 0)]) for colour in colours)
    water = count(middle, lambda red, green, blue: blue > green + 20 > red + 40)
    trees = count(middle, lambda red, green, blue: green < 110 and green > red and green > blue)
    meadow = count(seen.pixels[-96 * 10:], lambda red, green, blue: green > 110 and green > red > blue)
    assert seen.at(48, 2) == 0xa8c4d8 and water > 150 and trees > 30 and meadow > 700, (water, trees, meadow)

    ways = scene.scene_detour
    ways.add_mesh("people")
    ways.load_config("people", "ways.xml")
    ways.rebuild("people")
    corners = ways.get_path("people", vector(0, 0, -90), vector(0, 0, 90), 2048)
    grounds = [height(*[a * (1 - part) + b * part for a, b in ((start.x, end.x), (start.z, end.z))])
               for start, end in zip(corners, corners[1:]) for part in (0, 0.25, 0.5, 0.75)]
    assert corners[-1].z > 89 and min(grounds) > LAKE - 0.6, (corners, min(grounds))


OF_PAGES = {
    "uikit": (painting,),
    "effect-kinds": (tracks_of_wheels, flock),
    "effects": (sheets, smoke, effects_in_a_pause, merged_effects, fast_emitters),
    "how-do-i": (flat_view, sharp_letters),
    "marks": (fog_of_war,),
    "shaders": (glass, ember, states),
    "techniques": (reflection,),
    "text": (pixels, screenshots),
    "world2d": (clip, hard_pixels),
    "your-land": (land,),
    "your-models": (hopping_pictures,),
}
