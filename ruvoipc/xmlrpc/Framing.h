#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace XmlRpc {

// A message is an HTTP header in the clear and an enciphered body.

inline constexpr char kVersion[] = "XMLRPC++ 0.7";
inline constexpr char kDefaultPath[] = "/RPC2";
inline constexpr size_t kMaxHeaderSize = 64 << 10;
inline constexpr int kMaxBodySize = 16 << 20;

using BodyKey = std::array<uint8_t, 16>;
// RC4, begun anew for each body. The same call deciphers.
void encipher(std::string &body, const BodyKey &key);

// What is looked for in a header, wherever it stands and in any letter case. The last of a kind counts.
struct Header {
    // Nothing while the empty line has not come within kMaxHeaderSize.
    static std::optional<Header> scan(std::string_view text);

    // Whether it posts to that path, and to nothing longer.
    bool postsTo(std::string_view wanted) const;
    bool hasValidLength() const { return contentLength > 0 && contentLength <= kMaxBodySize; }

    size_t size = 0;  // the body begins here
    std::string path; // and all behind it, in small letters
    std::optional<int> contentLength;
    bool keepsAlive = true;
};

} // namespace XmlRpc
