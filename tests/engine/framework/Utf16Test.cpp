/*
 * Converts text between UTF-8 and UTF-16 in both directions, and checks that invalid input gives
 * false and an empty output, with neither old content nor a valid beginning left in it.
 */
#include "engine/framework/Utf16.h"

#include <gtest/gtest.h>

namespace kivo::sys {
namespace {

TEST(Utf16, ConvertsCharactersOfAllLengths) {
    // Characters of one, two, three and four bytes; the last one needs two units in UTF-16.
    const std::string utf8 = "a\u00e9\u4e2d\U0001F600";
    std::u16string utf16;
    ASSERT_TRUE(Utf8ToUtf16(utf8, utf16));
    EXPECT_EQ(utf16, u"a\u00e9\u4e2d\U0001F600");
    std::string back;
    ASSERT_TRUE(Utf16ToUtf8(utf16, back));
    EXPECT_EQ(back, utf8);
}

TEST(Utf16, ReturnsAnEmptyTextForInvalidInput) {
    for (const char *text : {"a\x80", "a\xe4\xb8", "\xc0\xaf", "\xed\xa0\x80", "\xf4\x90\x80\x80", "\xe4xy", "\xff"}) {
        std::u16string out = u"old";
        EXPECT_FALSE(Utf8ToUtf16(text, out)) << text;
        EXPECT_TRUE(out.empty());
    }
    // A high surrogate at the end, two low ones and two high ones: none of them forms a pair.
    for (const std::u16string &text : {std::u16string{'a', 0xD800}, {0xDC00, 0xDC00}, {0xD800, 0xD800}}) {
        std::string out = "old";
        EXPECT_FALSE(Utf16ToUtf8(text, out));
        EXPECT_TRUE(out.empty());
    }
}

} // namespace
} // namespace kivo::sys
