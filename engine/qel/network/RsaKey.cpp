/*
 * Loads an RSA public key from a PEM file with OpenSSL, and uses it both to encrypt short texts
 * and to recover what was encrypted with the matching private key. A key must be loaded first;
 * until then both operations fail. Both go through Run, which is given the pair of OpenSSL
 * functions to call, and both return an empty optional on failure.
 */
#include "engine/qel/network/RsaKey.h"

#include "engine/common/WholeFile.h"
#include "engine/common/log/LogPrint.h"

#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/rsa.h>

namespace kivo::qel::network {

using common::LogPrint;

namespace {

constexpr int kMinBits = 1024;

// Clears the whole queue after reading the newest entry, so that a later failure does not report
// an old error.
std::string TakeLibraryError() {
    char text[256];
    ERR_error_string_n(ERR_peek_last_error(), text, sizeof text);
    ERR_clear_error();
    return text;
}

std::optional<std::string> Run(EVP_PKEY &key, auto begin, auto operation, std::string_view input) {
    const std::unique_ptr<EVP_PKEY_CTX, decltype(&EVP_PKEY_CTX_free)> context(EVP_PKEY_CTX_new(&key, nullptr),
                                                                              EVP_PKEY_CTX_free);
    // OpenSSL reads size as the room in output and then sets it to the bytes written, so the
    // buffer starts at the key's size.
    std::string output(size_t(EVP_PKEY_get_size(&key)), '\0');
    size_t size = output.size();
    if (!context || begin(context.get()) <= 0 || EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_PADDING) <= 0 ||
        operation(context.get(), reinterpret_cast<uint8_t *>(output.data()), &size,
                  reinterpret_cast<const uint8_t *>(input.data()), input.size()) <= 0)
        return std::nullopt;
    output.resize(size);
    return output;
}

} // namespace

bool RsaKey::LoadRsaPublicKey(const std::string &path) {
    // Dropped first, so a failed load leaves no key rather than the old one.
    key_.reset();
    std::string pem;
    if (!common::ReadWholeFile(path, pem) || pem.size() > INT32_MAX) return false;
    // The BIO reads pem in place, so pem must outlive it.
    const std::unique_ptr<BIO, decltype(&BIO_free)> source(BIO_new_mem_buf(pem.data(), int(pem.size())), BIO_free);
    if (!source) {
        LogPrint(0, "rsa BIO init failed, errstr=%s \n", TakeLibraryError().c_str());
        return false;
    }
    const std::shared_ptr<EVP_PKEY> key(PEM_read_bio_PUBKEY(source.get(), nullptr, nullptr, nullptr), EVP_PKEY_free);
    if (!key) LogPrint(0, "rsa public key init failed, errstr=%s \n", TakeLibraryError().c_str());
    if (key && EVP_PKEY_is_a(key.get(), "RSA") && EVP_PKEY_get_bits(key.get()) >= kMinBits) key_ = key;
    return key_ != nullptr;
}

std::optional<std::string> RsaKey::RsaEncrypt(std::string_view text) const {
    if (!key_) {
        LogPrint(0, "rsa encrypt failed, rsa public key has not been initialized!");
        return std::nullopt;
    }
    // The padding takes 11 bytes: a 1024-bit key has 128, which leaves 117 for the text.
    if (const int longest = EVP_PKEY_get_size(key_.get()) - RSA_PKCS1_PADDING_SIZE; text.size() > size_t(longest)) {
        LogPrint(0, "encrypt data too large! max_size=%d,data_size=%d", longest, int(text.size()));
        return std::nullopt;
    }
    auto bytes = Run(*key_, EVP_PKEY_encrypt_init, EVP_PKEY_encrypt, text);
    if (!bytes) LogPrint(0, "errstr=%s", TakeLibraryError().c_str());
    return bytes;
}

std::optional<std::string> RsaKey::RsaDecrypt(std::string_view bytes) const {
    if (!key_) {
        LogPrint(0, "rsa decrypt failed, rsa private key has not been initialized!");
        return std::nullopt;
    }
    // Verify-recover is the public-key operation that undoes encryption with the private key and
    // strips the padding.
    auto text = Run(*key_, EVP_PKEY_verify_recover_init, EVP_PKEY_verify_recover, bytes);
    if (!text) LogPrint(0, "rsa decrypt failed, errstr=%s", TakeLibraryError().c_str());
    return text;
}

} // namespace kivo::qel::network
