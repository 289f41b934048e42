#pragma once

#include <memory>
#include <optional>
#include <string>

struct evp_pkey_st;

namespace kivo::qel::network {

// The servers' public key, with the padding of PKCS #1 v1.5. All failures are logged.
class RsaKey {
public:
    // Loads a key of 1024 bits or more from a PEM file.
    bool LoadRsaPublicKey(const std::string &path);
    // Encrypts a text for the servers. It must be at least 11 bytes shorter than the key.
    std::optional<std::string> RsaEncrypt(std::string_view text) const;
    // Decrypts what a server has encrypted with the private key.
    std::optional<std::string> RsaDecrypt(std::string_view bytes) const;

private:
    std::shared_ptr<evp_pkey_st> key_;
};

} // namespace kivo::qel::network
