import glob
import os
import types

import game3d
import playing
import render
from playing import show

MODEL = "common/shader/model.fx"
HUGE = 2 ** 31 - 1


def contents():
    kinds = types.BuiltinFunctionType, type, int
    print "functions, types, constants:", [sum(type(item) is kind for item in vars(render).values()) for kind in kinds]
    yield


def materials():
    technique = render.technique(render.TECH_TYPE_EFFECT, MODEL, "TShader")
    show("render.technique()")
    show("render.technique(render.TECH_TYPE_EFFECT, MODEL)")
    show("technique, technique.set_cull_mode(render.RS_CULL_CW), render.technique(7).commit()")
    for source in "3", "render.technique(7)":
        show("render.material(%s)" % source)

    material = render.material(technique)
    show("material.get_technique_name(), material.alpha_ref, material.alpha, material.alpha_test_enable")
    material.diffuse, material.ambient, material.shininess, material.alpha_ref = 0x10203040, 0xff000001, 9, 128
    material.lighting, material.transparent_mode = False, render.TRANSPARENT_MODE_BLEND_ADD
    copy = render.material(material)
    material.diffuse = 0
    show("copy.diffuse, copy.ambient, copy.shininess, material.alpha_ref, copy.lighting, copy.transparent_mode")
    for line in "material.diffuse = 1.0", "material.shininess = 1L", "material.set_texture('Tex0', 1)":
        show(line)

    picture = render.texture.create_empty(2, 2, 0)
    material.set_var("Tex0", picture)
    material.set_var("SpecularPower", 4.5)
    material.set_var("SpecularPower", True)
    material.set_var("DiffuseMtl", (1.0, 2, 3) * 9)
    show("material.get_var('SpecularPower'), material.get_var('Tex0').size, material.get_texture('Tex0') == str(picture)")
    show("material.get_var('none'), material.get_texture('none'), material.get_var('DiffuseMtl'), material.play_u(-1)")
    for value in "[1.0]", "()", "(1, 2.0)", "(1.0, 'x')":
        show("material.set_var('DiffuseMtl', %s)" % value)
    show("material.set_technique(1, 'common/shader/nulltech.fx::TShader'), material.get_var('SpecularPower')")

    data = render.material_group_data("bark.mtg")
    other = render.material_group_data(data)
    other.set(0, copy)
    show("data, data.count, data.get(0), data.get('bark'), data.get(1), other.get(0).shininess")
    for line in "data.get(None)", "data.set(0, None)", "render.material_group_data(1)", "render.material_group()":
        show(line)
    yield


def targets():
    texture = render.texture.create_empty(16, 16, render.PIXEL_FMT_A8R8G8B8, True)
    ids = [render.create_render_target(texture),
           render.create_render_target_surface(texture, 16, 16, render.PIXEL_FMT_A8R8G8B8, render.PIXEL_FMT_D24S8, 0),
           render.create_back_buffer_viewport(0, 0, 8, 8)]
    print "targets:", [id - ids[0] + 1 for id in ids]  # the post-process pipeline has the lowest ids
    render.release_render_target(ids[0] + 256)
    show("render.set_render_target(ids[0])")
    render.release_render_target(ids[0])
    for line in ("set_render_target(ids[0])", "set_render_target(511)", "create_render_target(1)",
                 "create_render_target(texture, 1)", "create_render_target(render.texture('none.png'))",
                 "create_render_target(texture, None, render.PIXEL_FMT_A8, -1)",
                 "create_render_target_surface(texture, HUGE, HUGE, 0, 0, HUGE)",
                 "create_render_target_surface(texture, 0, -1, 0, 0, 0)", "insert_postprocess_target('x', 77)"):
        show("render." + line)
    render.set_render_target(render.create_back_buffer_viewport(-HUGE, HUGE, HUGE, -HUGE))
    render.invalidate_fbo()
    yield


def window():
    show("render.get_viewport_size(), [type(fact).__name__ for fact in render.get_adapter_info(9)]")
    before = render.get_frametime()
    for side in 0, -1, HUGE:
        print "a mode of", side, "->", render.set_render_mode(side, side, 32, True), render.get_viewport_size()
    for scale in 0, 1.5, float("nan"), 1e-9, 1:
        render.set_dynamic_resolution_rendering(scale)
        yield
    render.set_background_color(0xff123456)
    print "it still draws: %06x" % (yield playing.look()).at(63, 47), render.get_frametime() > before
    render.set_shader_level(2)
    render.set_sampler_filter(0)
    show("render.get_shader_level(), render.is_support_post_process('none'), render.get_post_process_material('none', 0)")
    show("render.set_ext_technique_param(99, 'x', 1.0)")
    show("render.get_weather()")


def reports():
    text = render.text("drawn")
    show("'<Renderer' in render.output_debug_status(), render.output_debug_status(3)")
    render.output_debug_status(2)
    yield playing.look()
    print "the text is one draw:", 'stage="240" count="1"' in render.output_debug_status(2)

    for line in ("get_perf_graph_data(0)", "set_perf_graph_curves(0, 18)", "set_perf_graph_curves(0, 'x')",
                 "activate_chart(6, True)", "activate_chart(-1, True)", "get_series_data(13)"):
        show("render." + line)


def effect_cache():
    game3d.set_resource_root("res")
    render.create_effect_cache({"ALPHA_TEST_ENABLE": ("FALSE", "TRUE")}, "prepared", "effects.xml")
    keys = [os.path.basename(path)[:16] for path in glob.glob("res/effect_cache/common/shader/model.kfx/*.kfxo")]
    print "built:", len(keys), os.path.exists("res/prepared/cache_identity")
    show("render.preload_effect_cache({r'common\\shader\\model.kfx': keys})")
    while render.get_preload_effect_cache_progress() != (0, 0):
        yield
    show("render.pre_load_effect(MODEL, 'TShader'), render.pre_load_effect('none.fx')")
    render.delete_effect_cache_files()
    print "deleted:", glob.glob("res/effect_cache/*")
    for macros in "{1: ()}", "{'A': []}", "{'A': (1,)}":
        show("render.create_effect_cache(%s, '', '')" % macros)
    for effects in "[]", "{}", "{1: []}", "{'a': ()}", "{'a': [1]}":
        show("render.preload_effect_cache(%s)" % effects)


def scenario():
    for chapter in contents, effect_cache, materials, targets, window, reports:
        yield chapter()


def init(argument):
    pass


def start():
    playing.play(scenario())
