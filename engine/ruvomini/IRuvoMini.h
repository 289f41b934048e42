#pragma once

#include <string>

namespace kivo::ruvomini {

// The streaming platform's mini voice client, a separate program in the folder `ruvomini` next to the client. No call
// waits for it. Immediate failures are logged, and everything else arrives as messages. Main thread only.
class IRuvoMini {
public:
    static constexpr char kName[] = "IRUVOMINI0_1";

    virtual ~IRuvoMini() = default;
    virtual void Start() = 0;
    virtual void Close() = 0;
    virtual std::string Control(const char *json, int context) = 0; // always empty
    virtual std::string GetMessage() = 0;                           // the oldest waiting message, or empty
    // These do nothing on this platform.
    virtual void SetSpeaker() = 0;
    virtual void SetAudience() = 0;
};

} // namespace kivo::ruvomini
