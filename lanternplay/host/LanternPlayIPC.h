#pragma once

#include "lanternplay/ipc/FrameMapping.h"

namespace kivo::lanternplay {

// A player process, as seen by the library. Its reader thread keeps this object alive until the process has ended.
class LanternPlayIPC : public std::enable_shared_from_this<LanternPlayIPC> {
public:
    // Called on the reader thread.
    class Listener {
    public:
        virtual void OnChildFrame(const LanternPlayIPC &child, const FrameReader::Frame &frame) = 0;
        virtual void OnChildEvent(const LanternPlayIPC &child, const std::string &json) = 0;
        virtual void OnChildError(const LanternPlayIPC &child, int32_t code) = 0;
        // Called last. The process has closed its pipes, or never opened them, or they are broken.
        virtual void OnChildGone(const LanternPlayIPC &child) = 0;

    protected:
        ~Listener() = default;
    };

    LanternPlayIPC(std::string name, std::weak_ptr<Listener> listener)
        : name_(std::move(name)), listener_(std::move(listener)), pipes_(name_, IPCService::Role::Server) {}

    void StartPlayer(const std::string &program, const std::string &videoInfo);
    // Thread-safe. Commands are queued until the process has connected.
    void SendCommand(std::string command, std::string data);

private:
    void ReaderMain(int process);
    void OnConnected();
    bool IsOutdatedFrame(const IPCMessage &message);
    void OnCommand(const IPCMessage &message);

    const std::string name_;
    const std::weak_ptr<Listener> listener_;
    IPCService pipes_;
    FrameReader frames_;
    uint64_t readOfLastFrame_ = 0; // value of GetReadCount() for the last frame; 0 if the current block has had none

    std::mutex commandMutex_;
    bool isConnected_ = false;
    std::vector<std::pair<std::string, std::string>> queued_;
};

} // namespace kivo::lanternplay
