#include "platform/sound/Result.h"

namespace platform::sound {

const char *ErrorText(Result result) {
    switch (result) {
    case Result::Ok:
        return "All is well.";
    case Result::FileBad:
        return "The file cannot be read.";
    case Result::FileEof:
        return "The file ends too early.";
    case Result::FileNotFound:
        return "There is no such file.";
    case Result::Format:
        return "The content is broken, or of an unknown kind.";
    case Result::InvalidHandle:
        return "The channel plays no more.";
    case Result::InvalidParameter:
        return "A value is out of range.";
    case Result::Memory:
        return "It is too large.";
    case Result::Output:
        return "The sound device does not open.";
    case Result::Record:
        return "The microphone does not open.";
    case Result::EventFailed:
        return "The event cannot play.";
    case Result::NotFound:
        return "No loaded project has that name.";
    }
    return "Unknown error.";
}

} // namespace platform::sound
