#include "engine/common/ByteText.h"
#include "engine/common/Rc4.h"

#include <gtest/gtest.h>

using namespace kivo::common;

TEST(ByteText, EncodesAndDecodesBase64) {
    for (auto [bytes, text] :
         {std::pair("", ""), {"f", "Zg=="}, {"fo", "Zm8="}, {"foobar", "Zm9vYmFy"}, {"\xFB\xFF", "+/8="}}) {
        EXPECT_EQ(EncodeBase64(bytes), text);
        EXPECT_EQ(DecodeBase64(text), bytes);
    }
    for (auto [text, bytes] :
         {std::pair("Zm\n9v *YmFy", "foobar"), {"Zg==Zm9v", "f"}, {"Zm9vYmE", "foo"}, {"=Z=m9v", "foo"}})
        EXPECT_EQ(DecodeBase64(text), bytes) << text;
}

TEST(ByteText, DecodeHexSkipsOtherCharacters) {
    EXPECT_EQ(EncodeHex("\x0F\xA0", LetterCase::Upper), "0FA0");
    EXPECT_EQ(DecodeHex("0f g:A0 7"), "\x0F\xA0");
}

TEST(ByteText, DigestAndCipherMatchPublishedValues) {
    EXPECT_EQ(Md5Hex("abc"), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(Md5Hex("", LetterCase::Upper), "D41D8CD98F00B204E9800998ECF8427E");

    const uint8_t key[] = {1, 2, 3, 4, 5};
    std::array<uint8_t, 4> stream{};
    Rc4 cipher;
    cipher.SetKey(key);
    cipher.Apply(std::span(stream).first(1));
    cipher.Apply(std::span(stream).last(3));
    EXPECT_EQ(stream, (std::array<uint8_t, 4>{0xB2, 0x39, 0x63, 0x05}));
}
