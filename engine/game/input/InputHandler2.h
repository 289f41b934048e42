#pragma once

#include "engine/toolkit/IEventListeners.h"

#include <cstddef>
#include <map>
#include <optional>
#include <vector>

namespace kivo::game {

class ICustomUI;

// Receives the player's input for the game. Each event is offered to the UI layers in order, until one handles it. Even
// then, a passing layer lets it go on. Events that follow a press, up to the release and the click, go to the same
// layers as the press, whatever these return. Every layer is notified of mouse events before they are offered. Main
// thread only.
class InputHandler2 final
    : public foundation::Implements<InputHandler2, foundation::IBase, toolkit::IKeyEventListener,
                                    toolkit::IMouseEventListener, toolkit::ITouchEventListener,
                                    toolkit::IGestureEventListener, toolkit::IVirtualKeyboardListener,
                                    toolkit::ICharEventListener> {
public:
    static constexpr uint32_t kTypeId = 20101;
    static constexpr const char *kTypeName = "InputHandler2";

    using Point = toolkit::Point;
    using TouchList = toolkit::TouchList;
    using GesturePtr = std::shared_ptr<toolkit::GestureEvent>;

    // Adds the layer at the end, unless it has been added already. Null is ignored. The caller keeps ownership.
    void AddUI(ICustomUI *ui, bool passing);
    void RemoveUI(const ICustomUI *ui);
    bool SwapUI(size_t a, size_t b);
    ICustomUI *GetUI(size_t position) const; // null after the last
    size_t GetUICount() const { return uis_.size(); }

    void OnKeyUp(int key, int modifiers) override;
    void OnKeyDown(int key, int modifiers, bool repeat) override;
    void OnChar(const std::shared_ptr<toolkit::CharEvent> &event) override;

    void OnMouseMove(int modifiers, const Point &point) override;
    void OnMouseClick(int button, int modifiers, const Point &point, int clickCount) override;
    void OnMouseDown(int button, int modifiers, const Point &point) override;
    void OnMouseUp(int button, int modifiers, const Point &point) override;
    void OnMouseDrag(int button, int modifiers, const Point &point) override;
    void OnMouseWheel(int modifiers, const Point &point, int delta) override;

    void OnTouchesBegan(const TouchList &changed, const TouchList &all) override;
    void OnTouchesMoved(const TouchList &changed, const TouchList &all) override;
    void OnTouchesEnded(const TouchList &changed, const TouchList &all) override;
    void OnTouchesCancelled(const TouchList &changed, const TouchList &all) override;

    void OnGestureBegan(const GesturePtr &event) override;
    void OnGestureEnded(const GesturePtr &event) override;
    void OnGesture(const GesturePtr &event) override;

    void OnVirtualKeyboardShow(const toolkit::KeyboardCorner &topLeft,
                               const toolkit::KeyboardCorner &bottomRight) override;
    void OnVirtualKeyboardHide() override;

private:
    static constexpr size_t kNoLayer = ~size_t{0};
    // The layer that has handled the last press of each key, button, or finger. See Offer.
    using Presses = std::map<int, size_t>;

    template <class Operation, class... Arguments>
    size_t Offer(const char *event, Operation operation, const Arguments &...arguments);
    template <class Operation, class... Arguments>
    size_t SendToOwner(const Presses &presses, int pressed, const char *event, Operation operation,
                       const Arguments &...arguments);
    template <class Operation>
    size_t SendTouches(const char *event, Operation operation, const TouchList &changed, const TouchList &all);
    template <class Operation, class... Arguments>
    void NotifyLayers(Operation operation, const Arguments &...arguments);
    template <class Operation, class... Arguments>
    void SetPointerOwner(size_t handler, Operation lost, const Arguments &...arguments);
    void SetPointerPositionAfter(size_t handler, const Point &point);
    bool IsSingleTouch(const TouchList &touches) const;

    std::vector<ICustomUI *> uis_;
    Presses keys_, buttons_, fingers_;
    int heldButtons_ = 0;            // bits of MouseButton
    size_t pointerOwner_ = kNoLayer; // index of the layer that had the last drag or touch move
    std::optional<int> singleTouch_; // the id of the finger that came down alone
};

} // namespace kivo::game
