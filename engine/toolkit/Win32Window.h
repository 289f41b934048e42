#pragma once

#include "engine/toolkit/KivoWindow.h"
#include "platform/Window.h"

#include <map>
#include <optional>

namespace kivo::toolkit {

class IInputDlg;
class IPickImageDlg;

// Messages to a Win32Window. Their numbers begin at platform::message::User.
namespace WindowMessage {
inline constexpr uint32_t Payload = 1024;         // from PostWindowMessage
inline constexpr uint32_t MainWindowMoved = 1027; // to the added windows, with the parameters of the Move or Size
inline constexpr uint32_t MouseEntered = 1072;    // for IWindowEventListener::OnSystemMessage only
inline constexpr uint32_t WakeUp = 1124;          // ends the wait of a loop whose window may update again
// From the dialogs. wParam is 1 if the user has confirmed. lParam is a new std::string, which the receiver has to
// delete, or null.
inline constexpr uint32_t InputFinished = 1054;
inline constexpr uint32_t ImagePicked = 1059; // the picker holds status and paths
} // namespace WindowMessage

// Converts the desktop's messages to input events, and calls the window's listeners. The code that runs the message
// loop also creates the native window, in this order: Init, OnPreCreate, creation, Attach. After that, WndProc gets all
// messages.
class Win32Window : public foundation::Implements<Win32Window, KivoWindow> {
public:
    static constexpr uint32_t kTypeId = 6021;
    static constexpr const char *kTypeName = "Win32Window";

    ~Win32Window() override;

    // Sets the parameters for creating the native window. The caller has to name the window class, and may replace the
    // toolkit's window procedure.
    void OnPreCreate(platform::WindowClass &windowClass, uint32_t &style, platform::Rect &client);
    void Attach(platform::WindowHandle window);
    // Returns true if the default procedure must not run.
    virtual bool WndProc(uint32_t message, uintptr_t wParam, intptr_t lParam);

    static Win32Window *FindWindowByHandle(platform::WindowHandle window);
    static Win32Window *FindMainWindow();
    // The attached windows in the order of their handles.
    static const std::map<platform::WindowHandle, Win32Window *> &GetRegistry();

    void GetMinMaxSize(int &minWidth, int &maxWidth, int &minHeight, int &maxHeight) const;

    void DispatchQueuedEvents() override;
    void PostWindowMessage(int id, std::shared_ptr<void> payload) override;
    void SetUpdateEnabled(bool enable) override;
    bool GetCursorPos(int &x, int &y) override;
    // Loads a .cur or .ani file from below one of the resource roots. If it is not found, the cursor does not change.
    void SetSysCursor(const std::string &fileName) override;
    void ShowSysMouse(bool show) override;
    bool IsForeground() override;
    void SetMinMaxSize(int minWidth, int maxWidth, int minHeight, int maxHeight) override;
    int GetWindowStyle() override;
    bool ActivateAccelerometer(bool, float) override { return false; }
    bool ActivateGyroscope(bool, float) override { return false; }
    bool ShowInputView(const InputViewParams &params) override;
    void SetInputViewBgColor(uint32_t color) override;
    void SetInputViewLocation(int x, int y, int width, int height) override;
    bool PickImage(int smallWidth, int smallHeight, int bigWidth, int bigHeight,
                   std::shared_ptr<PickImageCallback> callback) override;
    bool PickImageEx(const PickImageOptions &options, std::shared_ptr<PickImageCallback> callback) override;
    // Drops the callbacks of dialogs that will never send a result.
    void DropDialogCallbacks();

protected:
    bool CreateNative(const WindowParams &params) override;
    void DestroyNative() override;
    bool SetNativeTitle(const std::string &title) override;
    bool MoveNative(int x, int y) override;
    bool ResizeNative(int width, int height) override;
    int NativeMessageBox(const MessageBoxParams &params) override;

private:
    void OnMove(uintptr_t wParam, intptr_t lParam);
    void OnSize(uintptr_t wParam, intptr_t lParam);
    bool OnSetCursor(intptr_t lParam) const;
    void OnGetSizeLimits(platform::SizeLimits &limits) const;
    void OnKeyDown(int pressed, bool repeat);
    void OnKeyUp(int released);
    void OnMouseMove(uintptr_t held, intptr_t lParam);
    void OnMouseDown(int button, const Point &point);
    void OnMouseUp(int button, const Point &point);
    void OnMouseWheel(uintptr_t wParam, intptr_t lParam);
    void OnInputFinished(bool confirmed, std::unique_ptr<std::string> text);
    void OnImagePicked();

    // True for an arrow key that tilts the simulated device.
    bool SteerAccelerometer(int key, bool down);
    void PostKey(KeyEvent::Kind kind, int key, bool repeat);
    void PostCharacter(char16_t character, bool repeat);
    void PostMouse(MouseEvent::Action action, int button, const Point &point, int clickCount = 0, int wheelDelta = 0);
    void NotifySystemMessage(uint32_t message, uintptr_t wParam, intptr_t lParam);

    // Null if there is no such dialog, or if this window cannot use it now.
    IInputDlg *GetInputDlg() const;
    IPickImageDlg *GetPickImageDlg() const;

    uint32_t style_ = 0;
    bool minimized_ = false;
    bool simulateAccelerometer_ = false;
    float sensitivity_ = 0.01f;
    int arrowX_ = 0; // -1 while Left is held, 1 while Right is
    int arrowY_ = 0; // -1 while Down is held, 1 while Up is
    int minWidth_ = -1;
    int minHeight_ = -1;
    int maxWidth_ = -1;
    int maxHeight_ = -1;
    bool trackingMouse_ = false;
    std::optional<std::string> waitingTitle_; // set before the native window existed
    std::shared_ptr<InputFinishCallback> inputFinishCallback_;
    std::shared_ptr<PickImageCallback> pickImageCallback_;
};

} // namespace kivo::toolkit
