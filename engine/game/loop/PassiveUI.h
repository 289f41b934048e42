#pragma once

#include "engine/game/ICustomUI.h"

namespace kivo::game {

// A UI layer that handles no events. Derive from it, and override what your layer handles. `Base` is ICustomUI or an
// interface derived from it.
template <class Base = ICustomUI>
class PassiveUI : public Base {
public:
    using Point = ICustomUI::Point;
    using TouchList = ICustomUI::TouchList;
    using GesturePtr = ICustomUI::GesturePtr;

    void Update() override {}
    void Render() override {}
    bool OnKeyUp(int, int) override { return false; }
    bool OnKeyDown(int, int, bool) override { return false; }
    bool OnChar(const std::shared_ptr<toolkit::CharEvent> &) override { return false; }
    bool OnMouseMove(int, const Point &) override { return false; }
    bool OnMouseClick(int, int, const Point &, int) override { return false; }
    bool OnMouseDown(int, int, const Point &) override { return false; }
    bool OnMouseUp(int, int, const Point &) override { return false; }
    bool OnMouseDrag(int, int, const Point &) override { return false; }
    bool OnMouseWheel(int, const Point &, int) override { return false; }
    bool OnTouchesBegan(const TouchList &, const TouchList &) override { return false; }
    bool OnTouchesMoved(const TouchList &, const TouchList &) override { return false; }
    bool OnTouchesEnded(const TouchList &, const TouchList &) override { return false; }
    bool OnTouchesCancelled(const TouchList &, const TouchList &) override { return false; }
    bool OnGestureBegan(const GesturePtr &) override { return false; }
    bool OnGestureEnded(const GesturePtr &) override { return false; }
    bool OnGesture(const GesturePtr &) override { return false; }
    bool OnVirtualKeyboardShow(const toolkit::KeyboardCorner &, const toolkit::KeyboardCorner &) override {
        return false;
    }
    bool OnVirtualKeyboardHide() override { return false; }
    void OnGlobalMouseDown(int, int, const Point &) override {}
    void OnGlobalMouseUp(int, int, const Point &) override {}
    void OnGlobalMouseMove(int, const Point &) override {}
    void OnGlobalMouseClick(int, int, const Point &, int) override {}
    void OnGlobalMouseDrag(int, int, const Point &) override {}
    void OnGlobalMouseWheel(int, const Point &, int) override {}
    void OnMouseDragLost(int, int, const Point &) override {}
    void OnTouchMoveLost(const TouchList &, const TouchList &) override {}
    void SetPointerPosition(const Point &) override {}
    void SetPassing(bool passing) override { passing_ = passing; }
    bool IsPassing() const override { return passing_; }

private:
    bool passing_ = false;
};

} // namespace kivo::game
