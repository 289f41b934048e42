#pragma once

#include <memory>
#include <optional>
#include <string>

struct evp_pkey_st;

namespace kivo::qel::network {

// The servers' public key, with the padding of PKCS #1 v1.5. Each failure is a line in the log.
class RsaKey {
public:
    // From a PEM file; 1024 bits or more.
    bool LoadRsaPublicKey(const std::string &path);
    // For the servers: at most 11 bytes less than the key has.
    std::optional<std::string> RsaEncrypt(std::string_view text) const;
    // What a server has made with the private key.
    std::optional<std::string> RsaDecrypt(std::string_view bytes) const;

private:
    std::shared_ptr<evp_pkey_st> key_;
};

} // namespace kivo::qel::network
