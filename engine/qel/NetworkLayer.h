#pragma once

#include "engine/qel/network/FieldTypes.h"
#include "engine/qel/network/MessageParser.h"
#include "engine/qel/network/NetClient.h"
#include "engine/qel/network/RsaKey.h"

#include <map>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::qel {

template <class T>
using NamedTable = std::map<std::string, T, std::less<>>;

// All networks and parsers, by name, and what they share. Nothing leaves the tables before Shutdown, so whoever walks
// them may call scripts. Main thread, under the interpreter's lock; lives until the process ends.
struct NetworkLayer {
    static NetworkLayer &Instance();

    // The element `network` of kivo.xml. A bad value is logged and counts as absent.
    void Configure(const utils::XmlDoc &config);
    // Once a script update: all receive, then all deliver, then all send. Without traffic it allocates nothing.
    void UpdateAllNetworks();
    void FlushAllNetworks();
    void Shutdown();

    network::NetClient *FindNetwork(std::string_view name);
    network::MessageParser *FindParser(std::string_view name);

    NamedTable<network::NetClient> networks;
    NamedTable<network::MessageParser> parsers;
    network::FieldTypes types;
    network::KeyScramble scramble;
    network::RsaKey rsaKey;
};

} // namespace kivo::qel
