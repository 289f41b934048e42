#pragma once

#include "engine/common/CriticalSection.h"
#include "engine/toolkit/IEventListeners.h"
#include "platform/MessageBox.h"

#include <deque>

namespace kivo::toolkit {

// Bits of WindowParams::flags.
namespace WindowFlag {
inline constexpr int Visible = 1;
inline constexpr int Borderless = 2;
inline constexpr int Resizable = 4; // required by SetSize
inline constexpr int Minimized = 8;
inline constexpr int Maximized = 16; // needs MaximizeBox
inline constexpr int MaximizeBox = 32;
inline constexpr int AutoSize = 64; // for the client; has no effect here
inline constexpr int SimulatedAccelerometer = 128;
} // namespace WindowFlag

struct WindowParams {
    std::string title;
    int width = 0; // of the client area, pixels
    int height = 0;
    int x = 0; // of the client area on the screen
    int y = 0;
    int flags = 0;
    float sensitivity = 0; // step of the simulated accelerometer in each frame
};

struct MessageBoxParams {
    std::string text;
    std::string caption;
    platform::MessageBoxButtons buttons = platform::MessageBoxButtons::Ok;
    std::string okText; // custom text on the buttons: for hand-held devices
    std::string cancelText;
    std::shared_ptr<MessageBoxCallback> callback; // may be empty
};

struct InputViewParams {
    std::string text;
    int inputType = 0; // this, isHint and fontName: for hand-held devices
    std::shared_ptr<InputFinishCallback> callback;
    bool isHint = false;
    int x = 0; // the edit field in the client area; if the rectangle is empty, the view chooses one
    int y = 0;
    int width = 0;
    int height = 0;
    std::string fontName;
    float fontSize = 0;
    uint32_t fontColor = 0; // 0xRRGGBB
};

struct PickImageOptions {
    int thumbWidth = 32;
    int thumbHeight = 32;
    int maxLength = 1024; // longest side of the big copy
    int imageFormat = 2;  // 1 BMP, 2 JPEG, 3 PNG, 4 TGA
    int quality = 0;
    bool editable = false;
};

struct VideoParams {
    std::string fileName;
    int videoMode = 0;
    int scaleMode = 0;
    int controlMode = 0;
    int left = 0;
    int top = 0;
    int width = 0;
    int height = 0;
};

class IBroadcastLiveListener {
public:
    virtual ~IBroadcastLiveListener() = default;
    virtual void OnStart(bool success) = 0;
    virtual void OnStop() = 0;
};

// Base class of the engine's windows: parameters, listeners and, in queued mode, the input events that wait for the
// next frame. Functions that only work on hand-held devices return a neutral value here. Main thread, except
// PostInputEvent.
class KivoWindow : public foundation::Implements<KivoWindow> {
public:
    static constexpr uint32_t kTypeId = 6001;
    static constexpr const char *kTypeName = "KivoWindow";

    KivoWindow() = default;
    KivoWindow(const KivoWindow &) = delete;
    KivoWindow &operator=(const KivoWindow &) = delete;

    bool Init(const WindowParams &params);
    // No input events may be posted after this.
    void Shutdown();
    bool IsInitialized() const { return initialized_; }

    // Position and size are up to date when the user has moved or resized the window.
    const WindowParams &GetParams() const { return params_; }
    int GetNativeHandle() const { return nativeHandle_; } // 0 until the platform's window is attached
    void SetMain(bool main) { main_ = main; }
    bool IsMain() const { return main_; }

    bool SetTitle(const std::string &title);
    // False if the window is already there.
    bool SetPosition(int x, int y);
    // Does nothing and returns true if the window is not resizable.
    bool SetSize(int width, int height);

    // Dispatches the event immediately, or, in queued mode, keeps it for DispatchQueuedEvents. If more than 100 events
    // are waiting, drops the oldest repetition of a key or movement of the mouse, but never a press or a release.
    // Thread-safe in queued mode.
    void PostInputEvent(const InputEventPtr &event);
    void DispatchInputEvent(const InputEventPtr &event);
    // Turning it off drops the events that are still waiting.
    void SetQueued(bool queued);

    // Seconds since the last input. 0 if this is not enabled.
    double GetInputDeltaTime() const;
    void EnableInputDeltaTime(bool enable);

    void SetWindowListener(std::shared_ptr<IWindowEventListener> listener) { windowListener_ = std::move(listener); }
    void SetKeyListener(std::shared_ptr<IKeyEventListener> listener) { keyListener_ = std::move(listener); }
    void SetCharListener(std::shared_ptr<ICharEventListener> listener) { charListener_ = std::move(listener); }
    void SetMouseListener(std::shared_ptr<IMouseEventListener> listener) { mouseListener_ = std::move(listener); }
    void SetTouchListener(std::shared_ptr<ITouchEventListener> listener) { touchListener_ = std::move(listener); }
    void SetGestureListener(std::shared_ptr<IGestureEventListener> listener) { gestureListener_ = std::move(listener); }
    void SetVirtualKeyboardListener(std::shared_ptr<IVirtualKeyboardListener> listener) {
        virtualKeyboardListener_ = std::move(listener);
    }
    std::shared_ptr<IWindowEventListener> GetWindowListener() const { return windowListener_; }
    void SetBroadcastLiveListener(std::shared_ptr<IBroadcastLiveListener> listener) {
        broadcastListener_ = std::move(listener);
    }

