#include "ruvoipc/xmlrpc/Framing.h"

#include "engine/common/NumberText.h"
#include "engine/common/Rc4.h"

#include <algorithm>

namespace XmlRpc {

static std::string LowerCased(std::string_view text) {
    std::string lower(text);
    for (char &letter : lower)
        if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
    return lower;
}

void encipher(std::string &body, const BodyKey &key) {
    kivo::common::Rc4 cipher;
    cipher.SetKey(key);
    cipher.Apply({reinterpret_cast<uint8_t *>(body.data()), body.size()});
}

std::optional<Header> Header::scan(std::string_view text) {
    text = text.substr(0, kMaxHeaderSize);
    const size_t end = std::min(text.find("\r\n\r\n"), text.find("\n\n"));
    if (end == text.npos) return std::nullopt;
    text = text.substr(0, end + (text[end] == '\r' ? 4 : 2));
    const std::string lower = LowerCased(text);
    const auto behind = [&](std::string_view key) {
        const size_t found = lower.rfind(key);
        return found == lower.npos ? std::nullopt : std::optional(lower.substr(found + key.size()));
    };

    Header header{.size = text.size()};
    if (const auto path = behind("post /")) header.path = "/" + *path;
    if (const auto length = behind("content-length: ")) header.contentLength = kivo::common::ReadClamped(*length);
    const std::string connection = behind("connection: ").value_or("");
    header.keepsAlive =
        text.find("HTTP/1.0") != text.npos ? connection.starts_with("keep-alive") : !connection.starts_with("close");
    return header;
}

bool Header::postsTo(std::string_view wanted) const {
    return path.starts_with(LowerCased(wanted)) && path.find_first_of(" \t\r\n\f\b", wanted.size()) == wanted.size();
}

} // namespace XmlRpc
