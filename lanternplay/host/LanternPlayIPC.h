#pragma once

#include "lanternplay/ipc/FrameMapping.h"

namespace kivo::lanternplay {

// One started player program, as the library sees it. Its reader thread holds it until the program has ended.
class LanternPlayIPC : public std::enable_shared_from_this<LanternPlayIPC> {
public:
    // On the reader thread.
    class Listener {
    public:
        virtual void OnChildFrame(const LanternPlayIPC &child, const FrameReader::Frame &frame) = 0;
        virtual void OnChildEvent(const LanternPlayIPC &child, const std::string &json) = 0;
        virtual void OnChildError(const LanternPlayIPC &child, int32_t code) = 0;
        // The last. It has closed or broken its pipes, or has never come to open them.
        virtual void OnChildGone(const LanternPlayIPC &child) = 0;

    protected:
        ~Listener() = default;
    };

    LanternPlayIPC(std::string name, std::weak_ptr<Listener> listener)
        : name_(std::move(name)), listener_(std::move(listener)), pipes_(name_, IPCService::Role::Server) {}

    void StartPlayer(const std::string &program, const std::string &videoInfo);
    // Any thread. Until the program has connected they wait, in their order.
    void SendCommand(std::string command, std::string data);

private:
    void ReaderMain(int process);
    void OnConnected();
    bool IsOvertaken(const IPCMessage &message);
    void OnCommand(const IPCMessage &message);

    const std::string name_;
    const std::weak_ptr<Listener> listener_;
    IPCService pipes_;
    FrameReader frames_;
    uint64_t readOfLastFrame_ = 0; // by the pipes' count; 0 for a block that has given none

    std::mutex commandMutex_;
    bool isConnected_ = false;
    std::vector<std::pair<std::string, std::string>> queued_;
};

} // namespace kivo::lanternplay