    // Called in each frame of the game.
    virtual void DispatchQueuedEvents();
    // Sends a message to the window listener, which gets it on the main thread. Thread-safe.
    virtual void PostWindowMessage(int id, std::shared_ptr<void> payload) = 0;
    // Whether the message loop runs frames of this window when it is idle.
    virtual void SetUpdateEnabled(bool enable) { updateEnabled_ = enable; }
    bool IsUpdateEnabled() const { return updateEnabled_; }

    virtual bool GetCursorPos(int &x, int &y) = 0; // in the client area
    virtual void SetSysCursor(const std::string &) {}
    virtual void ShowSysMouse(bool) {}
    virtual bool IsForeground() { return true; }
    virtual void SetMinMaxSize(int, int, int, int) {} // min width, max width, min height, max height; -1: no limit
    virtual int GetWindowStyle() { return 0; }
    virtual bool SetResolution(int, int) { return false; }

    // Three components each: x, y, z.
    const float *GetAcceleration() const { return acceleration_; }
    const float *GetGyroscopeRotation() const { return gyroscopeRotation_; }
    virtual bool ActivateAccelerometer(bool enable, float interval) = 0;
    virtual bool ActivateGyroscope(bool enable, float interval) = 0;
    const Point &GetDpi() const { return dpi_; } // 0, 0 until the platform's window is attached

    // Returns 0 for OK or No, 1 for Cancel, 2 for Yes, 4 for Retry, 5 for Abort, and 6 for Ignore. The callback gets
    // the same number.
    int ShowMessageBox(const MessageBoxParams &params);
    virtual bool ShowInputView(const InputViewParams &) { return false; }
    virtual void SetInputViewBgColor(uint32_t) {}
    virtual void SetInputViewLocation(int, int, int, int) {}
    // The parameters are the sizes of a small and a big copy, and the callback that gets their paths.
    virtual bool PickImage(int, int, int, int, std::shared_ptr<PickImageCallback>) { return false; }
    virtual bool PickImageEx(const PickImageOptions &, std::shared_ptr<PickImageCallback>) { return false; }

    virtual void ShowVirtualKeyboard(bool, float, float, float, float) {}
    virtual void HideVirtualKeyboard() {}
    virtual void SetVirtualKeyboardType(int type) { virtualKeyboardType_ = type; }
    virtual bool PlayVideo(const VideoParams &) { return false; }
    virtual bool StopVideo() { return false; }
    virtual bool OpenSms(const std::string &) { return false; }
    virtual int GetRotation() { return 0; } // of the screen, degrees
    virtual bool IsTablet() { return false; }
    virtual void SetBrightness(float) {}
    virtual float GetBrightness() { return 0; }
    virtual void SetFrameInterval(int) {}
    virtual int GetFrameInterval() { return 0; }

    // An object that users of the window may store here.
    virtual void SetAttachment(std::shared_ptr<IBase> attachment) { attachment_ = std::move(attachment); }
    virtual std::shared_ptr<IBase> GetAttachment() { return attachment_; }

protected:
    virtual bool CreateNative(const WindowParams &params) = 0;
    virtual void DestroyNative() = 0;
    virtual bool SetNativeTitle(const std::string &title) = 0;
    virtual bool MoveNative(int x, int y) = 0;
    virtual bool ResizeNative(int width, int height) = 0;
    virtual int NativeMessageBox(const MessageBoxParams &params) = 0;

    WindowParams params_;
    int nativeHandle_ = 0;
    float acceleration_[3] = {};
    float gyroscopeRotation_[3] = {};
    Point dpi_;

private:
    using EventQueue = std::deque<InputEventPtr>;

    bool initialized_ = false;
    bool main_ = false;
    bool queued_ = false;
    bool updateEnabled_ = true;
    bool inputDeltaEnabled_ = true;
    int virtualKeyboardType_ = 0;
    std::shared_ptr<IWindowEventListener> windowListener_;
    std::shared_ptr<IKeyEventListener> keyListener_;
    std::shared_ptr<ICharEventListener> charListener_;
    std::shared_ptr<IMouseEventListener> mouseListener_;
    std::shared_ptr<ITouchEventListener> touchListener_;
    std::shared_ptr<IGestureEventListener> gestureListener_;
    std::shared_ptr<IVirtualKeyboardListener> virtualKeyboardListener_;
    std::shared_ptr<IBroadcastLiveListener> broadcastListener_;
    std::shared_ptr<IBase> attachment_;
    common::CriticalSection queueLock_; // only for events_; not held while listeners are called
    EventQueue events_;
};

} // namespace kivo::toolkit
