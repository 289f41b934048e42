#include "engine/qel/NetworkLayer.h"

#include "engine/common/log/LogPrint.h"
#include "engine/script/Host.h"
#include "engine/utils/xml/XmlDoc.h"

#include <charconv>
#include <utility>

namespace kivo::qel {

namespace {

// Parses numbers up to `largest`, which are separated by commas. Empty if any part of the text is invalid.
std::vector<uint8_t> ParseNumbers(std::string_view text, uint8_t largest) {
    std::vector<uint8_t> numbers;
    for (const char *at = text.data(), *end = at + text.size();; ++at) {
        while (at != end && *at == ' ') ++at;
        const auto [next, error] = std::from_chars(at, end, numbers.emplace_back());
        if (error != std::errc() || numbers.back() > largest || (next != end && *next != ',')) return {};
        if ((at = next) == end) return numbers;
    }
}

std::vector<uint8_t> ReadNumbers(const utils::XmlDoc &config, const char *name, uint8_t largest, size_t maxCount) {
    std::string text;
    config->GetAttributeString("network", name, text, "0");
    std::vector<uint8_t> numbers = ParseNumbers(text, largest);
    if (!numbers.empty() && numbers.size() <= maxCount) return numbers;
    common::LogError("network/%s is not valid", name); // do not log the value, which is a secret of the game
    return {0};
}

template <class T>
T *Find(NamedTable<T> &table, std::string_view name) {
    const auto found = table.find(name);
    return found == table.end() ? nullptr : &found->second;
}

} // namespace

NetworkLayer &NetworkLayer::Instance() {
    static NetworkLayer &layer = *new NetworkLayer;
    return layer;
}

void NetworkLayer::Configure(const utils::XmlDoc &config) {
    config->GetAttributeString("network", "Rc4Suffix", scramble.suffix, network::KeyScramble().suffix.c_str());
    scramble.rotations = ReadNumbers(config, "Rc4Rotation", 7, SIZE_MAX);
    scramble.mask = ReadNumbers(config, "Rc4Mask", 255, 1).front();
    std::string keyFile;
    config->GetAttributeString("network", "RsaPublicKey", keyFile, "");
    if (!keyFile.empty() && !rsaKey.LoadRsaPublicKey(keyFile))
        common::LogError("network/RsaPublicKey: %s is no RSA public key of 1024 bits or more", keyFile.c_str());
}

network::NetClient *NetworkLayer::FindNetwork(std::string_view name) { return Find(networks, name); }
network::MessageParser *NetworkLayer::FindParser(std::string_view name) { return Find(parsers, name); }

void NetworkLayer::UpdateAllNetworks() {
    if (networks.empty()) return;
    network::AsyncSocket::Poll();
    for (auto &[name, client] : networks) client.StartReceive();
    for (auto &[name, client] : networks) client.ProcessPackets();
    FlushAllNetworks();
}

void NetworkLayer::FlushAllNetworks() {
    for (auto &[name, client] : networks) client.FlushSend();
}

void NetworkLayer::Shutdown() {
    for (auto &[name, client] : networks) client.Disconnect(network::DisconnectReason::Logout);
    {
        // Destroying these releases script objects, which may run scripts. Those must not find anything here.
        const auto oldParsers = std::exchange(parsers, {});
        const auto oldNetworks = std::exchange(networks, {});
    }
    if (parsers.empty()) types = {};
    // Release the interpreter's lock while waiting, because the server may be a thread of this game.
    PyThreadState *const held = _PyThreadState_Current && python::IsMainThread() ? PyEval_SaveThread() : nullptr;
    network::AsyncSocket::WaitForClosingConnections();
    if (held) PyEval_RestoreThread(held);
    network::AsyncSocket::Poll(); // drops what the closed attempts still had in the queue
}

} // namespace kivo::qel
