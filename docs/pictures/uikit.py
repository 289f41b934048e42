from init import label, take

LINE = 0.4, 0.42, 0.52, 1


def begin():
    ui.removeAllChildren()
    ui.addChild(cc.LayerColor.create(cc.Color4B(62, 66, 84, 255), 800, 600))
    lines = cc.DrawNode.create()
    ui.addChild(lines)
    return lines


def anchors():
    """A crate at the same position with three anchors, and how it turns there."""
    lines = begin()
    lines.drawSolidRect(cc.Vec2(100, 284), cc.Vec2(700, 286), cc.Color4F(*LINE))
    for index, anchor in enumerate(((0, 0), (0.5, 0.5), (1, 0))):
        x, y = 190 + 210 * index, 285
        for angle, opacity in (30, 100), (0, 255):
            crate = cc.Sprite.create("camp/crate.dds")
            crate.setScale(76 / crate.getContentSize().width)
            crate.setAnchorPoint(cc.Vec2(*anchor))
            crate.setPosition(x, y)
            crate.setRotation(angle)
            crate.setOpacity(opacity)
            ui.addChild(crate, 1)
        for radius, color in (7, cc.Color4F(0.1, 0.1, 0.15, 1)), (5, cc.Color4F(1, 1, 1, 1)):
            point = cc.DrawNode.create()
            point.drawSolidCircle(cc.Vec2(x, y), radius, 0, 32, color)
            ui.addChild(point, 2)
        words = label("cc.Vec2(%g, %g)" % anchor, 0, 212)
        words.setPositionX(x - words.getContentSize().width // 2)
    yield take("uikit-anchors.png", 640, 200)


def easing():
    """Where a dot is after each tenth of a second, on a way of one second."""
    lines = begin()
    scheduler = cc.Director.getInstance().getScheduler()
    move = cc.MoveBy.create(1, cc.Vec2(450, 0))
    eased = [("cc.%s" % kind, getattr(cc, kind).create(move, 2)) for kind in ("EaseIn", "EaseOut", "EaseInOut")]
    for row, (words, action) in enumerate([("cc.MoveBy", move)] + eased):
        y = 360 - 40 * row
        label(words, 100, y - 11)
        dot = cc.Node.create()
        dot.setPosition(240, y)
        ui.addChild(dot)
        dot.runAction(action)
        scheduler.update(0)
        lines.drawSolidRect(cc.Vec2(240, y - 1), cc.Vec2(690, y + 1), cc.Color4F(*LINE))
        for tenth in range(11):
            lines.drawSolidCircle(dot.getPosition(), 9, 0, 32, cc.Color4F(1, 0.6, 0.1, 0.25 + 0.075 * tenth))
            scheduler.update(0.1)
    yield take("uikit-easing.png", 640, 160)


PICTURES = anchors, easing
