#pragma once

namespace platform::sound {

// Results of functions in the sound layer. The numbers appear in the log.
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
    EventFailed = 83, // an earlier call has returned the reason
    NotFound = 89,
};

const char *ErrorText(Result result);

} // namespace platform::sound
