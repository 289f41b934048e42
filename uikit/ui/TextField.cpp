#include "uikit/ui/TextField.h"

#include "uikit/base/StringUtils.h"
#include "uikit/event/EventDispatcher.h"
#include "uikit/event/EventTouch.h"
#include "uikit/label/TextFieldTTF.h"

namespace cocos2d::ui {

namespace {

constexpr int kBeforeAllNodes = -1;   // priority: the field must also see touches that a button swallows
constexpr float kBlinkSeconds = 0.5f; // visible, then hidden for the same time
const std::string kBlinkKey = "blink";

} // namespace

// The label, which notifies its field. It may outlive the field, if a script keeps it.
class TextField::Input : public TextFieldTTF {
public:
    TextField *field = nullptr;
    using TextFieldTTF::findCaretInside;

protected:
    bool acceptsText() const override { return field && field->isOpen(); }
    void didAttachWithIME() override {
        TextFieldTTF::didAttachWithIME();
        if (field) field->onAttached();
    }
    void didDetachWithIME() override {
        TextFieldTTF::didDetachWithIME();
        if (field) field->onDetached();
    }
    void appendTyped(const std::string &characters) override {
        if (field) field->onTyped(getString() + characters, EventType::INSERT_TEXT);
    }
    void deleteBackward() override {
        std::string text = getString();
        StringUtils::eraseLastUTF8Character(text);
        if (field) field->onTyped(text, EventType::DELETE_BACKWARD);
    }
    void didShowComposition() override {
        if (field) field->updateContentSize();
    }
    Node *createCloneInstance() const override { return makeAutoreleased<Input>(); }
};

TextField *TextField::create(const std::string &placeholder, const std::string &fontName, float fontSize) {
    TextField *field = create();
    field->setFont(fontName, fontSize);
    field->setPlaceHolder(placeholder);
    return field;
}

TextField::TextField() : LabelWidget(makeAutoreleased<Input>()) {
    getInput().field = this;
    Widget::setTouchEnabled(true);
}

TextField::TextField(const TextField *source)
    : LabelWidget(source), _maxLength(source->_maxLength), _listener(source->_listener) {
    getInput().field = this;
}

TextField::~TextField() {
    getInput().field = nullptr;
    detachWithIME();
    EventDispatcher::getInstance()->removeEventListener(_outsideTouchListener);
}

Node *TextField::createCloneInstance() const { return static_cast<Node *>((new TextField(this))->autorelease()); }

TextField::Input &TextField::getInput() const { return static_cast<Input &>(*_label); }

// --- The text

void TextField::setString(const std::string &text) {
    LabelWidget::setString(_maxLength > 0 ? std::string(StringUtils::takeUTF8Characters(text, size_t(_maxLength)))
                                          : text);
}

void TextField::setPlaceHolder(const std::string &text) {
    getInput().setPlaceHolder(text);
    updateContentSize();
}

const std::string &TextField::getPlaceHolder() const { return getInput().getPlaceHolder(); }

void TextField::setMaxLength(int length) {
    _maxLength = length;
    setString(getString());
}

void TextField::setPasswordEnabled(bool enabled) {
    getInput().setSecureTextEntry(enabled);
    updateContentSize();
}

bool TextField::isPasswordEnabled() const { return getInput().isSecureTextEntry(); }

void TextField::onTyped(const std::string &text, EventType event) {
    const size_t length = getString().size();
    setString(text);
    if (getString().size() != length) reportEvent(_listener, int(event));
}

// --- The keyboard

bool TextField::attachWithIME() { return RefPtr(&getInput())->attachWithIME(); }
bool TextField::detachWithIME() { return RefPtr(&getInput())->detachWithIME(); }
bool TextField::isAttachedWithIME() const { return getInput().isAttachedWithIME(); }

bool TextField::onTouchBegan(Touch *touch, Event *event) {
    return _isTouched = LabelWidget::onTouchBegan(touch, event);
}

void TextField::reportTouch(TouchEventType type) {
    if (type == TouchEventType::ENDED && isRunning()) attachWithIME();
    Widget::reportTouch(type);
}

void TextField::onAttached() {
    _outsideTouchListener = makeRef<EventListenerTouchOneByOne>();
    _outsideTouchListener->setOnTouchBeganCallback([this](Touch *touch, Event *) {
        _isTouched = false;
        if (isReachable(*touch)) return isTouchEnabled();
        detachWithIME();
        return false;
    });
    // Only when the touch ends is it known whether something above the field has received it.
    const auto end = [this](Touch *, Event *) {
        if (!_isTouched) detachWithIME();
    };
    _outsideTouchListener->setOnTouchEndedCallback(end);
    _outsideTouchListener->setOnTouchCancelledCallback(end);
    EventDispatcher::getInstance()->addEventListenerWithFixedPriority(_outsideTouchListener, kBeforeAllNodes);
    addProtectedChild(_caret = makeRef<TextLine>(Color4B::WHITE, Size::ZERO));
    placeCaret();
    reportEvent(_listener, int(EventType::ATTACH_WITH_IME));
}

// Does nothing if another field took the keyboard before this one was notified that it has it.
void TextField::onDetached() {
    if (!_caret) return;
    const RefPtr self(this);
    EventDispatcher::getInstance()->removeEventListener(std::exchange(_outsideTouchListener, nullptr));
    removeProtectedChild(std::exchange(_caret, nullptr));
    reportEvent(_listener, int(EventType::DETACH_WITH_IME));
}

// --- The caret

void TextField::onSizeChanged() {
    LabelWidget::onSizeChanged();
    placeCaret();
}

// Where the first letter will appear. A text without a box grows around its center.
Rect TextField::findCaretInNothing() const {
    const RefPtr letter = makeRef<Label>();
    LabelFont(getFontName(), getFontSize()).applyTo(*letter);
    letter->setString(" ");
    const float height = letter->getContentSize().height;
    const Size room{getContentSize().width, getContentSize().height - height};
    const float above = room.height > 0 ? room.height * float(getTextVerticalAlignment()) / 2 : room.height / 2;
    return {room.width * float(getTextHorizontalAlignment()) / 2 - 1, room.height - above, 0, height};
}

// The caret stays visible while the player types.
void TextField::placeCaret() {
    if (!_caret) return;
    const std::optional<Rect> inside = getInput().findCaretInside();
    const Rect rect = inside ? *inside : findCaretInNothing();
    _caret->setPosition(rect.getMinX(), rect.getMinY());
    _caret->setContentSize({1, rect.size.height});
    _caret->setColor(getTextColor().toColor3B());
    _caret->setOpacity(getTextColor().a);
    _caret->setVisible(true);
    _caret->invalidateSnap();
    _caret->schedule([caret = _caret.get()](float) { caret->setVisible(!caret->isVisible()); }, kBlinkSeconds,
                     kBlinkKey);
}

} // namespace cocos2d::ui
