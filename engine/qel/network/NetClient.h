#pragma once

#include "engine/common/Rc4.h"
#include "engine/common/log/ToldLines.h"
#include "engine/qel/network/AsyncSocket.h"
#include "engine/qel/network/KeyScramble.h"
#include "engine/qel/network/MessageParser.h"

#include <deque>

namespace kivo::qel::network {

// Whether the lines marked [NET_DEBUG] are written.
inline bool g_netDebug = false;

// Scripts know the numbers, and may give others.
enum class DisconnectReason { Error = -1, ServerClose = 0, Logout = 1, Heartbeat = 2, ProtoBufferFull = 3 };
// The log has the numbers.
enum class NetMode { Stopped, Paused, Starting, Running };

// One named connection to a game server: packets on top of the socket, and a session that outlasts it. In a session
// both sides number their packets, and the client keeps its own until the server has confirmed them. Scripts are called
// from here, and may call anything here in turn.
class NetClient {
public:
    // The time-out is the socket's.
    NetClient(std::string name, int connectTimeout, size_t maxPacketSize);

    // A new session, and the old one on a new connection. Both are refused unless it is stopped.
    bool Connect(const char *host, const char *port);
    bool Reconnect(const char *host, const char *port);
    void Disconnect(DisconnectReason reason);
    bool IsConnected() const { return socket_.IsConnected(); }
    bool CanReconnect() const { return canReconnect_; }
    // While it is paused, what arrives waits.
    void Pause(bool paused) { SetNetMode(paused ? NetMode::Paused : NetMode::Running); }
    bool IsPaused() const { return mode_ == NetMode::Paused; }

    // Only for the log: nothing is ever compressed.
    void EnableCompress(bool on) { Switch("EnableCompress", "enable_compress", isCompressed_, on); }
    // Nothing is sent without it. A connection's end switches it off.
    void EnableCrypto(bool on) { Switch("EnableCrypto", "enable_crypto", isEncrypted_, on); }
    bool IsCrypto() const { return isEncrypted_; }
    void EnableSaveProtocol(bool on) { Switch("EnableSaveProtocol", "enable_save_proto", keepsPackets_, on); }
    void EnableSendProtocol(bool on) { Switch("EnableSendProtocol", "enable_send_proto", sendsPackets_, on); }
    // A frame delivers so many packets, and more for so many milliseconds.
    void SetBatchSize(int count, int milliseconds) { batch_ = {count, milliseconds}; }
    void SetDisconnectFunc(python::Ref function) { disconnectFunc_ = std::move(function); }
    // With the ids that its two confirmations have now.
    void SetProtocolParser(MessageParser &parser);
    // Both streams begin anew.
    void SetRc4Key(std::span<const uint8_t> key);

    // True when it was queued or kept. A script's error is reported here.
    bool SendProtocol(uint16_t id, PyObject *arguments);
    void SendAllSaveProtocols();

    // Once a frame, in this order; the last one also at the frame's end.
    void StartReceive() { socket_.StartReceive(); }
    void ProcessPackets();
    void FlushSend();

private:
    struct SendMode {
        bool sends;
        bool keeps;
    };
    // How the kept packets have fared on the connection that it has.
    struct Resending {
        int32_t lastSentId = 0;    // all up to this one have gone out
        bool awaitsScript = false; // only the script knows when the server has logged a reconnected client in
        int32_t owedId = 0;        // all up to this one were too many to expect a confirmation at once
    };
    struct KeptPacket {
        int32_t serializeId;
        std::string payload; // in the clear
    };
    struct Session {
        std::deque<KeptPacket> kept; // the oldest first
        int32_t nextSerializeId = 1;
        int32_t lastServerConfirmId = 0;   // the highest of ours that the server has
        int32_t lastServerSerializeId = 0; // the highest of the server's that we have
        int32_t lastSyncedSerializeId = 0; // and have told it of
    };
    struct Batch {
        int count = 16;
        int milliseconds = 8;
    };

    void Switch(const char *operation, const char *name, bool &flag, bool on);
    void SetNetMode(NetMode mode);
    bool StartConnect(const char *host, const char *port);
    void ResetConnection();
    void DisconnectCallback(DisconnectReason reason);
    bool IsLost() const;
    void ReportLoss();

    bool CanSend() const { return socket_.IsConnected() && isEncrypted_; }
    bool HasWaiting() const;
    bool MayEndSession() const;
    SendMode GetSendMode(uint16_t id) const;
    bool SendPayload(SendMode mode, const std::string &payload);
    bool FitsHeader(int32_t serializeId, size_t size) const;
    bool SendPacket(int32_t serializeId, const std::string &payload);
    void SendKept(int32_t afterId);
    void SendWaiting();

    Packet TakePacket();
    void DeliverPackets();
    void Deliver(std::span<uint8_t> body);
    bool IsNew(int32_t serializeId);
    void HandleServerConfirm(PyObject *arguments);
    void SyncConfirmSerializeIdToServer();

    AsyncSocket socket_;
    const size_t maxPacketSize_;
    MessageParser *parser_ = nullptr;
    uint16_t serverConfirmId_ = 0;
    uint16_t clientConfirmId_ = 0;
    python::Ref disconnectFunc_;
    Batch batch_;

    NetMode mode_ = NetMode::Stopped;
    bool isCompressed_ = false;
    bool isEncrypted_ = false;
    bool keepsPackets_ = false;
    bool sendsPackets_ = false;
    bool canReconnect_ = false;
    bool isLossTold_ = false; // of the connection that it has, or had last
    common::ToldLines told_;  // the same; for what may come back with every message
    Session session_;
    Resending resending_;
    common::Rc4 sendCipher_;
    common::Rc4 receiveCipher_;
    WriteBuffer scratch_;
};

} // namespace kivo::qel::network
