#pragma once

#include "engine/toolkit/KivoWindow.h"

#include <string>
#include <utility>
#include <vector>

namespace kivo::toolkit {

// Listens to all events, and records each call as a line.
class EventLog final : public IKeyEventListener,
                       public ICharEventListener,
                       public IMouseEventListener,
                       public ITouchEventListener,
                       public IGestureEventListener,
                       public IVirtualKeyboardListener,
                       public IWindowEventListener {
public:
    std::vector<std::string> Take() { return std::exchange(lines_, {}); }

    static std::shared_ptr<EventLog> ListenTo(KivoWindow &window) {
        auto log = std::make_shared<EventLog>();
        window.SetWindowListener(log);
        window.SetKeyListener(log);
        window.SetCharListener(log);
        window.SetMouseListener(log);
        window.SetTouchListener(log);
        window.SetGestureListener(log);
        window.SetVirtualKeyboardListener(log);
        return log;
    }

    void OnKeyUp(int key, int modifiers) override { Add("key up", key, modifiers); }
    void OnKeyDown(int key, int modifiers, bool repeat) override { Add("key down", key, modifiers, repeat); }
    void OnChar(const std::shared_ptr<CharEvent> &event) override { Add("char", event->character); }
    void OnMouseMove(int modifiers, const Point &at) override { Add("move", modifiers, at.x, at.y); }
    void OnMouseClick(int button, int modifiers, const Point &at, int count) override {
        Add("click", button, modifiers, at.x, at.y, count);
    }
    void OnMouseDown(int button, int modifiers, const Point &at) override {
        Add("down", button, modifiers, at.x, at.y);
    }
    void OnMouseUp(int button, int modifiers, const Point &at) override { Add("up", button, modifiers, at.x, at.y); }
    void OnMouseDrag(int button, int modifiers, const Point &at) override {
        Add("drag", button, modifiers, at.x, at.y);
    }
    void OnMouseWheel(int modifiers, const Point &at, int delta) override {
        Add("wheel", modifiers, at.x, at.y, delta);
    }
    void OnTouchesBegan(const TouchList &first, const TouchList &) override { Add("touches began", first.size()); }
    void OnTouchesMoved(const TouchList &first, const TouchList &) override { Add("touches moved", first.size()); }
    void OnTouchesEnded(const TouchList &first, const TouchList &) override { Add("touches ended", first.size()); }
    void OnTouchesCancelled(const TouchList &first, const TouchList &) override {
        Add("touches cancelled", first.size());
    }
    void OnGestureBegan(const std::shared_ptr<GestureEvent> &event) override { Add("gesture began", event->data.kind); }
    void OnGestureEnded(const std::shared_ptr<GestureEvent> &event) override { Add("gesture ended", event->data.kind); }
    void OnGesture(const std::shared_ptr<GestureEvent> &event) override { Add("gesture", event->data.kind); }
    void OnVirtualKeyboardShow(const KeyboardCorner &topLeft, const KeyboardCorner &bottomRight) override {
        Add("keyboard shown", topLeft.y, bottomRight.y);
    }
    void OnVirtualKeyboardHide() override { Add("keyboard hidden"); }

    void OnUpdate(KivoWindow &) override { Add("update"); }
    void OnWindowMove(KivoWindow &, int x, int y) override { Add("window moved", x, y); }
    void OnWindowResize(KivoWindow &, int width, int height) override { Add("window sized", width, height); }
    void OnWindowRestore(KivoWindow &) override { Add("window restored"); }
    void OnWindowMinimize(KivoWindow &) override { Add("window minimized"); }
    void OnWindowMessage(KivoWindow &, int id, const std::shared_ptr<void> &payload) override {
        Add("message", id, payload ? *std::static_pointer_cast<int>(payload) : -1);
    }
    void OnSystemMessage(KivoWindow &, uint32_t message, uintptr_t, intptr_t) override { Add("system", message); }

private:
    template <class... Values>
    void Add(std::string line, Values... values) {
        ((line += ' ' + std::to_string(static_cast<int>(values))), ...);
        lines_.push_back(std::move(line));
    }

    std::vector<std::string> lines_;
};

using Lines = std::vector<std::string>;

} // namespace kivo::toolkit
