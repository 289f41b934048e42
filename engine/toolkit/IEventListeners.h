#pragma once

#include "engine/toolkit/InputEvent.h"

#include <cstdint>
#include <memory>
#include <string>

// Interfaces through which windows and the application notify their owners. All functions are called on the main
// thread. Once the window queues its events, the listeners for keys, characters, mouse, touches, gestures and the
// on-screen keyboard are called inside the game's frame. A listener derives from foundation::Implements, and lists
// there the interfaces that it implements.

namespace kivo::toolkit {

class KivoApp;
class KivoWindow;

class IKeyEventListener {
public:
    static constexpr uint32_t kTypeId = 6005;
    static constexpr const char *kTypeName = "IKeyEventListener";

    virtual ~IKeyEventListener() = default;
    virtual void OnKeyUp(int key, int modifiers) = 0;
    virtual void OnKeyDown(int key, int modifiers, bool repeat) = 0;
};

class ICharEventListener {
public:
    static constexpr uint32_t kTypeId = 6038;
    static constexpr const char *kTypeName = "ICharEventListener";

    virtual ~ICharEventListener() = default;
    virtual void OnChar(const std::shared_ptr<CharEvent> &event) = 0;
};

class IMouseEventListener {
public:
    static constexpr uint32_t kTypeId = 6006;
    static constexpr const char *kTypeName = "IMouseEventListener";

    virtual ~IMouseEventListener() = default;
    virtual void OnMouseMove(int modifiers, const Point &point) = 0;
    virtual void OnMouseClick(int button, int modifiers, const Point &point, int clickCount) = 0;
    virtual void OnMouseDown(int button, int modifiers, const Point &point) = 0;
    virtual void OnMouseUp(int button, int modifiers, const Point &point) = 0;
    virtual void OnMouseDrag(int button, int modifiers, const Point &point) = 0;
    virtual void OnMouseWheel(int modifiers, const Point &point, int delta) = 0;
};

class ITouchEventListener {
public:
    static constexpr uint32_t kTypeId = 6007;
    static constexpr const char *kTypeName = "ITouchEventListener";

    virtual ~ITouchEventListener() = default;
    // `changed` contains the touches that have begun, moved, or ended, and `all` the current ones.
    virtual void OnTouchesBegan(const TouchList &changed, const TouchList &all) = 0;
    virtual void OnTouchesMoved(const TouchList &changed, const TouchList &all) = 0;
    virtual void OnTouchesEnded(const TouchList &changed, const TouchList &all) = 0;
    virtual void OnTouchesCancelled(const TouchList &changed, const TouchList &all) = 0;
};

class IGestureEventListener {
public:
    static constexpr uint32_t kTypeId = 6034;
    static constexpr const char *kTypeName = "IGestureEventListener";

    virtual ~IGestureEventListener() = default;
    virtual void OnGestureBegan(const std::shared_ptr<GestureEvent> &event) = 0;
    virtual void OnGestureEnded(const std::shared_ptr<GestureEvent> &event) = 0;
    virtual void OnGesture(const std::shared_ptr<GestureEvent> &event) = 0;
};

class IVirtualKeyboardListener {
public:
    static constexpr uint32_t kTypeId = 6035;
    static constexpr const char *kTypeName = "IVirtualKeyboardListener";

    virtual ~IVirtualKeyboardListener() = default;
    virtual void OnVirtualKeyboardShow(const KeyboardCorner &topLeft, const KeyboardCorner &bottomRight) = 0;
    virtual void OnVirtualKeyboardHide() = 0;
};

class IWindowEventListener {
public:
    static constexpr uint32_t kTypeId = 6004;
    static constexpr const char *kTypeName = "IWindowEventListener";

    virtual ~IWindowEventListener() = default;
    // Called whenever the message loop has nothing to do. The client runs a frame here.
    virtual void OnUpdate(KivoWindow &window) = 0;
    virtual void OnWindowMove(KivoWindow &window, int x, int y) = 0; // origin of the client area on the screen
    // Not called when the window is minimized, nor when it is restored to its old size.
    virtual void OnWindowResize(KivoWindow &window, int width, int height) = 0;
    virtual void OnWindowRestore(KivoWindow &window) = 0;
    virtual void OnWindowMinimize(KivoWindow &window) = 0;
    // Called for a message from PostWindowMessage, which may come from another thread.
    virtual void OnWindowMessage(KivoWindow &window, int id, const std::shared_ptr<void> &payload) = 0;
    // Called for these messages of the system: 561 and 562 when the user starts and stops moving or sizing the window,
    // 675 when the mouse has left it, and 1072 when the mouse has entered it.
    virtual void OnSystemMessage(KivoWindow &window, uint32_t message, uintptr_t wParam, intptr_t lParam) = 0;
};

struct LocationInfo {
    double latitude = 0;
    double longitude = 0;
    double timestamp = 0;
};

// Events of the application. A desktop sends OnCreate, OnStart, OnDestroy, OnActivate and OnClose; the others come from
// hand-held devices.
class IAppEventListener {
public:
    static constexpr uint32_t kTypeId = 6003;
    static constexpr const char *kTypeName = "IAppEventListener";

    virtual ~IAppEventListener() = default;
    virtual bool OnCreate(KivoApp &app) = 0; // before there is a main window; false: the start failed
    virtual bool OnStart([[maybe_unused]] KivoApp &app) { return true; } // there is a main window; false as above
    virtual void OnDestroy(KivoApp &app) = 0;                            // the message loop has ended
    virtual void OnPause(KivoApp &app) = 0;
    virtual void OnResume(KivoApp &app) = 0;
    virtual void OnEnterBackground(KivoApp &app) = 0;
    virtual void OnRegisterPushService(KivoApp &app, const std::string &token, const std::string &error) = 0;
    virtual void OnNetworkChanged(KivoApp &app, int before, int now) = 0;
    virtual void OnLocationUpdated(const LocationInfo &location) = 0;
    virtual void OnMemoryWarning(KivoApp &app) = 0;
    virtual void OnQuickActions(KivoApp &app, const std::string &action, int value) = 0;
    virtual void OnActivate(bool active) = 0;
    virtual void OnClose(int window) = 0; // the native handle of the window that is asked to close
    virtual void OnVoiceNotify(int value) = 0;
    virtual void OnScreenShot(const std::string &path) = 0;
};

// Results of the toolkit's dialogs.

class MessageBoxCallback {
public:
    virtual ~MessageBoxCallback() = default;
    virtual void OnResult(int result) = 0;
};

class InputFinishCallback {
public:
    virtual ~InputFinishCallback() = default;
    virtual void OnInputFinish(const std::string &text, bool confirmed) = 0;
};

class PickImageCallback {
public:
    virtual ~PickImageCallback() = default;
    // Paths are empty when there is no such image.
    virtual void OnPickImage(int status, const std::string &smallPath, const std::string &bigPath) = 0;
};

class UrlCallback {
public:
    virtual ~UrlCallback() = default;
    virtual void OnUrl(const std::string &url) = 0;
};

} // namespace kivo::toolkit
