/*
 * Exchanges framed messages over a pair of pipes, one for each direction. Receive gathers raw
 * bytes in received_ until IPCFrameExtract finds a complete message, and parses that; Send encodes
 * into the reused buffer frame_ under a mutex. An error on either path shuts down both pipes, so
 * the other direction ends too.
 */
#include "lanternplay/ipc/IPCService.h"

#include "lanternplay/util/PlayerText.h"
#include "platform/Debug.h"

namespace kivo::lanternplay {

// In milliseconds.
static constexpr int kMaxSendTime = 1000, kClientCheck = 50;

IPCService::IPCService(const std::string &name, Role role) {
    const std::string commands = "RUVO_IPC_PIPE_C_" + name, status = "RUVO_IPC_PIPE_S_" + name;
    if (role == Role::Server) {
        // The server writes to the pipe that the client reads, and the other way round. If the
        // first pipe cannot be created, the second one is not attempted.
        hasPipes_ = writing_.Create(commands) && reading_.Create(status);
    } else {
        hasPipes_ = writing_.Open(status);
        // Also open this pipe if the first one fails, because this removes its name.
        hasPipes_ &= reading_.Open(commands);
    }
}

bool IPCService::WaitForClient(const std::function<bool()> &isExpected) {
    for (bool mayCome = hasPipes_; mayCome;) {
        // Check this first, so that messages sent before the process has ended are still received.
        mayCome = isExpected();
        if (writing_.WaitForClient(kClientCheck) && reading_.WaitForClient(kClientCheck)) return true;
    }
    return false;
}

bool IPCService::Receive(IPCMessage &message) {
    size_t used;
    while (!(used = IPCFrameExtract(received_, body_))) {
        char block[16384];
        // Unfinished data limits the next read: with 1048000 bytes waiting, at most 576 more fit.
        // At the maximum size there is no room, which ends like a broken pipe.
        const size_t room = std::min(sizeof block, kMaxMessageSize - received_.size());
        const size_t count = room ? reading_.Read({block, room}) : 0;
        if (!count) {
            Close();
            return false;
        }
        received_.append(block, count);
        ++readCount_;
    }
    // Bytes after this message stay for the next call.
    received_.erase(0, used);
    IPCMessageParse(body_, message);
    return true;
}

int IPCService::Send(std::initializer_list<IPCParam> params) {
    std::lock_guard lock(sendMutex_);
    IPCFrameWrite(params, frame_);
    const int error = writing_.Write(frame_, kMaxSendTime);
    if (!error) return 0;
    platform::DebugOutput(Format("Send Error: ErrCode = %d\r\n", error).c_str());
    Close();
    return error;
}

void IPCService::Close() {
    reading_.Shutdown();
    writing_.Shutdown();
}

} // namespace kivo::lanternplay
