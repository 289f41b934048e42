#pragma once

#include "lanternplay/app/CallbackTable.h"
#include "lanternplay/app/IPlayerHost.h"
#include "lanternplay/ipc/FrameMapping.h"
#include "lanternplay/util/PlayerText.h"

#include <optional>

namespace kivo::lanternplay {

// "/name value" or "-name value", of the arguments behind the program's path. A name has two letters or more.
NamedValues ParseSwitches(std::span<const std::string> arguments);

// A player program: its command line, its log, its way to the library that has started it, and its main thread's loop.
// A derived class says what it plays; `main` makes one and runs it. It is an owner in its own table.
class PlayerApp : public CallbackTable, public IPlayerHost {
public:
    PlayerApp() { RegisterOwner(this); }
    virtual ~PlayerApp() = default;

    // Returns, with 0, only when there is no library to play for. Else the process ends in it: after OnExit, or at once
    // and without it when the library has gone.
    int Run(int argc, char *const *argv);
    // Ends the loop, once all that has been posted has run. Any thread.
    void Quit();

    std::string GetArg(const std::string &name, const std::string &otherwise = {}) const;
    // The switch "videoinfo", decoded: JSON.
    std::string GetVideoInfo() const { return Base64Decode(GetArg("videoinfo")); }

    // From OnStart and the first command on.
    void SendFrame(int32_t width, int32_t height, const void *pixels) final;
    void SendEvent(const std::string &json) final;
    void SendError() final;

protected:
    // Before and after the loop.
    virtual void OnStart() = 0;
    virtual void OnExit() = 0;
    // On the pipe's thread, also before and during OnStart. It must not wait: Post hands work to the main thread. After
    // "Stop" the program has two seconds to end.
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
