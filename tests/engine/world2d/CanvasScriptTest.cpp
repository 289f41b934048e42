/*
 * Tests canvases and their objects through Python: adding, parenting, picking, view mapping,
 * reference counts, error messages and shutdown. Scripts usually work on the global canvas c, and
 * put adds an object to it, if wanted under a parent and with attributes set. As entries run in
 * order on the same objects, an added, detached or moved object shapes the results after it. A few
 * tests also reach past the scripts to the engine's canvas, to add objects from C++ and to see
 * when they are destroyed.
 */
#include "engine/world2d/IPyWorld2d.h"
#include "engine/world2d/objects/SpaceLines2D.h"
#include "tests/engine/world2d/ScriptRig.h"

namespace kivo::world2d {
namespace {

using tests::ExpectResults;
using CanvasScripts = ScriptRig;

// The result is a reference, so c must name a real canvas: for None, GetCanvas gives null, which
// must not be dereferenced.
Canvas &GetScriptCanvas() {
    return *static_cast<Canvas *>(GetPyWorld2d().GetCanvas(PyDict_GetItemString(tests::Globals(), "c")));
}

TEST_F(CanvasScripts, ModuleHasConstantsAndGbkDocumentation) {
    // The counts fail as soon as a constant or type is added, so both must be updated with the
    // module. Documentation is compared as raw bytes, and the slices end exactly after a two-byte
    // character: 16 plain characters plus 2 bytes make 18. Storing the texts in another encoding
    // would break this.
    ExpectResults({
        {"len([name for name in dir(world2d) if name.isupper()])", "38"},
        {"len([name for name in dir(world2d) if isinstance(getattr(world2d, name), type)])", "11"},
        {"RENDER_LEVEL_MAX - RENDER_LEVEL_MIN == RENDER_LEVEL_RANGE, OBJ_INHERIT_ALL", "(True, 31)"},
        {"TRACK_ACCUM_POS | TRACK_ACCUM_ROT | TRACK_ACCUM_SCALE, TRACK_ACCUM_ALL", "(1911, 1911)"},
        {"world2d.__doc__, c, rectangle(), str(spacelines())",
         "('world2d manager', world2d.canvas, world2d.rectangle, 'world2d.spacelines')"},
        {"canvas.__doc__[:18], c.pick.__doc__[-2:], release.__doc__[:23]",
         R"(('world2d.canvas: \xb3\xa1', '\xa1\xa3', 'world2d.release(obj)\n\xc1\xa2'))"},
    });
    EXPECT_EQ(GetPyWorld2d().GetCanvas(Py_None), nullptr);
}

TEST_F(CanvasScripts, AddsFindsAndRemovesObjects) {
    Run("a, b, stranger, other = put(spaceobject('a')), rectangle('b'), spaceobject('s'), canvas(1, x=2)\n"
        "other.add_object(stranger)");
    // An object without a name gets one with a running number when it is added, so two in a row
    // differ by 1. Names are unique within a canvas, and an object belongs to one canvas at a
    // time. Children are listed by render level, which puts l at -1 before b. Removing a takes its
    // child l along, while b, detached before, stays.
    ExpectResults({
        {"spaceobject().name, a.name", "(None, 'a')"},
        {"[put(spaceobject()).name[:20], int(put(spaceobject()).name[20:]) - int(put(spaceobject('')).name[20:])]",
         "['_kivo_default_name__', -1]"},
        {"c.add_object(a), c.add_object(stranger), c.add_object(rectangle('a'))", "(False, False, False)"},
        {"c.add_object_as_child(b, stranger), c.get_object('b')", "(False, None)"},
        {"c.get_children(a), c.add_object_as_child(b, a), c.get_object('b') is b", "(None, True, True)"},
        {"put(spacelines('l'), a, render_level=-1) and [x.name for x in c.get_children(a)]", "['l', 'b']"},
        {"c.get_child_by_name(a, 'b') == (b,), c.get_child_by_name(a, 'B')", "(True, None)"},
        {"c.attach_to_parent(a, a), c.attach_to_parent(a, b), c.attach_to_parent(a, stranger)",
         "(False, False, False)"},
        {"c.detach_from_parent(a), c.detach_from_parent(b), len(c.get_children(a))", "(False, True, 1)"},
        {"c.remove_object('none'), c.remove_object(stranger), c.remove_object('a')", "(False, False, True)"},
        {"c.get_object('l'), c.get_object('b') is b, c.add_object(rectangle('a'))", "(None, True, True)"},
        {"c.clear(), c.get_object('b'), c.add_object(b)", "(None, None, True)"},
    });
    ExpectLogged({"add obj already in canvas", "try to add object with the same name, a",
                  "AddObjectAsChild error, parent not in canvas, child: b, parent: s",
                  "attch obj error, it would hang under itself, child: a, parent: b",
                  "attch obj error, not in canvas, child: a, parent: s", "remove obj is not in the canvas, s"});
}

TEST_F(CanvasScripts, ChildrenInheritAccordingToTheirFlags) {
    // rotate_to sets an angle and rotate adds to it, so three quarter-pi calls turn the parent by
    // 90 degrees, not 135.
    Run(R"(
parent = put(spaceobject(), position=V(100, 50), scale=V(2, 3))
parent.rotate_to(math.pi / 4); parent.rotate_to(math.pi / 4); parent.rotate(math.pi / 4)
child = put(spaceobject(), position=V(10, 0))
leaf = put(spaceobject(), child, inherit_type=OBJ_INHERIT_ALL)
def place(flags=None):
    if flags is not None: child.inherit_type = flags
    return xy(leaf.world_position), xy(leaf.world_scale), xy(leaf.world_rot_mat.right)
)");
    // With everything inherited, the child's offset (10, 0) is scaled to (20, 0), turned to (0,
    // 20) and added to (100, 50), giving (100, 70). Single flags show one step each. A child that
    // is turned 90 degrees itself swaps the scale axes to 3 2. Once the child stops inheriting
    // colour and visibility, it and its leaf keep the last values they received, until the leaf is
    // attached to the visible parent.
    ExpectResults({
        {"place(), child.inherit_type", "(('10 0', '1 1', '1 0'), 7)"},
        {"c.attach_to_parent(child, parent), place()", "(True, ('100 70', '2 3', '0 1'))"},
        {"place(OBJ_INHERIT_NONE)", "('10 0', '1 1', '1 0')"},
        {"place(OBJ_INHERIT_POS)", "('110 50', '1 1', '1 0')"},
        {"place(OBJ_INHERIT_ROT)", "('0 10', '1 1', '0 1')"},
        {"place(OBJ_INHERIT_SCALE)", "('20 0', '2 3', '1 0')"},
        {"place(OBJ_INHERIT_ALL)", "('100 70', '2 3', '0 1')"},
        {"do('parent.position = V(0, 0)'), place()", "(None, ('0 20', '2 3', '0 1'))"},
        {"do('child.rot_mat = parent.rot_mat'), place(), xy(child.position)",
         "(None, ('0 20', '3 2', '-1 0'), '10 0')"},
        {"do('parent.color = 0xFF0000FF; parent.visible = False'), leaf.color, leaf.visible",
         "(None, -16776961, False)"},
        {"do('child.inherit_type = 7; parent.color = -1; parent.visible = True'), leaf.color, leaf.visible",
         "(None, -16776961, False)"},
        {"c.attach_to_parent(leaf, parent), leaf.visible", "(True, True)"},
        {"c.detach_from_parent(leaf), place()", "(True, ('0 0', '1 1', '1 0'))"},
    });
}

TEST_F(CanvasScripts, PicksObjectsByPointRectangleAndSegment) {
    // The picture has a clear upper right quarter. Scaled by 5 it covers 0 to 20 on both axes. The
    // second object is a square of 10 turned by 45 degrees, so its corners reach about 7.07 from
    // its centre (20, 10).
    WritePicture("holed.png", "rr-- rr-- rrrr rrrr");
    Run(R"(
a = put(image2d(render.texture('holed.png'), 'a'), position=V(10, 10), scale=V(5, 5), pick_flag=1, visible=False)
b = put(image2d(tex('r'), 'b'), position=V(20, 10), width=10, height=10L, pick_flag=0x80000000)
b.rotate(math.pi / 4)
)");
    // Without the exact flag, pick tests the upright box around an object: (26, 16) lies in the
    // box of b but outside its turned square. The left and top edges belong to a box, the right
    // and bottom edges do not. An object is found if its pick_flag shares a bit with the mask,
    // even when it is invisible. Clear pixels are skipped only once build_alphamap has run, and
    // swapping the texture coordinates mirrors the hole from (15, 5) to (5, 5).
    ExpectResults({
        {"[names(c.pick(V(x, y))) for x, y in (0, 0), (20, 0), (0, 20), (15, 5), (26, 16)]",
         "['a', '', '', 'a b', 'b']"},
        {"[names(c.pick(V(15, 10), False, mask)) for mask in 0, 1, 0x80000000, -1], b.pick_flag",
         "(['', 'a', 'b', 'a b'], -2147483648)"},
        {"names(c.pick(V(15, 5), True)), names(c.pick(V(26, 16), True))", "('a', '')"},
        {"a.build_alphamap(), [names(c.pick(V(*p), True, 1)) for p in (15, 5), (5, 5), (15, 15)]",
         "(None, ['', 'a', 'a'])"},
        {"a.set_tex_uv(1, 0, 0, 1), [names(c.pick(V(*p), True, 1)) for p in (15, 5), (5, 5)]", "(None, ['a', ''])"},
        {"names(c.select_with_rect(False, -5, -5, 0, 0)), names(c.select_with_rect(False, -5, -5, -1, 0))",
         "('a', '')"},
        {"names(c.select_with_rect(True, 0, 0, 20, 20)), names(c.select_with_rect(True, 0, 0, 30, 19.9))",
         "('a', 'b')"},
        {"names(c.select_with_segment(V(1, 1), V(2, 2))), names(c.select_with_segment(V(1, 9), V(15, 9)))",
         "('', 'b')"},
        {"do('a.position = V(50, 10)'), names(c.pick(V(50, 10)))", "(None, 'a')"},
    });
}

// With the centre at (100, 50) and a size of 32 by 64, the view starts at (84, 18). The window is
// 64 by 32, so client (16, 8) lies 8 and 16 units further, at (92, 34).
TEST_F(CanvasScripts, MapsTheViewRegionToTheWindow) {
    ExpectResults({
        {"xy(c.view_region_center), xy(c.view_region_size), xy(c.client_to_world(64, 0))",
         "('32 16', '64 32', '64 0')"},
        {"c.active, c.visible, c.is_gui", "(True, True, False)"},
        {"do('c.view_region_center, c.view_region_size = V(100, 50), V(32, 64)')", "None"},
        {"xy(c.client_to_world(16, 8)), xy(c.world_to_client(92, 34))", "('92 34', '16 8')"},
    });
}

TEST_F(CanvasScripts, EachOwnerHasOneReference) {
    // held counts the references beyond those that existed before any canvas was involved.
    Run("a, b = spaceobject('a'), spaceobject('b'); alone = sys.getrefcount(a)\n"
        "def held(): return sys.getrefcount(a) - alone, sys.getrefcount(b) - alone");
    // A refused add takes no reference, and removing a parent gives back those of its children
    // too. After clear() or release() one reference per object remains, and adding again does not
    // take a second one. Replacing the canvas returns the rest.
    ExpectResults({
        {"c.add_object(a), c.add_object(a), held()", "(True, False, (1, 0))"},
        {"c.remove_object('a'), held()", "(True, (0, 0))"},
        {"c.add_object(a), c.add_object_as_child(b, a), c.remove_object(a), held()", "(True, True, True, (0, 0))"},
        {"c.add_object(a), c.add_object(b), c.clear(), held()", "(True, True, None, (1, 1))"},
        {"c.add_object(a), c.add_object(b), release(a), c.get_object('a'), held()", "(True, True, True, None, (1, 1))"},
        {"do('c = canvas()'), held(), c.add_object(b), c.add_object(a)", "(None, (0, 0), True, False)"},
    });

    // An object that the engine created gets a script object when a script accesses it. The script object is deleted
    // with its last reference, but the canvas keeps the engine's object.
    struct Probe : SpaceObject2D {
        explicit Probe(bool &isAlive) : SpaceObject2D("p"), isAlive(isAlive) { isAlive = true; }
        ~Probe() override { isAlive = false; }
        // The flag lives outside the object, so the test can still read it after the destructor
        // has run.
        bool &isAlive;
    };
    bool isAlive;
    GetScriptCanvas().AddObject(*common::Held<Probe>(new Probe(isAlive)));
    GetScriptCanvas().AddObject(*common::Held<SpaceLines2D>(new SpaceLines2D("l")));
    // A count of 1 is the call's own argument, so nothing else holds on to the script object.
    // Calling set_vertex works only because l comes back as spacelines and not as a plain space
    // object.
    EXPECT_EQ(Evaluate("sys.getrefcount(c.get_object('p')), c.get_object('l').set_vertex(0, 0, 0)"), "(1, False)");
    // Removing the object ends the canvas's share, and the variable p alone keeps it alive until
    // del.
    Run("p = c.get_object('p'); c.remove_object(p)");
    EXPECT_TRUE(isAlive);
    Run("del p");
    EXPECT_FALSE(isAlive);
}

TEST_F(CanvasScripts, MistakesRaiseExceptions) {
    // loose never enters a canvas, gone has been released, and Lazy and Idle skip the base
    // __init__. These are the states in which a script object has no usable engine object or place
    // behind it.
    Run("loose, gone, image, lines = spaceobject(), image2d(tex('r')), put(image2d(tex('r'))), spacelines()\n"
        "release(gone)\n"
        "class Lazy(canvas):\n  def __init__(self): pass\n"
        "class Idle(rectangle):\n  def __init__(self): pass");
    // Messages are compared in full, including odd spelling and trailing spaces, so a change to
    // one in the engine has to be repeated here.
    const std::pair<const char *, const char *> cases[] = {
        {"release(5)", "TypeError: call release to not space_object "},
        {"release(gone)", "TypeError: call release to the same obj "},
        {"gone.width", "AttributeError: world2d.image2d c++ obj has been release, maybe world2d.release(obj) has been "
                       "called!!"},
        {"gone.__init__(tex('r'))", "RuntimeError: world2d.image2d has been initialised already"},
        {"c.__init__()", "RuntimeError: world2d.canvas has been initialised already"},
        {"Lazy().clear()", "RuntimeError: Lazy has not been initialised"},
        {"Lazy().active = True", "RuntimeError: Lazy has not been initialised"},
        {"Idle().color", "RuntimeError: Idle has not been initialised"},
        {"c.add_object(3)", "TypeError: Object type was not supported in canvas!"},
        {"c.add_object_as_child(gone, image)", "TypeError: not space object was add to canvas as child!"},
        {"c.remove_object()", "TypeError: remove object type error"},
        {"c.remove_object(c)", "TypeError: Object type was not supported in canvas!"},
        {"c.get_children()", "TypeError: get children type error"},
        {"c.get_children(1)", "TypeError: get children type error"},
        {"c.get_children(loose)", "TypeError: get children with obj not in canvas"},
        {"c.pick((1, 2))", "TypeError: a math3d.vector2 is required!"},
        {"c.select_with_segment(V(0, 0), 1)", "TypeError: math3d.vector2 is required!"},
        {"c.is_gui = 1", "TypeError: Bool is needed!"},
        {"del c.view_region_size", "TypeError: a math3d.vector2 is required!"},
        {"del image.position", "ValueError: cannot be null!"},
        {"loose.rotate(1)", "RuntimeError: call rotate before add to canvas"},
        {"loose.world_rot_mat", "RuntimeError: get world_rot_mat before add to canvas"},
        {"loose.visible = 1", "RuntimeError: set visible before add to canvas"},
        {"loose.inherit_type = 1.0", "TypeError: int is needed!"},
        {"loose.inherit_type = 1", "RuntimeError: inheirit type  is set, when obj not in canvas!"},
        {"image.visible = 1", "TypeError: bool is needed!"},
        {"image.color = 1 << 32", "TypeError: color is needed!"},
        {"image.key_point = 1", "TypeError: a math3d.vector2 value is required!"},
        {"image.width = 1.0", "TypeError: a long or int is required!"},
        {"image.texture = None", "TypeError: a render.texture is required!"},
        {"image2d(None)", "TypeError: a render.texture is required!"},
        {"image.set_mtl(1)", "TypeError: a render.material is required!"},
        {"image.set_vertex_color(-1, 0)", "ValueError: vertex index must be in range [0~3]!"},
        {"image.set_vertex_color(0, '')", "TypeError: color is needed!"},
        {"lines.init_circle()", "TypeError: Invalid args in PySpaceLines_InitCircle !"},
    };
    for (const auto &[code, error] : cases) EXPECT_EQ(Execute(code), error) << code;
}

TEST_F(CanvasScripts, ExtremeNumbersDoNotCrash) {
    Run(R"(
parent = put(spaceobject())
things = [put(image2d(tex('r')), parent, inherit_type=31), put(rectangle(), parent), put(spacelines(), parent)]
image, lines = things[0], things[2]
image.build_alphamap(); image.enable_bounding_draw(True)
def abuse(n):
    parent.scale = V(n, n); image.position = image.key_point = V(n, 1); things[1].rotate(n)
    image.width = -5; image.set_tex_uv(n, 0, 1, n); lines.init_circle(n); lines.init_circle(1, -1)
    c.pick(V(n, 0), True); image.flush(); c.pick(V(0, 0), True); c.select_with_segment(V(n, n), V(0, 0)); image.world_rot_mat
)");
    for (const std::string number : {"0", "-1", "1e38", "float('inf')", "float('nan')"}) {
        // The view is reset first because the previous round left it at an extreme size.
        Run("c.view_region_size = V(64, 32); abuse(" + number + ")");
        ShowFrame();
        Run("c.view_region_size = V(" + number + ", 1); c.world_to_client(0, 0)");
        ShowFrame();
    }
    // A fresh canvas must still draw normally afterwards: one red pixel from the small texture.
    Run("c = canvas(); put(image2d(tex('r')), position=V(1, 1))");
    EXPECT_EQ(ShowFrame().Count(0xff0000), 1u);
}

TEST_F(CanvasScripts, CreatesNothingAfterShutdown) {
    Run("image, box = put(image2d(tex('r'))), rectangle()");
    // Script objects are released before the world goes down. They stay usable as Python values,
    // but box.color raises, new objects are refused, and the old canvas answers with False or an
    // empty list instead of touching the engine.
    ReleaseScriptObjects();
    world.Shutdown();
    EXPECT_THAT(Execute("box.color"), testing::HasSubstr("has been release"));
    ExpectResults({
        {"canvas()", "RuntimeError: The 2D world is not running"},
        {"spacelines()", "RuntimeError: The 2D world is not running"},
        {"c.add_object(image), c.pick(V(0, 0)), c.clear(), world2d.clear(), world2d.init()",
         "(False, [], None, True, True)"},
        {"do('c.view_region_size = V(1, 1); c.client_to_world(0, 0)')", "None"},
    });
    // Drawing a frame must also work with no 2D world left.
    ShowFrame();
}

} // namespace
} // namespace kivo::world2d
