#include "tests/engine/zidaruz/script/KitScriptTest.h"
#include "tests/support/TempFolder.h"
#include "tests/support/uikit/KitFiles.h"

namespace kivo::zidaruz {
namespace {

using Widgets = KitScriptTest;

TEST_F(Widgets, WrongCallsRaiseTheDocumentedErrors) {
    Run(R"(
import ccui
steps, text, widget = ccui.StepListView.create(), ccui.Text.create(), ccui.Widget.create()
for call, words in [
    (ccui.CircleListView, 'Use CircleListView::create() instead'),
    (lambda: steps.SetAttenuated(1), 'cannot convert argument 1 to bool'),
    (lambda: steps.SetPointer(1), 'cannot convert argument 1 to cocos2d::Vec2'),
    (lambda: steps.addChild(widget), 'function takes exactly 3 arguments (1 given)'),
    (lambda: steps.addChild(widget, 0, 0), 'cannot convert argument 3 to std::string'),
    (lambda: steps.pushBackCustomItem(scene), 'cannot convert argument 1 to cocos2d::ui::Widget*'),
    (lambda: steps.insertCustomItem(widget, ''), 'cannot convert argument 2 to long'),
    (lambda: steps.setAutoScrollSpeedLastAverage(''), 'cannot convert argument 1 to float'),
    (lambda: text.setRichMode(True, 1), 'cannot convert argument 2 to std::string'),
    (lambda: ccui.Text.__new__(ccui.Text).getKerning(), 'self == NULL in pycocos_cocos2dx_ui_Text_getKerning'),
]:
    try:
        seen.append(call())
    except Exception as error:
        assert str(error).split(': the object')[0] == words, error
assert not seen
steps.setAutoScrollSpeedLastAverage(True)
assert type(ccui.CircleListView.createInstance()) is ccui.CircleListView
assert (cc.SCROLLVIEW_DIRECTION_BOTH, cc.SCROLLVIEW_EVENTTYPE_SCROLLING, cc.LISTVIEW_EVENTTYPE_ON_SELECTED_ITEM_END) == (3, 4, 1)
)");
}

TEST_F(Widgets, InheritedAddMethodsAddNoRealStepListItems) {
    Run(R"(
import ccui
steps = ccui.StepListView.create()
foreign, other, real = [ccui.Widget.create() for i in range(3)]
ccui.ListView.addChild(steps, foreign)
ccui.ListView.pushBackCustomItem(steps, other)
steps.addChild(real, 0, 'real')
assert steps.getItems() == [real, foreign, other]
steps.addEventListenerListView(lambda sender, event: seen.append(event))
steps.SetSelectedItemIdx(1)
assert not seen
)");
}

TEST_F(Widgets, JumpsAndScrollsReachTheirTarget) {
    Run(R"(
import ccui
view = ccui.ScrollView.create()
scene.addChild(view)
view.setDirection(cc.SCROLLVIEW_DIRECTION_BOTH)
view.setInnerContainerSize(cc.Size(100, 100))
inner = view.getInnerContainer()
for name, arguments, place in [
    ('Top', (), (50, 0)), ('Bottom', (), (50, 100)), ('Left', (), (0, 50)), ('Right', (), (100, 50)),
    ('TopLeft', (), (0, 0)), ('TopRight', (), (100, 0)), ('BottomLeft', (), (0, 100)), ('BottomRight', (), (100, 100)),
    ('PercentVertical', (25,), (50, 25)), ('PercentHorizontal', (25,), (25, 50)),
    ('PercentBothDirection', (cc.Vec2(25, 75),), (25, 75)),
]:
    for verb, more in ('jumpTo', ()), ('scrollTo', (1, True)):
        inner.setPosition(-50, -50)
        getattr(view, verb + name)(*arguments + more)
        kit.tick(1 if more else 0)
        assert (-inner.getPositionX(), 100 + inner.getPositionY()) == place, verb + name
)");
}

TEST_F(Widgets, DisabledTextureLoadingDelaysImages) {
    const tests::TempFolder folder;
    for (const char name : std::string("abcdefg")) folder.Write({name}, tests::PictureFile("rrr"));
    Run(R"(
import ccui
try:
    seen.append(cc.CSLoader.setIsLoadTexture(0))
except RuntimeError as error:
    assert str(error) == 'cannot convert argument 1 to bool' and cc.CSLoader.isLoadTexture()
cc.CSLoader.setIsLoadTexture(False)
cc.CSLoader.setLoadTextureLimit(60, 15)
button, image, bar, panel = widgets = ccui.Button.create(), ccui.ImageView.create(), ccui.LoadingBar.create(), ccui.Layout.create()
map(scene.addChild, widgets)
image.setLoadCallback(seen.append)
image.loadTexture('g', 0, True)
for setter, name in zip([button.loadTextureNormal, button.loadTexturePressed, button.loadTextureDisabled, image.loadTexture,
                         bar.loadTexture, panel.setBackGroundImage], 'abcdef'):
    setter(name)
cc.CSLoader.setIsLoadTexture(True)
loaded = lambda: ''.join(filter(cc.Director.getInstance().getTextureCache().getTextureForKey, 'abcdefg'))
assert loaded() == 'g' and not seen
kit.tick(0.02)
cc.CSLoader.setLoadTextureLimit(0.01, 15)
assert loaded() == 'abcdefg' and seen == [image] and panel.getBackGroundImageTextureSize().width == 3
)");
}

} // namespace
} // namespace kivo::zidaruz
