#pragma once

#include "engine/common/ToolLink.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace kivo::common {

// Lets one remote tool at a time, such as a script debugger or a profiling viewer, connect to the running client. There
// is a queue of bytes for each direction. Users can choose their own format, or send messages: a 16-bit length,
// followed by the data. Main thread only. Only Start and WaitMessage wait for the network.
class SocketDebugger : private ToolLink {
public:
    enum class State { Stopped, Listening, Connected };

    virtual ~SocketDebugger() = default;

    // Opens the port, and waits up to two seconds for a tool. Returns 0 if that works or the port is already open.
    // Otherwise returns a negative number for the step that has failed.
    virtual int Start(uint16_t port);
    // Returns true if a tool was waiting.
    virtual bool Accept();
    // Called when the tool has disconnected. Waits for the next one.
    virtual void OnDisconnect();
    // Call once per frame. Accepts a tool, or exchanges data with it. Returns 1 with a tool, 0 without, and -1 if the
    // link is stopped.
    virtual int Poll();
    // Returns false if the link was not started.
    bool Stop();

    void Receive();
    void SendAll();

    // Sends at most 65535 bytes. They are lost if there is no tool.
    void WriteMessage(std::string_view message);
    enum class Reply { NotConnected, None, Message };
    Reply ReadMessage(std::string &out);
    // Waits for a complete message. Returns false if the tool disconnects, or if the process is asked to end.
    bool WaitMessage(std::string &out);

    State GetState() const { return HasTool() ? State::Connected : IsListening() ? State::Listening : State::Stopped; }

    using ToolLink::incoming;
    using ToolLink::outgoing;

protected:
    virtual void OnWaiting(); // called repeatedly while WaitMessage waits
};

} // namespace kivo::common
