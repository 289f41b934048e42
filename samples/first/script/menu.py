# 7. The menu. Its layout is in res/menu/menu.json. A check box has the name of the post-process stage that it switches.
# The texts are created at twice their size and shown with a scale of 0.5, so that they are sharp on 4K screens, too.
import game3d
import render

import sounds
import valley

STAGES = "bloom", "color_grading", "dof", "lens_dirt"
SELECTED = 0  # the event that a check box sends when it is selected

cc = None  # the UI module, which show() imports
root = panel = None
cover = None  # covers the screen until the terrain is loaded


def show(width, height):
    global cc, root, panel, cover
    from zidaruz import cc
    scene = cc.Scene.create()
    root = cc.CSLoader.createNode("menu/menu.json")
    scene.addChild(root)
    cc.Director.getInstance().replaceScene(scene)
    panel = root.getChildByName("panel")
    cc.EventDispatcher.getInstance().addCustomEventListener("quit", lambda event: game3d.exit())

    render.get_post_process_material("color_grading", 0).set_texture("texture_lut", "menu/look.dds")
    render.get_post_process_material("bloom", 0).set_var("Threshold", 0.88)
    render.get_post_process_material("dof", 0).set_var("BlurRadius", 3.0)
    for stage in STAGES:
        render.set_post_process_active(stage, True, 1)  # the scene's switch. The check boxes set the player's switch
    for name in STAGES + ("music",):
        box = panel.getChildByName(name)
        box.addEventListener(lambda box, event: switch(box.getName(), event == SELECTED))
        switch(name, box.isSelected())
    resize(width, height)
    cover = cc.LayerColor.create(cc.Color4B(0, 0, 0, 255), 9999, 9999)  # larger than any window
    scene.addChild(cover)


def step():
    global cover
    if cover and valley.scene.get_progress() == 1:
        cover.runAction(cc.Sequence.create([cc.FadeOut.create(1), cc.RemoveSelf.create()]))
        cover = None


def switch(name, on):
    if name == "music":
        sounds.play_music(on)
    else:
        render.set_post_process_active(name, on, 0)


def resize(width, height):
    if root:
        pixels = max(height // 1000, 1)  # pixels per point. With 1, the menu would be tiny on a 4K screen
        width, height = width / pixels, height / pixels
        cc.Director.getInstance().getOpenGLView().setDesignResolutionSize(width, height, cc.RESOLUTIONPOLICY_EXACT_FIT)
        panel.setPosition(16, height - 16)
        root.getChildByName("help").setPosition(width / 2, 14)


def show_or_hide():
    root.setVisible(not root.isVisible())
