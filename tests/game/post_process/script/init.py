import array

import game3d
import playing
import render
from playing import look, show

RED = 0xff0000

# Color-grades the picture into a render target of the script, and shows that.
OWN_PIPELINE = """<Pipeline><CommandQueue><Stage id="own" class="Base">
  <Command command="DrawQuadVP" target="mine" technique="common/pipeline/color_grading.fx::TShader">
    <Textures><Texture sampler="0" source="[StageInput]"/><Texture sampler="1" source="[StageInput]"/></Textures>
  </Command>
  <Command command="DrawQuadVP" target="[StageOutput]" technique="common/pipeline/copy.fx::TShader">
    <Textures><Texture sampler="0" source="mine"/></Textures>
  </Command>
</Stage></CommandQueue></Pipeline>"""


def write(path, content):
    with open("res/" + path, "wb") as made:
        made.write(content)


def write_table():
    """Writes a color table that turns red into green, and leaves all other corners of the color cube unchanged."""
    colours = [0x000000, 0x00ff00, 0x00ff00, 0xffff00, 0x0000ff, 0xff00ff, 0x00ffff, 0xffffff]
    header = array.array("B", [0, 0, 2] + 9 * [0] + [2, 0, 4, 0, 32, 0x28])  # 2 x 4 pixels with 32 bits, from the top
    write("table.tga", header.tostring() + array.array("I", [0xff000000 | colour for colour in colours]).tostring())


def switch(stage, on=True):
    for channel in 0, 1:
        render.set_post_process_active(stage, on, channel)


def report(what, letters):
    seen = yield look()
    background = seen.at(seen.width - 1, seen.height - 1)
    text = [index for index, colour in enumerate(seen.pixels) if colour == 0xffffff]
    print "%s: %06x, text as it was: %s" % (what, background, text == letters)


def scenario():
    import world
    scene = world.scene()
    scene.create_camera(True)
    scene.background_color = 0xff000000 | RED
    world.set_active_scene(scene)
    text = render.text("Hello", 0xffffffff, 10, 10, True)
    write_table()
    yield
    letters = [index for index, colour in enumerate((yield look()).pixels) if colour == 0xffffff]
    print "there is a text:", len(letters) > 10

    show("[render.is_support_post_process(name) for name in ('bloom', 'dynamicRT', 'sepia')]")
    show("render.get_post_process_material('bloom', 99)")
    grading = render.get_post_process_material("color_grading", 0)
    grading.set_texture("texture_lut", "table.tga")
    render.set_post_process_active("color_grading", True)
    yield report("one channel", letters)
    render.set_post_process_active("color_grading", True, 0)
    yield report("both channels", letters)

    for stage in "dof", "bloom", "lens_dirt", "gaussian_blur", "area_blur":
        switch(stage)
    render.add_blur_area(0, 80, 0, 40)
    yield report("all blurs", letters)
    render.set_render_rate(0.5)
    yield report("half the rate", letters)
    render.set_render_rate(1)
    render.enable_dynamic_resolution_rendering(True)
    render.set_dynamic_resolution_rendering(0.5)
    yield report("dynamic resolution", letters)
    render.enable_dynamic_resolution_rendering(False)

    grading.set_var("mask_enable", True)
    yield report("an empty mask", letters)
    grading.set_var("mask_enable", False)
    render.enable_postprocess(False)
    yield report("switched off", letters)
    render.enable_postprocess(True)
    yield report("and on", letters)

    write("room.xml", '<Room><color_grading active="true"><Table Key="texture_lut" Val="table.tga"/></color_grading></Room>')
    scene.load_postprocess("room.xml")
    for moment in "as the room wants it", "and still after a reload":
        render.set_post_process_active("color_grading", True, 0)
        yield report(moment, letters)
        render.reload_post_process()

    write("common/pipeline/pipeline.xml", OWN_PIPELINE)
    render.reload_post_process()
    yield report("reloaded", letters)
    target = render.create_render_target(render.texture.create_empty(32, 32, render.PIXEL_FMT_A8R8G8B8, True))
    show("render.insert_postprocess_target('mine', target)")
    material = render.get_post_process_material("own", 0)
    material.set_texture("texture_lut", "table.tga")
    material.set_var("lut_size", 2.0)
    switch("own")
    yield report("through its own target", letters)
    switch("own", False)
    show("render.remove_postprocess_target('mine')")
    render.release_render_target(target)
    del text


def init(argument):
    game3d.load_plugin("world.dll")


def start():
    playing.play(scenario())
