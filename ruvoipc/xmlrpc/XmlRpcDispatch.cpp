#include "ruvoipc/xmlrpc/XmlRpcDispatch.h"

#include "engine/framework/Clock.h"
#include "ruvoipc/xmlrpc/Log.h"

#include <algorithm>
#include <cerrno>

namespace XmlRpc {

void XmlRpcSource::close() {
    if (socket_) Log(2, "XmlRpcSource::close: delete _pXmlRpcSocket");
    socket_.reset();
}

void XmlRpcDispatch::work(double seconds) {
    const double end = kivo::sys::GetTimeMs() + seconds * 1000;
    const auto left = [&] { return seconds < 0 ? passMs_ : std::min<double>(end - kivo::sys::GetTimeMs(), passMs_); };
    while (!isExiting_ && !sources_.empty() && pass(int(std::max(left(), 0.0))) && left() > 0) {
    }
}

bool XmlRpcDispatch::pass(int milliseconds) {
    std::vector<platform::WatchedSocket> watched;
    for (const Entry &entry : sources_) watched.push_back({entry.source->handle(), entry.events});
    if (platform::Poll(watched, milliseconds) < 0) {
        Error("Error in XmlRpcDispatch::work: error in select (%d).", errno);
        return false;
    }
    auto entry = sources_.begin(); // new sources are added behind the watched ones
    for (const platform::WatchedSocket &socket : watched) {
        if (socket.found) entry->events = ~0;
        for (int event : {platform::kReadable, platform::kWritable, platform::kFailed})
            if (socket.found & event && !isExiting_) entry->events &= entry->source->handleEvent(event);
        if (entry->events == 0 && entry->owned) {
            entry->owned->close();
            Log(2, "XmlRpcSource::close: deleting this");
        }
        entry = entry->events ? std::next(entry) : sources_.erase(entry);
    }
    return true;
}

} // namespace XmlRpc
