#include "ruvoipc/RpcLink.h"

#include "engine/common/ByteText.h"
#include "ruvoipc/Installation.h"

namespace kivo::ruvoipc {

using namespace XmlRpc;

BodyKey ReadBodyKey() {
    BodyKey key = {0x52, 0x75, 0x76, 0x6F, 0x9C, 0x1E, 0x47, 0xB3, 0x60, 0xD8, 0x2A, 0xF5, 0x0B, 0x84, 0xC7, 0x39};
    const std::string digits = platform::ReadSetting(kSettingsKey, "BodyKey").value_or("");
    if (const std::string bytes = common::DecodeHex(digits);
        bytes.size() == key.size() && digits.size() == 2 * key.size())
        std::ranges::copy(bytes, key.begin());
    return key;
}

int RpcLink::Serve(int port, const std::function<void(XmlRpcServer &)> &setUp) {
    const BodyKey key = ReadBodyKey();
    if (server_ && server_->key == key) return server_->port();
    Stop();
    auto server = std::make_unique<XmlRpcServer>(key);
    setUp(*server);
    server->setIntrospection(true);
    if (!server->bindAndListen(port, 5)) return -1;
    server_ = std::move(server);
    serverThread_.Start([serving = server_.get()](std::stop_token) { serving->work(-1); });
    return server_->port();
}

void RpcLink::Stop() {
    if (server_) {
        server_->exit();
        serverThread_.Join();
        server_.reset();
    }
    Disconnect(Connection());
}

bool RpcLink::Call(const char *method, const XmlRpcValue &parameters, XmlRpcValue *result) {
    std::unique_lock lock(mutex_);
    const std::shared_ptr<XmlRpcClient> client = isAborted_ ? nullptr : client_;
    calling_ = client;
    lock.unlock();
    XmlRpcValue ignored;
    return client && client->execute(method, parameters, result ? *result : ignored);
}

void RpcLink::Connect(int port) {
    auto client = std::make_shared<XmlRpcClient>("localhost", port, server_->key);
    std::lock_guard lock(mutex_);
    client_ = std::move(client);
    ++connections_;
}

int RpcLink::Connection() const {
    std::lock_guard lock(mutex_);
    return client_ ? connections_ : 0;
}

void RpcLink::Disconnect(int connection) {
    std::lock_guard lock(mutex_);
    if (connection == connections_) client_.reset();
}

void RpcLink::Abort() {
    std::lock_guard lock(mutex_);
    isAborted_ = true;
    if (const auto client = calling_.lock()) client->abort();
}

} // namespace kivo::ruvoipc
