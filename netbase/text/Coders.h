#pragma once

#include "netbase/Api.h"

namespace kivo::netbase {

NETBASE_BEGIN

uint32_t netbase_text_hash(const char *bytes, int length); // of a long text, from a sample of up to 32 bytes

// Each answers how much it has written; with a null input or output, how much room is enough. Decoders skip the
// characters outside their alphabet. Base32 and Base64 are those of RFC 4648, and end with a zero.
int netbase_hex_encode(const void *input, int length, char *output); // in capitals, without a zero
int netbase_hex_decode(const char *input, int length, void *output);
int netbase_base32_encode(const void *input, int length, char *output);
int netbase_base32_decode(const char *input, int length, void *output);
int netbase_base64_encode(const void *input, int length, char *output);
int netbase_base64_decode(const char *input, int length, void *output);

// Without a key, i and j become -1 and the bytes pass unchanged.
void netbase_rc4_setup(uint8_t box[256], int *i, int *j, const void *key, int keyLength);
void netbase_rc4_crypt(uint8_t box[256], int *i, int *j, const void *input, void *output, int length);

NETBASE_END

} // namespace kivo::netbase
