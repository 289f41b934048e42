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

// All networks and parsers, by name, and what they share. Only Shutdown removes entries from the tables, so loops over
// them may call scripts. Main thread only, under the interpreter's lock. Exists until the process ends.
struct NetworkLayer {
    static NetworkLayer &Instance();

    // Reads the element `network` of kivo.xml. An invalid value is logged and ignored.
    void Configure(const utils::XmlDoc &config);
    // Call once per script update. First all networks receive, then all deliver, then all send. Without traffic this
    // does not allocate memory.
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
