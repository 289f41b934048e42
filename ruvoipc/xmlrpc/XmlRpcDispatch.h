#pragma once

#include "ruvoipc/xmlrpc/XmlRpcSocket.h"

#include <atomic>
#include <list>

namespace XmlRpc {

// Something with a socket, and with work to do when that is ready.
class XmlRpcSource {
public:
    virtual ~XmlRpcSource() = default;
    // Is told one platform::SocketEvent, and answers those that it waits for next; 0 for no more.
    virtual int handleEvent(int event) = 0;
    virtual void close();

    int handle() const { return socket_ ? socket_->handle() : platform::kNoSocket; }

protected:
    std::unique_ptr<XmlRpcSocket> socket_;
};

// Waits for its sources and calls them, on the thread that calls `work`. Only `exit` is for other threads.
class XmlRpcDispatch {
public:
    // No wait in the system is longer than a pass.
    explicit XmlRpcDispatch(int passMs) : passMs_(passMs) {}

    // A source that waits for nothing more is forgotten. One that was handed over is also closed and deleted then.
    void addSource(XmlRpcSource &source, int events) { sources_.push_back({&source, nullptr, events}); }
    void addSource(std::unique_ptr<XmlRpcSource> source, int events) {
        sources_.push_back({source.get(), std::move(source), events});
    }
    void clear() { sources_.clear(); } // not during `work`

    // Until no source is left or the time is up; a negative one is no limit.
    void work(double seconds);
    // Ends the work at its next pass, and all later work before it begins.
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
