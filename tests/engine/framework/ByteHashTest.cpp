#include "engine/framework/ByteHash.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

namespace kivo::sys {
namespace {

// The authors' own check: the hashes of the keys {}, {0}, {0, 1} ... {0 ... 254}, each with the seed 256 - length, are
// hashed together; the first four bytes of that are the published value.
template <class Hash, class Seed>
uint32_t Verification(Hash (*hash)(const void *, size_t, Seed)) {
    uint8_t key[256];
    std::vector<Hash> hashes;
    for (size_t length = 0; length < 256; ++length) {
        key[length] = uint8_t(length);
        hashes.push_back(hash(key, length, Seed(256 - length)));
    }
    return uint32_t(hash(hashes.data(), hashes.size() * sizeof(Hash), 0));
}

TEST(ByteHash, MatchesPublishedValues) {
    EXPECT_EQ(Verification(MurmurHash2), 0x27864C1Eu);
    EXPECT_EQ(Verification(MurmurHash2A), 0x7FBD4396u);
    EXPECT_EQ(Verification(MurmurHash64A), 0x1F0D3804u);
    EXPECT_EQ(Verification(MurmurHash64B), 0xDD537C05u);

    uint32_t crc = 0xFFFFFFFF;
    Crc32Update(crc, "1234", 4);
    Crc32Update(crc, "56789", 5);
    EXPECT_EQ(~crc, 0xCBF43926u);
}

TEST(ByteHash, SimpleHashesUseSignedBytes) {
    EXPECT_EQ(HashDjb2(""), 5381u);
    EXPECT_EQ(HashSdbm(""), 0u);
    EXPECT_EQ(HashDjb2("\xC8"), 5381u * 33 - 56);
    EXPECT_EQ(HashSdbm("a\xC8"), 97u * 65599 - 56);
}

} // namespace
} // namespace kivo::sys
