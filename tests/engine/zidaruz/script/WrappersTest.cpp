#include "engine/zidaruz/script/Callback.h"
#include "engine/zidaruz/script/KitModules.h"
#include "engine/zidaruz/script/KitObject.h"
#include "engine/zidaruz/script/KitValues.h"
#include "tests/engine/zidaruz/script/KitScriptTest.h"
#include "tests/support/TurkishLocale.h"
#include "uikit/node/Layer.h"

namespace kivo::zidaruz {
namespace {

using testing::HasSubstr;
using testing::StartsWith;
using tests::Evaluate;
using tests::Execute;
using tests::ExpectResults;

#define IS_GONE ": the object was deleted. To keep it, add it to a parent or call retain()"

using Wrappers = KitScriptTest;
using Arguments = KitScriptTest;
using Callbacks = KitScriptTest;

TEST_F(Wrappers, AnObjectHasOneWrapperWhileScriptsUseIt) {
    Run("layer = cc.Layer.create(); scene.addChild(layer, 0, 'a'); layer.score = 3; kit.tick(0)");
    ExpectResults({{"scene.getChildByName('a') is layer", "True"}, {"scene.getChildren()[0].score", "3"}});
    Run("layer.itself = layer; del layer; gc.collect()");
    EXPECT_EQ(scene->getChildByName("a")->_scriptWrapper, nullptr);
    ExpectResults({
        {"type(scene.getChildByName('a'))", "<type 'cc.Layer'>"},
        {"hasattr(scene.getChildByName('a'), 'score')", "False"},
        {"scene.getChildByName('b')", "None"},
    });
}

TEST_F(Wrappers, UnboundClassesUseTheDeclaredClass) {
    struct Own : cocos2d::Layer {};
    addTo<Own>(scene);
    EXPECT_EQ(Evaluate("type(scene.getChildren()[0])"), "<type 'cc.Node'>");
}

TEST_F(Wrappers, UnownedObjectsAreDeletedAtTheNextTick) {
    Run("import ccui; node, widget = cc.Layer.create(), ccui.Widget.create(); node.setTag(1); kit.tick(0)");
    ExpectResults({
        {"node.addChild(scene)", "RuntimeError: self == NULL in pycocos_cocos2dx_Node_addChild" IS_GONE},
        {"node.setTag('wrong too')", "RuntimeError: self == NULL in pycocos_cocos2dx_Node_setTag" IS_GONE},
        {"node.data", "RuntimeError: self == NULL in pycocos_cocos2dx_Node_data" IS_GONE},
        {"widget.isEnabled()", "RuntimeError: self == NULL in pycocos_cocos2dx_ui_Widget_isEnabled" IS_GONE},
        {"scene.removeChild(node)",
         "RuntimeError: cannot convert argument 1 to cocos2d::Node*\nArgument 1 (cc.Layer) was deleted. "
         "To keep it, add it to a parent or call retain()"},
    });
}

TEST_F(Wrappers, ScriptsCannotCallConstructors) {
    Run("class Mine(cc.Layer): pass\nnode = cc.Node.create(); scene.addChild(node)");
    ExpectResults({
        {"cc.Node()", "RuntimeError: Use Node::create() instead"},
        {"Mine()", "RuntimeError: Use Layer::create() instead"},
        {"cc.FileUtils()", "RuntimeError: Use FileUtils::getInstance() instead"},
        {"cc.FileUtils.getInstance() is cc.FileUtils.getInstance()", "True"},
        {"node.__init__()", "RuntimeError: Use Node::create() instead"},
        {"node.getTag()", "RuntimeError: self == NULL in pycocos_cocos2dx_Node_getTag" IS_GONE},
        {"scene.getChildren()[0].getTag()", "-1"},
    });
}

TEST_F(Wrappers, ScriptsCanReleaseOnlyWhatTheyRetained) {
    Run("node = cc.Node.create(); scene.addChild(node); node.retain(); del node; kit.tick(0)");
    Run("node = scene.getChildren()[0]");
    ExpectResults({
        {"node.getReferenceCount()", "2"},
        {"node.release()", "None"},
        {"node.release()", "RuntimeError: release() without a retain() before it"},
        {"node.retain(), node.removeFromParent(), node.getReferenceCount()", "(None, None, 1)"},
        {"node.release()", "None"},
        {"node.release()", "RuntimeError: self == NULL in pycocos_cocos2dx_Ref_release" IS_GONE},
    });
}

TEST_F(Wrappers, EventsCannotBeKept) {
    Run(R"(
def keep(event):
    seen.append(event)
    event.retain()
    scene.setUserObject(event)
dispatcher = cc.EventDispatcher.getInstance()
dispatcher.addCustomEventListener('a', keep)
dispatcher.dispatchCustomEvent('a'))");
    EXPECT_THAT(TakePrinted(), HasSubstr("cannot convert argument 1 to cocos2d::Ref*"));
    EXPECT_THAT(Evaluate("seen[0].release()"), HasSubstr("self == NULL in pycocos_cocos2dx_Ref_release"));
}

TEST_F(Wrappers, ScriptsNeverGetObjectsThatAreBeingDeleted) {
    Run(R"(
node = cc.Node.create(); scene.addChild(node)
node.member = Mortal(lambda: seen.append(scene.getChildren()[0]))
del node)");
    EXPECT_EQ(Evaluate("seen.pop().getParent() is scene"), "True") << "a new wrapper, not the one that was going";

    Run(R"(
node = cc.Node.create()
actions = [node.runAction(cc.CallFunc.create(Mortal(lambda: seen.append(actions[1].getTarget())))),
           node.runAction(cc.DelayTime.create(1)),
           node.runAction(cc.CallFunc.create(Mortal(lambda: seen.append(actions[1].getTarget()))))]
node.retain(); actions[1].retain(); kit.tick(0); node.release())");
    EXPECT_EQ(Evaluate("seen"), "[None, None]");
}

TEST_F(Wrappers, DataLivesAsLongAsItsNode) {
    Run("data = object(); before = sys.getrefcount(data); node = cc.Node.create(); node.data = data");
    ExpectResults({{"node.data is data", "True"}, {"sys.getrefcount(data) - before", "1"}, {"scene.data", "None"}});
    Run("node.data = None");
    EXPECT_EQ(Evaluate("sys.getrefcount(data) - before"), "0");
    Run("node.data = Mortal(); del node.data");
    EXPECT_EQ(Evaluate("node.data, seen"), "(None, ['gone'])");
    Run("node.data = Mortal(); del node; kit.tick(0)");
    EXPECT_EQ(Evaluate("seen"), "['gone', 'gone']");
}

TEST_F(Wrappers, StopReleasesEverything) {
    Run(R"(
node = cc.Node.create(); node.retain(); node.retain()
node.data = scene.data = Mortal()
scene.schedule(Mortal(), 0, 'a')
scene.runAction(cc.CallFunc.create(Mortal(lambda: scene.schedule(Mortal(), 0, 'again'))))
kit.tick(0))");
    Run("scene.runAction(cc.CallFunc.create(Mortal(lambda: scene.schedule(len, 0, 'too late'))))");
    PythonEngine::Instance().Stop();
    EXPECT_THAT(TakePrinted(), HasSubstr("The UI is not running"));
    tick(1);
    ExpectResults({
        {"seen", "['gone', 'gone', 'gone']"},
        {"scene.data", "None"},
        {"node.data", "RuntimeError: self == NULL in pycocos_cocos2dx_Node_data" IS_GONE},
        {"cc.Node.create()", "RuntimeError: The UI is not running"},
        {"cc.Vec2(3, 4).length()", "5.0"},
    });
}

TEST_F(Wrappers, RecreatedModulesKeepTheirTypes) {
    Run("old = cc.Node; del sys.modules['cc']");
    CreateKitModules(PyImport_AddModule("kit"));
    ExpectResults({
        {"kit.cc is not cc and kit.cc.Node is old", "True"},
        {"kit.cc.KEYCODE_KEY_A, kit.cc.setLogLevel(0)", "(124, None)"},
        {"[module.__doc__ for module in kit.cc, kit.ccext, kit.ccui, kit.ccs]",
         "['Cocos2dx UI System: cc', 'Cocos2dx UI System: ccext', 'Cocos2dx UI System: ccui', "
         "'Cocos2dx UI System: ccs']"},
    });
}

TEST_F(Arguments, AreConvertedExactlyOrRefused) {
    Run("node = cc.Node.create(); files = cc.FileUtils.getInstance()");
    constexpr char unresolved[] = "RuntimeError: cannot resolve overload function in pycocos_cocos2dx_";
    EXPECT_THAT(Evaluate("node.addChild()"),
                StartsWith(unresolved + std::string("Node_addChild: it does not take ()")));
    EXPECT_THAT(Evaluate("cc.LabelRich.create().initWithString('', '', 1, cc.Size())"),
                StartsWith(unresolved + std::string("LabelRich_initWithString")));
    ExpectResults({
        {"node.setPosition(1, 2L), node.getPosition()", "(None, cc.Vec2(1, 2))"},
        {"node.setPosition(cc.Vec2(0.1, -4)), node.getPosition()", "(None, cc.Vec2(0.1, -4))"},
        {"node.setPosition((1, 2))", "RuntimeError: cannot resolve overload function in "
                                     "pycocos_cocos2dx_Node_setPosition: it does not take (tuple), "
                                     "but\nvoid setPosition ( cocos2d::Vec2 ) ;\nvoid setPosition ( float , float ) ;"},
        {"cc.LabelNew.create().setHorizontalAlignment('left')",
         "RuntimeError: cannot convert argument 1 to cocos2d::TextHAlignment"},
        {"cc.LabelRich.create().initWithStringAndTextDefinition('', {})",
         "RuntimeError: cannot convert argument 2 to cocos2d::FontDefinition"},
        {"cc.Label.create().getClickEvent((1, 2))", "RuntimeError: cannot convert argument 1 to cocos2d::Vec2"},
        {"node.setTag(1.0)", "RuntimeError: cannot convert argument 1 to int"},
        {"node.setTag(2 ** 31)", "RuntimeError: cannot convert argument 1 to int"},
        {"node.setOpacity(256)", "RuntimeError: cannot convert argument 1 to unsigned char"},
        {"node.setRotation(10 ** 400)", "RuntimeError: cannot convert argument 1 to double"},
        {"node.setCameraMask(1, 1)", "RuntimeError: cannot convert argument 2 to bool"},
        {"node.setName(u'\\xe9'), node.getName()", "(None, '\\xc3\\xa9')"},
        {"node.setName(None)", "RuntimeError: cannot convert argument 1 to std::string"},
        {"node.runAction(None)", "RuntimeError: cannot convert argument 1 to cocos2d::Action*"},
        {"cc.Camera.create().setCameraFlag(3)", "RuntimeError: cannot convert argument 1 to cocos2d::CameraFlag"},
        {"cc.Spawn.create((cc.Show.create(), node))",
         "RuntimeError: cannot convert argument 1 to std::vector<cocos2d::FiniteTimeAction*>"},
        {"cc.EventListenerKeyboard.create().setOnKeyPressedCallback(None)",
         "RuntimeError: cannot convert argument 1 to std::function<void (cocos2d::EventKeyboard::KeyCode, "
         "cocos2d::Event *)>"},
        {"node.getTag(1)", "TypeError: function takes exactly 0 arguments (1 given)"},
        {"node.removeChild()", "TypeError: function takes at least 1 argument (0 given)"},
        {"files.setSearchPaths(('a', u'b')), files.getSearchPaths()", "(None, ['a/', 'b/', ''])"},
        {"node.removeChild.__doc__", "'void removeChild ( cocos2d::Node* , bool = True ) ;'"},
        {"node.create.__doc__", "'static cocos2d::Node* create ( ) ;'"},
    });
}

TEST_F(Arguments, CallTheFirstMatchingOverload) {
    Run("a, b = cc.Node.create(), cc.Node.create(); scene.addChild(a, 2, 7); scene.addChild(b, 1, 'b')");
    EXPECT_EQ(Evaluate("[(n.getTag(), n.getName()) for n in scene.getChildren()]"), "[(-1, 'b'), (7, '')]");
}

TEST_F(Arguments, PlainDataIsConvertedToDictsAndLists) {
    Run(R"(
settings = cc.Configuration.getInstance()
data = {'a': [1, 2.5, True, None], 'b': {'c': 'text'}}
settings.setValue('k', data)
circle = []; circle.append(circle)
wide = []
for i in range(60): wide = [wide, wide])");
    ExpectResults({
        {"repr(settings.getValue('k')) == repr(data)", "True"},
        {"settings.getValue('none'), settings.getValue('none', 4)", "(None, 4)"},
        {"settings.setValue('k', {1: 2})", "RuntimeError: cannot convert argument 2 to cocos2d::Value"},
        {"settings.setValue('k', circle)", "RuntimeError: cannot convert argument 2 to cocos2d::Value"},
        {"settings.setValue('k', wide)", "RuntimeError: cannot convert argument 2 to cocos2d::Value"},
    });
}

TEST_F(Arguments, ValuesAreCreatedFromFieldsOrCopied) {
    Run("r = cc.Rect(1, 2, 3); copy = cc.Rect(r); r.height = 4\nclass Red(cc.Color3B): pass");
    ExpectResults({
        {"r, copy, r.width", "(cc.Rect(1, 2, 3, 4), cc.Rect(1, 2, 3, 0), 3.0)"},
        {"cc.Vec2() == cc.Vec2(0, 0), cc.Vec2() != cc.Vec2(0, 1), cc.Vec2() == cc.Size()", "(True, True, False)"},
        {"Red(255, 0, 0) == cc.Color3B(255, 0, 0)", "True"},
        {"cc.Color3B(1, 2)", "TypeError: (r, g, b) or another cc.Color3B is required"},
        {"cc.Color4B(1, 2, 3, 256)", "TypeError: (r, g, b, a) or another cc.Color4B is required"},
        {"cc.Size(1, 2, 3)", "TypeError: (width, height) or another cc.Size is required"},
        {"cc.BlendFunc(cc.BLENDFACTOR_SRC_ALPHA, cc.BLENDFACTOR_ONE)", "cc.BlendFunc(5, 2)"},
        {"cc.Mat4().m15, cc.Mat4.createTranslation(1, 2, 3).transformPoint(cc.Vec3(1))", "(1.0, cc.Vec3(2, 2, 3))"},
        {"r.containsPoint(cc.Vec2(2, 3))", "True"},
        {"setattr(r, 'x', 'a')", "RuntimeError: cannot convert argument 1 to float"},
        {"setattr(r, 'other', 1)", "AttributeError: 'cc.Rect' object has no attribute 'other'"},
        {"gc.is_tracked(r)", "False"},
    });
}

TEST_F(Arguments, ValuesPrintTheSameInAllLocales) {
    const tests::TurkishLocale chosen;
    ExpectResults({{"cc.Vec2(0.5, 2)", "cc.Vec2(0.5, 2)"}});
}

TEST_F(Arguments, EnumerationsAreConstants) {
    ExpectResults({
        {"cc.KEYCODE_KEY_BACKSPACE, cc.EVENTKEYBOARD_KEYCODE_KEY_BACKSPACE, cc.KEYCODE_KEY_Z", "(7, 7, 149)"},
        {"cc.CCSCRIPTTYPE_KSCRIPTTYPENONE, cc.CCSCRIPTTYPE_KSCRIPTTYPEPYTHON", "(0, 3)"},
        {"cc.RESOLUTIONPOLICY_FIXED_WIDTH, cc.CAMERAFLAG_USER8, cc.EVENT_TYPE_CUSTOM", "(4, 256, 6)"},
        {"len([name for name in dir(cc) if name.startswith('CCSCRIPTTYPE')])", "4"},
    });
}

TEST_F(Callbacks, ReceiveKeysMouseAndTouches) {
    Run(R"(
keys, mouse, touches = cc.EventListenerKeyboard.create(), cc.EventListenerMouse.create(), cc.EventListenerTouchAllAtOnce.create()
keys.setOnKeyPressedCallback(lambda key, event: seen.append((key, type(event), event.getCurrentTarget() is scene)))
mouse.setOnMouseUpCallback(lambda event: seen.append(event.getCursorY()))
touches.setOnTouchesEndedCallback(lambda touches, event: seen.append([t.getLocation() for t in touches]))
for listener in keys, mouse, touches:
    cc.EventDispatcher.getInstance().addEventListenerWithSceneGraphPriority(listener, scene)
kit.press(cc.KEYCODE_KEY_A); kit.click(10, 80))");
    EXPECT_EQ(Evaluate("seen"), "[(124, <type 'cc.EventKeyboard'>, True), 80.0, [cc.Vec2(10, 400)]]");
}

TEST_F(Callbacks, MayMoveATouchForLaterListeners) {
    Run(R"(
def move(touch):
    touch.setTouchInfo(touch.getID(), 30, 80, 0.5, 1)
def look(touch):
    seen.extend([touch.getLocation(), touch.getDelta(), touch.getPressure(), touch.getMaxPressure()])
for hear in move, look:
    listener = cc.EventListenerTouchOneByOne.create()
    listener.setOnTouchBeganCallback(lambda touch, event, hear=hear: hear(touch) or False)
    cc.EventDispatcher.getInstance().addEventListenerWithFixedPriority(listener, 1)
kit.click(10, 80))");
    EXPECT_EQ(Evaluate("seen"), "[cc.Vec2(30, 400), cc.Vec2(20, 0), 0.5, 1.0]");
}

TEST_F(Callbacks, ReturnValuesAreConvertedToBool) {
    Run(R"(
listener = cc.EventListenerTouchOneByOne.create()
listener.setSwallowTouches(True)
cc.EventDispatcher.getInstance().addEventListenerWithFixedPriority(listener, 1)
def click(answer):
    listener.setOnTouchBeganCallback(lambda touch, event: answer())
    return kit.click(1, 1), ''.join(printed.take().splitlines(True)[-1:]))");
    ExpectResults({
        {"click(lambda: True)", "(True, '')"},
        {"click(lambda: 1)",
         R"((True, "<string>, line 6: Unable to convert the python return value to c++ type 'bool'\n"))"},
        {"click(lambda: None)",
         R"((False, "<string>, line 6: Unable to convert the python return value to c++ type 'bool'\n"))"},
        {"click(lambda: {}['key'])", R"((False, "KeyError: 'key'\n"))"},
    });
}

TEST_F(Callbacks, ReturnNumbersAndSizesAndReportOtherTypes) {
    auto ask = []<class Result>(const std::string &answer, Result) {
        Run("callback = lambda: " + answer);
        python::Exact<std::function<Result()>> callback;
        callback.Take(PyDict_GetItemString(tests::Globals(), "callback"));
        return callback.Get()();
    };
    EXPECT_EQ(ask("7", 0L), 7);
    EXPECT_EQ(ask("cc.Size(1, 2)", cocos2d::Size()), (cocos2d::Size{1, 2}));
    EXPECT_EQ(TakePrinted(), "''");
    EXPECT_EQ(ask("'7'", 0L), 0);
    EXPECT_EQ(TakePrinted(), R"("<string>, line 1: Unable to convert the python return value to c++ type 'long'\n")");
    EXPECT_EQ(ask("(1, 2)", cocos2d::Size()), cocos2d::Size::ZERO);
    EXPECT_EQ(TakePrinted(), R"("<string>, line 1: Unable to convert the python return value to c++ type 'Size'\n")");
}

TEST_F(Callbacks, ExceptionsArePrintedAndDoNotStopTheTick) {
    Run("scene.schedule(lambda dt: 1 / 0, 0, 'a'); scene.schedule(seen.append, 0, 'b'); kit.tick(0.5); kit.tick(0.25)");
    EXPECT_THAT(TakePrinted(), HasSubstr("ZeroDivisionError"));
    EXPECT_EQ(Evaluate("seen"), "[0.5, 0.25]");
}

TEST_F(Callbacks, MayRemoveTheirCaller) {
    Run(R"(
def child():
    node = cc.Node.create()
    scene.addChild(node)
    return node
def once(remove):
    witness = Mortal()
    return lambda *arguments: (remove(), seen.append(type(witness).__name__))
timed, moved, heard = child(), child(), child()
timed.schedule(once(timed.removeFromParent), 0, 'a')
moved.runAction(cc.RepeatForever.create(cc.CallFunc.create(once(moved.removeFromParent))))
listener = cc.EventListenerKeyboard.create()
listener.setOnKeyPressedCallback(once(scene.removeAllChildren))
listener.setOnKeyReleasedCallback(lambda key, event: seen.append('released'))
cc.EventDispatcher.getInstance().addEventListenerWithSceneGraphPriority(listener, heard)
kit.tick(1); kit.tick(1); kit.press(7))");
    EXPECT_EQ(Evaluate("sorted(seen)"), "['Mortal', 'Mortal', 'Mortal', 'gone', 'gone', 'gone']");
    EXPECT_EQ(TakePrinted(), "''");
}

} // namespace
} // namespace kivo::zidaruz
