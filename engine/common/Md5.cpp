#include "engine/common/ByteText.h"

#include <openssl/evp.h>

// In a separate file, so that only programs that need a digest depend on the library.

namespace kivo::common {

std::string Md5Hex(std::string_view bytes, LetterCase letters) {
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned size = 0;
    EVP_Digest(bytes.data(), bytes.size(), digest, &size, EVP_md5(), nullptr);
    return EncodeHex({reinterpret_cast<const char *>(digest), size}, letters);
}

} // namespace kivo::common
