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

// Internals of this folder. Main thread only, except where noted.

namespace platform::detail {

struct WindowRecord {
    WindowHandle handle = 0;
    SDL_Window *sdl = nullptr;
    std::string className;
    WindowProc procedure = nullptr;
    CursorPtr classCursor;
    uint32_t style = 0;
    bool shown = false;
    bool framed = false; // SDL knows the size of its frame
    bool placed = false; // the window manager has reported where the window is
    bool trackLeave = false;
    // From the last Move and Size messages. The desktop may report the same values again, but the messages do not.
    Point reportedPosition;
    Size reportedSize;
    SizeKind reportedKind = SizeKind::Minimized;
    // Size of the client area, 0 x 0 while minimized. For threads that draw.
    std::shared_ptr<std::atomic<Size>> drawable = std::make_shared<std::atomic<Size>>();
};

// Returns a new handle, for any kind of window. Any thread.
WindowHandle NewWindowHandle();

// Null when there is no such window.
WindowRecord *FindWindow(WindowHandle window);
WindowRecord *FindWindowById(uint32_t sdlId);
Point ReadPosition(const WindowRecord &record);
// Whether this is X11's handle of one of the windows.
bool IsNativeWindow(unsigned long window);

// Opens a separate connection to the X server. Null if there is none. By default, Xlib ends the program if any
// connection breaks. With this one, calls only fail.
_XDisplay *OpenConnection();
// Call before SDL opens its own connection. Until WatchConnection, the program simply ends if that breaks.
void PrepareDisplayConnection();
// Whether the connection is still open. If it is not, a driver may wait forever for a reply. Any thread.
bool IsConnected(_XDisplay *display);
// Makes the program end if this connection breaks (see DisplayLoss.h). The connection must last as long as the program.
void WatchConnection(_XDisplay *display);
// Whether the connection to the display is lost. Then do not use SDL's windows anymore, because SDL would wait forever.
bool IsDisplayLost();

// Whether the program has noticed that it has to end. Stays true, although its last window posts another Quit when it
// closes. Any thread.
bool HasReceivedQuit();
// Whether the program has started to take messages. Any thread.
bool HasStartedMessageLoop();

// X11's handles of a window. Zeros without a display.
struct NativeWindow {
    _XDisplay *display = nullptr; // SDL's
    unsigned long window = 0;
    int visual = 0;
};
NativeWindow GetNativeWindow(const WindowRecord &record);

// Starts SDL's video, on the screen or, without a display, off screen. False if neither works.
bool StartVideo();
// True if there is no display, so that nobody can see a window or answer a question. Any thread.
bool IsHeadless();

// Post message::Move and message::Size if the window has changed since the last one.
void PostPosition(WindowRecord &record);
void PostSize(WindowRecord &record);

// Sets a title in UTF-8, whatever the locale is.
void SetTitle(SDL_Window *window, const std::string &title);
// Sets the name by which taskbars group windows. Call before the window is shown.
void SetProgram(SDL_Window *window);
void SetBlackBackground(SDL_Window *window);
// How much larger the desktop shows its text than on a screen with 96 dots per inch, as a whole factor.
int ReadDesktopScale(SDL_Window *window);
// Shows the window for the first time, with its client area at the position that SDL has. By default, window managers
// would put the corner of the frame there.
void ShowInPlace(SDL_Window *window);
// Call after ShowInPlace whenever SDL may have learned the frame. Does nothing before that, and after the first time.
// Otherwise, the window would jump when it is moved or resized.
void KeepPosition(WindowRecord &record);
// Removes window states, which are given by the names that window managers use. If the window is minimized, it stays
// so.
void RemoveWindowStates(SDL_Window *window, const char *first, const char *second = nullptr);

// Posts message::FrameChanged to the windows whose frame has changed.
void PostFrameChanges();
// Call after requesting a new size. SDL assumes that the window gets it, but the window manager may refuse.
// CorrectRefusedSizes corrects that.
void WatchSize(const WindowRecord &record);
void CorrectRefusedSizes();

// Sets the caret of a dialog's text field, or nothing. The process has only one input method. While a dialog has a
// caret, the input method is on and works there. Afterwards, it is as the program has last requested.
void SetDialogCaret(const std::optional<Rect> &caret);
// Updates the composition from the event, and returns all of it.
const std::string &UpdateComposition(const SDL_TextEditingEvent &event);
// Type of the events for text that is typed while the input method is off. While it is on, they are SDL_TEXTINPUT. Both
// have the same content.
inline constexpr uint32_t kPlainText = 0x8001; // one of SDL's user events
// Call with each of SDL's events before it is queued.
void BypassInputMethod(SDL_Event &event);
// Queues the text of the key that SDL has reported last.
void PushPlainText();

// SDL's event filter. Gets SDL's events, and before them the X events that they are made from, and corrects what SDL
// does not know.
int FilterEvent(void *, SDL_Event *event);
// The input method may swallow the release of a key whose press the program has seen, so that SDL believes that the key
// is still held. In that case, this makes SDL read the state of the keyboard next. Call when SDL has finished with the
// last X event.
void RecoverMissedKeyRelease();
// Where the mouse is now, in the client area.
Point ReadMouse(const WindowRecord &record);
// Whether a window has moved since the last call.
bool TakeWindowMove();
// SDL reports all keys as released when the keyboard focus is lost. When it is back, this reports those that are still
// held as pressed again.
void RestoreHeldKeys();

// Converts SDL's waiting events into messages. Does nothing before the video is started. With `isBehindBox`, drops new
// input, which was made while a message box kept the program from reacting.
void PumpEvents(bool isBehindBox = false);

// Wraps a picture for SDL without copying the pixels. Null if it is empty.
std::unique_ptr<SDL_Surface, void (*)(SDL_Surface *)> SurfaceOf(const CursorFrame &frame);

// Shows the current frame of an animated cursor.
void AnimateCursor();
// Shows the arrow while the mouse is over a dialog, and afterwards the cursor that the program has last set.
void ShowDialogCursor(bool show);

// Handles the signals that tell the program to end, and passes them on to SDL's handlers. Call after starting SDL.
void InstallTerminationHandlers();
// Called in the signal handler. Closes an open message box without an answer, and prevents new ones.
void CloseMessageBoxes();
// Call when the program takes its Quit message, which shows that it does not hang anymore. If it hangs again later, the
// next signal interrupts it again, instead of ending it at once (see SetInterruptHandler).
void AcknowledgeTermination();

} // namespace platform::detail
