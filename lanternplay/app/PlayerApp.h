#pragma once

#include "lanternplay/app/CallbackTable.h"
#include "lanternplay/app/IPlayerHost.h"
#include "lanternplay/ipc/FrameMapping.h"
#include "lanternplay/util/PlayerText.h"

#include <optional>

namespace kivo::lanternplay {

// Parses arguments of the form "/name value" or "-name value". `arguments` does not include the program's path. Names
// must have at least two letters.
NamedValues ParseSwitches(std::span<const std::string> arguments);

// Base class of player programs. Provides the command line, the log, the connection to the library that has started the
// program, and the message loop of the main thread. Derived classes play something. `main` creates an instance and
// calls Run. The object is an owner in its own callback table.
class PlayerApp : public CallbackTable, public IPlayerHost {
public:
    PlayerApp() { RegisterOwner(this); }
    virtual ~PlayerApp() = default;

    // Returns 0 if there is no library to play for. Otherwise does not return, but ends the process: after OnExit, or
    // immediately if the library has exited.
    int Run(int argc, char *const *argv);
    // Ends the message loop after all posted messages were handled. Thread-safe.
    void Quit();

    std::string GetArg(const std::string &name, const std::string &otherwise = {}) const;
    // Returns the decoded JSON text of the switch "videoinfo".
    std::string GetVideoInfo() const { return Base64Decode(GetArg("videoinfo")); }

    // Only call these during or after OnStart, or after the first command.
    void SendFrame(int32_t width, int32_t height, const void *pixels) final;
    void SendEvent(const std::string &json) final;
    void SendError() final;

protected:
    // Called before and after the message loop.
    virtual void OnStart() = 0;
    virtual void OnExit() = 0;
    // Called on the pipe's thread, possibly before or during OnStart. Must not wait; use Post to run something on the
    // main thread. After the command "Stop", the process is ended after two seconds at the latest.
    virtual void OnCommand(const std::string & /*command*/, const std::string & /*data*/) {}

private:
    [[noreturn]] void ReaderMain();
    void RunLoop();
    [[noreturn]] void End();

    NamedValues switches_;
    std::optional<IPCService> pipes_;
    std::optional<FrameWriter> frames_;
};

} // namespace kivo::lanternplay
