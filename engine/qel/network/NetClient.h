#pragma once

#include "engine/common/Rc4.h"
#include "engine/common/log/LoggedLines.h"
#include "engine/qel/network/AsyncSocket.h"
#include "engine/qel/network/KeyScramble.h"
#include "engine/qel/network/MessageParser.h"

#include <deque>

namespace kivo::qel::network {

// Whether the lines marked [NET_DEBUG] are written.
inline bool g_netDebug = false;

// Scripts use these values, and may also pass others.
enum class DisconnectReason { Error = -1, ServerClose = 0, Logout = 1, Heartbeat = 2, ProtoBufferFull = 3 };
// These values appear in the log.
enum class NetMode { Stopped, Paused, Starting, Running };

// A named connection to a game server. It adds packets to the socket, and a session that can continue on a new
// connection. In a session both sides number their packets, and the client keeps its own packets until the server has
// confirmed them. This class calls scripts, which may call any of its functions.
class NetClient {
public:
    // For `connectTimeout` see AsyncSocket.
    NetClient(std::string name, int connectTimeout, size_t maxPacketSize);

    // Connect starts a new session. Reconnect continues the old session on a new connection. Both fail unless the
    // client is stopped.
    bool Connect(const char *host, const char *port);
    bool Reconnect(const char *host, const char *port);
    void Disconnect(DisconnectReason reason);
    bool IsConnected() const { return socket_.IsConnected(); }
    bool CanReconnect() const { return canReconnect_; }
    // While the client is paused, received packets wait.
    void Pause(bool paused) { SetNetMode(paused ? NetMode::Paused : NetMode::Running); }
    bool IsPaused() const { return mode_ == NetMode::Paused; }

    // Only affects the log: nothing is ever compressed.
    void EnableCompress(bool on) { Switch("EnableCompress", "enable_compress", isCompressed_, on); }
    // Nothing is sent while this is off. The end of a connection turns it off.
    void EnableCrypto(bool on) { Switch("EnableCrypto", "enable_crypto", isEncrypted_, on); }
    bool IsCrypto() const { return isEncrypted_; }
    void EnableSaveProtocol(bool on) { Switch("EnableSaveProtocol", "enable_save_proto", keepsPackets_, on); }
    void EnableSendProtocol(bool on) { Switch("EnableSendProtocol", "enable_send_proto", sendsPackets_, on); }
    // Each frame delivers `count` packets, and then more until `milliseconds` have passed.
    void SetBatchSize(int count, int milliseconds) { batch_ = {count, milliseconds}; }
    void SetDisconnectFunc(python::Ref function) { disconnectFunc_ = std::move(function); }
    // Uses the ids that the parser has for the two confirmation messages at this time.
    void SetProtocolParser(MessageParser &parser);
    // Starts the ciphers of both directions again.
    void SetRc4Key(std::span<const uint8_t> key);

    // True if the message has been queued or kept. Script errors are logged.
    bool SendProtocol(uint16_t id, PyObject *arguments);
    void SendAllSaveProtocols();

    // Call once per frame, in this order. Call FlushSend also at the end of the frame.
    void StartReceive() { socket_.StartReceive(); }
    void ProcessPackets();
    void FlushSend();

private:
    struct SendMode {
        bool sends;
        bool keeps;
    };
    // The state of the kept packets on the current connection.
    struct Resending {
        int32_t lastSentId = 0;    // all up to this one have been sent
        bool awaitsScript = false; // only the script knows when the server has logged a reconnected client in
        int32_t owedId = 0;        // all up to this one were too many to expect a confirmation immediately
    };
    struct KeptPacket {
        int32_t serializeId;
        std::string payload; // not encrypted
    };
    struct Session {
        std::deque<KeptPacket> kept; // the oldest first
        int32_t nextSerializeId = 1;
        int32_t lastServerConfirmId = 0;   // highest id of ours that the server has received
        int32_t lastServerSerializeId = 0; // highest id of the server that we have received
        int32_t lastSyncedSerializeId = 0; // highest id of the server that we have confirmed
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
    bool isLossReported_ = false; // for the current or last connection
    common::LoggedLines logged_;  // errors of this connection that could otherwise be logged for every message
    Session session_;
    Resending resending_;
    common::Rc4 sendCipher_;
    common::Rc4 receiveCipher_;
    WriteBuffer scratch_;
};

} // namespace kivo::qel::network
