#pragma once

#include "platform/Window.h"

#include <atomic>
#include <memory>
#include <optional>
#include <string>

struct _XDisplay;
struct SDL_Surface;
struct SDL_TextEditingEvent;
struct SDL_Window;
union SDL_Event;

// What this folder's own files know of a window. Main thread only.

namespace platform::detail {

struct WindowRecord {
    WindowHandle handle = 0;
    SDL_Window *sdl = nullptr;
    std::string className;
    WindowProc procedure = nullptr;
    CursorPtr classCursor;
    uint32_t style = 0;
    bool shown = false;
    bool framed = false; // SDL has heard of its frame
    bool placed = false; // the window manager has said where it put the window
    bool trackLeave = false;
    // What the last Move and Size told: a desktop that repeats itself is heard once.
    Point toldPosition;
    Size toldSize;
    SizeKind toldKind = SizeKind::Minimized;
    // Of the client area, 0 x 0 while minimised: for threads that draw.
    std::shared_ptr<std::atomic<Size>> drawable = std::make_shared<std::atomic<Size>>();
};

// For windows of every kind. Any thread.
WindowHandle NewWindowHandle();

// Null when there is no such window.
WindowRecord *FindWindow(WindowHandle window);
WindowRecord *FindWindowById(uint32_t sdlId);
Point ReadPosition(const WindowRecord &record);

// A connection of its own to the X server; null when there is none. The library ends the program with any connection
// that breaks. This one then only fails.
_XDisplay *OpenConnection();
// Before SDL opens its own: until that is watched, the program just ends with it.
void StartWithDisplay();
// Any thread. A driver may wait for ever for an answer on one that is closed.
bool IsConnected(_XDisplay *display);
// Ends the program with this connection, which lasts as long as the program (see DisplayLoss.h).
void WatchConnection(_XDisplay *display);
// From then on SDL would wait for ever for what its windows do.
bool IsDisplayLost();

// Whether the program has heard that it shall end: its last window says so once more as it goes. Any thread.
bool HasHeardQuit();
// Whether it has come as far as to ask for messages. Any thread.
bool HasTakenMessages();

// As X11 knows the window. Zeros off the screen.
struct NativeWindow {
    _XDisplay *display = nullptr; // SDL's
    unsigned long window = 0;
    int visual = 0;
};
NativeWindow GetNativeWindow(const WindowRecord &record);

// Starts SDL's video: on the screen or, without a display, off it. False when neither works.
bool StartVideo();
// True when nobody can see a window or answer a question. Any thread.
bool IsHeadless();

// Post message::Move and message::Size when the window has changed since the last one.
void TellPosition(WindowRecord &record);
void TellSize(WindowRecord &record);

// UTF-8, shown under any locale.
void SetTitle(SDL_Window *window, const std::string &title);
// Before it is shown: taskbars put the windows of one program together.
void SetProgram(SDL_Window *window);
void SetBlackBackground(SDL_Window *window);
// How much larger the desktop shows its texts than on a screen of 96 dots an inch, in whole steps.
int ReadDesktopScale(SDL_Window *window);
// For the first time, and with its client area where SDL has it: window managers would put the frame's corner there.
void ShowInPlace(SDL_Window *window);
// Once after that, when SDL has heard of the frame: else the window jumps as soon as it is moved or sized.
void KeepPlace(const WindowRecord &record);
// By the names that window managers have for them. The window may be minimised, and remains so.
void LeaveStates(SDL_Window *window, const char *first, const char *second = nullptr);

// Posts message::FrameChanged where it is due.
void NoteFrameChanges();
// For a window that has been asked for another size: SDL takes that for granted, but the window manager may refuse it.
void WatchSize(const WindowRecord &record);
void NoteRefusedSizes();

// The input method is one for the whole process. While a dialog's field has a caret, it is on and stands there;
// afterwards it is as the program has last asked.
void SetDialogsCaret(const std::optional<Rect> &caret);
// All that is being composed, as of this event.
const std::string &FollowComposition(const SDL_TextEditingEvent &event);
// What a key types while the input method is off; else SDL_TEXTINPUT. Both carry the same.
inline constexpr uint32_t kPlainText = 0x8001; // one of SDL's user events
// Sees each of SDL's events before it is queued.
void KeepKeysFromInputMethod(SDL_Event &event);
// Queues the text of the key that SDL has told of last.
void TellPlainText();

// Sees SDL's events, and X's own before them, and mends what SDL does not know.
int FilterEvent(void *, SDL_Event *event);
// The input method may keep to itself that a key is let go which the program has heard go down, and SDL would take it
// for held. This has SDL look at the keyboard next. For when it is through with the event that X has told last.
void NoteKeptRelease();
// Where the mouse is now, in the client area.
Point ReadMouse(const WindowRecord &record);
// Whether a window has moved since the last call.
bool TakeWindowMove();
// SDL lets go all keys when the keyboard goes elsewhere. Those that are held still when it is back are told anew.
void GiveBackKeys();

// Turns what SDL has gathered into messages. Does nothing before the video is started. What was pressed behind a
// message box, while the program could not answer, is nobody's.
void PumpEvents(bool isBehindBox = false);

// The picture as SDL takes it, without a copy of the pixels. Null for an empty one.
std::unique_ptr<SDL_Surface, void (*)(SDL_Surface *)> SurfaceOf(const CursorFrame &frame);

// Shows the picture that the cursor's animation has reached.
void AnimateCursor();
// The cursor, too, is one for the whole process. While a dialog borrows it, it is the arrow; afterwards it is as the
// program has last asked.
void BorrowCursor(bool borrow);

// From the start of SDL on, whose handler the signals still reach.
void HearWhenToldToEnd();
// In the signals' handler. One that is open closes unanswered, and none opens after that.
void CloseMessageBoxes();
// The program takes the end of its messages. What has held it up has returned; what follows may do so, too.
void TakeEnd();

} // namespace platform::detail
