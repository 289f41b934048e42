#pragma once

#include "ruvoipc/CommandThread.h"
#include "ruvoipc/RpcLink.h"
#include "ruvoipc/RuvoEventQueue.h"

namespace kivo::ruvoipc {

// The bridge's side of the mini voice client, with a worker and a server of its own. What is public is for any thread.
class MiniClient {
public:
    enum Status { Stopped, Starting, Running };

    MiniClient();
    // Ends its threads. The mini client itself runs on.
    void End(Time deadline);

    // 0 when the work is queued. -2 for a start while it runs and is not about to be closed, and for a command unless
    // it runs.
    int Start(const char *program, const char *arguments);
    int Control(const char *json, int context);
    void Close(); // also drops the texts that wait
    Status GetStatus() const { return status_; }

    RuvoEventQueue events; // the mini client's texts, and the bridge's own about it

private:
    // The worker's.
    void Run(RuvoCommand &command);
    void RunLaunch(const std::string &program, const std::string &arguments);
    void RunClose(bool dropsTexts);

    // The server thread's.
    void OnGetJson(const std::string &text, int code);
    void GiveUp(const char *type, int result, const char *reason);

    void Tell(const std::string &type, int result, const char *reason);

    RpcLink link_;
    std::atomic<Status> status_ = Stopped;
    std::atomic<bool> isClosing_ = false;
    std::atomic<int> launches_ = 0;
    CommandThread worker_;
};

} // namespace kivo::ruvoipc
