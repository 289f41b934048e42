#pragma once

#include "ruvoipc/CommandThread.h"
#include "ruvoipc/RpcLink.h"
#include "ruvoipc/RuvoEventQueue.h"

namespace kivo::ruvoipc {

// The bridge's connection to the mini voice client. Has its own worker and server thread. Public members are
// thread-safe.
class MiniClient {
public:
    enum Status { Stopped, Starting, Running };

    MiniClient();
    // Ends the threads. The mini client itself continues to run.
    void End(Time deadline);

    // Return 0 if the work was queued. Start returns -2 if the client is running and not about to be closed. Control
    // returns -2 unless it is running.
    int Start(const char *program, const char *arguments);
    int Control(const char *json, int context);
    void Close(); // also discards the waiting texts
    Status GetStatus() const { return status_; }

    RuvoEventQueue events; // texts from the mini client, and from the bridge about it

private:
    // Only called on the worker thread.
    void Run(RuvoCommand &command);
    void RunLaunch(const std::string &program, const std::string &arguments);
    void RunClose(bool dropsTexts);

    // Only called on the server thread.
    void OnGetJson(const std::string &text, int code);
    void Abort(const char *type, int result, const char *reason);

    void Report(const std::string &type, int result, const char *reason);

    RpcLink link_;
    std::atomic<Status> status_ = Stopped;
    std::atomic<bool> isClosing_ = false;
    std::atomic<int> launches_ = 0;
    CommandThread worker_;
};

} // namespace kivo::ruvoipc
