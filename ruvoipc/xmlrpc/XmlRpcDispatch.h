#pragma once

#include "ruvoipc/xmlrpc/XmlRpcSocket.h"

#include <atomic>
#include <list>

namespace XmlRpc {

// An object with a socket, which handles the events of the socket.
class XmlRpcSource {
public:
    virtual ~XmlRpcSource() = default;
    // Handles one platform::SocketEvent. Returns the events to wait for next, or 0 to finish.
    virtual int handleEvent(int event) = 0;
    virtual void close();

    int handle() const { return socket_ ? socket_->handle() : platform::kNoSocket; }

protected:
    std::unique_ptr<XmlRpcSocket> socket_;
};

// Waits for events of its sources, and handles them on the thread that calls `work`. Not thread-safe, except for
// `exit`.
class XmlRpcDispatch {
public:
    // `passMs` is the maximum duration of a single wait.
    explicit XmlRpcDispatch(int passMs) : passMs_(passMs) {}

    // A source that does not wait for any more events is removed. If the dispatcher owns it, it is also closed and
    // deleted.
    void addSource(XmlRpcSource &source, int events) { sources_.push_back({&source, nullptr, events}); }
    void addSource(std::unique_ptr<XmlRpcSource> source, int events) {
        sources_.push_back({source.get(), std::move(source), events});
    }
    void clear() { sources_.clear(); } // do not call during `work`

    // Runs until there are no sources left, or until the time is up. A negative value means no time limit.
    void work(double seconds);
    // Ends `work` after the current wait, and makes all later calls return immediately.
    void exit() { isExiting_ = true; }

private:
    struct Entry {
        XmlRpcSource *source;
        std::unique_ptr<XmlRpcSource> owned;
        int events;
    };
    bool pass(int milliseconds);

    const int passMs_;
    std::list<Entry> sources_;
    std::atomic<bool> isExiting_ = false;
};

} // namespace XmlRpc
