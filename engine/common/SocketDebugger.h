#pragma once

#include "engine/common/ToolLink.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace kivo::common {

// Lets one remote tool at a time (a script debugger, a performance viewer) connect to the running client. What the tool
// sends and what waits for it lie in two queues; users frame them as they like, or as messages: a 16-bit length and so
// many bytes. Main thread only. Nothing here waits for the network but Start and WaitMessage.
class SocketDebugger : private ToolLink {
public:
    enum class State { Stopped, Listening, Connected };

    virtual ~SocketDebugger() = default;

    // Listens, and gives a tool two seconds to connect at once.
    // 0, also when the link has been started before, or a negative number for the step that failed.
    virtual int Start(uint16_t port);
    // True when a tool was waiting.
    virtual bool Accept();
    // The tool is gone: listens for the next one.
    virtual void OnDisconnect();
    // Once a frame: takes a tool, or what it sends, and sends what is queued for it. 1 with a tool, 0 without, -1 when
    // stopped.
    virtual int Poll();
    // False when it was not started.
    bool Stop();

    void Receive();
    void SendAll();

    // Queues at most 65535 bytes. Without a tool they are lost.
    void WriteMessage(std::string_view message);
    enum class Reply { NotConnected, None, Message };
    Reply ReadMessage(std::string &out);
    // Waits until a message is whole; false when the tool goes instead, or the program is told to end.
    bool WaitMessage(std::string &out);

    State GetState() const { return HasTool() ? State::Connected : IsListening() ? State::Listening : State::Stopped; }

    using ToolLink::incoming;
    using ToolLink::outgoing;

protected:
    virtual void Rest(); // between two looks of WaitMessage
};

} // namespace kivo::common
