/*
 * Shares one relay layer among several anchors and routes its C callbacks to them. The layer
 * exists from the first AddAnchor until the last anchor is removed. Each callback gets the manager
 * back from `user`, joins the two id words, and finds the anchor through streams_ (stream to
 * anchor id) and anchors_ (id to anchor). The mutex guards both maps and layer_, and is released
 * before calls go out.
 */
#include "lanternplay/live/session/UdpManager.h"

#include "lanternplay/util/TraceLog.h"

#include <utility>

namespace kivo::lanternplay {

using TraceLog::kInfo;

namespace {

// The cast must come before the shift, because shifting a 32-bit value by 32 is undefined. Low 5
// and high 1 give 0x100000005.
P2PStreamId Join(uint32_t low, uint32_t high) { return P2PStreamId(high) << 32 | low; }
UdpManager &Self(void *user) { return *static_cast<UdpManager *>(user); }

} // namespace

UdpManager &UdpManager::Get(uint64_t key, const RelayLibrary &library) {
    // Never deleted, so managers outlive static destructors. Map nodes do not move, so returned
    // references stay valid when other keys are added. `library` only counts on the first call for
    // a key.
    static auto &managers = *new std::map<uint64_t, UdpManager>;
    return managers.try_emplace(key, library).first->second;
}

void UdpManager::AddAnchor(int32_t id, IAnchor *anchor, const char *relayAddress, int32_t userId) {
    MeshRelay *layer = GetLayer();
    if (!layer)
        layer = library_.MeshRelayCreate({this, 0, OnCreateStream, OnStreamData, OnCloseStream, OnGetBufLen, OnNotify});
    {
        std::lock_guard lock(mutex_);
        layer_ = layer;
        if (!anchors_.try_emplace(id, anchor).second) return;
    }
    TraceLog::Write(kInfo, "UdpManager:: insert anchor-%d", id);
    // The anchor is already in the map here, so a stream that the layer creates for this address
    // can find it.
    if (layer && relayAddress) library_.P2PPushNewVpAddress(layer, relayAddress, userId);
}

void UdpManager::RemoveAnchor(int32_t id) {
    TraceLog::Write(kInfo, "UdpManager::RemoveAnchor-%d", id);
    std::unique_lock lock(mutex_);
    anchors_.erase(id);
    // Clearing layer_ under the lock means that GetLayer returns null before the layer is
    // destroyed. Destruction waits until after the unlock, since callbacks still running may need
    // the mutex.
    MeshRelay *unused = anchors_.empty() ? std::exchange(layer_, nullptr) : nullptr;
    lock.unlock();
    if (!unused) return;
    TraceLog::Write(kInfo, "MeshRelayDestroy");
    library_.MeshRelayDestroy(unused);
}

bool UdpManager::CanJoin(int32_t id) const {
    std::lock_guard lock(mutex_);
    return !anchors_.empty() && !anchors_.contains(id);
}

void UdpManager::SetDelayMode(int mode) {
    if (MeshRelay *layer = GetLayer()) library_.P2PSetDelayMode(layer, mode);
}

MeshRelay *UdpManager::GetLayer() const {
    std::lock_guard lock(mutex_);
    return layer_;
}

IAnchor *UdpManager::FindAnchor(P2PStreamId stream) const {
    std::lock_guard lock(mutex_);
    const auto id = streams_.find(stream);
    const auto anchor = id == streams_.end() ? anchors_.end() : anchors_.find(id->second);
    return anchor == anchors_.end() ? nullptr : anchor->second;
}

void UdpManager::OnCreateStream(void *user, uint32_t low, uint32_t high, int32_t anchorId) {
    UdpManager &self = Self(user);
    const P2PStreamId stream = Join(low, high);
    std::unique_lock lock(self.mutex_);
    const bool isNew = self.streams_.try_emplace(stream, anchorId).second;
    // FindAnchor locks the same mutex, which is not recursive, so it must be free by then.
    lock.unlock();
    if (!isNew) return TraceLog::Write(kInfo, "duplicated P2PCreateStream() with id = %lld", (long long)stream);
    TraceLog::Write(kInfo, "UdpManager:: create stream-%llx for anchor-%d", (unsigned long long)stream, anchorId);
    if (IAnchor *anchor = self.FindAnchor(stream)) anchor->OnP2PStream(stream);
}

void UdpManager::OnStreamData(void *user, uint32_t low, uint32_t high, intptr_t a, intptr_t b, intptr_t c) {
    if (IAnchor *anchor = Self(user).FindAnchor(Join(low, high))) anchor->OnP2PFrame(Join(low, high), {a, b, c});
}

void UdpManager::OnCloseStream(void *user, uint32_t low, uint32_t high) {
    UdpManager &self = Self(user);
    // Must come before the erase, which removes the link from the stream to its anchor.
    IAnchor *anchor = self.FindAnchor(Join(low, high));
    std::unique_lock lock(self.mutex_);
    self.streams_.erase(Join(low, high));
    lock.unlock();
    if (anchor) anchor->OnP2PStreamClosed(Join(low, high));
}

int UdpManager::OnGetBufLen(void *user, uint32_t low, uint32_t high) {
    IAnchor *anchor = user ? Self(user).FindAnchor(Join(low, high)) : nullptr;
    return anchor ? anchor->GetP2PBufLen(Join(low, high)) : 0;
}

void UdpManager::OnNotify(void *user, int code, const char *text) {
    std::unique_lock lock(Self(user).mutex_);
    // Iterating over a copy lets the anchors be called without the lock.
    const auto anchors = Self(user).anchors_;
    lock.unlock();
    for (const auto &[id, anchor] : anchors)
        if (anchor) anchor->PostP2PNotify(code, text ? text : "");
}

} // namespace kivo::lanternplay
