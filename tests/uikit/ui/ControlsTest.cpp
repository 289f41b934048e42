#include "tests/support/uikit/WidgetFixture.h"
#include "uikit/event/IMEDispatcher.h"
#include "uikit/label/RichColorDef.h"
#include "uikit/ui/Button.h"
#include "uikit/ui/CheckBox.h"
#include "uikit/ui/ImageView.h"
#include "uikit/ui/Layout.h"
#include "uikit/ui/LayoutParameter.h"
#include "uikit/ui/ObjectFactory.h"
#include "uikit/ui/Slider.h"
#include "uikit/ui/Text.h"
#include "uikit/ui/TextField.h"

// The appearance of these widgets is tested by the game ui_widgets.

namespace cocos2d::ui {
namespace {

using ControlsTest = WidgetFixture;

TEST_F(ControlsTest, TheFactoryCreatesAllWidgetsAndClonesKeepTheirClass) {
    const std::set<std::string> touchable = {"Button",   "CheckBox",       "Slider",       "TextField", "ScrollView",
                                             "ListView", "CircleListView", "StepListView", "PageView"};
    std::set<std::string> names = {"Widget",    "Layout",     "HBox", "VBox",    "RelativeBox",
                                   "ImageView", "LoadingBar", "Text", "RichText"};
    names.insert(touchable.begin(), touchable.end());
    std::set<std::string> classes;
    for (const std::string &name : names) {
        auto *widget = dynamic_cast<Widget *>(ObjectFactory::getInstance()->createObject(name));
        ASSERT_TRUE(widget) << name;
        classes.insert(typeid(*widget).name());
        addTo(widget, 0, "plain node");
        const Widget *copy = widget->clone();
        EXPECT_EQ(typeid(*copy), typeid(*widget)) << name;
        EXPECT_EQ(copy->isTouchEnabled(), touchable.contains(name)) << name;
        EXPECT_TRUE(copy->getChildByName("plain node")) << name;
    }
    EXPECT_EQ(classes.size(), names.size());
    EXPECT_FALSE(ObjectFactory::getInstance()->createObject("button"));
}

TEST_F(ControlsTest, WidgetsHaveTheSizeOfTheirImageUnlessScaled) {
    ImageView *image = ImageView::create("wide.png");
    EXPECT_EQ(image->getContentSize(), (Size{8, 2}));
    image->setScale9Enabled(true);
    EXPECT_EQ(image->getContentSize(), (Size{8, 2}));
    image->setContentSize({50, 40});
    image->loadTexture("square.png");
    EXPECT_EQ(image->clone()->getContentSize(), (Size{50, 40}));
    image->setScale9Enabled(false);
    EXPECT_EQ(image->getContentSize(), (Size{4, 4}));
}

TEST_F(ControlsTest, ButtonsWorkWithMissingImages) {
    Button *button = show(Button::create("missing.png"), {40, 20});
    button->loadTexturePressed("no frame", Widget::TextureResType::PLIST);
    EXPECT_EQ(logged("cannot load image"), 2);
    button->addTouchEventListener(note());
    press({30, 10});
    draw();
    lift({30, 10});
    EXPECT_EQ(received, "02");
}

TEST_F(ControlsTest, OnlyClicksSelectACheckBox) {
    CheckBox *box = show(CheckBox::create("square.png", "dot.png"));
    box->addEventListener(note());
    box->addGenericEventListener(note("g"));
    click({2, 2});
    EXPECT_TRUE(box->isSelected());
    drag({2, 2}, {50, 2}, 2);
    click({2, 2});
    box->setSelected(true);
    EXPECT_EQ(takeReceived(), "0g01g1");
    // Games may disable and enable all of their widgets while one is pressed.
    for (const bool isReady : {true, false}) {
        press({2, 2});
        box->setEnabled(false);
        box->setEnabled(isReady);
        EXPECT_EQ(box->isHighlighted(), isReady);
        lift({2, 2});
        EXPECT_EQ(takeReceived(), isReady ? "1g1" : "");
    }
}

TEST_F(ControlsTest, SlidersFollowTheFingerAndReportChanges) {
    Slider *slider = Slider::create();
    slider->loadBarTexture("wide.png");
    slider->loadSlidBallTextureNormal("square.png");
    slider->setScale9Enabled(true);
    show(slider, {200, 2})->setPosition(100, 100);
    slider->addEventListener(
        [&](Widget *, int event) { received += std::to_string(slider->getPercent() + event) + " "; });
    EXPECT_FALSE(press({150, 104}));
    lift({150, 104});
    EXPECT_TRUE(press({150, 102.5f})); // above the bar, but still on the ball
    for (const float x : {150.5f, 250.f, 600.f, 630.f, 0.f}) moveTo({x, 300});
    EXPECT_EQ(received, "25 75 100 0 ");
    lift({0, 300});
    press({101.5f, 101}); // on the ball, but not at its center
    EXPECT_EQ(slider->getPercent(), 0);
    moveTo({201.5f, 101});
    EXPECT_EQ(slider->getPercent(), 50);
    lift({201.5f, 101});
    slider->setContentSize({50, 2});
    const auto findBall = [&](int percent) {
        slider->setPercent(percent);
        draw();
        return renderer.draws.back().getVertices<V3F_C4B_T2F>()[0].vertices.x;
    };
    const float right = findBall(75), left = findBall(25);
    EXPECT_EQ(left, std::round(left)) << "the ball is sharp";
    EXPECT_EQ(right - left, 25) << "goes evenly";
    press({112.9f, 101});
    EXPECT_EQ(slider->getPercent(), 25) << "and stays where it is taken";
}

TEST_F(ControlsTest, TextFieldsReceiveTextUntilATapOutside) {
    IMEDispatcher &keyboard = *IMEDispatcher::getInstance();
    TextField *field = show(TextField::create("Name", kSans, 12));
    show(Button::create(), {50, 50})->setPosition(200, 0);
    field->setMaxLength(3);
    field->addEventListener(note());
    keyboard.dispatchInsertText("x");
    click({5, 5});
    keyboard.dispatchDeleteBackward();
    for (const char *typed : {"é", "中ab", "c"}) keyboard.dispatchInsertText(typed);
    EXPECT_EQ(field->getString(), "é中a");
    keyboard.dispatchDeleteBackward();
    click({5, 5});
    EXPECT_EQ(takeReceived(), "0223");
    click({220, 20}); // the button swallows this touch
    keyboard.dispatchInsertText("x");
    EXPECT_EQ(takeReceived(), "1");

    field->setPasswordEnabled(true);
    auto *copy = static_cast<TextField *>(field->clone());
    copy->attachWithIME();
    const float width = copy->getContentSize().width;
    keyboard.dispatchComposition("ni");
    EXPECT_GT(copy->getContentSize().width, width);
    keyboard.dispatchComposition("");
    keyboard.dispatchInsertText("yz");
    EXPECT_EQ(copy->getString(), "é中y");
    EXPECT_EQ(copy->getVirtualRenderer()->Label::getString(), "•••");
    EXPECT_EQ(field->getString(), "é中");
}

TEST_F(ControlsTest, EmptyTextsHaveTheSizeOfTheirBox) {
    TextField *field = show(TextField::create("", kSans, 20));
    field->setTextAreaSize({100, 30});
    EXPECT_EQ(field->getContentSize(), (Size{100, 30}));
    click({90, 20});
    EXPECT_TRUE(field->isAttachedWithIME());
    field->setTextHorizontalAlignment(TextHAlignment::CENTER);
    field->setTextVerticalAlignment(TextVAlignment::CENTER);
    const Node *caret = field->getProtectedChildren().at(1);
    const Rect inNothing = caret->getBoundingBox();
    EXPECT_EQ(inNothing.getMinX(), 49) << "where the first letter will stand";
    IMEDispatcher::getInstance()->dispatchInsertText("a");
    EXPECT_EQ(caret->getBoundingBox().getMinY(), inNothing.getMinY());
    EXPECT_EQ(caret->getBoundingBox().size, inNothing.size);
    field->setString("");
    field->setPosition(0.5f, 0.5f);
    draw();
    EXPECT_EQ(renderer.draws.at(0).getVertices<V3F_C4B_T2F>()[0].vertices.x, 49) << "as sharp as that";

    Text *text = Text::create("word", kSans, 20);
    const Size word = text->getContentSize();
    text->ignoreContentAdaptWithSize(false);
    EXPECT_EQ(text->getContentSize(), word);
    text->setContentSize({200, 0});
    EXPECT_EQ(text->getContentSize(), (Size{200, word.height}));
    text->setContentSize({200, 50});
    text->setString("");
    EXPECT_EQ(text->getContentSize(), (Size{200, 50}));

    Text *boxed = Text::create("two words", kSans, 20);
    boxed->setTextAreaSize({60, 70});
    boxed->ignoreContentAdaptWithSize(false);
    EXPECT_EQ(boxed->getContentSize(), (Size{60, 70}));
    EXPECT_EQ(boxed->clone()->getContentSize(), (Size{60, 70}));
}

TEST_F(ControlsTest, ImagesKeepTheirSizeWhenAdaptionIsDisabled) {
    Button *titled = Button::create();
    titled->setTitleText("Go");
    for (PictureWidget *widget : {(PictureWidget *)ImageView::create("wide.png"), (PictureWidget *)titled}) {
        const Size size = widget->getContentSize();
        ASSERT_FALSE(size.isEmpty());
        widget->ignoreContentAdaptWithSize(false);
        EXPECT_EQ(widget->getContentSize(), size);
        EXPECT_EQ(widget->clone()->getContentSize(), size);
    }
    ImageView *late = ImageView::create();
    late->ignoreContentAdaptWithSize(false);
    for (const char *name : {"square.png", "wide.png"}) late->loadTexture(name);
    EXPECT_EQ(late->getContentSize(), (Size{4, 4}));
}

TEST_F(ControlsTest, CentersTitlesLikeTexts) {
    for (const float scale : {1.f, 1.5f})
        for (float size = 12; size < 20; ++size) {
            Director::getInstance()->setContentScaleFactor(scale);
            scene->removeAllChildren();
            Button *button = Button::create();
            button->setTitleFontName(kSans);
            button->setTitleFontSize(size);
            button->setTitleText("Go");
            button->ignoreContentAdaptWithSize(false);
            Layout *panel = RelativeBox::create();
            panel->setAnchorPoint({0.5f, 0.5f});
            Text *inside = Text::create("Go", kSans, size);
            auto *middle = RelativeLayoutParameter::create();
            middle->setAlign(RelativeLayoutParameter::RelativeAlign::CENTER_IN_PARENT);
            inside->setLayoutParameter(middle);
            panel->addChild(inside);
            for (Widget *widget : {(Widget *)button, (Widget *)panel, (Widget *)Text::create("Go", kSans, size)}) {
                widget->setScale(scale);
                widget->setPosition(100, 60);
                scene->addChild(widget);
            }
            for (Widget *widget : {(Widget *)button, (Widget *)panel}) widget->setContentSize({80, 40});
            draw();
            const auto letters = renderer.draws.at(0).getVertices<V3F_C4B_T2F>();
            for (size_t i = 0, third = letters.size() / 3; i < 2 * third; ++i) {
                const auto &wanted = letters[2 * third + i % third];
                EXPECT_EQ(letters[i].vertices.x, wanted.vertices.x) << scale << " " << size;
                EXPECT_EQ(letters[i].vertices.y, wanted.vertices.y) << scale << " " << size;
            }
            EXPECT_FALSE(letters.empty());
        }
}

TEST_F(ControlsTest, OnlyVisibleEnabledTextFieldsKeepTheKeyboard) {
    IMEDispatcher &keyboard = *IMEDispatcher::getInstance();
    Layout *window = show(Layout::create(), {200, 100});
    TextField *field = TextField::create("Name", kSans, 12);
    field->setAnchorPoint(Vec2::ZERO);
    window->addChild(field);
    field->addEventListener(note());
    const std::function<void(bool)> ways[] = {
        [&](bool on) { window->setVisible(on); }, [&](bool on) { window->setEnabled(on); },
        [&](bool on) { field->setVisible(on); }, [&](bool on) { field->setEnabled(on); }};
    for (const auto &open : ways) {
        click({5, 5});
        keyboard.dispatchInsertText("a");
        open(false);
        EXPECT_FALSE(field->isAttachedWithIME() || keyboard.hasDelegate());
        keyboard.dispatchInsertText("b");
        pass(1);
        open(true);
        keyboard.dispatchInsertText("c");
        EXPECT_EQ(takeReceived(), "021");
        click({5, 5}); // enabling all widgets again must not change anything
        open(false);
        open(true);
        pass(1);
        EXPECT_TRUE(field->isAttachedWithIME());
        field->detachWithIME();
        takeReceived();
    }
    EXPECT_EQ(field->getString(), "aaaa");
}

TEST_F(ControlsTest, AClickOnAWidgetOverATextFieldEndsTheInput) {
    TextField *field = show(TextField::create("Name", kSans, 12));
    field->addEventListener(note());
    click({5, 5});
    click({5, 5});
    EXPECT_EQ(takeReceived(), "0");
    Button *button = show(Button::create(), {50, 50});
    button->addTouchEventListener([&](Widget *, Widget::TouchEventType type) {
        if (type == Widget::TouchEventType::ENDED) received += field->isAttachedWithIME() ? " typing" : " over";
    });
    click({5, 5});
    EXPECT_EQ(takeReceived(), "1 over");
}

TEST_F(ControlsTest, TextFieldsMayBeDestroyedByTheirEvents) {
    for (int fatal = 0; fatal < 4; ++fatal) {
        show(TextField::create("Name", kSans, 12))->addEventListener([fatal](Widget *field, int event) {
            if (event == fatal) field->removeFromParent();
        });
        tick(0);
        click({5, 5});
        IMEDispatcher::getInstance()->dispatchInsertText("a");
        IMEDispatcher::getInstance()->dispatchDeleteBackward();
        click({300, 5});
        EXPECT_EQ(scene->getChildrenCount(), 0u);
        EXPECT_FALSE(IMEDispatcher::getInstance()->hasDelegate());
    }
}

TEST_F(ControlsTest, TextsFollowTheirLabelAndRefuseEmptyFontNames) {
    Label::setDefaultFont(kSans);
    Text *text = Text::create();
    Label::setDefaultFont("");
    EXPECT_EQ(text->getFontSize(), 10);
    text->setFontName("");
    EXPECT_EQ(text->getFontName(), kSans);
    EXPECT_EQ(logged("ERROR Text::setFontName, font name is NULL! Label default Font = "), 1);

    text->setString("one two");
    const Size oneLine = text->getContentSize();
    text->setKerning(1);
    EXPECT_EQ(text->getContentSize().width, oneLine.width + 6);
    text->setLineHeight(30);
    text->setTextAreaSize({oneLine.width, 0});
    EXPECT_EQ(text->clone()->getContentSize(), (Size{oneLine.width, 60}));
    text->setFontName("No Such Family");
    EXPECT_EQ(text->getLineHeight(), 0);
    text->setLineHeight(40);
    text->setFontName(kSans);
    EXPECT_EQ(text->getLineHeight(), 40);
}

TEST_F(ControlsTest, RichModeChangesColorAndSize) {
    constexpr Color3B kRed{255, 0, 0};
    RichColorDef::getInstance()->addColorDef("greys", {1, 2, 3, 4, 5, 6, 7, 8, 9, 10});
    Text *text = Text::create("#E(buy)W#e", kSans, 20);
    text->setColor(kRed);
    text->ignoreContentAdaptWithSize(false);
    text->setContentSize({300, 200});
    EXPECT_EQ(text->getClickEvent({5, 10}), "");

    text->setRichMode(true, "greys");
    text->setRichtextHeightKerning(3);
    text->setRichMode(true);
    for (Text *each : {text, static_cast<Text *>(text->clone())}) {
        EXPECT_EQ(each->getColor(), Color3B::WHITE);
        EXPECT_EQ(each->getVirtualRenderer()->getColor(), kRed);
        EXPECT_LT(each->getContentSize().width, 30);
        EXPECT_EQ(each->getClickEvent({5, 10}), "buy");
        EXPECT_EQ(each->getRichtextHeightKerning(), 3);
        each->setRichMode(false);
        EXPECT_EQ(each->getContentSize(), (Size{300, 200}));
        EXPECT_EQ(each->getColor(), kRed);
        EXPECT_EQ(each->getVirtualRenderer()->getColor(), Color3B::WHITE);
    }
}

} // namespace
} // namespace cocos2d::ui
