import desktop
import game3d
import playing
import render
from playing import Wait, look, show

game3d.load_plugin("zidaruz.dll")
import zidaruz
from zidaruz import cc

show("cc.Node.create()")
RED = cc.Color4B(255, 0, 0, 255)

SHADERS = {  # pixel shaders as an editor on Windows saves them
    cc.HIGHLEVELLANGUAGE_GLSL: (
        "attribute vec3 position; uniform mat4 CC_PMatrix; void main() { gl_Position = CC_PMatrix * vec4(position, 1.0); }",
        "\xef\xbb\xbfuniform vec4 paint; void main() { gl_FragColor = paint; }"),
    cc.HIGHLEVELLANGUAGE_HLSL: (
        "float4x4 CC_PMatrix; float4 main(float3 p : POSITION) : POSITION {"
        " float4 c = mul(float4(p, 1), CC_PMatrix); return float4(c.xy, c.w / 2, c.w); }",
        "\xef\xbb\xbffloat4 paint; float4 main() : COLOR0 { return paint; }"),
}


def stage(*nodes):
    scene = cc.Scene.create()
    for node in nodes:
        scene.addChild(node)
    cc.Director.getInstance().replaceScene(scene)
    return scene


def patch(x, y):
    layer = cc.LayerColor.create(RED, 8, 4)
    layer.setPosition(x, y)
    return layer


def enlarged(sprite):
    sprite.getTexture().setAliasTexParameters()
    sprite.setPosition(48, 32)
    sprite.setScale(16)
    return sprite


def corners(seen):
    return " ".join("%06x" % seen.at(x, y) for y in (24, 40) for x in (40, 56))


def images():
    stage(enlarged(cc.Sprite.create("four.tga")))
    yield
    print "a file:", corners((yield look()))

    shared = cc.Texture2D.createWithITexture(render.texture("four.tga"))
    stage(enlarged(cc.Sprite.createWithTexture(shared)))
    yield
    print "the engine's texture:", corners((yield look()))
    show("cc.Texture2D.createWithITexture(shared)")
    show("cc.Texture2D.createWithITexture(render.texture('missing.tga'))")

    frames = cc.SpriteFrameCache.getInstance()
    frames.addSpriteFramesWithFile("four.plist")
    sprite = enlarged(cc.Sprite.createWithSpriteFrameName("red"))
    stage(sprite)
    done = Wait()
    animation = cc.Animation.createWithSpriteFrames(map(frames.getSpriteFrameByName, ["red", "green"]), 0.02)
    sprite.runAction(cc.Sequence.create([
        cc.Spawn.create([cc.Animate.create(animation), cc.MoveBy.create(0.05, cc.Vec2(-30, 10))]),
        cc.CallFunc.create(done)]))
    yield done
    seen = yield look()
    print "animated: %06x in" % seen.at(18, 22), seen.box()

    show("cc.GLProgram.createWithByteArrays('no shader', 'nor this')")
    language = cc.GLProgram.getShaderLanguage()
    program = cc.GLProgram.createWithByteArrays(*SHADERS.get(language, SHADERS[cc.HIGHLEVELLANGUAGE_GLSL]))
    state = cc.GLProgramState.create(program)
    state.setUniformVec4("paint", cc.Vec4(0, 1, 1, 1))
    sprite.setGLProgramState(state)
    seen = yield look()
    print "painted: %06x in" % seen.at(18, 22), seen.box()


def player():
    scene = stage(patch(0, 0))
    keys, mouse, touch = cc.EventListenerKeyboard.create(), cc.EventListenerMouse.create(), cc.EventListenerTouchOneByOne.create()
    heard = []
    keys.setOnKeyPressedCallback(lambda key, event: heard.append(key == cc.KEYCODE_KEY_W) or 1 / 0)
    mouse.setOnMouseScrollCallback(lambda event: heard.append(event.getScrollX()))
    touch.setOnTouchBeganCallback(lambda touch, event: heard.append(touch.getLocation()) or True)
    # The last callback ends the scene, and the director with it.
    done = Wait()
    touch.setOnTouchEndedCallback(lambda touch, event: (cc.Director.getInstance().popScene(), done()))
    for listener in keys, mouse, touch:
        cc.EventDispatcher.getInstance().addEventListenerWithSceneGraphPriority(listener, scene)
    yield
    yield
    place = desktop.words(10, 20)
    desktop.post((256, ord("W"), 0), (522, desktop.words(0, 120), 0), (513, 1, place), (514, 0, place))
    yield done
    print "heard:", heard
    yield
    show("scene.getTag()")


