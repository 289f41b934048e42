/*
 * Carries input events from the platform to the listeners and keeps the window's parameters in
 * step with the native window. PostInputEvent either dispatches at once or fills a queue that
 * DispatchQueuedEvents empties once a frame. Both ways end in DispatchInputEvent, which picks the
 * listener by type id and lets a Notify overload turn the event into a callback. The queue is
 * guarded by a lock that is released before listeners run. Init must succeed before title,
 * position or size can change, and a setter stores its new values only after the native call has
 * succeeded.
 */
#include "engine/toolkit/KivoWindow.h"

#include "engine/common/log/DebugPrintf.h"
#include "engine/toolkit/InputClock.h"
#include "engine/toolkit/KivoApp.h"
#include "engine/toolkit/PausedTime.h"

#include <algorithm>

namespace kivo::toolkit {

namespace {

constexpr size_t kMaxQueuedEvents = 100;

bool IsMouse(const InputEventPtr &event) { return event->GetTypeId() == MouseEvent::kTypeId; }

bool IsMove(const InputEventPtr &event) {
    if (event->GetTypeId() == TouchEvent::kTypeId)
        return static_cast<const TouchEvent &>(*event).kind == TouchEvent::Kind::Moved;
    if (!IsMouse(event)) return false;
    const auto action = static_cast<const MouseEvent &>(*event).action;
    return action == MouseEvent::Action::Move || action == MouseEvent::Action::Drag;
}

// The first press of a held key has repeat unset, so it does not count as a repetition and stays
// in the queue.
bool IsRepetition(const InputEventPtr &event) {
    if (event->GetTypeId() == KeyEvent::kTypeId) return static_cast<const KeyEvent &>(*event).repeat;
    return event->GetTypeId() == CharEvent::kTypeId && static_cast<const CharEvent &>(*event).repeat;
}

// Removes the oldest event that a game does not need. It needs all presses and releases to know what is held, and the
// last mouse event to know where the pointer is.
void MakeRoom(std::deque<InputEventPtr> &events) {
    // Searches from the back for the newest mouse event of whatever action. If that is a click,
    // the pointer position is known from it and all queued mouse moves may go.
    const auto newest = std::find_if(events.rbegin(), events.rend(), IsMouse);
    const InputEventPtr lastOfMouse = newest == events.rend() ? nullptr : *newest;
    // With down, move A, move B in the queue, B is the newest mouse event and is spared, so A is
    // erased. Touch moves get no such exception.
    const auto found = std::ranges::find_if(events, [&](const InputEventPtr &event) {
        return IsRepetition(event) || (IsMove(event) && event != lastOfMouse);
    });
    // If nothing qualifies, the queue is left as it is and may grow beyond the limit.
    if (found != events.end()) events.erase(found);
}

// The order matters. Minimized with Maximized but no MaximizeBox (8 + 16 = 24) first loses
// Maximized and stays Minimized (8). With MaximizeBox (56), Maximized wins and 48 remains. If the
// second test came first, 24 would end as 0 and lose both states.
int NormalizeFlags(int flags) {
    if (!(flags & WindowFlag::MaximizeBox)) flags &= ~WindowFlag::Maximized;
    if (flags & WindowFlag::Maximized) flags &= ~WindowFlag::Minimized;
    return flags;
}

void Notify(IKeyEventListener &listener, const std::shared_ptr<KeyEvent> &event) {
    switch (event->kind) {
    case KeyEvent::Kind::Up:
        listener.OnKeyUp(event->key, event->modifiers);
        break;
    case KeyEvent::Kind::Down:
        listener.OnKeyDown(event->key, event->modifiers, event->repeat);
        break;
    }
}

void Notify(ICharEventListener &listener, const std::shared_ptr<CharEvent> &event) { listener.OnChar(event); }

void Notify(IMouseEventListener &listener, const std::shared_ptr<MouseEvent> &event) {
    const MouseEvent &mouse = *event;
    switch (mouse.action) {
    case MouseEvent::Action::Click:
        listener.OnMouseClick(mouse.button, mouse.modifiers, mouse.point, mouse.clickCount);
        break;
    case MouseEvent::Action::Drag:
        listener.OnMouseDrag(mouse.button, mouse.modifiers, mouse.point);
        break;
    case MouseEvent::Action::Move:
        listener.OnMouseMove(mouse.modifiers, mouse.point);
        break;
    case MouseEvent::Action::Down:
        listener.OnMouseDown(mouse.button, mouse.modifiers, mouse.point);
        break;
    case MouseEvent::Action::Up:
        listener.OnMouseUp(mouse.button, mouse.modifiers, mouse.point);
        break;
    case MouseEvent::Action::Wheel:
        listener.OnMouseWheel(mouse.modifiers, mouse.point, mouse.wheelDelta);
        break;
    }
}

void Notify(ITouchEventListener &listener, const std::shared_ptr<TouchEvent> &event) {
    const auto &[changed, all] = event->touches;
    switch (event->kind) {
    case TouchEvent::Kind::Began:
        listener.OnTouchesBegan(changed, all);
        break;
    case TouchEvent::Kind::Cancelled:
        listener.OnTouchesCancelled(changed, all);
        break;
    case TouchEvent::Kind::Ended:
        listener.OnTouchesEnded(changed, all);
        break;
    case TouchEvent::Kind::Moved:
        listener.OnTouchesMoved(changed, all);
        break;
    }
}

void Notify(IGestureEventListener &listener, const std::shared_ptr<GestureEvent> &event) {
    switch (event->kind) {
    case GestureEvent::Kind::Began:
        listener.OnGestureBegan(event);
        break;
    case GestureEvent::Kind::Ended:
        listener.OnGestureEnded(event);
        break;
    // Both kinds share one callback. The listener gets the whole event, so it can still tell them
    // apart by kind.
    case GestureEvent::Kind::Changed:
    case GestureEvent::Kind::Recognized:
        listener.OnGesture(event);
        break;
    }
}

void Notify(IVirtualKeyboardListener &listener, const std::shared_ptr<VirtualKeyboardEvent> &event) {
    switch (event->kind) {
    case VirtualKeyboardEvent::Kind::Shown:
        listener.OnVirtualKeyboardShow(event->topLeft, event->bottomRight);
        break;
    case VirtualKeyboardEvent::Kind::Hidden:
        listener.OnVirtualKeyboardHide();
        break;
    }
}

// Takes the listener by value, because it may be replaced during the call.
template <class Event, class Listener>
void NotifyAs(std::shared_ptr<Listener> listener, const InputEventPtr &event) {
    // The cast is unchecked. It relies on DispatchInputEvent naming the Event class that belongs
    // to the type id. The type of the listener then selects the Notify overload.
    if (listener) Notify(*listener, std::static_pointer_cast<Event>(event));
}

} // namespace

bool KivoWindow::Init(const WindowParams &params) {
    if (initialized_) {
        common::DebugPrintf("KivoWindow has already been initialized.");
        return false;
    }
    WindowParams normalized = params;
    normalized.flags = NormalizeFlags(params.flags);
    // During this call params_ still has its old values, so CreateNative must use its argument. On
    // success params_ is replaced as a whole, including anything CreateNative wrote there. On
    // failure it is not assigned and Init may be called again.
    initialized_ = CreateNative(normalized);
    if (initialized_)
        params_ = normalized;
    else
        common::DebugPrintf("Failed To Init KivoWindow");
    return initialized_;
}

void KivoWindow::Shutdown() {
    if (!initialized_) return;
    // The listeners are still set and IsInitialized is still true here, so they can be reached
    // while the native window is being destroyed.
    DestroyNative();
    keyListener_.reset();
    charListener_.reset();
    mouseListener_.reset();
    touchListener_.reset();
    gestureListener_.reset();
    virtualKeyboardListener_.reset();
    windowListener_.reset();
    initialized_ = false;
}

bool KivoWindow::SetTitle(const std::string &title) {
    if (!initialized_ || !SetNativeTitle(title)) return false;
    params_.title = title;
    return true;
}

bool KivoWindow::SetPosition(int x, int y) {
    // False therefore has three causes: no window, no change, or a failed native move.
    if (!initialized_ || (x == params_.x && y == params_.y) || !MoveNative(x, y)) return false;
    params_.x = x;
    params_.y = y;
    return true;
}

bool KivoWindow::SetSize(int width, int height) {
    // A window that is not initialized also reports true. False is left for a native resize that
    // failed.
    if (!initialized_ || !(params_.flags & WindowFlag::Resizable)) return true;
    if (width == params_.width && height == params_.height) return true;
    if (!ResizeNative(width, height)) return false;
    params_.width = width;
    params_.height = height;
    return true;
}

void KivoWindow::PostInputEvent(const InputEventPtr &event) {
    if (!event) return;
    // Without the queue, the listener runs on the caller's thread, before this function returns.
    if (!queued_) {
        DispatchInputEvent(event);
        return;
    }
    common::ScopedLock lock(queueLock_);
    events_.push_back(event);
    // The check follows the push, so the 101st event triggers it and is itself a candidate: a key
    // repetition that arrives behind 100 presses is dropped at once.
    if (events_.size() > kMaxQueuedEvents) MakeRoom(events_);
}

void KivoWindow::DispatchQueuedEvents() {
    if (!queued_) return;
    EventQueue waiting; // events that listeners post now wait for the next frame
    {
        common::ScopedLock lock(queueLock_);
        waiting.swap(events_);
    }
    // The batch is local, so a listener that calls SetQueued(false) does not stop the rest of it
    // from being delivered.
    for (const InputEventPtr &event : waiting) DispatchInputEvent(event);
}

void KivoWindow::SetQueued(bool queued) {
    queued_ = queued;
    if (queued) return;
    common::ScopedLock lock(queueLock_);
    events_.clear();
}

void KivoWindow::DispatchInputEvent(const InputEventPtr &event) {
    switch (event->GetTypeId()) {
    case KeyEvent::kTypeId:
        NotifyAs<KeyEvent>(keyListener_, event);
        break;
    case MouseEvent::kTypeId:
        NotifyAs<MouseEvent>(mouseListener_, event);
        break;
    case TouchEvent::kTypeId:
        NotifyAs<TouchEvent>(touchListener_, event);
        break;
    case GestureEvent::kTypeId:
        // Gestures also pass when there is no current application. Only an existing one can switch
        // them off.
        if (const KivoApp *app = KivoApp::GetCurrent(); !app || app->AreGesturesEnabled())
            NotifyAs<GestureEvent>(gestureListener_, event);
        break;
    case VirtualKeyboardEvent::kTypeId:
        NotifyAs<VirtualKeyboardEvent>(virtualKeyboardListener_, event);
        break;
    case CharEvent::kTypeId:
        NotifyAs<CharEvent>(charListener_, event);
        break;
    }
    // Runs for events without a listener and for suppressed gestures too. It comes after the
    // callback, so a listener that asks for GetInputDeltaTime still gets the time since the input
    // before this one.
    InputClock::Instance().Touch();
}

double KivoWindow::GetInputDeltaTime() const {
    return inputDeltaEnabled_ ? InputClock::Instance().GetIdleMs() / 1000 : 0;
}

void KivoWindow::EnableInputDeltaTime(bool enable) {
    // Enabling it twice must not count as input, so only a real change touches the clock.
    if (enable == inputDeltaEnabled_) return;
    inputDeltaEnabled_ = enable;
    InputClock::Instance().Touch();
}

int KivoWindow::ShowMessageBox(const MessageBoxParams &params) {
    const double start = sys::GetTimeMs();
    const int result = NativeMessageBox(params);
    // Added before the callback runs, so time spent in the callback is not counted as paused. A
    // box open from 1000 to 4500 ms adds 3500. The total is per thread, so it only helps code that
    // measures time on the thread that showed the box.
    PausedTime::Add(sys::GetTimeMs() - start);
    if (params.callback) params.callback->OnResult(result);
    return result;
}

} // namespace kivo::toolkit
