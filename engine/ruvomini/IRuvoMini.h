#pragma once

#include <string>

namespace kivo::ruvomini {

// The streaming platform's mini voice client, a program of its own in the folder `ruvomini` beside the client. No call
// waits for it; what fails at once is logged, and all else comes back as messages. Main thread.
class IRuvoMini {
public:
    static constexpr char kName[] = "IRUVOMINI0_1";

    virtual ~IRuvoMini() = default;
    virtual void Start() = 0;
    virtual void Close() = 0;
    virtual std::string Control(const char *json, int context) = 0; // always empty
    virtual std::string GetMessage() = 0;                           // the oldest; empty when none waits
    // Neither does anything on this platform.
    virtual void SetSpeaker() = 0;
    virtual void SetAudience() = 0;
};

} // namespace kivo::ruvomini
