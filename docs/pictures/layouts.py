import collections
import json
import os
import textwrap

from init import find, take, write

COLORS = (255, 242, 216), (120, 215, 255), (255, 170, 80)  # for the panel, its title, and its button


def shop():
    """The fields of each node in the page's file, and the node itself."""
    os.mkdir("res/ui")
    write("ui/shop.json", find('"nodeTree"'))
    panel = cc.CSLoader.createNode("ui/shop.json")
    panel.setPosition(480, 200)
    tree = json.loads(find('"nodeTree"'), object_pairs_hook=collections.OrderedDict)["nodeTree"]
    nodes = [(tree, panel)] + zip(tree.pop("children"), panel.getChildren())
    lines = cc.DrawNode.create()
    lines.drawSolidRect(cc.Vec2(0, 180), cc.Vec2(430, 420), cc.Color4F(0.06, 0.08, 0.11, 1))
    lines.drawSolidRect(cc.Vec2(430, 180), cc.Vec2(800, 420), cc.Color4F(0.36, 0.39, 0.49, 1))
    ui.addChild(lines, -1)
    ui.addChild(panel)
    lines = cc.DrawNode.create()
    ui.addChild(lines)
    top = 400
    for (fields, node), color in zip(nodes, COLORS):
        code = textwrap.wrap(json.dumps(fields, separators=(", ", ":_")), 54)  # without a break after a colon
        text = cc.Label.createWithTTF("\n".join(code).replace(":_", ": "), "DejaVu Sans Mono", 12)
        text.setTextColor(cc.Color4B(*color + (255,)))
        text.setAnchorPoint(cc.Vec2(0, 1))
        text.setPosition(12, top)
        ui.addChild(text)
        bottom = top - text.getContentSize().height
        color = cc.Color4F(*[part / 255.0 for part in color] + [1])
        corner, size = node.convertToWorldSpace(cc.Vec2(0, 0)), node.getContentSize()
        left, low, right, high = corner.x - 3.5, corner.y - 3.5, corner.x + size.width + 3.5, corner.y + size.height + 3.5
        lines.drawRect(cc.Vec2(left, low), cc.Vec2(right, high), color)
        lines.drawSolidRect(cc.Vec2(392, bottom), cc.Vec2(394, top), color)
        middle = (bottom + top) // 2 + 0.5
        lines.drawSegment(cc.Vec2(394, middle), cc.Vec2(left, middle if node is panel else (low + high) / 2), 0.7, color)
        top = bottom - 14
    yield take("layouts.png", 800, 240)


PICTURES = shop,
