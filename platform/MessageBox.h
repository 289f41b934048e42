#pragma once

#include "platform/Message.h"

#include <string>

namespace platform {

enum class MessageBoxButtons { Ok = 0, OkCancel, AbortRetryIgnore, YesNoCancel, YesNo, RetryCancel };
enum class MessageBoxAnswer { Ok, Cancel, Abort, Retry, Ignore, Yes, No };

// Shows an error and waits for the answer. Texts are UTF-8. Any thread, with an owner only the main one. Without an
// owner (0), as in a crash, there is just an OK. What is clicked and typed in the program's windows meanwhile is
// dropped. Without a display, or when the process has been told to end, it prints the text and answers at once, as
// somebody does who wants no more of it: Cancel, No, Abort or Ok.
MessageBoxAnswer ShowMessageBox(WindowHandle owner, const std::string &text, const std::string &caption,
                                MessageBoxButtons buttons = MessageBoxButtons::Ok);

} // namespace platform
