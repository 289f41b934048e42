#include "engine/toolkit/Win32Window.h"

#include "engine/toolkit/ClickTimer.h"
#include "engine/toolkit/KivoApp.h"
#include "engine/toolkit/PendingMessageTable.h"
#include "engine/toolkit/SystemCursor.h"
#include "engine/toolkit/Win32Input.h"
#include "platform/Input.h"
#include "platform/WindowFrame.h"

#include <algorithm>
#include <utility>

namespace kivo::toolkit {

namespace {

namespace message = platform::message;
namespace key = platform::key;

// Shared by all windows. Click events are only sent if the toolkit's own window procedure is in use. The client has its
// own procedure, and its games count clicks themselves.
std::map<platform::WindowHandle, Win32Window *> s_registry;
SystemCursor s_cursor;
PendingMessageTable s_pending;
ClickTimer s_clicks;

intptr_t ToolkitProc(platform::WindowHandle handle, uint32_t id, uintptr_t wParam, intptr_t lParam) {
    s_clicks.Enable();
    Win32Window *window = Win32Window::FindWindowByHandle(handle);
    if (id == message::Destroy) {
        if (window && window->IsMain()) {
            platform::PostQuitMessage(0);
            s_pending.Clear();
        }
        return 0;
    }
    if (window && window->WndProc(id, wParam, lParam)) return 1;
    return platform::DefaultWindowProc(handle, id, wParam, lParam);
}

// --- helpers of the window procedure

uint32_t ComputeWindowStyle(int flags) {
    namespace style = platform::style;
    uint32_t bits = flags & WindowFlag::Visible ? style::Visible : 0;
    if (!(flags & WindowFlag::Borderless)) bits |= style::Caption | style::SystemMenu | style::MinimizeBox;
    if ((flags & WindowFlag::MaximizeBox) && !(flags & WindowFlag::Borderless)) bits |= style::MaximizeBox;
    if (flags & WindowFlag::Resizable) bits |= style::SizingFrame;
    if (flags & WindowFlag::Minimized) return bits | style::Minimize;
    return flags & WindowFlag::Maximized ? bits | style::Maximize : bits;
}

Point PointOf(intptr_t lParam) {
    return {platform::SignedLowWord(static_cast<uintptr_t>(lParam)),
            platform::SignedHighWord(static_cast<uintptr_t>(lParam))};
}

Point SizeOf(intptr_t lParam) {
    return {platform::LowWord(static_cast<uintptr_t>(lParam)), platform::HighWord(static_cast<uintptr_t>(lParam))};
}

void PostToAddedWindows(uintptr_t wParam, intptr_t lParam) {
    for (const auto &[handle, window] : s_registry)
        if (!window->IsMain()) platform::PostMessage(handle, WindowMessage::MainWindowMoved, wParam, lParam);
}

std::shared_ptr<IAppEventListener> GetAppListener() {
    const KivoApp *app = KivoApp::GetCurrent();
    return app ? app->GetAppEventListener() : nullptr;
}

// Moves a simulated sensor one step per frame in the direction of its arrow key, or back to 0 if no key is held.
float StepSimulatedAxis(float value, int direction, float step) {
    if (direction < 0) return std::max(std::min(value, 0.0f) - step, -1.0f);
    if (direction > 0) return std::min(std::max(value, 0.0f) + step, 1.0f);
    return value > 0 ? std::max(value - step, 0.0f) : std::min(value + step, 0.0f);
}

} // namespace

Win32Window::~Win32Window() {
    Shutdown();
    s_cursor.Reset();
}

// --- the native window

void Win32Window::OnPreCreate(platform::WindowClass &windowClass, uint32_t &style, platform::Rect &client) {
    windowClass.procedure = ToolkitProc;
    windowClass.cursor = platform::ArrowCursor();
    windowClass.icon = LoadMainIcon();
    // A game's window always has a complete frame, whatever the flags are.
    namespace bits = platform::style;
    style_ = ComputeWindowStyle(params_.flags) | bits::ClipSiblings | bits::ClipChildren | bits::OverlappedWindow;
    style = style_;
    client = {params_.x, params_.y, params_.x + params_.width, params_.y + params_.height};
    simulateAccelerometer_ = params_.flags & WindowFlag::SimulatedAccelerometer;
    if (simulateAccelerometer_) sensitivity_ = params_.sensitivity;
}

void Win32Window::Attach(platform::WindowHandle window) {
    nativeHandle_ = window;
    s_registry.emplace(window, this);
    platform::Size dpi = platform::GetWindowDpi(window);
    dpi_ = {dpi.width, dpi.height};
    if (waitingTitle_) platform::SetWindowTitle(window, *std::exchange(waitingTitle_, std::nullopt));
}

Win32Window *Win32Window::FindWindowByHandle(platform::WindowHandle window) {
    auto found = s_registry.find(window);
    return found == s_registry.end() ? nullptr : found->second;
}

Win32Window *Win32Window::FindMainWindow() {
    for (const auto &[handle, window] : s_registry)
        if (window->IsMain()) return window;
    return nullptr;
}

const std::map<platform::WindowHandle, Win32Window *> &Win32Window::GetRegistry() { return s_registry; }

bool Win32Window::CreateNative(const WindowParams &) { return true; }

void Win32Window::DestroyNative() {
    if (nativeHandle_) s_registry.erase(nativeHandle_);
    nativeHandle_ = 0;
}

bool Win32Window::SetNativeTitle(const std::string &title) {
    if (nativeHandle_) return platform::SetWindowTitle(nativeHandle_, title);
    waitingTitle_ = title;
    return true;
}

bool Win32Window::MoveNative(int x, int y) { return platform::MoveWindow(nativeHandle_, {x, y}); }
bool Win32Window::ResizeNative(int width, int height) { return platform::ResizeWindow(nativeHandle_, {width, height}); }

void Win32Window::SetMinMaxSize(int minWidth, int maxWidth, int minHeight, int maxHeight) {
    minWidth_ = minWidth;
    maxWidth_ = maxWidth;
    minHeight_ = minHeight;
    maxHeight_ = maxHeight;
    platform::UpdateSizeLimits(nativeHandle_);
}

void Win32Window::GetMinMaxSize(int &minWidth, int &maxWidth, int &minHeight, int &maxHeight) const {
    minWidth = minWidth_;
    maxWidth = maxWidth_;
    minHeight = minHeight_;
    maxHeight = maxHeight_;
}

int Win32Window::GetWindowStyle() { return static_cast<int>(platform::GetWindowStyle(nativeHandle_)); }
bool Win32Window::IsForeground() { return nativeHandle_ && platform::GetActiveWindow() == nativeHandle_; }

void Win32Window::SetUpdateEnabled(bool enable) {
    if (enable && !IsUpdateEnabled()) platform::PostMessage(nativeHandle_, WindowMessage::WakeUp);
    KivoWindow::SetUpdateEnabled(enable);
}

void Win32Window::PostWindowMessage(int id, std::shared_ptr<void> payload) {
    if (!nativeHandle_) return; // nothing would take the payload out again
    int number = s_pending.Add(std::move(payload));
    platform::PostMessage(nativeHandle_, WindowMessage::Payload, static_cast<uintptr_t>(id), number);
}

// --- cursor

bool Win32Window::GetCursorPos(int &x, int &y) {
    if (!IsInitialized()) return false;
    platform::Point point = platform::ScreenToClient(nativeHandle_, platform::GetCursorPosition());
    x = point.x;
    y = point.y;
    return true;
}

void Win32Window::SetSysCursor(const std::string &fileName) {
    if (!IsInitialized() || fileName.empty() || !s_cursor.Load(fileName)) return;
    platform::PostMessage(nativeHandle_, message::SetCursor, 0, platform::hitClient);
}

void Win32Window::ShowSysMouse(bool show) {
    if (!IsInitialized()) return;
    s_cursor.Show(show);
    platform::PostMessage(nativeHandle_, message::SetCursor, 0, platform::hitClient);
}

// --- messages

bool Win32Window::WndProc(uint32_t id, uintptr_t wParam, intptr_t lParam) {
    switch (id) {
    case message::Move:
        OnMove(wParam, lParam);
        return false;
    case message::Size:
        OnSize(wParam, lParam);
        return false;
    case message::FrameChanged:
        if (IsMain()) PostToAddedWindows(wParam, lParam);
        return false;
    case message::Activate:
        if (auto listener = GetAppListener()) listener->OnActivate(wParam == 1 || wParam == 2);
        return false;
    case message::Close: // the listener decides whether the window closes
        if (auto listener = GetAppListener()) listener->OnClose(nativeHandle_);
        return true;
    case message::SetCursor:
        return OnSetCursor(lParam);
    case message::GetSizeLimits:
        OnGetSizeLimits(*reinterpret_cast<platform::SizeLimits *>(lParam));
        return false;
    case message::KeyDown:
    case message::SysKeyDown:
        OnKeyDown(static_cast<int>(wParam), (lParam & platform::keybits::WasDown) != 0);
        return false;
    case message::KeyUp:
    case message::SysKeyUp:
        OnKeyUp(static_cast<int>(wParam));
        return false;
    case message::Char:
    case message::UniChar:
        PostCharacter(static_cast<char16_t>(wParam), (lParam & platform::keybits::WasDown) != 0);
        return false;
    case message::MouseMove:
        OnMouseMove(wParam, lParam);
        return false;
    case message::LeftButtonDown:
        OnMouseDown(MouseButton::Left, PointOf(lParam));
        return false;
    case message::LeftButtonUp:
        OnMouseUp(MouseButton::Left, PointOf(lParam));
        return false;
    case message::RightButtonDown:
        OnMouseDown(MouseButton::Right, PointOf(lParam));
        return false;
    case message::RightButtonUp:
        OnMouseUp(MouseButton::Right, PointOf(lParam));
        return false;
    case message::MiddleButtonDown:
        OnMouseDown(MouseButton::Middle, PointOf(lParam));
        return false;
    case message::MiddleButtonUp:
        OnMouseUp(MouseButton::Middle, PointOf(lParam));
        return false;
    case message::MouseWheel:
        OnMouseWheel(wParam, lParam);
        return false;
    case message::MouseLeave:
        trackingMouse_ = false;
        [[fallthrough]];
    case message::EnterSizeMove:
    case message::ExitSizeMove:
        NotifySystemMessage(id, wParam, lParam);
        return false;
    case WindowMessage::Payload:
        if (auto listener = GetWindowListener())
            listener->OnWindowMessage(*this, static_cast<int>(wParam), s_pending.Take(static_cast<int>(lParam)));
        return false;
    case WindowMessage::InputFinished:
        OnInputFinished(wParam == 1, std::unique_ptr<std::string>(reinterpret_cast<std::string *>(lParam)));
        return false;
    case WindowMessage::ImagePicked:
        OnImagePicked();
        return false;
    default:
        return false;
    }
}

void Win32Window::NotifySystemMessage(uint32_t id, uintptr_t wParam, intptr_t lParam) {
    if (auto listener = GetWindowListener()) listener->OnSystemMessage(*this, id, wParam, lParam);
}

void Win32Window::OnMove(uintptr_t wParam, intptr_t lParam) {
    if (auto listener = GetWindowListener()) {
        Point origin = PointOf(lParam);
        params_.x = origin.x;
        params_.y = origin.y;
        listener->OnWindowMove(*this, origin.x, origin.y);
    }
    if (IsMain()) PostToAddedWindows(wParam, lParam);
}

void Win32Window::OnSize(uintptr_t wParam, intptr_t lParam) {
    if (auto listener = GetWindowListener()) {
        if (wParam == static_cast<uintptr_t>(platform::SizeKind::Minimized)) {
            minimized_ = true;
            listener->OnWindowMinimize(*this);
        } else {
            const Point size = SizeOf(lParam), former{params_.width, params_.height};
            const bool isBack = std::exchange(minimized_, false);
            if (isBack) listener->OnWindowRestore(*this);
            if (!isBack || size != former) { // a minimized window may get another size
                params_.width = size.x;
                params_.height = size.y;
                listener->OnWindowResize(*this, size.x, size.y);
            }
        }
    }
    if (IsMain()) PostToAddedWindows(wParam, lParam);
}

bool Win32Window::OnSetCursor(intptr_t lParam) const {
    return platform::LowWord(static_cast<uintptr_t>(lParam)) == platform::hitClient && s_cursor.Apply();
}

// The largest size only counts if there is also a smallest size.
void Win32Window::OnGetSizeLimits(platform::SizeLimits &limits) const {
    if (minWidth_ > 0) {
        limits.minWidth = minWidth_;
        if (maxWidth_ > 0) limits.maxWidth = maxWidth_;
    }
    if (minHeight_ > 0) {
        limits.minHeight = minHeight_;
        if (maxHeight_ > 0) limits.maxHeight = maxHeight_;
    }
}

// --- keys

bool Win32Window::SteerAccelerometer(int pressed, bool down) {
    if (!simulateAccelerometer_) return false;
    switch (pressed) {
    case key::Left:
        arrowX_ = down ? -1 : 0;
        return true;
    case key::Right:
        arrowX_ = down ? 1 : 0;
        return true;
    case key::Up:
        arrowY_ = down ? 1 : 0;
        return true;
    case key::Down:
        arrowY_ = down ? -1 : 0;
        return true;
    default:
        return false;
    }
}

void Win32Window::OnKeyDown(int pressed, bool repeat) {
    SteerAccelerometer(pressed, true);
    if (arrowX_ || arrowY_) return; // no key counts while the device is tilted
    PostKey(KeyEvent::Kind::Down, pressed, repeat);
}

void Win32Window::OnKeyUp(int released) {
    if (!SteerAccelerometer(released, false)) PostKey(KeyEvent::Kind::Up, released, false);
}

void Win32Window::PostKey(KeyEvent::Kind kind, int virtualKey, bool repeat) {
    auto event = std::make_shared<KeyEvent>();
    event->kind = kind;
    event->key = virtualKey;
    event->modifiers = Win32Input::GetModifiers();
    event->repeat = repeat;
    PostInputEvent(event);
}

void Win32Window::PostCharacter(char16_t character, bool repeat) {
    auto event = std::make_shared<CharEvent>();
    event->character = character;
    event->repeat = repeat;
    PostInputEvent(event);
}

void Win32Window::DispatchQueuedEvents() {
    KivoWindow::DispatchQueuedEvents();
    acceleration_[0] = StepSimulatedAxis(acceleration_[0], arrowX_, sensitivity_);
    acceleration_[1] = StepSimulatedAxis(acceleration_[1], arrowY_, sensitivity_);
}

// --- mouse

void Win32Window::PostMouse(MouseEvent::Action action, int button, const Point &point, int clickCount, int wheelDelta) {
    auto event = std::make_shared<MouseEvent>();
    event->action = action;
    event->button = button;
    event->point = point;
    event->modifiers = Win32Input::GetModifiers();
    event->clickCount = clickCount;
    event->wheelDelta = wheelDelta;
    PostInputEvent(event);
}

void Win32Window::OnMouseMove(uintptr_t held, intptr_t lParam) {
    int button = held & platform::heldbits::Left     ? MouseButton::Left
                 : held & platform::heldbits::Right  ? MouseButton::Right
                 : held & platform::heldbits::Middle ? MouseButton::Middle
                                                     : MouseButton::None;
    auto action = button == MouseButton::None ? MouseEvent::Action::Move : MouseEvent::Action::Drag;
    PostMouse(action, button, PointOf(lParam));
    if (trackingMouse_) return;
    platform::TrackMouseLeave(nativeHandle_);
    NotifySystemMessage(WindowMessage::MouseEntered, held, lParam);
    trackingMouse_ = true;
}

void Win32Window::OnMouseDown(int button, const Point &point) {
    const bool isDouble = s_clicks.Press(button, point);
    PostMouse(MouseEvent::Action::Down, button, point);
    if (isDouble) PostMouse(MouseEvent::Action::Click, button, point, 2);
}

void Win32Window::OnMouseUp(int button, const Point &point) {
    PostMouse(MouseEvent::Action::Up, button, point);
    if (s_clicks.Release(button, point)) PostMouse(MouseEvent::Action::Click, button, point, 1);
}

void Win32Window::OnMouseWheel(uintptr_t wParam, intptr_t lParam) {
    Point screen = PointOf(lParam);
    platform::Point point = platform::ScreenToClient(nativeHandle_, {screen.x, screen.y});
    PostMouse(MouseEvent::Action::Wheel, MouseButton::Middle, {point.x, point.y}, 0, platform::SignedHighWord(wParam));
}

} // namespace kivo::toolkit
