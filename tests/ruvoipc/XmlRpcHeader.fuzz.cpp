#include "ruvoipc/xmlrpc/Framing.h"
#include "tests/support/Fuzz.h"

// Requests and answers use the same code to read headers.
std::vector<std::string> FuzzSeeds() {
    return {"POST /RPC2 HTTP/1.0\r\nConnection: Keep-Alive\r\nContent-length: 2\r\n\r\nab",
            "HTTP/1.1 200 OK\nContent-Length: 1\n\na"};
}

void FuzzOne(std::span<const uint8_t> input) {
    const auto header = XmlRpc::Header::scan({reinterpret_cast<const char *>(input.data()), input.size()});
    if (header && (header->size > input.size() || (header->postsTo("/RPC2") && header->size < 12))) std::abort();
}
