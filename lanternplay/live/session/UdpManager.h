#pragma once

#include "lanternplay/live/session/StreamLibraries.h"

#include <map>
#include <mutex>
#include <string>

namespace kivo::lanternplay {

using P2PStreamId = uint64_t;
struct P2PFrame {
    intptr_t a, b, c; // a matter between the layer and the stream library
};

// Who plays an anchor's stream. All calls come on the layer's threads.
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

// Keeps a peer-to-peer layer while there are anchors, and routes its callbacks to them. The main thread adds and
// removes. The lock is held neither while the layer is called nor an anchor.
class UdpManager {
public:
    // Made at its first use, and kept until the process ends.
    static UdpManager &Get(uint64_t key, const RelayLibrary &library);
    explicit UdpManager(const RelayLibrary &library) : library_(library) {}

    // With an address the layer subscribes there. An id that is known keeps what it has.
    void AddAnchor(int32_t id, IAnchor *anchor, const char *relayAddress, int32_t userId);
    void RemoveAnchor(int32_t id);
    // Others play, and this one does not.
    bool CanJoin(int32_t id) const;
    // Also from a callback.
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
    std::string uid_; // the main thread's

    mutable std::mutex mutex_;
    MeshRelay *layer_ = nullptr;
    std::map<int32_t, IAnchor *> anchors_;
    std::map<P2PStreamId, int32_t> streams_; // to their anchors' ids
};

} // namespace kivo::lanternplay
