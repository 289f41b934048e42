#include "platform/sound/Result.h"

namespace platform::sound {

const char *ErrorText(Result result) {
    switch (result) {
    case Result::Ok:
        return "No error.";
    case Result::FileBad:
        return "The file cannot be read.";
    case Result::FileEof:
        return "The file ends too early.";
    case Result::FileNotFound:
        return "File not found.";
    case Result::Format:
        return "The file is damaged, or its format is not supported.";
    case Result::InvalidHandle:
        return "The channel has stopped.";
    case Result::InvalidParameter:
        return "A value is out of range.";
    case Result::Memory:
        return "It is too large.";
    case Result::Output:
        return "Cannot open the sound device.";
    case Result::Record:
        return "Cannot open the microphone.";
    case Result::EventFailed:
        return "Cannot play the event.";
    case Result::NotFound:
        return "No loaded project contains that name.";
    }
    return "Unknown error.";
}

} // namespace platform::sound
