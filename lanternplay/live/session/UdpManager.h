#pragma once

#include "lanternplay/live/session/StreamLibraries.h"

#include <map>
#include <mutex>
#include <string>

namespace kivo::lanternplay {

using P2PStreamId = uint64_t;
struct P2PFrame {
    intptr_t a, b, c; // passed from the relay layer to the stream library without change
};

// Plays the stream of an anchor. All functions are called on threads of the relay layer.
class IAnchor {
public:
    virtual void OnP2PStream(P2PStreamId stream) = 0;
    virtual void OnP2PFrame(P2PStreamId stream, const P2PFrame &frame) = 0;
    virtual void OnP2PStreamClosed(P2PStreamId stream) = 0;
    virtual int GetP2PBufLen(P2PStreamId stream) = 0;
    virtual void PostP2PNotify(int code, const std::string &text) = 0;

protected:
    ~IAnchor() = default;
};

// Keeps a peer-to-peer layer as long as there are anchors, and passes its callbacks to them. Anchors are added and
// removed on the main thread. The lock is not held while the layer or an anchor is called.
class UdpManager {
public:
    // Creates the manager on first use. It exists until the process ends.
    static UdpManager &Get(uint64_t key, const RelayLibrary &library);
    explicit UdpManager(const RelayLibrary &library) : library_(library) {}

    // If `relayAddress` is not null, subscribes to the stream at this address. If the id is already in use, keeps the
    // old anchor.
    void AddAnchor(int32_t id, IAnchor *anchor, const char *relayAddress, int32_t userId);
    void RemoveAnchor(int32_t id);
    // Returns true if there are other anchors, but none with this id.
    bool CanJoin(int32_t id) const;
    // Can also be called in callbacks.
    void SetDelayMode(int mode);

    void SetUid(std::string uid) { uid_ = std::move(uid); }
    const std::string &GetUid() const { return uid_; }

private:
    static void OnCreateStream(void *user, uint32_t low, uint32_t high, int32_t anchorId);
    static void OnStreamData(void *user, uint32_t low, uint32_t high, intptr_t a, intptr_t b, intptr_t c);
    static void OnCloseStream(void *user, uint32_t low, uint32_t high);
    static int OnGetBufLen(void *user, uint32_t low, uint32_t high);
    static void OnNotify(void *user, int code, const char *text);
    MeshRelay *GetLayer() const;
    IAnchor *FindAnchor(P2PStreamId stream) const;

    const RelayLibrary library_;
    std::string uid_; // main thread only

    mutable std::mutex mutex_;
    MeshRelay *layer_ = nullptr;
    std::map<int32_t, IAnchor *> anchors_;
    std::map<P2PStreamId, int32_t> streams_; // anchor id of each stream
};

} // namespace kivo::lanternplay
