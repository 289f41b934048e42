/*
 * Starts one player process and reads its messages on a detached thread until the pipes end. Each
 * message first passes the frame reader, then frames, events and errors go to the listener, if it
 * still exists. Commands may come from other threads and wait in a queue until the process has
 * connected. OnChildGone is the last step, even if there never was a connection.
 */
#include "lanternplay/host/LanternPlayIPC.h"

#include "engine/common/ByteText.h"
#include "platform/Process.h"
#include "platform/Worker.h"

#include <utility>

namespace kivo::lanternplay {

void LanternPlayIPC::StartPlayer(const std::string &program, const std::string &videoInfo) {
    platform::Child child;
    if (pipes_.HasPipes())
        child = platform::StartChild({program, "/ipc", name_, "/pid", std::to_string(platform::CurrentProcessId()),
                                      "/videoinfo", common::EncodeBase64(videoInfo)});
    // Runs even if no process was started, because this thread is what reports OnChildGone.
    platform::StartDetached([self = shared_from_this(), child] { self->ReaderMain(child.id); });
}

void LanternPlayIPC::ReaderMain(int process) {
    if (process && pipes_.WaitForClient([process] { return platform::IsProcessAlive(process); })) {
        OnConnected();
        for (IPCMessage message; pipes_.Receive(message);)
            if (!IsOutdatedFrame(message)) OnCommand(message);
        RemoveFrameNames(process);
    }
    if (const auto listener = listener_.lock()) listener->OnChildGone(*this);
}

void LanternPlayIPC::SendCommand(std::string command, std::string data) {
    std::lock_guard lock(commandMutex_);
    if (isConnected_)
        pipes_.Send({IPCCMD_INVOKE, std::move(command), std::move(data)});
    else
        queued_.emplace_back(std::move(command), std::move(data));
}

void LanternPlayIPC::OnConnected() {
    // The lock is held while the queue is sent, so a new command cannot overtake the older ones.
    std::lock_guard lock(commandMutex_);
    isConnected_ = true;
    for (const auto &[command, data] : std::exchange(queued_, {})) pipes_.Send({IPCCMD_INVOKE, command, data});
}

// The block only contains the newest frame. So one copy is enough for all frames that were announced before it. If a
// slow host got a call for each of them, it would fall further and further behind.
bool LanternPlayIPC::IsOutdatedFrame(const IPCMessage &message) {
    const int32_t command = message.Get<int32_t>(0);
    // A new block starts without a frame, so its first one must pass, even if it came with the
    // same read as the last frame of the old block.
    if (command == IPCCMD_FRAME_MAP) readOfLastFrame_ = 0;
    const uint64_t read = pipes_.GetReadCount();
    // If the last frame came with read 5 and three more come with read 7, the first is passed on
    // and stores 7, and the other two are skipped. Other messages leave the stored value alone.
    return command == IPCCMD_FRAME_READY && std::exchange(readOfLastFrame_, read) == read;
}

void LanternPlayIPC::OnCommand(const IPCMessage &message) {
    // Done before the listener is checked, so that locks and blocks are still opened and their
    // names removed when nobody listens.
    const FrameReader::Frame frame = frames_.OnCommand(message);
    const auto listener = listener_.lock();
    if (!listener) return;
    if (frame.pixels) listener->OnChildFrame(*this, frame);
    if (message.params.size() < 2) return;
    if (message.Get<int32_t>(0) == IPCCMD_ERROR) listener->OnChildError(*this, message.Get<int32_t>(1));
    if (message.Get<int32_t>(0) == IPCCMD_EVENT) listener->OnChildEvent(*this, message.Get<std::string>(1));
}

} // namespace kivo::lanternplay
