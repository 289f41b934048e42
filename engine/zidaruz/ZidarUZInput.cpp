#include "engine/common/Truncate.h"
#include "engine/zidaruz/ZidarUZ.h"
#include "platform/Input.h"
#include "uikit/base/Director.h"
#include "uikit/base/GLView.h"
#include "uikit/base/StringUtils.h"
#include "uikit/event/EventDispatcher.h"
#include "uikit/event/EventKeyboard.h"
#include "uikit/event/EventMouse.h"
#include "uikit/event/IMEDispatcher.h"

// Converts the game's input to events of the kit.

namespace kivo::zidaruz {

namespace {

using cocos2d::EventKeyboard;
using cocos2d::EventMouse;
using cocos2d::IMEDispatcher;
using enum EventKeyboard::KeyCode;
using enum EventMouse::MouseEventType;

constexpr int kBackspace = 8; // as a key and as a character
constexpr int kTap = 16, kDoubleTap = 128;

// Consecutive virtual keys, whose codes in the kit are consecutive, too.
struct KeyRange {
    int first;
    EventKeyboard::KeyCode code;
    int count = 1;
};

constexpr KeyRange kKeys[] = {
    {8, KEY_BACKSPACE},   {9, KEY_TAB},           {13, KEY_RETURN},       {16, KEY_SHIFT},     {17, KEY_CTRL},
    {18, KEY_ALT},        {19, KEY_PAUSE},        {20, KEY_CAPS_LOCK},    {27, KEY_ESCAPE},    {32, KEY_SPACE},
    {35, KEY_END},        {36, KEY_HOME},         {37, KEY_LEFT_ARROW},   {38, KEY_UP_ARROW},  {39, KEY_RIGHT_ARROW},
    {40, KEY_DOWN_ARROW}, {42, KEY_PRINT},        {45, KEY_INSERT},       {46, KEY_DELETE},    {48, KEY_0, 10},
    {65, KEY_A, 26},      {106, KEY_KP_MULTIPLY}, {107, KEY_KP_PLUS},     {109, KEY_KP_MINUS}, {111, KEY_KP_DIVIDE},
    {112, KEY_F1, 12},    {144, KEY_NUM_LOCK},    {145, KEY_SCROLL_LOCK},
};

EventKeyboard::KeyCode ToKeyCode(int key) {
    for (const auto &[first, code, count] : kKeys)
        if (key >= first && key < first + count) return EventKeyboard::KeyCode(int(code) + key - first);
    return KEY_NONE;
}

struct MouseEventAt : EventMouse {
    MouseEventAt(MouseEventType type, const toolkit::Point &point) : EventMouse(type) {
        setCursorPosition(float(point.x), float(point.y));
    }
    MouseEventAt(MouseEventType type, const toolkit::Point &point, int button) : MouseEventAt(type, point) {
        setMouseButton(button == toolkit::MouseButton::Right    ? MOUSE_BUTTON_RIGHT
                       : button == toolkit::MouseButton::Middle ? MOUSE_BUTTON_MIDDLE
                                                                : MOUSE_BUTTON_LEFT);
    }
};

toolkit::Touch AsTouch(const toolkit::Point &point) { return {0, point.x, point.y}; }

} // namespace

bool ZidarUZ::Dispatch(cocos2d::Event &event) {
    if (const cocos2d::Director *director = GetDirector()) director->getEventDispatcher()->dispatchEvent(&event);
    return event.isStopped();
}

// --- Keys

bool ZidarUZ::OnKeyDown(int key, int, bool repeat) {
    IMEDispatcher &typing = *IMEDispatcher::getInstance();
    if (key == kBackspace) typing.dispatchDeleteBackward();
    if (repeat) return false;
    gameKey_ = typing.hasDelegate() ? 0 : key;
    EventKeyboard event(ToKeyCode(key), true);
    return Dispatch(event);
}

bool ZidarUZ::OnKeyUp(int key, int) {
    if (key == gameKey_) gameKey_ = 0;
    EventKeyboard event(ToKeyCode(key), false);
    return Dispatch(event);
}

// Ignores the halves of surrogate pairs, which cannot be converted.
bool ZidarUZ::OnChar(const std::shared_ptr<toolkit::CharEvent> &event) {
    IMEDispatcher &typing = *IMEDispatcher::getInstance();
    // Check this first: Return ends the typing, but must not reach the game as a key.
    const bool isTaken = !gameKey_ && typing.hasDelegate();
    if (!isTaken) return false;
    const auto unit = char16_t(event->character);
    if (std::string text;
        unit == event->character && unit != kBackspace && cocos2d::StringUtils::UTF16ToUTF8({&unit, 1}, text))
        typing.dispatchInsertText(text);
    return true;
}

void ZidarUZ::UpdateInputMethod(const cocos2d::Director &director) {
    IMEDispatcher &typing = *IMEDispatcher::getInstance();
    typing.dispatchComposition(platform::GetComposition());
    const cocos2d::GLView *view = director.getOpenGLView();
    const std::optional<cocos2d::Rect> caret = view ? typing.findCaret() : std::nullopt;
    if (!caret) return platform::SetTextCaret({});
    const cocos2d::Size &frame = view->getFrameSize(), &points = view->getDesignResolutionSize();
    const float x = frame.width / points.width, y = frame.height / points.height;
    platform::SetTextCaret(platform::Rect{.left = common::TruncateWithin(caret->getMinX() * x),
                                          .top = common::TruncateWithin(frame.height - caret->getMaxY() * y),
                                          .right = common::TruncateWithin(caret->getMaxX() * x),
                                          .bottom = common::TruncateWithin(frame.height - caret->getMinY() * y)});
}

// --- The mouse

bool ZidarUZ::OnMouseDown(int button, int, const Point &point) {
    MouseEventAt event(MOUSE_DOWN, point, button);
    const bool isStopped = Dispatch(event);
    if (isTouchHandled_ && touchingButton_ != button) return true;
    if (touchingButton_) Feed(TouchPhase::Cancelled, AsTouch(point));
    touchingButton_ = button;
    isTouchHandled_ = Feed(TouchPhase::Began, AsTouch(point));
    return isPressHandled_ = isTouchHandled_ || isStopped;
}

bool ZidarUZ::OnMouseUp(int button, int, const Point &point) {
    MouseEventAt event(MOUSE_UP, point, button);
    const bool isStopped = Dispatch(event);
    if (touchingButton_ != button) return isStopped;
    touchingButton_.reset();
    isTouchHandled_ = false;
    return Feed(TouchPhase::Ended, AsTouch(point)) || isStopped;
}

bool ZidarUZ::OnMouseMove(int, const Point &point) {
    MouseEventAt event(MOUSE_MOVE, point);
    const bool isStopped = Dispatch(event);
    return (touchingButton_ && Feed(TouchPhase::Moved, AsTouch(point))) || isStopped;
}

// Scripts read the movement of the wheel from X.
bool ZidarUZ::OnMouseWheel(int, const Point &point, int delta) {
    MouseEventAt event(MOUSE_SCROLL, point);
    event.setScrollData(float(delta), 0);
    return Dispatch(event);
}

// --- Touches

bool ZidarUZ::Feed(TouchPhase phase, const toolkit::Touch &touch) {
    using cocos2d::GLView;
    constexpr std::array handlers = {&GLView::handleTouchesBegin, &GLView::handleTouchesMove, &GLView::handleTouchesEnd,
                                     &GLView::handleTouchesCancel};
    const cocos2d::Director *director = GetDirector();
    if (!director) return false;
    const cocos2d::RefPtr view(director->getOpenGLView());
    const cocos2d::TouchPoint point{touch.id, float(touch.x), float(touch.y), touch.pressure, touch.maxPressure};
    return (view.get()->*handlers[size_t(phase)])({&point, 1});
}

bool ZidarUZ::Feed(TouchPhase phase, const TouchList &touches) {
    bool isTaken = false;
    for (const auto &touch : touches) isTaken |= Feed(phase, *touch);
    return isTaken;
}

bool ZidarUZ::OnTouchesBegan(const TouchList &touches, const TouchList &) {
    return isPressHandled_ = Feed(TouchPhase::Began, touches);
}
bool ZidarUZ::OnTouchesMoved(const TouchList &touches, const TouchList &) { return Feed(TouchPhase::Moved, touches); }
bool ZidarUZ::OnTouchesEnded(const TouchList &touches, const TouchList &) { return Feed(TouchPhase::Ended, touches); }
bool ZidarUZ::OnTouchesCancelled(const TouchList &touches, const TouchList &) {
    return Feed(TouchPhase::Cancelled, touches);
}

bool ZidarUZ::OnGesture(const GesturePtr &event) {
    return isPressHandled_ && (event->data.kind == kTap || event->data.kind == kDoubleTap);
}

} // namespace kivo::zidaruz
