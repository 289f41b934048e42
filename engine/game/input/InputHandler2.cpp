/*
 * Distributes input events to an ordered list of layers. A press is offered to one layer after the
 * other until a layer that is not passing handles it, and the index of that layer is stored by
 * key, button or finger. Repeats, drags, clicks and releases then go to the same layers as the
 * press, instead of being offered anew. Mouse events are also announced to all layers through the
 * OnGlobal functions beforehand. Keys, characters and mouse events are recorded through
 * InputRecordData before the layers see them.
 */
#include "engine/game/input/InputHandler2.h"

#include "engine/common/log/LogPrint.h"
#include "engine/game/ICustomUI.h"
#include "engine/game/input/InputRecordData.h"

#include <algorithm>
#include <utility>

namespace kivo::game {

using toolkit::KeyboardCorner;
namespace MouseButton = toolkit::MouseButton;

// --- the layers

void InputHandler2::AddUI(ICustomUI *ui, bool passing) {
    if (!ui) return;
    ui->SetPassing(passing);
    // Adding a layer again only changes its passing flag; it keeps its position. New layers go to
    // the end and are asked last.
    if (std::find(uis_.begin(), uis_.end(), ui) == uis_.end()) uis_.push_back(ui);
}

// Only takes the pointer out of the list; the layer itself is not deleted.
void InputHandler2::RemoveUI(const ICustomUI *ui) { std::erase(uis_, ui); }

// Changes which of the two layers is asked first. Positions outside of the list change nothing and
// return false.
bool InputHandler2::SwapUI(size_t a, size_t b) {
    if (a >= uis_.size() || b >= uis_.size()) return false;
    std::swap(uis_[a], uis_[b]);
    return true;
}

ICustomUI *InputHandler2::GetUI(size_t position) const { return position < uis_.size() ? uis_[position] : nullptr; }

// --- delivery of events

// Calls one layer and returns its result. Also logs the result, unless `event` is null.
template <class Operation, class... Arguments>
static bool CallLayer(ICustomUI &ui, const char *event, Operation operation, const Arguments &...arguments) {
    const bool taken = (ui.*operation)(arguments...);
    if (event)
        common::LogPrint(common::LogLevel::Trace, "InputHandler::%s() name: %s, handle: %d.\n", event, ui.GetName(),
                         taken);
    return taken;
}

// Offers an event to the layers. Returns the index of the layer that has handled it without being passing, or the
// number of layers if there is none.
template <class Operation, class... Arguments>
size_t InputHandler2::Offer(const char *event, Operation operation, const Arguments &...arguments) {
    // A passing layer gets the event, but its result does not stop the search. If layer 0 is
    // passing and returns true, layer 1 returns false and layer 2 returns true without being
    // passing, the result is 2 and layer 3 hears nothing.
    auto keeps = [&](ICustomUI *ui) { return CallLayer(*ui, event, operation, arguments...) && !ui->IsPassing(); };
    return static_cast<size_t>(std::find_if(uis_.begin(), uis_.end(), keeps) - uis_.begin());
}

// Sends an event to the layers that also got the press. If the press is unknown, offers the event instead.
template <class Operation, class... Arguments>
size_t InputHandler2::SendToOwner(const Presses &presses, int pressed, const char *event, Operation operation,
                                  const Arguments &...arguments) {
    const auto press = presses.find(pressed);
    // This happens, for example, when a key was already down before the handler got its first
    // event.
    if (press == presses.end()) return Offer(event, operation, arguments...);
    const size_t handler = press->second;
    // Includes the handler itself, and the layers before it, which saw the press without keeping
    // it. Results are only logged here, so no layer can stop the event. If nobody kept the press,
    // `handler` is the number of layers and all of them are called.
    for (size_t i = 0; i < uis_.size() && i <= handler; ++i) CallLayer(*uis_[i], event, operation, arguments...);
    return handler;
}

template <class Operation, class... Arguments>
void InputHandler2::NotifyLayers(Operation operation, const Arguments &...arguments) {
    // The results do not matter: a layer cannot hide these events from the others.
    for (ICustomUI *ui : uis_) (ui->*operation)(arguments...);
}

// The layers behind the handler have not seen the event, so they at least learn where the pointer
// is. With 4 layers and handler 1, these are layers 2 and 3. If no layer has kept the event, all
// have seen it and none is told.
void InputHandler2::SetPointerPositionAfter(size_t handler, const Point &point) {
    for (size_t i = handler + 1; i < uis_.size(); ++i) uis_[i]->SetPointerPosition(point);
}

// Updates who owns a drag or touch, and notifies the former owner. If no layer has handled the event, it belongs to the
// last one.
template <class Operation, class... Arguments>
void InputHandler2::SetPointerOwner(size_t handler, Operation lost, const Arguments &...arguments) {
    // With 3 layers, an event that nobody kept has handler 3 and therefore owner 2.
    const size_t owner = uis_.empty() ? kNoLayer : std::min(handler, uis_.size() - 1);
    // The new owner is stored before the former one is called, so input that arrives during that
    // call already finds it.
    const size_t former = std::exchange(pointerOwner_, owner);
    // The check of the size covers both the case without a former owner and a list that has become
    // shorter.
    if (former != owner && former < uis_.size()) (uis_[former]->*lost)(arguments...);
}

// --- keys

static void RecordKey(InputRecordData::Type type, int value) {
    InputRecordData::Record({.type = type, .value = uint32_t(value)});
}

void InputHandler2::OnKeyUp(int key, int modifiers) {
    RecordKey(InputRecordData::Type::KeyUp, key);
    // The entry in `keys_` stays after the release; the next press overwrites it.
    SendToOwner(keys_, key, "OnKeyUp", &ICustomUI::OnKeyUp, key, modifiers);
}

void InputHandler2::OnKeyDown(int key, int modifiers, bool repeat) {
    RecordKey(InputRecordData::Type::KeyDown, key);
    // A repeat follows the first press and does not change who owns the key. Only a real press
    // looks for a new owner.
    if (repeat)
        SendToOwner(keys_, key, "OnKeyDown", &ICustomUI::OnKeyDown, key, modifiers, repeat);
    else
        keys_[key] = Offer("OnKeyDown", &ICustomUI::OnKeyDown, key, modifiers, repeat);
}

void InputHandler2::OnChar(const std::shared_ptr<toolkit::CharEvent> &event) {
    // A null event is not recorded, but the layers still get it.
    if (event) RecordKey(InputRecordData::Type::Char, event->character);
    // The null name keeps typed characters out of the log.
    Offer(nullptr, &ICustomUI::OnChar, event);
}

// --- mouse

static void RecordMouse(InputRecordData::Type type, int button, int modifiers, const toolkit::Point &point,
                        int wheel = 0) {
    // Position and wheel are stored in 16 bits, so a record can hold values from -32768 to 32767.
    InputRecordData::Record({.type = type,
                             .value = uint32_t(button),
                             .modifiers = uint16_t(modifiers),
                             .wheel = int16_t(wheel),
                             .x = int16_t(point.x),
                             .y = int16_t(point.y)});
}

void InputHandler2::OnMouseMove(int modifiers, const Point &point) {
    // While a button is down, this would be a drag. So the release has gone elsewhere, for example to a dialog that the
    // press has opened.
    for (const int button : {MouseButton::Left, MouseButton::Right, MouseButton::Middle})
        if (heldButtons_ & button) OnMouseUp(button, modifiers, point);
    // The missed releases come first, so the layers see the button go up before the pointer moves
    // on. OnMouseUp also clears the button's bit, so the next move does not release it again.
    RecordMouse(InputRecordData::Type::MouseMove, 0, modifiers, point);
    NotifyLayers(&ICustomUI::OnGlobalMouseMove, modifiers, point);
    SetPointerPositionAfter(Offer("OnMouseMove", &ICustomUI::OnMouseMove, modifiers, point), point);
}

void InputHandler2::OnMouseClick(int button, int modifiers, const Point &point, int clickCount) {
    // Single clicks leave no record of their own here; their press and release are recorded by the
    // other functions.
    if (clickCount == 2) RecordMouse(InputRecordData::Type::DoubleClick, button, modifiers, point);
    NotifyLayers(&ICustomUI::OnGlobalMouseClick, button, modifiers, point, clickCount);
    // OnMouseUp keeps the entry in `buttons_`, so a click that is reported after the release still
    // reaches the layers of the press.
    SendToOwner(buttons_, button, "OnMouseClick", &ICustomUI::OnMouseClick, button, modifiers, point, clickCount);
}

void InputHandler2::OnMouseDown(int button, int modifiers, const Point &point) {
    RecordMouse(InputRecordData::Type::MouseDown, button, modifiers, point);
    // Set before any layer is called. If a layer opens a dialog during the press, a move that
    // arrives meanwhile already knows that the button is held.
    heldButtons_ |= button;
    NotifyLayers(&ICustomUI::OnGlobalMouseDown, button, modifiers, point);
    buttons_[button] = Offer("OnMouseDown", &ICustomUI::OnMouseDown, button, modifiers, point);
}

void InputHandler2::OnMouseUp(int button, int modifiers, const Point &point) {
    RecordMouse(InputRecordData::Type::MouseUp, button, modifiers, point);
    // Cleared before the layers are called, so a move that arrives during these calls does not
    // release the button a second time.
    heldButtons_ &= ~button;
    NotifyLayers(&ICustomUI::OnGlobalMouseUp, button, modifiers, point);
    SendToOwner(buttons_, button, "OnMouseUp", &ICustomUI::OnMouseUp, button, modifiers, point);
}

void InputHandler2::OnMouseDrag(int button, int modifiers, const Point &point) {
    // A drag is recorded as a move with its button; a plain move has button 0.
    RecordMouse(InputRecordData::Type::MouseMove, button, modifiers, point);
    NotifyLayers(&ICustomUI::OnGlobalMouseDrag, button, modifiers, point);
    const size_t handler =
        SendToOwner(buttons_, button, "OnMouseDrag", &ICustomUI::OnMouseDrag, button, modifiers, point);
    SetPointerPositionAfter(handler, point);
    // Another layer may have had the previous drag; it is told now that it has lost the pointer.
    SetPointerOwner(handler, &ICustomUI::OnMouseDragLost, button, modifiers, point);
}

void InputHandler2::OnMouseWheel(int modifiers, const Point &point, int delta) {
    RecordMouse(InputRecordData::Type::MouseWheel, 0, modifiers, point, delta);
    NotifyLayers(&ICustomUI::OnGlobalMouseWheel, modifiers, point, delta);
    // The wheel has no press to follow, so each turn is offered from the first layer on.
    SetPointerPositionAfter(Offer("OnMouseWheel", &ICustomUI::OnMouseWheel, modifiers, point, delta), point);
}

// --- touches

static toolkit::Point PositionOf(const toolkit::Touch &touch) { return {touch.x, touch.y}; }

bool InputHandler2::IsSingleTouch(const TouchList &touches) const {
    // False while `singleTouch_` is empty, since an empty optional equals no id.
    return !touches.empty() && touches.front()->id == singleTouch_;
}

// One event may contain fingers that belong to different layers. Each layer only gets its own. Returns the layer of the
// first finger.
template <class Operation>
size_t InputHandler2::SendTouches(const char *event, Operation operation, const TouchList &changed,
                                  const TouchList &all) {
    // Without fingers there is nothing to divide, so the event is offered as it is.
    if (changed.empty()) return Offer(event, operation, changed, all);
    std::map<size_t, TouchList> byHandler;
    for (const auto &touch : changed) {
        const auto press = fingers_.find(touch->id);
        // Fingers without a known press share one group, which SendToOwner then offers like a new
        // event.
        byHandler[press == fingers_.end() ? kNoLayer : press->second].push_back(touch);
    }
    size_t firstHandler = kNoLayer;
    for (const auto &[known, own] : byHandler) {
        // All fingers of a group have the same handler, so the first id can stand for the group.
        // If fingers 1 and 2 belong to layer 0 and finger 3 to layer 2, there are two calls: one
        // with 1 and 2, one with 3.
        const size_t handler = SendToOwner(fingers_, own.front()->id, event, operation, own, all);
        // The groups keep the order of `changed`, so its first finger is also the first of its
        // group.
        if (own.front() == changed.front()) firstHandler = handler;
    }
    return firstHandler;
}

void InputHandler2::OnTouchesBegan(const TouchList &changed, const TouchList &all) {
    // A finger that comes down alone plays the role of the mouse pointer. It keeps this role when
    // others join it.
    if (all.size() == 1) singleTouch_ = all.front()->id;
    const size_t handler = Offer("OnTouchesBegan", &ICustomUI::OnTouchesBegan, changed, all);
    // Fingers that begin in the same event get the same handler.
    for (const auto &touch : changed) fingers_[touch->id] = handler;
    if (all.size() == 1) SetPointerPositionAfter(handler, PositionOf(*all.front()));
}

void InputHandler2::OnTouchesMoved(const TouchList &changed, const TouchList &all) {
    const size_t handler = SendTouches("OnTouchesMoved", &ICustomUI::OnTouchesMoved, changed, all);
    // Only the finger that came down alone moves the pointer for the layers behind the handler.
    if (IsSingleTouch(changed)) SetPointerPositionAfter(handler, PositionOf(*changed.front()));
    SetPointerOwner(handler, &ICustomUI::OnTouchMoveLost, changed, all);
}

void InputHandler2::OnTouchesEnded(const TouchList &changed, const TouchList &all) {
    if (IsSingleTouch(changed)) singleTouch_.reset();
    SendTouches("OnTouchesEnded", &ICustomUI::OnTouchesEnded, changed, all);
    // Has to follow SendTouches, which still looks up the owners. Without it, a later finger with
    // the same id could be sent to the old layers.
    for (const auto &touch : changed) fingers_.erase(touch->id);
}

void InputHandler2::OnTouchesCancelled(const TouchList &changed, const TouchList &all) {
    singleTouch_.reset();
    // Forgets the owners of all fingers, not just of those in `changed`. Each layer is told,
    // whoever owned the touches.
    fingers_.clear();
    for (ICustomUI *ui : uis_) CallLayer(*ui, "OnTouchesCancelled", &ICustomUI::OnTouchesCancelled, changed, all);
}

// --- gestures and the virtual keyboard

void InputHandler2::OnGestureBegan(const GesturePtr &event) {
    Offer("OnGestureBegan", &ICustomUI::OnGestureBegan, event);
}

void InputHandler2::OnGestureEnded(const GesturePtr &event) {
    // Not tied to the beginning of the gesture: the end is offered from the first layer on, like
    // any new event.
    Offer("OnGestureEnded", &ICustomUI::OnGestureEnded, event);
}

void InputHandler2::OnGesture(const GesturePtr &event) { Offer("OnGesture", &ICustomUI::OnGesture, event); }

void InputHandler2::OnVirtualKeyboardShow(const KeyboardCorner &topLeft, const KeyboardCorner &bottomRight) {
    // Goes to every layer. A layer that returns true does not keep the event from the others.
    for (ICustomUI *ui : uis_)
        CallLayer(*ui, "OnVirtualKeyboardShow", &ICustomUI::OnVirtualKeyboardShow, topLeft, bottomRight);
}

void InputHandler2::OnVirtualKeyboardHide() {
    for (ICustomUI *ui : uis_) CallLayer(*ui, "OnVirtualKeyboardHide", &ICustomUI::OnVirtualKeyboardHide);
}

} // namespace kivo::game
