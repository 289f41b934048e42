#pragma once

#include "platform/Message.h"

#include <string>

namespace platform {

enum class MessageBoxButtons { Ok = 0, OkCancel, AbortRetryIgnore, YesNoCancel, YesNo, RetryCancel };
enum class MessageBoxAnswer { Ok, Cancel, Abort, Retry, Ignore, Yes, No };

// Shows an error and waits for the answer. Strings are UTF-8. With an owner, call it on the main thread only. Without
// an owner (0), as in a crash, any thread may call it, and there is only an OK button. While a box with an owner is
// open, input to the program's windows is dropped. Without a display, or if the process has been told to end, it prints
// the text and immediately returns the answer that cancels: Cancel, No, Abort or Ok.
MessageBoxAnswer ShowMessageBox(WindowHandle owner, const std::string &text, const std::string &caption,
                                MessageBoxButtons buttons = MessageBoxButtons::Ok);

} // namespace platform
