#pragma once

#include "netbase/Api.h"

namespace kivo::netbase {

NETBASE_BEGIN

uint32_t netbase_text_hash(const char *bytes, int length); // for long texts, only uses a sample of up to 32 bytes

// These return the number of bytes written. If `input` or `output` is null, they return a sufficient buffer size.
// Decoders skip invalid characters. Base32 and Base64 follow RFC 4648, and their output ends with a zero.
int netbase_hex_encode(const void *input, int length, char *output); // upper case, without a zero at the end
int netbase_hex_decode(const char *input, int length, void *output);
int netbase_base32_encode(const void *input, int length, char *output);
int netbase_base32_decode(const char *input, int length, void *output);
int netbase_base64_encode(const void *input, int length, char *output);
int netbase_base64_decode(const char *input, int length, void *output);

// If there is no key, `i` and `j` are set to -1, and data is not changed.
void netbase_rc4_setup(uint8_t box[256], int *i, int *j, const void *key, int keyLength);
void netbase_rc4_crypt(uint8_t box[256], int *i, int *j, const void *input, void *output, int length);

NETBASE_END

} // namespace kivo::netbase
