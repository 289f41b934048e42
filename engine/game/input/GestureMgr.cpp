/*
 * Owns the active gestures and feeds them with input. Scripts activate a gesture by type together
 * with an event, then ask for its success and its properties. Touches go to every active gesture,
 * and the left mouse button is turned into a touch that takes the same path. The input handlers
 * return false, so the other layers get the events as well.
 */
#include "engine/game/input/GestureMgr.h"

#include "engine/common/IEvent.h"
#include "engine/common/log/LogPrint.h"
#include "engine/game/IGame.h"
#include "engine/game/input/GestureSweep.h"
#include "engine/game/input/GestureTaps.h"

namespace kivo::game {

using common::g_interfaces;

GestureMgr::GestureMgr() = default;
GestureMgr::~GestureMgr() = default;

GestureMgr &GestureMgr::Instance() {
    // Created at the first call.
    static GestureMgr manager;
    return manager;
}

// --- input

void GestureMgr::Update() {
    for (auto &[type, active] : active_) active.gesture->Update();
}

bool GestureMgr::OnTouchesBegan(const TouchList &touches, const TouchList &) {
    for (auto &[type, active] : active_) active.gesture->OnTouchesBegan(touches);
    return false;
}

bool GestureMgr::OnTouchesMoved(const TouchList &touches, const TouchList &) {
    for (auto &[type, active] : active_) active.gesture->OnTouchesMoved(touches);
    return false;
}

bool GestureMgr::OnTouchesEnded(const TouchList &touches, const TouchList &) {
    for (auto &[type, active] : active_) active.gesture->OnTouchesEnded(touches);
    return false;
}

bool GestureMgr::OnTouchesCancelled(const TouchList &, const TouchList &) {
    // Gestures drop all their fingers on a cancellation, so they do not need the list.
    for (auto &[type, active] : active_) active.gesture->OnTouchesCancelled();
    return false;
}

// The left mouse button counts as one finger.

static toolkit::TouchList TouchAt(const toolkit::Point &point) {
    // The id is left at its default. Press, drag and release thus carry the same id, and the
    // gestures recognize them as one finger.
    return {std::make_shared<toolkit::Touch>(toolkit::Touch{.x = point.x, .y = point.y})};
}

bool GestureMgr::OnMouseDown(int button, int, const Point &point) {
    // Other buttons skip the call. The result is false in both cases.
    return button == toolkit::MouseButton::Left && OnTouchesBegan(TouchAt(point), {});
}

bool GestureMgr::OnMouseUp(int button, int, const Point &point) {
    return button == toolkit::MouseButton::Left && OnTouchesEnded(TouchAt(point), {});
}

bool GestureMgr::OnMouseDrag(int button, int, const Point &point) {
    return button == toolkit::MouseButton::Left && OnTouchesMoved(TouchAt(point), {});
}

// --- functions for scripts

static std::unique_ptr<IGesture> MakeGesture(int type) {
    switch (type) {
    case IGestureMgr::kSweep:
        return std::make_unique<GestureSweep>();
    case IGestureMgr::kTaps:
        return std::make_unique<GestureTaps>();
    default:
        return nullptr;
    }
}

// Takes over `event`. A type that is already active keeps its gesture, including its properties
// and its progress.
void GestureMgr::ActivateGesture(int type, common::IEvent *event) {
    auto active = active_.find(type);
    if (active == active_.end()) {
        auto gesture = MakeGesture(type);
        if (!gesture) {
            common::LogError("Unsupported gesture type: %d!", type);
            // The event is not registered on this path, so it has to be released here.
            event->Release();
            return;
        }
        active = active_.emplace(type, Active{std::move(gesture)}).first;
    }
    active->second.event = g_interfaces.game->RegisterEvent(event);
}

void GestureMgr::DeactivateGesture(int type) {
    // Taking the entry out of the map also destroys the gesture, and its properties with it. A
    // type that is not active is ignored.
    if (auto active = active_.extract(type)) g_interfaces.game->CancelDelayExec(active.mapped().event);
}

// A type that is not active counts as not successful.
bool GestureMgr::IsGestureSuccess(int type) const {
    auto active = active_.find(type);
    return active != active_.end() && active->second.gesture->IsSuccess();
}

// `name` must not be null, because it is converted to a string_view. `value` is left alone if the
// type is not active.
bool GestureMgr::GetGestureProperty(int type, const char *name, void *value) const {
    auto active = active_.find(type);
    return active != active_.end() && active->second.gesture->GetProperty(name, value);
}

// Properties live in the gesture, so they can only be set after ActivateGesture and have to be set
// again after a deactivation.
bool GestureMgr::SetGestureProperty(int type, const char *name, const void *value) {
    auto active = active_.find(type);
    return active != active_.end() && active->second.gesture->SetProperty(name, value);
}

} // namespace kivo::game
