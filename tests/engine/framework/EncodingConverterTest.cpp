#include "engine/framework/EncodingConverter.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace kivo::foundation {
namespace {

using namespace std::string_literals;

std::shared_ptr<EncodingConverter> Make(Encoding from, Encoding to) {
    return sys::TextConverterFactory::Instance().Create(from, to);
}

TEST(EncodingConverter, ConvertsBetweenAllEncodings) {
    // The first text needs an encoding with several bytes for a character. The second works in all encodings.
    const std::string chinese = "\u4E2D\u6587 a", plain = "a1";
    for (int from = 0; from <= int(Encoding::Cp936); ++from) {
        bool isNarrow = Encoding(from) <= Encoding::Latin1;
        const std::string &text = isNarrow ? plain : chinese;
        std::string there, back;
        EXPECT_TRUE(ConvertText(text, Encoding::Utf8, Encoding(from), there)) << from;
        EXPECT_TRUE(ConvertText(there, Encoding(from), Encoding::Utf8, back)) << from;
        EXPECT_EQ(back, text) << from;
    }
    std::string converted;
    ConvertText("\u4E2Da", Encoding::Utf8, Encoding::Ucs2, converted);
    EXPECT_EQ(converted, "\x2D\x4E"
                         "a\0"s);
    ConvertText("\u4E2Da", Encoding::Utf8, Encoding::Gbk, converted);
    EXPECT_EQ(converted, "\xD6\xD0"
                         "a");
}

TEST(EncodingConverter, ReportsWhereAndWhyItStopped) {
    struct Case {
        Encoding from;
        std::string input;
        size_t capacity, inputReached, outputReached;
        ConvertStatus::Code code;
    };
    for (const Case &c : std::initializer_list<Case>{
             {Encoding::Utf8, "abc", 4, 2, 4, ConvertStatus::OutputFull},
             {Encoding::Utf8,
              "a\xFF"
              "b",
              16, 1, 2, ConvertStatus::InvalidInput},
             {Encoding::Utf8, "ab\xE4\xB8", 16, 2, 4, ConvertStatus::InvalidInput}, // ends within a character
         }) {
        char output[16];
        ConvertStatus status;
        EXPECT_EQ(Make(c.from, Encoding::Ucs2)->Convert(c.input.data(), c.input.size(), output, c.capacity, status),
                  0u);
        EXPECT_EQ(status.code, c.code) << c.input;
        EXPECT_EQ(status.inputReached - c.input.data(), ptrdiff_t(c.inputReached)) << c.input;
        EXPECT_EQ(status.outputReached - output, ptrdiff_t(c.outputReached)) << c.input;
    }
    std::string output = "old";
    EXPECT_FALSE(ConvertText("\u4E2D", Encoding::Utf8, Encoding::Ascii, output));
    EXPECT_EQ(output, "old");
}

TEST(EncodingConverter, CanSkipInvalidCharacters) {
    struct Case {
        Encoding from;
        std::string input;
    };
    for (const Case &c : std::initializer_list<Case>{
             {Encoding::Utf8, "a\xFF\u4E2D"
                              "b"},
             {Encoding::Gbk, "a\xD6\xD0"
                             "b"},
             {Encoding::Gbk, "a\xD0\x41"
                             "b"}, // the second byte alone would be an "A"
             {Encoding::Ucs2, "a\0\x2D\x4E"
                              "b\0"s},
         }) {
        auto converter = Make(c.from, Encoding::Ascii);
        converter->SetDiscardInvalid(true);
        char output[16];
        ConvertStatus status;
        size_t size = converter->Convert(c.input.data(), c.input.size(), output, sizeof output, status);
        EXPECT_EQ(status.code, ConvertStatus::Done);
        EXPECT_EQ(std::string(output, size), "ab") << int(c.from);
    }
}

TEST(EncodingConverter, RefusesUnsupportedEncodings) {
    EXPECT_EQ(Make(Encoding::Utf8, Encoding::Utf8), nullptr);
    EXPECT_EQ(Make(Encoding(-1), Encoding::Utf8), nullptr);
    EXPECT_EQ(Make(Encoding::Utf8, Encoding(10)), nullptr);
}

TEST(EncodingConverter, SystemEncodingComesFromTheEnvironment) {
    struct Case {
        const char *locale;
        Encoding encoding;
    };
    for (const Case &c : std::initializer_list<Case>{{"zh_CN.GBK", Encoding::Cp936},
                                                     {"en_US.UTF-8", Encoding::Utf8},
                                                     {"C.utf8", Encoding::Utf8},
                                                     {"C", Encoding::Latin1}}) {
        setenv("LC_ALL", c.locale, 1);
        EXPECT_EQ(sys::GetSystemEncoding(), c.encoding) << c.locale;
    }
    unsetenv("LC_ALL");
}

} // namespace
} // namespace kivo::foundation
