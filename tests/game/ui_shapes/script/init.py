import game3d
import playing
from playing import Wait, look

game3d.load_plugin("zidaruz.dll")
import zidaruz
from zidaruz import cc, ccui

PRESETS = "Fire Fireworks Sun Galaxy Flower Meteor Spiral Explosion Smoke Snow Rain".split()


def scenario():
    director, scene = cc.Director.getInstance(), cc.Scene.create()
    director.replaceScene(scene)
    director.insertMergeSpritePath("four.tga")
    timer = cc.ProgressTimer.create(cc.Sprite.create("four.tga"))
    timer.setScale(40)
    timer.setPosition(560, 66)
    scene.addChild(timer)
    done = Wait()
    timer.runAction(cc.Sequence.create([cc.ProgressTo.create(0.05, 25), cc.CallFunc.create(done)]))
    yield done
    before = yield look()
    print "a quarter:", before.box()
    director.purgeCachedData()
    after = yield look()
    print "after a purge:", after == before, zidaruz.get_merged_sprite_frame("four.tga")

    cells = []
    for index, name in enumerate(PRESETS):
        left, bottom = index % 4 * 160, 267 - index // 4 * 133
        cell = ccui.Layout.create()
        cell.setContentSize(cc.Size(158, 131))
        cell.setPosition(left, bottom)
        cell.setClippingEnabled(True)
        scene.addChild(cell)
        small = cc.Node.create()
        small.setScale(0.5)
        small.setPosition(-80, -20 if name in ("Fire", "Smoke") else -60 if name in ("Snow", "Rain") else -35)
        cell.addChild(small)
        system = getattr(cc, "Particle" + name).create()
        small.addChild(system)
        system.pause()  # otherwise some would end before the check
        for step in range(20 if name == "Explosion" else 240):
            system.update(1 / 60.0)
        cells.append((name, left, 400 - bottom - 131))
    seen = yield look()
    print "unseen:", [name for name, x, y in cells if not any(seen.at(x + i, y + j) for i in range(158) for j in range(131))]
    print "between the cells:", any(seen.at(159, y) for y in range(400))
    yield playing.save("presets.png")

    canvas, dot, saved = cc.RenderTexture.create(32, 32), cc.DrawNode.create(), Wait()
    dot.drawDot(cc.Vec2(16, 16), 10, cc.Color4F(1, 0, 0, 1))
    canvas.begin()
    dot.visit()
    canvas.end()
    canvas.saveToFile("dot.png", True, saved)
    failed = Wait()
    canvas.saveToFile("dot.png/below a file.png", True, failed)
    yield failed
    print "saved:", open(saved.calls[0][1], "rb").read(4)[1:]

    # The shape is drawn at the end of the frame. By then it has another program than when it was visited.
    scene.removeAllChildren()
    canvas, dot = cc.RenderTexture.create(32, 32), cc.DrawNode.create()
    scene.addChild(canvas)
    canvas.setPosition(300, 200)
    dot.drawDot(cc.Vec2(16, 16), 10, cc.Color4F(1, 0, 0, 1))
    canvas.begin()
    dot.visit()
    canvas.end()
    dot.setGLProgram(cc.GLProgramCache.getInstance().getGLProgram("ShaderPositionTextureColor_noMVP"))
    print "a later program: %06x" % (yield look()).at(300, 200)

    panel, shapes, seen = ccui.Layout.create(), cc.DrawNode.create(), []
    shapes.drawSolidRect(cc.Vec2(10, 10), cc.Vec2(50, 50), cc.Color4F(1, 0, 0, 1))
    shapes.drawPoint(cc.Vec2(80, 30), 20, cc.Color4F(0, 1, 0, 1))
    panel.addChild(shapes)
    scene.removeAllChildren()
    scene.addChild(panel)
    for opacity in 255, 128, 0:
        panel.setOpacity(opacity)
        picture = yield look()
        seen += ["%06x" % picture.at(x, 370) for x in (30, 80)]
    print "fading:", " ".join(seen)


def init(argument):
    pass


def start():
    playing.play(scenario())