def filters():
    stage(patch(2, 58))
    yield
    show("zidaruz.add_post_ui_process('missing.fx::Shift')")

    def check(name):
        seen = yield look()
        left, top = seen.box()[:2]
        print "%s: %06x in" % (name, seen.at(left, top)), seen.box()

    yield check("no filter")
    zidaruz.add_post_ui_process("filters.fx::Shift").set_var("columns", 10.0)
    yield check("one filter")
    zidaruz.add_post_ui_process("swap.fx::Swap")
    yield check("two filters")
    for columns in 1.0, 2.0:
        kept = zidaruz.add_post_ui_process("filters.fx::Shift")
        kept.set_var("columns", columns)
    yield check("four filters")

    game3d.set_window_size(192, 128, 32, game3d.WINDOW_TYPE_NORMAL)
    yield
    yield check("twice the window")
    zidaruz.clear_post_ui_process()
    yield check("cleared")
    kept.set_var("columns", 3.0)


def wrong_calls():
    director = cc.Director.getInstance

    def end():
        director().endToLua()
        director().updateLogic()

    def drop_caches():
        director().getTextureCache().removeAllTextures()
        cc.GLProgramCache.destroyInstance()
        cc.SpriteFrameCache.destroyInstance()

    deeds = [lambda: director().doRender(), lambda: director().drawScene(), lambda: director().updateLogic(), end,
             drop_caches, zidaruz.clear_post_ui_process, lambda: zidaruz.add_post_ui_process("swap.fx::Swap"),
             lambda: director().getRunningScene() and director().getRunningScene().visit(),
             lambda: director().getRunningScene() and director().getRunningScene().removeAllChildren()]
    # Calls each function from the script's own frame, a timer, a drawing callback and an input event.
    for deed in deeds:
        scene = stage(cc.Sprite.create("four.tga"), patch(0, 0))
        for _ in range(3):
            zidaruz.add_post_ui_process("swap.fx::Swap")
        scene.schedule(lambda seconds: deed(), 0, "deed")
        dispatcher, mouse = director().getEventDispatcher(), cc.EventListenerMouse.create()
        dispatcher.addCustomEventListener("director_after_visit", lambda event: deed())
        mouse.setOnMouseDownCallback(lambda event: deed())
        dispatcher.addEventListenerWithFixedPriority(mouse, 1)
        desktop.post((513, 1, 0), (514, 0, 0))
        yield look()
        deed()
        yield look()
        dispatcher.removeAllEventListeners()
        zidaruz.clear_post_ui_process()
        end()
        yield
        yield
    stage(patch(0, 0))
    yield
    print "after all that:", (yield look()).box()


class LogsItsEnd(object):
    def __call__(self, *arguments):
        pass

    def __del__(self, log=open("witnesses", "w", 0)):
        log.write("gone\n")


def scenario():
    for line in ["zidaruz.get_merged_sprite_frame('four.tga')", "zidaruz.enable_label_undo_prepare(300)",
                 "zidaruz.enable_label_undo_prepare(True), zidaruz.set_ttf_letter_cache_ratio(0.5)",
                 "zidaruz.render_step.attach_render_step(1)", "hasattr(zidaruz, 'cc_space_object')"]:
        show(line)
    yield images()
    yield player()
    yield filters()
    yield wrong_calls()

    # The client ends while all of these are still set.
    kept = cc.Node.create()
    kept.retain()
    kept.data = LogsItsEnd()
    kept.schedule(LogsItsEnd(), 0, "never")
    stage().data = LogsItsEnd()
    zidaruz.add_post_ui_process("swap.fx::Swap")
    yield


def init(argument):
    show("cc.Node.create().getTag()")


def start():
    playing.play(scenario())
