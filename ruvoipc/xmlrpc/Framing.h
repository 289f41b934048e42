#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace XmlRpc {

// Each message consists of an HTTP header in plain text, and an encrypted body.

inline constexpr char kVersion[] = "XMLRPC++ 0.7";
inline constexpr char kDefaultPath[] = "/RPC2";
inline constexpr size_t kMaxHeaderSize = 64 << 10;
inline constexpr int kMaxBodySize = 16 << 20;

using BodyKey = std::array<uint8_t, 16>;
// Encrypts or decrypts a body with RC4. The cipher is reset for each body.
void encipher(std::string &body, const BodyKey &key);

// The fields of a header that are used. They are found anywhere in the text, and regardless of upper and lower case. If
// a field occurs more than once, the last one is used.
struct Header {
    // Returns nothing until the empty line after the header has arrived. It must be within the first kMaxHeaderSize
    // bytes.
    static std::optional<Header> scan(std::string_view text);

    // Returns whether the header is a POST request for exactly this path.
    bool postsTo(std::string_view wanted) const;
    bool hasValidLength() const { return contentLength > 0 && contentLength <= kMaxBodySize; }

    size_t size = 0;  // size of the header; the body starts here
    std::string path; // the path and everything after it, in lower case
    std::optional<int> contentLength;
    bool keepsAlive = true;
};

} // namespace XmlRpc
