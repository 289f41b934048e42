#pragma once

namespace platform::sound {

// What the operations of the sound layer answer. The numbers stand in the log.
enum class Result : int {
    Ok = 0,
    FileBad = 19,
    FileEof = 22,
    FileNotFound = 23,
    Format = 25,
    InvalidHandle = 36, // a channel that has ended, or was taken for another sound
    InvalidParameter = 37,
    Memory = 43,
    Output = 59,
    Record = 71,
    EventFailed = 83, // for a reason that was told before
    NotFound = 89,
};

const char *ErrorText(Result result);

} // namespace platform::sound
