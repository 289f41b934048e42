"""Creates an object of each of the engine's types. Each maker returns a new one, which is also updated and drawn."""
import game3d
import render
from math3d import matrix, rotation, vector, vector2

PICTURE = "yard/crate.png"


class Stage(object):
    """Holds scenes that are updated and drawn. A new stage replaces them."""

    def __init__(self):
        import world
        import world2d
        from zidaruz import cc
        self.kept = []
        self.scene = world.scene()
        self.scene.create_camera(True).position = vector(0, 1, -8)
        world.set_active_scene(self.scene)
        world2d.init()
        self.canvas = world2d.canvas()
        files = cc.FileUtils.getInstance()
        files.setSearchPaths([])
        files.setSearchResolutionsOrder([])
        files.setNodeRelativePath("")
        self.ui = cc.Scene.create()
        director = cc.Director.getInstance()
        (director.replaceScene if director.getRunningScene() else director.runWithScene)(self.ui)

    def keep(self, thing):
        self.kept.append(thing)
        return thing


stage = video = meadow = None


def load():
    """Loads what takes too long to create for each call. Yield this before you call makers()."""
    global video, meadow
    import media
    import world
    meadow = world.scene("meadow/meadow.scn")
    meadow.create_camera(True)
    meadow.viewer_position = vector(0, 0, 0)
    video = media.video_player_textured()
    video.open("res/cinema/sunset.mp4")
    video.start()
    while not video.fetch_data_provider() or meadow.get_progress() < 1:
        meadow.update()
        yield


def makers():
    """Returns the makers by type, and a function that makes a maker put its objects on the stage."""
    import _tinyxml, audio, collision, package, physics2d, social, voice, world, world2d
    from zidaruz import cc

    def model(name="robot/robot.gim"):
        return world.model(name, stage.scene)

    def on_canvas(thing):
        stage.canvas.add_object(thing)
        return thing

    def scene():
        made = world.scene()
        made.create_camera(True)
        world.set_active_scene(made)
        return made

    def body():
        made = collision.col_object(collision.BOX, vector(1, 1, 1))
        made.mass = 1
        stage.scene.scene_col.add_object(made)
        return made

    def body2d():
        made = physics2d.object(physics2d.SPHERE, 1, 1)
        stage.keep(physics2d.scene()).add_object(made)
        return made

    def joint2d():
        flat, ends = stage.keep(physics2d.scene()), [physics2d.object(physics2d.SPHERE, 1, 1) for _ in "ab"]
        map(flat.add_object, ends)
        return flat.create_distance_joint(ends[0], ends[1], False, None, None, 4)

    def element():
        document = stage.keep(_tinyxml.TiXmlDocument())
        document.Parse("<a b='1'><c/></a>")
        return document.RootElement()

    def writer(path="written.kpk"):
        made = package.kpkrawwriter()
        made.open(path, open("download_index", "rb").read())
        made.add("hello.txt", open("download_hello.txt", "rb").read())
        return made

    writer("packed.kpk").flush()

    def graph_node(kind):
        return model().get_animator().CreateNode(kind)

    def child_state(kind):
        return stage.keep(graph_node(kind)).AddChild(graph_node("Source"))

    def panel():
        made = world.simuiobject(render.texture(PICTURE), stage.scene)
        made.add_image_ui(0, 0, 9, 9, 0, 0)
        return made

    def move():
        return cc.MoveBy.create(0.01, cc.Vec2(1, 1))

    def frame():
        return cc.SpriteFrame.create(PICTURE, cc.Rect(0, 0, 4, 4))

    def animation():
        return cc.Animation.createWithSpriteFrames([frame(), frame()], 0.01)

    def provider():
        return video.fetch_data_provider()

    def technique():
        return render.technique(render.TECH_TYPE_EFFECT, "common/shader/model.fx", "TShader")

    director = cc.Director.getInstance
    named = [
        scene, model, panel, body, body2d, joint2d, element, technique, move, frame, writer,
        lambda: vector(1, 2, 3), lambda: vector2(1, 2), matrix, lambda: rotation(0, 0, 0, 1),
        lambda: stage.scene.create_camera(True), lambda: stage.scene.create_light(world.LIGHT_TYPE_POINT),
        lambda: stage.scene.create_decal(render.texture(PICTURE)), lambda: world.primitives(stage.scene),
        lambda: world.textobject("a", "", stage.scene), lambda: world.sfx("camp/fire.sfx", scene=stage.scene),
        lambda: world.track("flight/round.trk"), lambda: world.ikbone(1), lambda: model().get_anim_ctrl(1),
        lambda: model().get_animator(), lambda: graph_node("Source"), lambda: graph_node("Blend"),
        lambda: graph_node("Layer"), lambda: child_state("Blend"), lambda: child_state("Layer"),
        lambda: meadow.terrain, lambda: meadow.scene_detour, lambda: stage.scene.scene_col, lambda: collision.vehicle(model("cart/cart.gim")),
        lambda: world.create_res_object("yard/crate.gim"),
        lambda: world.create_res_object("yard/crate.gim", world.RES_TYPE_MESH, game3d.ASYNC_MID, None),
        lambda: render.texture(PICTURE), lambda: render.texture_group("panel/parts.txg"),
        lambda: render.material(technique()), lambda: model().all_materials,
        lambda: render.material_group_data("yard/crate.mtg"), lambda: render.text("a"),
        lambda: render.create_font("careless", "DejaVu Sans", 9, True), lambda: package.kpkpackage("packed"),
        lambda: audio.sound("sounds/bee.wav"), lambda: audio.event("yard/air/bee"),
        lambda: on_canvas(world2d.image2d(render.texture(PICTURE))), lambda: world2d.keyframe(world2d.KEYFRAME_TRACK),
        lambda: on_canvas(world2d.sceneobj2d(stage.keep(world.scene()))),
        provider, social.get_channel, lambda: voice.get_recognizer("baidu"), animation,
        lambda: cc.Animate.create(animation()), lambda: cc.RenderTexture.create(8, 8),
        lambda: cc.TextFieldTTF.create("a", "DejaVu Sans", 9),
        lambda: director().getEventDispatcher(), lambda: director().getScheduler(), lambda: director().getOpenGLView(),
        lambda: director().getActionManager(), lambda: director().getTextureCache(),
        lambda: director().getTextureCache().addImage(PICTURE),
        lambda: cc.Sprite.create(PICTURE), lambda: cc.Sprite.create(PICTURE).getGLProgramState(),
        lambda: cc.Sprite.create(PICTURE).getGLProgram(), lambda: cc.Label.createWithTTF("a", "DejaVu Sans", 9),
        lambda: cc.CSLoader.createTimeline("menu/menu.json"), lambda: game3d.added_window(None),
    ]

    def shown(make):
        def make_shown():
            made = make()
            if isinstance(made, cc.Node) and not isinstance(made, cc.Scene):
                stage.ui.addChild(made)
            elif isinstance(made, world2d.spaceobject) and made.__class__ not in by_hand:
                on_canvas(made)
            return made
        return make_shown

    by_hand = world2d.image2d, world2d.sceneobj2d
    return dict((type(make()), shown(make)) for make in named), shown
