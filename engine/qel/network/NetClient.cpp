/*
 * Runs a numbered message session with a server that can outlast a single connection. SendProtocol
 * packs a message, and SendPayload then sends it, keeps it for a later connection, or both.
 * ProcessPackets takes packets from the socket, decrypts them, drops repeated numbers and calls
 * the script handlers. Confirmations in both directions tell each side what has arrived, and those
 * from the server remove kept packets. Connect begins a new session, while Reconnect continues the
 * old one and waits for SendAllSaveProtocols before kept packets go out. Handlers may disconnect
 * or change the mode, so the mode is tested again after them.
 */
#include "engine/qel/network/NetClient.h"

#include "engine/framework/EncodingConverter.h"
#include "engine/game/IGame.h"
#include "engine/script/Errors.h"
#include "engine/script/ScriptCall.h"

#include <utility>

namespace kivo::qel::network {

using python::CheckScriptError;
using python::Ref;

namespace {

constexpr size_t kMaxHeaderSize = 8;   // bytes before a packet's body
constexpr size_t kReceiveRoom = 65536; // minimum, in bytes, so that one system call gets all small packets of a frame
constexpr size_t kKeptLimit = 1000;
constexpr int32_t kConfirmInterval = 10; // of the server's packets

// The operators' tools search the log for these words in this encoding.
std::string Gbk(std::string_view text) {
    std::string converted;
    foundation::ConvertText(text, foundation::Encoding::Utf8, foundation::Encoding::Cp936, converted);
    return converted;
}

// Without a game the time stays 0, and DeliverPackets then has no time limit.
uint32_t Now() { return common::g_interfaces.game ? common::g_interfaces.game->GetTime() : 0; }

double SecondsSince(std::time_t moment) { return moment < 0 ? -1 : std::difftime(std::time(nullptr), moment); }

} // namespace

// The receive buffer never grows, so it must hold the largest packet with its header. A limit of
// 1000 bytes gives the minimum of 65536, and a limit of 100000 gives 100008.
NetClient::NetClient(std::string name, int connectTimeout, size_t maxPacketSize)
    : socket_(std::move(name), connectTimeout, std::max(maxPacketSize + kMaxHeaderSize, kReceiveRoom)),
      maxPacketSize_(maxPacketSize) {}

// --- switches

void NetClient::Switch(const char *operation, const char *name, bool &flag, bool on) {
    flag = on;
    socket_.NetLog("[NET_TRACE]:NC, %s, name=%s, %s=%d", operation, socket_.GetName(), name, on);
}

void NetClient::SetNetMode(NetMode mode) {
    socket_.NetLog("[NET_TRACE]:NC, SetNetMode, name=%s, old_mode=%d, new_mode=%d\n", socket_.GetName(), int(mode_),
                   int(mode));
    // Needs the old mode, so it comes before the assignment. A session that gets beyond Starting
    // can be resumed. One that is stopped while still starting keeps the flag it had.
    if (mode_ == NetMode::Starting && mode != NetMode::Stopped) canReconnect_ = true;
    mode_ = mode;
}

// The special ids are copied here, so they must be in the parser before this call. The parser is
// kept by pointer and must outlive its use here.
void NetClient::SetProtocolParser(MessageParser &parser) {
    parser_ = &parser;
    parser.network = this;
    serverConfirmId_ = parser.GetSpecialProtoId(SpecialProtocol::ServerConfirm);
    clientConfirmId_ = parser.GetSpecialProtoId(SpecialProtocol::ClientConfirm);
}

// Each direction has its own cipher, because RC4 advances with every byte and the two directions
// carry different amounts. Setting a key does not turn encryption on.
void NetClient::SetRc4Key(std::span<const uint8_t> key) {
    receiveCipher_.SetKey(key);
    sendCipher_.SetKey(key);
}

// --- beginning and end

bool NetClient::Connect(const char *host, const char *port) {
    socket_.NetLog("[NET_TRACE]:NC, Connect, name=%s", socket_.GetName());
    // While a connection is in use, Connect must not erase its session. StartConnect then refuses
    // the call.
    if (mode_ == NetMode::Stopped) ResetConnection();
    return StartConnect(host, port);
}

bool NetClient::Reconnect(const char *host, const char *port) {
    if (g_netDebug)
        socket_.NetLog("[NET_DEBUG]:NC, Reconnect, name=%s, _enable_reconnect=%d", socket_.GetName(), canReconnect_);
    if (!canReconnect_) socket_.NetLog("[NET_TRACE]:NC, Reconnect unable now, name=%s", socket_.GetName());
    return canReconnect_ && StartConnect(host, port);
}

bool NetClient::StartConnect(const char *host, const char *port) {
    if (mode_ != NetMode::Stopped) return false;
    SetNetMode(NetMode::Starting);
    isLossReported_ = false;
    logged_.Clear();
    // The other members return to their defaults, so the record of what was sent on the previous
    // connection is gone. When resuming, kept packets are held back until the script calls
    // SendAllSaveProtocols.
    resending_ = {.awaitsScript = canReconnect_}; // false for a new session
    socket_.Connect(host, port);
    return true;
}

void NetClient::ResetConnection() {
    socket_.NetLog("[NET_TRACE]:NC, ResetConnection, name=%s, save_proto_cnt=%d\n", socket_.GetName(),
                   int(session_.kept.size()));
    isCompressed_ = keepsPackets_ = sendsPackets_ = canReconnect_ = false;
    // Drops the kept packets and starts the numbering in both directions afresh.
    session_ = {};
}

void NetClient::Disconnect(DisconnectReason reason) {
    socket_.NetLog("[NET_TRACE]:NC, Disconnect, name=%s, reason=%d", socket_.GetName(), int(reason));
    // Must be determined before SetNetMode overwrites the mode. A connection that is still
    // starting, or whose loss the script already knows of, is not reported.
    const bool mustReport = (mode_ == NetMode::Running || mode_ == NetMode::Paused) && !isLossReported_;
    SetNetMode(NetMode::Stopped);
    // The socket still sends its queue after Disconnect, so this is the last chance for packets
    // that were held back.
    SendWaiting();
    socket_.Disconnect("Reason=" + std::to_string(int(reason)) + ", enable_reconnect=" + std::to_string(canReconnect_));
    // Comes last, because the script may connect again in the callback, and later steps would then
    // affect the new connection.
    if (mustReport) DisconnectCallback(reason);
}

void NetClient::DisconnectCallback(DisconnectReason reason) {
    isCompressed_ = isEncrypted_ = false;
    // Set before the script runs, so a Disconnect from inside the callback does not report the
    // same loss again.
    isLossReported_ = true;
    socket_.NetLog("[NET_TRACE]:NC, DisconnectCallback, name=%s, reason=%d", socket_.GetName(), int(reason));
    if (!disconnectFunc_) return;
    const ConnectionRecord &record = socket_.GetRecord();
    const Ref arguments =
        Ref::Take(Py_BuildValue("(iddss)", int(reason), SecondsSince(record.lastReceiveTime),
                                SecondsSince(record.lastSendTime), record.peerAddress.c_str(), record.reason.c_str()));
    if (!CallScript(disconnectFunc_, arguments.Get())) CheckScriptError();
}

bool NetClient::IsLost() const {
    return socket_.GetStatus() == SocketStatus::Failed || socket_.GetStatus() == SocketStatus::ClosedByServer;
}

void NetClient::ReportLoss() {
    socket_.DropUnread(); // only a part of a packet is left
    if (!isLossReported_)
        DisconnectCallback(socket_.GetStatus() == SocketStatus::Failed ? DisconnectReason::Error
                                                                       : DisconnectReason::ServerClose);
    if (IsLost()) SetNetMode(NetMode::Stopped); // otherwise the script has disconnected, and may have connected again
}

// --- sending

bool NetClient::HasWaiting() const {
    // The numbers ascend in the queue, so the last one is enough. With 5 to 8 kept and 6 sent
    // last, 7 and 8 are waiting.
    return !session_.kept.empty() && session_.kept.back().serializeId > resending_.lastSentId;
}

// Whether keeping too many packets ends the session. It does if the server is connected but confirms nothing. It does
// not if the server cannot have confirmed them yet: then no further packets are kept.
bool NetClient::MayEndSession() const {
    const bool owes = !session_.kept.empty() && session_.kept.front().serializeId <= resending_.owedId;
    return socket_.IsConnected() && !resending_.awaitsScript && !owes;
}

// Needs a parser. An id that it does not know is treated like an ordinary protocol here, and fails
// later in SendProtocol.
NetClient::SendMode NetClient::GetSendMode(uint16_t id) const {
    const Protocol *protocol = parser_->FindCall(id);
    const bool isAlwaysSent = protocol && protocol->isAlwaysSent;
    SendMode mode{CanSend() && (sendsPackets_ || isAlwaysSent), keepsPackets_ && !(protocol && protocol->isNeverKept)};
    // If kept packets are waiting, a packet with a higher number must not overtake them, or the server would drop them
    // as old. So this packet waits, too. A log-in cannot wait, and is sent without a number.
    if (mode.sends && mode.keeps && HasWaiting()) (isAlwaysSent ? mode.keeps : mode.sends) = false;
    return mode;
}

bool NetClient::SendProtocol(uint16_t id, PyObject *arguments) {
    if (!parser_) {
        socket_.NetLog("[NET_ERROR]:NC, SendProtocol without a parser, name=%s, proto_id=%d", socket_.GetName(), id);
        return false;
    }
    // Avoids packing a message that would be dropped anyway. The mode is determined again after
    // packing.
    if (const SendMode mode = GetSendMode(id); !mode.sends && !mode.keeps) {
        socket_.NetLog("[NET_TRACE]:NC, drop packet, name=%s, proto_id=%d", socket_.GetName(), id);
        return false;
    }
    // Packing may run script code, which may send messages itself, and change the mode.
    WriteBuffer payload = std::move(scratch_);
    // The buffer was moved out of scratch_, so a nested SendProtocol cannot overwrite it. It may
    // still contain the previous message.
    payload.Clear();
    const Protocol *protocol = parser_->FindCall(id);
    const bool isPacked = protocol && protocol->Pack(arguments, payload);
    if (!isPacked) {
        socket_.NetLog("[NET_ERROR]:NC, SendProtocol fail, name=%s,proto_id=%d", socket_.GetName(), id);
        CheckScriptError();
    }
    const bool isTaken = isPacked && SendPayload(GetSendMode(id), payload.Bytes());
    // Returns the buffer so that its memory can be used again.
    scratch_ = std::move(payload);
    return isTaken;
}

bool NetClient::SendPayload(SendMode mode, const std::string &payload) {
    const bool mayEnd = MayEndSession();
    // At the limit there are two outcomes. If the session may end, the 1000th packet is still
    // accepted and then ends it, further below. If not, 1000 packets stay and the next one is
    // refused here.
    if (mode.keeps && !mayEnd && session_.kept.size() >= kKeptLimit) {
        if (logged_.Add("too many kept packets"))
            socket_.NetLog("[NET_ERROR]:NC, too many kept packets, name=%s, size=%d", socket_.GetName(),
                           int(session_.kept.size()));
        return false;
    }
    // 0 marks a packet without a number. A number is used up only when the packet is stored, so a
    // refused packet leaves no gap.
    const int32_t id = mode.keeps ? session_.nextSerializeId : 0;
    // A packet that is just kept is checked now, too. Otherwise SendKept would stop at it each
    // time and never reach the packets behind it.
    if (mode.sends ? !SendPacket(id, payload) : !FitsHeader(id, payload.size())) return false;
    // Packing may have turned both switches off. Then nothing was sent, and the result is false.
    if (!mode.keeps) return mode.sends;
    session_.kept.push_back({session_.nextSerializeId++, payload});
    if (mode.sends) resending_.lastSentId = id;
    if (g_netDebug)
        socket_.NetLog("[NET_DEBUG]:NC, %s, name=%s, size=%d, serialize_id=%d", Gbk("已缓存协议条数").c_str(),
                       socket_.GetName(), int(session_.kept.size()), id);
    if (mayEnd && session_.kept.size() >= kKeptLimit) {
        // Must precede Disconnect: with the kept packets gone, none are sent any more, and the
        // reason text and the script find reconnection turned off.
        ResetConnection();
        Disconnect(DisconnectReason::ProtoBufferFull);
    }
    return true;
}

bool NetClient::FitsHeader(int32_t serializeId, size_t size) const {
    // Guarantees that a size within the body limit also fits its header field, so below only the
    // number is compared with kMaxHeaderField.
    static_assert(kMaxSentBodySize <= kMaxHeaderField);
    if (size > kMaxSentBodySize)
        socket_.NetLog("[NET_ERROR]:NC, %s, name=%s, data_size=%d", Gbk("网络封包超过警戒值").c_str(),
                       socket_.GetName(), int(size));
    else if (uint32_t(serializeId) > kMaxHeaderField)
        socket_.NetLog("[NET_ERROR]:NC, %s, name=%s, serialize_id=%d", Gbk("序列号过长").c_str(), socket_.GetName(),
                       serializeId);
    else
        return true;
    return false;
}

bool NetClient::SendPacket(int32_t serializeId, const std::string &payload) {
    // Both checks come before the first Send, because a header without its body would make the
    // rest of the stream unreadable.
    if (!FitsHeader(serializeId, payload.size())) return false;
    if (isEncrypted_ && !sendCipher_.HasKey()) {
        socket_.NetLog("[NET_ERROR]:NC, no seed to encrypt with, name=%s", socket_.GetName());
        return false;
    }
    WriteBuffer header;
    // The header is the number and then the body size, and stays unencrypted even when the body is
    // encrypted.
    header.WriteVarint(uint32_t(serializeId));
    header.WriteVarint(uint32_t(payload.size()));
    socket_.Send(header.Bytes());
    const std::span<uint8_t> body = socket_.Send(payload);
    // Encrypts the copy in the socket's queue and not the payload. A kept payload must stay plain,
    // because it may be sent again at another position of the cipher. While the socket is not
    // connected, the span is empty and the cipher does not advance.
    if (isEncrypted_) sendCipher_.Apply(body);
    return true;
}

void NetClient::SendAllSaveProtocols() {
    socket_.NetLog("[NET_TRACE]:NC, SendAllSaveProtocols, name=%s, protocol_buffer_size=%d", socket_.GetName(),
                   int(session_.kept.size()));
    if (!CanSend()) return; // the call was meant for the previous connection
    // A backlog of more than 500 packets could reach the limit before the server has had time to
    // confirm it. With 600 kept and 900 as the last number, MayEndSession stays false until 900 is
    // confirmed.
    if (std::exchange(resending_.awaitsScript, false) && session_.kept.size() > kKeptLimit / 2)
        resending_.owedId = session_.kept.back().serializeId;
    // Starts from the oldest kept packet, since it is unknown which of them arrived before the
    // loss.
    SendKept(0);
}

void NetClient::SendKept(int32_t afterId) {
    for (const KeptPacket &packet : session_.kept) {
        if (packet.serializeId <= afterId) continue;
        if (!SendPacket(packet.serializeId, packet.payload)) return;
        // Updated after each packet, so that after a failure the next attempt continues with the
        // packet that failed.
        resending_.lastSentId = packet.serializeId;
    }
}

// Sends the packets that were kept while sending was turned off.
void NetClient::SendWaiting() {
    if (CanSend() && sendsPackets_ && !resending_.awaitsScript && HasWaiting()) SendKept(resending_.lastSentId);
}

void NetClient::FlushSend() {
    SendWaiting();
    socket_.FlushSend();
}

// --- receiving

void NetClient::ProcessPackets() {
    if (mode_ == NetMode::Starting) SetNetMode(NetMode::Running);
    // While paused, packets stay unread in the socket's buffer.
    if (mode_ != NetMode::Running) return;
    const size_t unread = socket_.Unread().size();
    if (unread && IsLost())
        socket_.NetLog("[NET_TRACE]:NC, Has data in receive buffer, name=%s, data_size=%d", socket_.GetName(),
                       int(unread));
    if (unread) DeliverPackets();
    if (mode_ != NetMode::Running) return; // a script has paused or ended it
    // Packets that arrived before the loss are delivered first. If the time limit leaves a whole
    // packet behind, the report waits for a later call.
    if (IsLost() && Packet::Extract(socket_.Unread(), maxPacketSize_).state != Packet::State::Whole)
        return ReportLoss();
    if (unread) SyncConfirmSerializeIdToServer();
}

Packet NetClient::TakePacket() {
    Packet packet = Packet::Extract(socket_.Unread(), maxPacketSize_);
    if (packet.state == Packet::State::Incomplete && socket_.HasMore()) {
        // The buffer was full, so the rest of the packet may still be with the system. Packets
        // consumed before have made room for it.
        socket_.StartReceive();
        // Receiving moves the unread bytes to the front, so the first result no longer matches
        // them.
        packet = Packet::Extract(socket_.Unread(), maxPacketSize_);
    }
    // Consumed bytes stay in place until the next receive, so the caller can still use the body,
    // but must finish with it before taking another packet.
    if (packet.state == Packet::State::Whole) socket_.Consume(packet.size);
    return packet;
}

void NetClient::DeliverPackets() {
    const uint32_t start = Now();
    for (int count = 0; mode_ == NetMode::Running; ++count) {
        // At least batch_.count packets are taken, however long they need. With a count of 10 and
        // 5 milliseconds, the 11th is taken only if no more than 5 have passed. The unsigned
        // difference stays right when the clock wraps around.
        if (count >= batch_.count && int64_t(Now() - start) > batch_.milliseconds) return;
        const Packet packet = TakePacket();
        if (packet.state == Packet::State::TooLong) {
            socket_.NetLog("[NET_ERROR]:NC, packet too long, name=%s, max_packet_size=%d", socket_.GetName(),
                           int(maxPacketSize_));
            socket_.Abandon("packet too long");
        }
        if (packet.state != Packet::State::Whole) return;
        // Decrypt packets that are dropped, too, to stay synchronized with the server's cipher.
        if (isEncrypted_ && receiveCipher_.HasKey()) receiveCipher_.Apply(packet.body);
        if (IsNew(packet.serializeId)) Deliver(packet.body);
    }
}

bool NetClient::IsNew(int32_t id) {
    int32_t &last = session_.lastServerSerializeId;
    if (id == 0) {
        if (g_netDebug)
            socket_.NetLog("[NET_DEBUG]:NC, packet no need serialize_id, name=%s, last_server_serialize_id=%d",
                           socket_.GetName(), last);
        return true;
    }
    if (id <= last) {
        socket_.NetLog("[NET_TRACE]:NC, duplicate packet, name=%s, serialize_id=%d, last_server_serialize_id=%d",
                       socket_.GetName(), id, last);
        return false;
    }
    // A gap is logged but does not stop delivery. If 13 follows 10, it is delivered, and 11 or 12
    // would then be dropped as duplicates.
    if (id != last + 1)
        socket_.NetLog("[NET_ERROR]:NC, packet miss, name=%s, serialize_id=%d, last_server_serialize_id=%d",
                       socket_.GetName(), id, last);
    last = id;
    if (g_netDebug)
        socket_.NetLog("[NET_DEBUG]:NC, packet new serialize_id, name=%s, last_server_serialize_id=%d",
                       socket_.GetName(), last);
    return true;
}

// If a packet is invalid, or its handler raises, the following packets are still delivered.
void NetClient::Deliver(std::span<uint8_t> body) {
    if (!parser_ || (isEncrypted_ && !receiveCipher_.HasKey()))
        return socket_.NetLog("[NET_ERROR]:NC, packet dropped for want of a %s, name=%s", parser_ ? "seed" : "parser",
                              socket_.GetName());
    const std::optional<ReceivedMessage> message = parser_->Unpack(body);
    if (!message) {
        CheckScriptError();
        return;
    }
    const Protocol &protocol = *message->protocol;
    // An id of 0 means that none is declared, so a protocol with the id 0 is not mistaken for the
    // confirmation. A confirmation is handled here and does not reach a script handler.
    if (serverConfirmId_ && protocol.id == serverConfirmId_) return HandleServerConfirm(message->arguments.Get());
    if (protocol.Call(message->arguments.Get())) return;
    // Logged once per protocol until the next connection, so a handler that fails constantly does
    // not fill the log. The script error is still checked each time.
    if (logged_.Add(protocol.name))
        socket_.NetLog("[NET_ERROR]:NC, DoProtocolCallback fail, name=%s, proto_name=%s, proto_id=%d",
                       socket_.GetName(), protocol.name.c_str(), protocol.id);
    CheckScriptError();
}

void NetClient::HandleServerConfirm(PyObject *arguments) {
    int id;
    if (!PyArg_ParseTuple(arguments, "i", &id)) {
        PyErr_Clear();
        return socket_.NetLog("[NET_ERROR]:NC, c_confirm_serialize_id, args invalid, name=%s", socket_.GetName());
    }
    // An older or repeated confirmation has nothing left to remove.
    if (id <= session_.lastServerConfirmId) return;
    session_.lastServerConfirmId = id;
    int count = 0;
    // One number confirms everything up to it: with 5 to 9 kept, 7 leaves 8 and 9.
    for (; !session_.kept.empty() && session_.kept.front().serializeId <= id; ++count) session_.kept.pop_front();
    if (g_netDebug && session_.kept.empty())
        socket_.NetLog("[NET_DEBUG]:NC, _ClearConfirmProtocol, name=%s, clear_count=%d, last_server_confirm_id=%d, "
                       "protocol_buffer_size=%d",
                       socket_.GetName(), count, id, 0);
}

void NetClient::SyncConfirmSerializeIdToServer() {
    // Confirms in steps instead of for each packet. After a confirmation of 20, the next one is
    // due when the last number reaches 30.
    if (session_.lastServerSerializeId - session_.lastSyncedSerializeId < kConfirmInterval) return;
    if (!clientConfirmId_)
        return socket_.NetLog("[NET_ERROR]:NC, SyncConfirmSerializeIdToServer fail, name=%s", socket_.GetName());
    // Goes through SendProtocol like a script's message, so the same switches decide whether it is
    // sent or kept.
    if (const Ref arguments = Ref::Take(Py_BuildValue("(i)", session_.lastServerSerializeId)))
        SendProtocol(clientConfirmId_, arguments.Get());
    session_.lastSyncedSerializeId = session_.lastServerSerializeId;
    if (g_netDebug)
        socket_.NetLog(
            "[NET_DEBUG]:NC, _SyncConfirmSerializeIdToServer, name=%s, last_server_serialize_id=%d, protocol_size=%d",
            socket_.GetName(), session_.lastServerSerializeId, int(session_.kept.size()));
}

} // namespace kivo::qel::network
